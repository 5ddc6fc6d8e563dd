// Shops, their categories and tags, and how, when and where they deliver.

import type { TableDefinition } from '../../runtime'

/** A shop of an app. */
export const Negozio = {
  id: '/I9wqK4bgGo4/QaTQMCBHA==',
  name: 'Negozio',
  fields: [
    { id: 'aLS+cuBO3ydBtD+bvv73Fg==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: '077I9I9lyV7KvgYLUbjaXg==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'UfPp1KH68be25f7tDeg+xw==', name: 'Nome', datatype: 'vc', notn: true },
    { id: 'whh3da0rQ8PtWTxJBqWEfQ==', name: 'IDCategoria', datatype: 'id', maxlen: 36, notn: true },
    { id: 'F1I3+SYiQq4zMs8PqCKpzw==', name: 'DataInserimento', datatype: 'dt', notn: true },
    { id: 'tTggE2C4JD+VVRjEDGvnsA==', name: 'Telefono', datatype: 'vc' },
    { id: 'O1L848WoNNLQmv7MoNT3ZA==', name: 'Indirizzo', datatype: 'vc' },
    { id: 'Xg+dA7Sk8Sgbq0oHIy6Xpg==', name: 'Cap', datatype: 'vc', maxlen: 5 },
    { id: '+/Ven6gSx/b9Z2/mPu19ag==', name: 'Citta', datatype: 'vc' },
    { id: '55ysdh5OljmrmmQa52vLSQ==', name: 'PV', datatype: 'vc' },
    { id: 'eeBlbIdrwxvOE1RtuemB/Q==', name: 'NumeroWhatsapp', datatype: 'vc' },
    { id: '1POUPSGTrYJJ+nsFf/KRfQ==', name: 'Evidenza', datatype: 'b', notn: true },
    { id: 'F+460i57gKaSFPpXkh9G7Q==', name: 'Attivo', datatype: 'b', notn: true },
    { id: '3Q9ueL6m9PVYvNsWSs8dSg==', name: 'PIva', datatype: 'vc' },
    { id: 'CEHWXmfIPXMCO/IZjFXp+w==', name: 'jsnTags', datatype: 'vc' },
    { id: 'iQ4h/8T7YhLbP3xd4jrOxQ==', name: 'ConnectID', datatype: 'vc' },
    { id: '0ZbbXuBP5EaMcGOFMqknZg==', name: 'IndirizzoGeo', datatype: 'vc' },
    { id: 'uZyuxGwtPrYKfhxRKha5cQ==', name: 'Latitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'JOpEbEtXwmVF6aufp5cS2w==', name: 'Longitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'FsnhW9MgHAgZYCMRzOONng==', name: 'SitoWeb', datatype: 'vc' },
    { id: 'xx6E721eyZ0PIJNzhncP/A==', name: 'Email', datatype: 'vc' },
    { id: 'SIfyRiF/gdIfgUZ2zkToGQ==', name: 'Immagine1', datatype: 'vc' },
    { id: '/fY2HnC8QZ264ZizqLihzQ==', name: 'Immagine2', datatype: 'vc' },
    { id: 'BCY5kJTeyQ7Yz1DyL+D4hA==', name: 'Immagine3', datatype: 'vc' },
    { id: 'MxewODf7Ihq9HOZYfwaPfg==', name: 'Commissione', datatype: 'b' },
    { id: 'XQ7MDxXZn7/AnzgBF/bniQ==', name: 'PercCommissione', datatype: 'd', maxlen: 5, scale: 2 },
    { id: '5OX+u1NL7BxfgOzJRNGkAA==', name: 'TknAttivo', datatype: 'b' },
    { id: '00DKNsKFUV+ErI2Dtq5S9A==', name: 'CellulareSms', datatype: 'vc' },
    { id: 'HHYsYN0W1JxMH2m8xQBgmQ==', name: 'OrdineMinimo', datatype: 'd', maxlen: 10, scale: 2 },
    { id: 'NwjoFnqBPDKAqIdj6K8gbQ==', name: 'NomeBreve', datatype: 'vc' },
    { id: '+vC+JcXOHI/c+zittXSXrQ==', name: 'IDAgenzia', datatype: 'id', maxlen: 36 },
  ],
} as const satisfies TableDefinition

/** The texts of a shop in one language. */
export const NegozioLingua = {
  id: '4ilOjRX0XY8Ot2iKDVO2gA==',
  name: 'NegozioLingua',
  fields: [
    { id: '2utTYYW1r92dmXbhMnORQA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '9sjbR2yLD374E5/UwEOQpA==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'aiAJXFPKH8kXhuh4tlG7ow==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'LZHLO4bhOvSq+8Nxotvvtg==', name: 'Titolo1', datatype: 'vc' },
    { id: 'QNBNnfVLxjFVR5QPFYD82Q==', name: 'Titolo2', datatype: 'vc' },
    { id: 'M+o4HYL//obVXG8MhVm+bg==', name: 'Titolo3', datatype: 'vc' },
    { id: 'XaovevBc5V2VTaKMAEfirA==', name: 'Titolo4', datatype: 'vc' },
    { id: 'wztl4SPhEGf7wsH0xOwtWw==', name: 'Descrizione1', datatype: 'vc' },
    { id: 'Hhtp9G89h195tHK2btb07w==', name: 'Descrizione2', datatype: 'vc' },
    { id: '1xh+7p2rCRoilYKHvjk/CQ==', name: 'Descrizione3', datatype: 'vc' },
    { id: 'WrfIHRWh7ACy+P9i93WsQg==', name: 'Descrizione4', datatype: 'vc' },
    { id: 'zVxp+/ktUi/q1BSrhbqWFA==', name: 'LinkPdf', datatype: 'vc' },
    { id: 'aGG/UR5R0dLwJ2OCuvdCjg==', name: 'OrariConsegna', datatype: 'vc' },
    { id: 'hnG+cjYfd2O4pWEPfFZBcg==', name: 'OrariApertura', datatype: 'vc' },
    { id: 'I5ja1c0jCHJsEvSc+IVsFQ==', name: 'CostiConsegna', datatype: 'vc' },
    { id: 'aluGycfxmUHqh1q7OvtoOg==', name: 'CtaPdf', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'FQOh034UT5eWSBXFjLfZJQ==',
      name: 'Fk_NegozioLingua_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { '9sjbR2yLD374E5/UwEOQpA==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** A tag of a shop. */
export const NegozioTag = {
  id: 'QIm4AB0EUpr15CE7Pszk1w==',
  name: 'NegozioTag',
  fields: [
    { id: 'ycVA4dHiXazeien1NuGUyg==', name: 'Tag', datatype: 'vc', pk: true, notn: true },
    { id: '5C7TamCcsXIVZS8tM7fYrA==', name: 'IDNegozio', datatype: 'id', pk: true, notn: true },
  ],
  fks: [
    {
      id: 'OYhJNcYmi+Vs7ZMijGEw8Q==',
      name: 'Fk_NegozioTag_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { '5C7TamCcsXIVZS8tM7fYrA==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** A tag code that shops and products can carry. */
export const Tag = {
  id: 'sWiaigTz/IMx+8tcUFpgSQ==',
  name: 'Tag',
  fields: [{ id: '8vnPCi1O2v55tcRCSqLWyQ==', name: 'Codice', datatype: 'vc', pk: true, notn: true }],
} as const satisfies TableDefinition

/** A category of shops. */
export const CategoriaNegozio = {
  id: 'ZwwnspgjORauureUHJJKuA==',
  name: 'CategoriaNegozio',
  fields: [
    { id: 'CNacXr9TWaG0ImxfkZMkmA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'azOvtwqKmZfeBVgcyfsxmQ==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'T2kFGftUbmQb20ojXUdbHA==', name: 'IDIcona', datatype: 'id' },
  ],
} as const satisfies TableDefinition

/** The title and description of a shop category in one language. */
export const CategoriaNegozioLingua = {
  id: 'cGBkIkSFtw7+oZTDAEsgLw==',
  name: 'CategoriaNegozioLingua',
  fields: [
    { id: 'fUy7FuqKdukX+4OQNTlIFg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '1PWTE+PLPV6SYfYJEIPqyQ==', name: 'IDCategoriaNegozio', datatype: 'id', notn: true },
    { id: 'TsZvXHr8r3pi2zXVW58/7A==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'RHnU0p/AKef3gI6iO5Chuw==', name: 'Titolo', datatype: 'vc', notn: true },
    { id: 'tlVuF/joVYyBtKL+Bs8B4g==', name: 'Descrizione', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'mr2IICkTFXozvfiL3XmLtQ==',
      name: 'fk_categorianegoziolingua_categorianegozio',
      t: 'CategoriaNegozio',
      ur: 'n',
      dr: 'c',
      refs: { '1PWTE+PLPV6SYfYJEIPqyQ==': 'Codice' }, // IDCategoriaNegozio
    },
  ],
} as const satisfies TableDefinition

/** A way in which a shop hands over its goods, and what it costs. */
export const NegozioTipoConsegna = {
  id: 'Y4mDWghJ8icQfzYTjVK2LQ==',
  name: 'NegozioTipoConsegna',
  fields: [
    { id: 'U+6559dnRnOHIH4gCg34Fg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'PLLWzSQDynaZIA8ACUawAg==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: '6cThjhI9bNRMd0CqWEjdyA==', name: 'TipoConsegna', datatype: 'i', maxlen: 32, notn: true }, // vlTipoConsegna
    { id: 'XtkTOet3kgHIoiPnhrpfzw==', name: 'Attivo', datatype: 'b', notn: true },
    { id: '9vRZKHAR1f4oaGo/VFc0GQ==', name: 'CostoFisso', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'sTAe1Ze82sRhWU/4U9KOpA==', name: 'TxtCostoMinimo', datatype: 'vc' },
    { id: 'CQ7m+oE2C6CEjBalqXpbWg==', name: 'ConsegnaGratuita', datatype: 'b' },
    { id: 'dpROTX7QGjKp8pO5GMeD/g==', name: 'PercCommissione', datatype: 'd', maxlen: 5, scale: 2 },
  ],
  fks: [
    {
      id: 'nOWH6mGbYAOx4hfmGttUUg==',
      name: 'Fk_NegozioTipoConsegna_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { 'PLLWzSQDynaZIA8ACUawAg==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** What delivery costs for orders from `DaEuro` to `AEuro`. */
export const Scaglione = {
  id: 'GIdVzRUgeriYvnJl+sYNhQ==',
  name: 'Scaglione',
  fields: [
    { id: 'rjr523v5mV1EwXy6mkkC3w==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'mIdjpDpIq2Rqv1XgG+KhPQ==', name: 'IDNegozioTipoConsegna', datatype: 'id', notn: true },
    { id: 'Uh0JkySB/G63x40l/a2PrQ==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'CTAIoflZOeZ0XL3AF2rHYw==', name: 'TipoConsegna', datatype: 'i', maxlen: 32, notn: true },
    { id: 'C30wJoZQ1/SAwegEL9jHPA==', name: 'DaEuro', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'yo/jVgiJnrrsBokIAwKhPA==', name: 'AEuro', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: '/p6xAqN8JuQ68YXyXo0fSA==', name: 'Costo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
  ],
  fks: [
    {
      id: '+HdKBYL6/LQdAHpSNnh1bA==',
      name: 'Fk_Scaglione_NegozioTipoConsegna',
      t: 'NegozioTipoConsegna',
      ur: 'n',
      dr: 'c',
      refs: { 'mIdjpDpIq2Rqv1XgG+KhPQ==': 'Codice' }, // IDNegozioTipoConsegna
    },
    {
      id: 'quuh+oScbKYBHmk7DIxOyQ==',
      name: 'Fk_Scaglione_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { 'Uh0JkySB/G63x40l/a2PrQ==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** What delivery costs over distances from `DaMetri` to `AMetri`. */
export const ScaglioneDistanza = {
  id: 'DsWMOZrEZhNOeGWWMh2lrA==',
  name: 'ScaglioneDistanza',
  fields: [
    { id: '8eavws5V8boXtrS4f/v84A==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'D9UOOTyCg5GrlunU9kATRA==', name: 'IDNegozioTipoConsegna', datatype: 'id', notn: true },
    { id: '/Qt/U8XpNHC2aFjncptUkA==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'BPMdqgLrHCeQ7jEwfUWRcw==', name: 'TipoConsegna', datatype: 'i', maxlen: 32, notn: true },
    { id: 'tcsospDeL1Dg2l/RYzs+mg==', name: 'DaMetri', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'EueHF2dQJ4zcODbbVuwhZA==', name: 'AMetri', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: '8Ds/EaidCwLo8Qms79sORA==', name: 'Costo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
  ],
} as const satisfies TableDefinition

/** A time band in which orders are delivered. */
export const FasciaOraria = {
  id: '2KkLehEcsth0A4oGd5hIGg==',
  name: 'FasciaOraria',
  fields: [
    { id: 'jBAmXnb4Xxli6Xl+OzZA/w==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'R8bqg/MLIe2S6mEaBDevRw==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'zFnMLgsxwfN2eNGx1hyScw==', name: 'Dalle', datatype: 'ti', notn: true },
    { id: 'amFyO8QFGDzLZW4d/tRhKw==', name: 'Alle', datatype: 'ti', notn: true },
    { id: 'r6kyywB9IweBcMYZffML1A==', name: 'Attivo', datatype: 'b' },
  ],
  fks: [
    {
      id: 'or9JKhkoGpToI3uhhZpglg==',
      name: 'Fk_FasciaOraria_AppTable',
      t: 'App',
      ur: 'n',
      dr: 'c',
      refs: { 'R8bqg/MLIe2S6mEaBDevRw==': 'Codice' }, // IDApp
    },
  ],
} as const satisfies TableDefinition

/** The description of a time band in one language. */
export const FasciaOrariaLingua = {
  id: 'dSeN1XidS3TEeI+Yv5RQww==',
  name: 'FasciaOrariaLingua',
  fields: [
    { id: '6bqbqpFwyF3J0WcQ51aknQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '4lI7ouDbjj2+XCNkQtc0Xg==', name: 'IDFasciaOraria', datatype: 'id', notn: true },
    { id: 'tbPPr/cIqSBq9lrA1J96TQ==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'jFiwQ3YEPB7QuBXcEz1sgw==', name: 'Descrizione', datatype: 'vc', maxlen: 100, notn: true },
  ],
  fks: [
    {
      id: 'EZfOKOc8hp4BTw5LbQlYxA==',
      name: 'Fk_FasciaOrariaLingua_FasciaOraria',
      t: 'FasciaOraria',
      ur: 'n',
      dr: 'c',
      refs: { '4lI7ouDbjj2+XCNkQtc0Xg==': 'Codice' }, // IDFasciaOraria
    },
  ],
} as const satisfies TableDefinition

/** A time band that a shop serves on a day of the week. */
export const OrarioConsegnaNegozio = {
  id: 'Iyy3ScOiQSwq5QcMcMMBTQ==',
  name: 'OrarioConsegnaNegozio',
  fields: [
    { id: '7z/CTBdkmXyxeuUtiFQZoQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'dQ0mlM40VJi2IESa16w/sQ==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'EPCckH05O5IWQyXaBaY43w==', name: 'Giorno', datatype: 'i', maxlen: 32, notn: true },
    { id: 'JwHfT0rjFO8ehHTofO3ZAw==', name: 'IDFasciaOraria', datatype: 'id', notn: true },
  ],
  fks: [
    {
      id: 'Ls8OGGUqbFiaQkPx0NAhCQ==',
      name: 'Fk_OrarioConsegnaNegozio_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { 'dQ0mlM40VJi2IESa16w/sQ==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** Days on which a shop is closed. */
export const ChiusuraNegozio = {
  id: 'aMoylWZ3645JoX05OSfJPg==',
  name: 'ChiusuraNegozio',
  fields: [
    { id: '4DYKo2E9MgZbZ8NRDmHmGA==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'SUGeJG/oN3vayZrGFlKqkw==', name: 'IDNegozio', datatype: 'id', maxlen: 36, notn: true },
    { id: 'jIYb714kGbXP+d/86U/nsA==', name: 'DataDal', datatype: 'da', notn: true },
    { id: 'isW7xXc/xolo2xjW7wbuBg==', name: 'DataAl', datatype: 'da', notn: true },
    { id: '/E7jdbXy10T5MBpbV0FD+A==', name: 'Attivo', datatype: 'b' },
  ],
} as const satisfies TableDefinition

/** An area to which a shop delivers: the corners of a polygon, one line each. */
export const ZonaConsegna = {
  id: 'QCHTmosCt1Xotxw4yLYCbQ==',
  name: 'ZonaConsegna',
  fields: [
    { id: '2H7oP2YKQe95YUYpSbKYOQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'aV9Elg+ZUbslztxn9HjIsw==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'VF6JDg7oJaPpjWn5ZnzRzA==', name: 'Descrizione', datatype: 'vc' },
    { id: 'tyy6qBr0PC1/FWBDk0b+vA==', name: 'FileXml', datatype: 'vc', notn: true },
  ],
  fks: [
    {
      id: 'K4nHxMgOMWaUmIh6rbWHbg==',
      name: 'Fk_ZonaConsegna_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { 'aV9Elg+ZUbslztxn9HjIsw==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** An area to which the shops of an app deliver, as in `ZonaConsegna`. */
export const ZoneConsegnaApp = {
  id: 'zQADxm+00FZCa6HLF0bVoQ==',
  name: 'ZoneConsegnaApp',
  fields: [
    { id: '/PSdM47rs4Ajko3eqB8tdA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'tP3nOksazAo2ttsstE5eaQ==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'TKn32TqKeAwFBb6/mAWafg==', name: 'Descrizione', datatype: 'vc' },
    { id: 'IA6x16nW76Sdk2Q81rjIag==', name: 'FileXml', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition
