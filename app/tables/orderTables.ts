// Carts, payment methods, orders and the points that they earn.

import type { TableDefinition } from '../../runtime'

/** One line of a cart. */
export const Carrello = {
  id: '/yW4QIJMzgzQwPpeZn00tQ==',
  name: 'Carrello',
  fields: [
    { id: 'CNLB9IjtcG4IQ3occEDc4w==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'R7hJ9pw9C9DLJ6D2lamMGg==', name: 'Tipo', datatype: 'i', maxlen: 32, notn: true }, // vlTipoCarrello
    { id: 'lfRs0DN6YVmalLAHTY3A1w==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'Ez99V8fNUFNzBjdvC8zDkQ==', name: 'IDUtente', datatype: 'id', notn: true },
    { id: 'rYpNqX9nDH4cYcwtGIQBdw==', name: 'IDProdotto', datatype: 'id', notn: true },
    { id: 'k3DrSFjMuRR1J/dh5wqMwg==', name: 'Quantita', datatype: 'i', maxlen: 32, notn: true },
    { id: '5bCkr5g8oRI5LU7S4Mbx+Q==', name: 'Prezzo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'kJljLcATkpJdDByz75l4jQ==', name: 'Sconto', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 't7wCLEyygBoBQRa80Ca2cQ==', name: 'Totale', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'lPsBTGdI8H296iHxkNi1Kg==', name: 'NomeProdotto', datatype: 'vc' },
    { id: 'SQB8Yv+tVO+Lst+epA5M3w==', name: 'DescOpzioni', datatype: 'vc', maxlen: 500 },
    { id: 'fHiUoP36hNvrKQqkjtJ99w==', name: 'DescBreveProdotto', datatype: 'vc', maxlen: 255 },
    { id: '3axfmDFBh+nlLv96IJjlXQ==', name: 'Assemblato', datatype: 'b', notn: true },
    { id: 'XZO/B+CD/lzONF6QKIZWBg==', name: 'TipoProdotto', datatype: 'vc', maxlen: 1 },
    { id: 'gX4q1lUaEVWy/UN0uA5AyA==', name: 'DataCreazione', datatype: 'dt' },
    { id: 'sEMCRkWB/Abq6hPe8/7tFQ==', name: 'IDApp', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition

/** A payment method that an app offers. */
export const ModalitaPagamento = {
  id: 'IYDzL79+0GMHZBepnz1YnQ==',
  name: 'ModalitaPagamento',
  fields: [
    { id: 'cRasuEwIGDjYzZVwoG+6ig==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'Cd9zZNk+1TLnh0iajyrFvQ==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'CwgiTlqZx2dk808eV1Ob1g==', name: 'Carta', datatype: 'b', notn: true },
    { id: 'yhMeCMLN7yvpQ40myhv9Uw==', name: 'Attivo', datatype: 'b' },
  ],
} as const satisfies TableDefinition

/** The description of a payment method in one language. */
export const ModalitaPagamentoLingua = {
  id: 'xHnjMmQBkbKc9Sqaux3NLw==',
  name: 'ModalitaPagamentoLingua',
  fields: [
    { id: '/HB0aRbzkeShZZbZOvzIxw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'LqmHY4cF7cBYwi+PTOE5jw==', name: 'IDModalita', datatype: 'id', notn: true },
    { id: 'KAbkqMJFt2+l/Vk0QrMx/A==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: '2tCwa/Vg1wJH6gHmd/1ZAA==', name: 'Descrizione', datatype: 'vc', maxlen: 100, notn: true },
  ],
  fks: [
    {
      id: 'KwhMYC3+uFjVXDR9vdSR0w==',
      name: 'fk_modalitapagamentolingua_modalitapagamento',
      t: 'ModalitaPagamento',
      ur: 'n',
      dr: 'c',
      refs: { 'LqmHY4cF7cBYwi+PTOE5jw==': 'Codice' }, // IDModalita
    },
  ],
} as const satisfies TableDefinition

/** An order as the customer placed it, over all its shops. */
export const Ordine = {
  id: 'dE++PbRThnJJ17IrxOMKQw==',
  name: 'Ordine',
  fields: [
    { id: 'sWEOpFadUts/CeHj4RFE9Q==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'Ek9BVmXeibFRBeC2SjgMow==', name: 'IDApp', datatype: 'vc', notn: true },
    { id: 'B3x0lLBTGJEWBwnOcTrqsg==', name: 'IDUtente', datatype: 'id', maxlen: 36, notn: true },
    { id: 'kDVWyHx+PiJAW6MBEF3rlw==', name: 'IDCoupon', datatype: 'id', maxlen: 36 },
    { id: 'K7Nk02dina8ngumdZv06LQ==', name: 'Numero', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'KbniSoM2yXjH5dXlYfzRlg==', name: 'DataOrdine', datatype: 'dt', notn: true },
    { id: 'vfbEPzXSavHTtX/UA8rKhw==', name: 'DataConsegna', datatype: 'dt' },
    { id: 'DR8lQyhZrbY5jtYdoBMv9Q==', name: 'IDMetdotoPagamento', datatype: 'id', maxlen: 36 },
    { id: 'vbwQ8IsB8kV88IGvFxW9jg==', name: 'Importo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    {
      id: 'huHwi3YhWVW65wItKrPmtw==',
      name: 'ImportoCoupon',
      datatype: 'd',
      maxlen: 10,
      scale: 2,
      notn: true,
    },
    {
      id: 'a57X3hzkS/L0RsFwersUhw==',
      name: 'CostoConsegna',
      datatype: 'd',
      maxlen: 10,
      scale: 2,
      notn: true,
    },
    { id: '9MzscIWb/kscFuuNM/zHsQ==', name: 'Totale', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'QBJj2auOU3zjCv6gkrsaiw==', name: 'Regalo', datatype: 'b', notn: true },
    { id: 'JjTsJi+sRTxzJRKvRQ3RUw==', name: 'Telefono', datatype: 'vc' },
    { id: 'OtkBGOXJWFAwRtFA7S5xVA==', name: 'StatoAttuale', datatype: 'vc', maxlen: 1, notn: true }, // vlStatoOrdine
    { id: 'AH3vrFXN8ANDLrizna2QTA==', name: 'IndirizzoGeo', datatype: 'vc' },
    { id: 'mpxUgm2BCrkryc6M2yqK6A==', name: 'Latitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'Qdy4kcq6vkXt/XP1ZPsycg==', name: 'Longitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'UV+Bj/oj9pksvAa5tgC4RQ==', name: 'IDFasciaOraria', datatype: 'id', maxlen: 36 },
    { id: 'DutgnD+7UYqokE0p87cWoQ==', name: 'IDNegozioTipoConsegna', datatype: 'id', maxlen: 36 },
    { id: '7olGF9Vtt5Qx/cN8eSMtsw==', name: 'CognomeDestinatario', datatype: 'vc' },
    { id: '2+toKSZIVu8B1M0j/gaOMA==', name: 'NomeDestinatario', datatype: 'vc' },
    { id: 'ys7E3iR9DUC5ZVLsU+EOTg==', name: 'IndirizzoDest', datatype: 'vc' },
    { id: 'ABxWn4oAzSjiKh/YVupvxQ==', name: 'CapDest', datatype: 'vc', maxlen: 5 },
    { id: '3g7t+luEIMGCXOSCXvdOjA==', name: 'CittaDest', datatype: 'vc' },
    { id: 'II/nsS+CPO48WdzfRkXiEQ==', name: 'PVDestinatario', datatype: 'vc', maxlen: 2 },
    { id: '9UsF472mT1bnX+3dI2BzEQ==', name: 'Nota', datatype: 'vc', maxlen: 600 },
    { id: 'ESDU950J2/hTrHMOv8WxWw==', name: 'MessaggioRegalo', datatype: 'vc' },
    { id: '2erOoc/5yXXKB9YfkQgW7w==', name: 'NotaAltriProdotti', datatype: 'vc' },
    { id: 'j3DIU+zLHUSNQoSiiz7dgw==', name: 'EsitoPagTesto', datatype: 'vc' },
    { id: '6VhbbGi4MXd48filTzQIKg==', name: 'EsitoPagBool', datatype: 'b' },
    { id: 'O8O1MnBA3canR7BEn6wLBA==', name: 'IDPremio', datatype: 'id', maxlen: 36 },
    { id: 'r9edJlfC0VHwKh/okaftOg==', name: 'VersioneApp', datatype: 'vc' },
    { id: 'iw7wPRtgx1VJNvtuEIwIrQ==', name: 'EsitoMail', datatype: 'vc' },
    { id: 'N4M6bsrBQrI7mMZwhAQxlQ==', name: 'Fattura', datatype: 'b' },
    { id: 'WZnNkR8pZvQ3vo2CX/iZvA==', name: 'RagSocialeFatt', datatype: 'vc' },
    { id: 'h83KOfdFW1crU13S8j5/Yg==', name: 'PartitaIvaFatt', datatype: 'vc' },
    { id: 'RaD71nzJV1+L3Pet8k17Cw==', name: 'IndirizzoFatt', datatype: 'vc' },
    { id: '9NGDVLX0JKOgLpOBkFmbWQ==', name: 'CittaFatt', datatype: 'vc' },
    { id: 'T7NJgNNnLwOg6tGpQq/1Ew==', name: 'CapFatt', datatype: 'vc' },
    { id: '1Vc5jOh4d9ch0ZS5PjWl4Q==', name: 'PvFatt', datatype: 'vc' },
    { id: 'tHRROGuxeIm1UFkB+z3Jng==', name: 'CodiceSDI', datatype: 'vc' },
    { id: 'CzmdNbwCA/SoZb5uSCB6FQ==', name: 'Pec', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The part of an order that one shop serves. */
export const OrdineNegozio = {
  id: 'pMNYXmOXEIcBtkKI/kIZgQ==',
  name: 'OrdineNegozio',
  fields: [
    { id: 'dyxbLMBb1g/WK9BQQSl8kw==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'Z5UxXSaQxlLTtJUbTQryrw==', name: 'IDOrdine', datatype: 'id', maxlen: 36, notn: true },
    { id: '6YGu/c9Le6f+WkkoU86BwQ==', name: 'IDNegozio', datatype: 'id', maxlen: 36, notn: true },
    { id: '96MilHBwl9bOWJnHJPUTqg==', name: 'IDCoupon', datatype: 'id', maxlen: 36 },
    { id: 'wYUU9vBMOdLXHX2mwVyyWQ==', name: 'IDFasciaOraria', datatype: 'id', maxlen: 36 },
    { id: 'Dii74TcrNm6UgvXbIs82bw==', name: 'IDNegozioTipoConsegna', datatype: 'id', maxlen: 36 },
    { id: 'eKPFw6qE7ItqjE9/YaiGXQ==', name: 'Importo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    {
      id: 'R0O+QOFQq5ATLq0jSJQuhw==',
      name: 'ImportoCoupon',
      datatype: 'd',
      maxlen: 10,
      scale: 2,
      notn: true,
    },
    {
      id: 'LIIXrvE5LLM3oriWcDT0bg==',
      name: 'CostoConsegna',
      datatype: 'd',
      maxlen: 10,
      scale: 2,
      notn: true,
    },
    { id: 'IAAbr7bRbMi5FWtDUWcD2g==', name: 'Totale', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'vcOktsjlNRslrGCmRP0tGw==', name: 'Stato', datatype: 'vc', maxlen: 1, notn: true }, // vlStatoOrdine
    { id: 'aZdbjD2Xb11lkipNqfJ6zg==', name: 'TookanEsito', datatype: 'i', maxlen: 32 },
    { id: '62YRMpzkoS2R5QJyR3KzzQ==', name: 'TookanMessaggio', datatype: 'vc' },
    { id: '/I9rHjznd7ZVubqFUxy4Mw==', name: 'EsitoMail', datatype: 'vc' },
    { id: 'uq0C4PhJ4DPYygwBAkgRyw==', name: 'EsitoSms', datatype: 'vc' },
    { id: 'SyqTUOjzxIqPKkih1BvqTw==', name: 'Prenotazione', datatype: 'b' },
    { id: 'Oxw5/Hn4fZDo3pqPQI2EwA==', name: 'MsgPrenotazioneRifiutata', datatype: 'vc' },
    { id: '8TQu1/OFr7uTz7oCRUKfcA==', name: 'EsitoEmailPrenotazione', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'actu2hC5bpcQgal2L0UUvw==',
      name: 'Fk_OrdineNegozio_Ordine',
      t: 'Ordine',
      ur: 'n',
      dr: 'c',
      refs: { 'Z5UxXSaQxlLTtJUbTQryrw==': 'Codice' }, // IDOrdine
    },
  ],
} as const satisfies TableDefinition

/** An order line. */
export const OrdineDettaglio = {
  id: '8Hf1Hd0d8d60WtOXab4LuA==',
  name: 'OrdineDettaglio',
  fields: [
    { id: 'itpbGx/9Wv6rd9P5rj4cwQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'ZkDJM0zDt2pHjw4mXJ4JGw==', name: 'IDOrdine', datatype: 'id', notn: true },
    { id: 'wI+5IqQ62rTO22xwRMgJ1w==', name: 'IDOrdineNegozio', datatype: 'id', notn: true },
    { id: 'GTeg9WOH9NW6+t++teLA8A==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: 'k41Rkh/s9h8aWuNtutPWcQ==', name: 'IDProdotto', datatype: 'id', notn: true },
    { id: 'akJF74BB+4y8dHLOEXWfGA==', name: 'Quantita', datatype: 'i', maxlen: 32, notn: true },
    { id: 'wJwLJT59uOcVzcw8zJRMFg==', name: 'Sconto', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 'UJ4BMtZCqawl0PjuFTNE3A==', name: 'Prezzo', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: '0hh7eqVWLhJbsWaKZfQ9cA==', name: 'Totale', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'vOE0twbAMLi0jU+AyHen+g==', name: 'NomeProdotto', datatype: 'vc' },
    { id: 'pMzpyM8uWqm37UddmE6KZw==', name: 'DescOpzioni', datatype: 'vc', maxlen: 500 },
    { id: 'rOsXgtUTPkq0VD4KJ25D0Q==', name: 'DescBreveProdotto', datatype: 'vc', maxlen: 255 },
    { id: 'E0MnHUtJ3LCkCyB5Q+qrKg==', name: 'Assemblato', datatype: 'b', notn: true },
    { id: 'pwuj4MtboJ8y+hv8zNL5sg==', name: 'TipoProdotto', datatype: 'vc', maxlen: 1 },
  ],
  fks: [
    {
      id: '5hFvCcrP+1qmFSAlhs9FXg==',
      name: 'Fk_OrdineDettaglio_Ordine',
      t: 'Ordine',
      ur: 'n',
      dr: 'c',
      refs: { 'ZkDJM0zDt2pHjw4mXJ4JGw==': 'Codice' }, // IDOrdine
    },
    {
      id: 'XE4+D5OaEm4B4a4D6y/EfQ==',
      name: 'Fk_OrdineDettaglio_OrdineNegozio',
      t: 'OrdineNegozio',
      ur: 'n',
      dr: 'c',
      refs: { 'wI+5IqQ62rTO22xwRMgJ1w==': 'Codice' }, // IDOrdineNegozio
    },
  ],
} as const satisfies TableDefinition

/** A change of state of a shop's part of an order. */
export const StoricoStatoOrdine = {
  id: 'fF4+XvAUCm0kCY8mlyErEw==',
  name: 'StoricoStatoOrdine',
  fields: [
    { id: 'WeSFfacqCpv8fGTmPTZY4A==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'BNn+PRf9pPifbMNo105SvQ==', name: 'IDOrdineNegozio', datatype: 'id', notn: true },
    { id: 'fDzMvQ0B5ei9wBwdxSPW2Q==', name: 'Stato', datatype: 'vc', maxlen: 1, notn: true },
    { id: 'jPf1ayByPpR5O/vh+7FypA==', name: 'DataOra', datatype: 'dt' },
    { id: 'E3izWFuZiVijgMuby65THg==', name: 'Note', datatype: 'vc', maxlen: 600 },
  ],
  fks: [
    {
      id: 'zkAVJt09qMkdf1SzUNHLvQ==',
      name: 'Fk_StoricoStatoOrdine_OrdineNegozio',
      t: 'OrdineNegozio',
      ur: 'n',
      dr: 'c',
      refs: { 'BNn+PRf9pPifbMNo105SvQ==': 'Codice' }, // IDOrdineNegozio
    },
  ],
} as const satisfies TableDefinition

/** Points that a user earned or spent; their sum is the balance. */
export const PuntoOrdine = {
  id: 'wYuwZZQgPDX/960SUOQZ0A==',
  name: 'PuntoOrdine',
  fields: [
    { id: 'ndECf3nmt6hfK6kxaewh2Q==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'TzZyG1QcDyWiHFylYtcI3g==', name: 'Tipo', datatype: 'vc', maxlen: 2, notn: true }, // vlTipoPunto
    { id: 'FTyd1J/dElGRqbk7fJUq3Q==', name: 'DataOrdine', datatype: 'dt' },
    { id: 'VNZd5k03XLhKc194hn1r+w==', name: 'IDOrdine', datatype: 'id', maxlen: 36 },
    { id: 'OkQbu85dqgBAJPNGB+oIcw==', name: 'IDUtente', datatype: 'id', maxlen: 36, notn: true },
    { id: 'KNoV/E5pwp8kYKzzlWOgAA==', name: 'IDPremio', datatype: 'id', maxlen: 36 },
    { id: 'bLIzdeoXj1gQASdjF6m0BA==', name: 'Punti', datatype: 'i', maxlen: 32, notn: true },
  ],
  fks: [
    {
      id: '3Pbwb2eLuq0BMzM7LKuTpQ==',
      name: 'Fk_PuntoOrdine_Ordine',
      t: 'Ordine',
      ur: 'n',
      dr: 'c',
      refs: { 'VNZd5k03XLhKc194hn1r+w==': 'Codice' }, // IDOrdine
    },
  ],
} as const satisfies TableDefinition
