// Products with their categories, texts and options.

import type { TableDefinition } from '../../runtime'

/** A goods category. */
export const Categoria = {
  id: 'xOIsCEMKxSyV2pG0xNGojQ==',
  name: 'Categoria',
  fields: [
    { id: 'n4M1sCeNATuASC3ex9BtSw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'yI4CRbKx7VYIjbjOcjHUaQ==', name: 'Attivo', datatype: 'b' },
  ],
} as const satisfies TableDefinition

/** The description of a goods category in one language. */
export const CategoriaLingua = {
  id: 'acMuxDCrMFFEbELodprmtg==',
  name: 'CategoriaLingua',
  fields: [
    { id: 'GLfoptqvGiQT1ztFvE37Og==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '3rjD8/R5EfVDbKFkVCWVrQ==', name: 'IDCategoria', datatype: 'id', notn: true },
    { id: 'zDfH3J9vkwUhfVbSBQmPnA==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'nck/hWwcbmnYpgIQTH1v+w==', name: 'Descrizione', datatype: 'vc', notn: true },
  ],
  fks: [
    {
      id: '1g9eVE9Mw1wVH0lqnNc0mA==',
      name: 'Fk_CategoriaMercLingua_CategoriaMerceologica',
      t: 'Categoria',
      ur: 'n',
      dr: 'c',
      refs: { '3rjD8/R5EfVDbKFkVCWVrQ==': 'Codice' }, // IDCategoria
    },
  ],
} as const satisfies TableDefinition

/** A product category of a shop. */
export const CategoriaProdotto = {
  id: 't2IsUbLuN4bO8v17D8TbRw==',
  name: 'CategoriaProdotto',
  fields: [
    { id: 'dd6N7B4L5VYyRLE+EFasbg==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'PR5DlfukyhhgzVqe5DODPA==', name: 'IDNegozio', datatype: 'id', maxlen: 36, notn: true },
    { id: 'ftLmjfCYVb+jP1FcqfTCVA==', name: 'IDIcona', datatype: 'id', maxlen: 36 },
    { id: 'A8KX9YHrod6ibCaPjHuyqw==', name: 'Attivo', datatype: 'b', notn: true },
    { id: 'NZRmzQ4rsjEqhBcioDXkmw==', name: 'Posizione', datatype: 'i', maxlen: 32 },
  ],
  fks: [
    {
      id: '3lcnSeHxCQ6t7Y1T6gszYw==',
      name: 'Fk_CategoriaProdotto_Negozio',
      t: 'Negozio',
      ur: 'n',
      dr: 'c',
      refs: { 'PR5DlfukyhhgzVqe5DODPA==': 'Codice' }, // IDNegozio
    },
  ],
} as const satisfies TableDefinition

/** The description of a product category in one language. */
export const CategorieProdottoLingue = {
  id: 'crmQFJygQLMNoxim2dmvXw==',
  name: 'CategorieProdottoLingue',
  fields: [
    { id: 'YQCkyzJHWeQ4B36A/PzoHw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'KOMo4XKYdAVXQFoneyt39w==', name: 'IDCategoriaProdotto', datatype: 'id', notn: true },
    { id: 'fmSy4sqznb+s/lWjaLrshQ==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'XkNdOGgj4U0jugbPX0dOqg==', name: 'Descrizione', datatype: 'vc', maxlen: 50, notn: true },
  ],
  fks: [
    {
      id: 'PmJqyhd++OtJBcqRUyoJnw==',
      name: 'Fk_CategorieProdottoLingue_CategoriaProdotto',
      t: 'CategoriaProdotto',
      ur: 'n',
      dr: 'c',
      refs: { 'KOMo4XKYdAVXQFoneyt39w==': 'Codice' }, // IDCategoriaProdotto
    },
  ],
} as const satisfies TableDefinition

/** A product of a shop. */
export const Prodotto = {
  id: 'rWO5vGinXnupsCk+6d2ydw==',
  name: 'Prodotto',
  fields: [
    { id: 'Gzs9fGxC2Gof8OPiWCtDEA==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: '7o49fEPK731/xbb7Ob8jNQ==', name: 'CodiceInterno', datatype: 'vc' },
    { id: 'O5Y/I/lNe4yGWd5QGEgH9w==', name: 'IDNegozio', datatype: 'id', maxlen: 36, notn: true },
    { id: '9vGdBx91z6J19ormk25kig==', name: 'IDCategoria', datatype: 'id', maxlen: 36 },
    { id: 'bDe7X8wliANbac19FDQRxw==', name: 'IDCategoriaProdotto', datatype: 'id', maxlen: 36, notn: true },
    { id: 'DlCexY0F0lypG8QHk7DxLA==', name: 'Prezzo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: '/SNCI760iUvrJ/jHtsIGjg==', name: 'Tipo', datatype: 'vc', maxlen: 1 }, // vlTipoAssemblato
    { id: '+E+RYK8/qcvUcBMmRj3+2w==', name: 'Assemblato', datatype: 'b', notn: true },
    { id: 'ONviHaH6Hw8yAFWz/ofCpg==', name: 'Sequenza', datatype: 'i', maxlen: 32 },
    { id: 'YiPXmSmUHnHg0gv1UlGRJA==', name: 'jsnTags', datatype: 'vc' },
    { id: 't8IdHyU063Qh3PG4USG+tw==', name: 'Attivo', datatype: 'b', notn: true },
    { id: 'hwlEZ3Rc71zGPgWlk5rMUw==', name: 'Whatsapp', datatype: 'b', notn: true },
    { id: 'U1bnPuzD7yeFVzSeAtkWWA==', name: 'MostraPrezzo', datatype: 'b' },
    { id: 'krv8gY9Wcj15mq3N/n5cpQ==', name: 'Posizione', datatype: 'i', maxlen: 32 },
  ],
} as const satisfies TableDefinition

/** The texts and files of a product in one language. */
export const ProdottoLingua = {
  id: 'UmXRZWmeh5ljF9He/DvpDA==',
  name: 'ProdottoLingua',
  fields: [
    { id: '9l9zBnBvKUZDmhmJeeGcEg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'ZoKpY0EI4nNFci0mXnkoyQ==', name: 'IDProdotto', datatype: 'id', notn: true },
    { id: '1+Dzgk8dUo3ZbypO9NGD7w==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'pZI0y1HKCoq5dsmUrowNEA==', name: 'Nome', datatype: 'vc', maxlen: 80, notn: true },
    { id: 'F3RIaOjMa9+TZxJR0CiQMA==', name: 'Sottotitolo', datatype: 'vc', maxlen: 100 },
    { id: 'AsuN+RqzlvKnO+NP8CqkSg==', name: 'Descrizione', datatype: 'vc', maxlen: 255 },
    { id: 'wIGac2QEcrFIb+/L93mxaw==', name: 'DescrizioneSintetica', datatype: 'vc', maxlen: 150 },
    { id: '7Y7ToXLuqEM/VQVFKvNkog==', name: 'Immagine1', datatype: 'vc' },
    { id: 'ahfCGU+ptVf9sud+l5Ws0A==', name: 'Immagine2', datatype: 'vc' },
    { id: '+HZ/QVDfV2uQnUl4kXC8YQ==', name: 'Immagine3', datatype: 'vc' },
    { id: 'eLYaFlhfYAA4GCUvfP+XoQ==', name: 'FilePdf', datatype: 'vc' },
    { id: '/YGqOrCbpuJnJgmVd9wRiA==', name: 'CtaPdf', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'PZh/lTOzx+ReZMJ4a/dppQ==',
      name: 'Fk_ProdottoLingua_Prodotto',
      t: 'Prodotto',
      ur: 'n',
      dr: 'c',
      refs: { 'ZoKpY0EI4nNFci0mXnkoyQ==': 'Codice' }, // IDProdotto
    },
  ],
} as const satisfies TableDefinition

/** A tag of a product. */
export const ProdottoTag = {
  id: 'lVi6B6wp6cnA7F16S9dwxA==',
  name: 'ProdottoTag',
  fields: [
    { id: '3AgRBBRYfGEXPSXD+TDGaw==', name: 'Tag', datatype: 'vc', pk: true, notn: true },
    { id: 'zoE0XKgQPAG75a3xQb4o9A==', name: 'IDProdotto', datatype: 'id', pk: true, notn: true },
  ],
  fks: [
    {
      id: 'ViUq9LwMntYuVP7xJneE/Q==',
      name: 'Fk_ProdottoTag_Prodotto',
      t: 'Prodotto',
      ur: 'n',
      dr: 'c',
      refs: { 'zoE0XKgQPAG75a3xQb4o9A==': 'Codice' }, // IDProdotto
    },
  ],
} as const satisfies TableDefinition

/** A group of options from which the customer chooses. */
export const CategoriaOpzione = {
  id: 'S+hX2Wm9pw3e5pBpl3KbDA==',
  name: 'CategoriaOpzione',
  fields: [
    { id: 'ZhpKZ2fVMF3kSzJ44lUoaA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'V7k1AYfV4zVQhjuOVP6G5w==', name: 'IDProdotto', datatype: 'id', notn: true },
    { id: 'IflCqaM+G+N4BsdVISgwxA==', name: 'Obbligatorio', datatype: 'b', notn: true },
    { id: 'zHg6nd4UT4ib49yD2vCLag==', name: 'QtaVisibile', datatype: 'b' },
  ],
  fks: [
    {
      id: 'st/g2LVSzBdMzrdcy7EXPQ==',
      name: 'Fk_CategoriaOpzioni_Prodotto',
      t: 'Prodotto',
      ur: 'n',
      dr: 'c',
      refs: { 'V7k1AYfV4zVQhjuOVP6G5w==': 'Codice' }, // IDProdotto
    },
  ],
} as const satisfies TableDefinition

/** The name and description of an option group in one language. */
export const CategoriaOpzioniLingua = {
  id: '30GjDBiKdhrauUfx2jW08w==',
  name: 'CategoriaOpzioniLingua',
  fields: [
    { id: 'tVRFLiiC+nLdwvDCkruGng==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '9BNaw5N0E4BjCy1HIshcdw==', name: 'IDCategoriaOpzioni', datatype: 'id', notn: true },
    { id: 'XWDVe1PPRCoiO8CVhm/OqQ==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'UVlOFiZggcpHd5++qlCJNg==', name: 'Nome', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'YV5S/wIibol2yDLmDUWuQg==', name: 'Descrizione', datatype: 'vc', maxlen: 100 },
  ],
  fks: [
    {
      id: '+jcYiagBqjTdWICXFGnQiQ==',
      name: 'Fk_CategoriaOpzioniLingua_CategoriaOpzioni',
      t: 'CategoriaOpzione',
      ur: 'n',
      dr: 'c',
      refs: { '9BNaw5N0E4BjCy1HIshcdw==': 'Codice' }, // IDCategoriaOpzioni
    },
  ],
} as const satisfies TableDefinition

/** An option of a group. */
export const Opzione = {
  id: 'XbPcSZ2QlE19ARINeGmk3g==',
  name: 'Opzione',
  fields: [
    { id: 'bob0e5e6wN3KBaP3mKKg1g==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'hFVT92XKGpAn0Q9zbOrDtg==', name: 'IDCategoriaOpzione', datatype: 'id', notn: true },
    { id: 'TQgBdby2+BX6Cu+5zXZ5Xg==', name: 'Prezzo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'h8mLEOmSy/yDpJqiKe2kTw==', name: 'Fisso', datatype: 'b', notn: true },
  ],
  fks: [
    {
      id: 'TfUty7lUrpwboe9X1JxxKg==',
      name: 'Fk_Opzione_CategoriaOpzione',
      t: 'CategoriaOpzione',
      ur: 'n',
      dr: 'c',
      refs: { 'hFVT92XKGpAn0Q9zbOrDtg==': 'Codice' }, // IDCategoriaOpzione
    },
  ],
} as const satisfies TableDefinition

/** The name of an option in one language. */
export const OpzioneLingua = {
  id: 'XuYhBwKS0FE19R75ZxjUfQ==',
  name: 'OpzioneLingua',
  fields: [
    { id: '5vOhQUaZK4MHbTRUzwMNAA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'uFCPNOxSTyWdfxehfcYQvQ==', name: 'IDOpzione', datatype: 'id', notn: true },
    { id: 'LzqP8vfhV3PdFiSGnnqt+Q==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'JrmLQHzmAQus255AX72YoA==', name: 'Nome', datatype: 'vc', maxlen: 50, notn: true },
  ],
  fks: [
    {
      id: 'o04NMERk3I6Hq1nxVCHlYA==',
      name: 'Fk_OpzioneLingua_Opzione',
      t: 'Opzione',
      ur: 'n',
      dr: 'c',
      refs: { 'uFCPNOxSTyWdfxehfcYQvQ==': 'Codice' }, // IDOpzione
    },
  ],
} as const satisfies TableDefinition
