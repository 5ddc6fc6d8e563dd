// The value lists for the app's data. Their values are stored in the database and sent between phone and cloud, so they
// must never change.

import { valueList } from '../../runtime'

/**
 * The editions of the app: the tenant's code, and in the detail the bundle identifier, which is also the topic of push
 * messages. Each further town needs a line here.
 */
export const vlAppID = valueList({
  Merchant: { v: 'merchant', d: 'app.towndelivery.merchant' },
  Test: { v: 'test', d: 'app.towndelivery.test' },
})

/** Whether the cart can be ordered. If not, the phone number is missing or the address is incomplete. */
export const vlCanOrder = valueList({ Genera: 'A', TelefonoMancante: 'B', IndirizzoIncompleto: 'C' })

/** Kinds of products. */
export const vlTipoAssemblato = valueList({
  Variabile: { v: 'V', n: 'Variabile', id: 'kWsU77l9tlzd6l3dEiuGCA==' },
  Fisso: { v: 'F', id: '7ggKpscLBOQGEDtBShBogA==' },
  Prenotabile: { v: 'P', id: 'pIWLeCMCiiF+Eodm94LkPA==' },
  Multi: { v: 'M', id: 'AHSmgqYLWwhhwCC6k3w1+A==' },
})

export const vlTipoAssemblatoTest = valueList({
  Variabile: { v: 'V', n: 'Variabile', id: 'ur4J3E3B50Y5CK2HFkbIyg==' },
  Fisso: { v: 'F', id: 'QJ5fbb1AnvjB6Rp1ZCwzvw==' },
  Multi: { v: 'M', n: 'Scelta Multipla', id: '4r3/7naUW7VyLDpitYqCjQ==' },
})

/** The users that a push campaign reaches. */
export const vlDestinatarioNotifica = valueList({
  Tutti: { v: 1, n: 'Tutti i dispositivi salvati' },
  Loggati: { v: 2, n: 'Loggati' },
  Carrello: { v: 3, n: 'Utenti con carrello sul db' },
})

/** States of an order and of each shop's part of it; the detail is the colour of the state's text. */
export const vlStatoOrdine = valueList({
  Nuovo: { v: 'N', n: 'Nuovo', d: '#ffcc00', id: 'fejWzpARGH1z0CqKwH1yFw==' },
  InLavorazione: { v: 'L', n: 'In lavorazione', d: '#ff8100', id: 'SqhE+ppFOIkcJfP9zw8hkw==' },
  Spedito: { v: 'S', n: 'Spedito', d: '#ff4700', id: 'daYgVqosYCEFHVb0/Eijqw==' },
  Chiuso: { v: 'C', n: 'Chiuso', d: '#64a338', id: '1596HbwqFI5VVJO5szF77g==' },
  ErrorePagamento: { v: 'E', n: 'Errore pagamento', d: '#cc0000', id: 'cg/46axobzGrTpeOoNeubw==' },
  PrenotazioneAperta: { v: 'P', n: 'Prenotazione Aperta', d: '#ffcc00', id: 'zM+goJ+1RjmdhzxXZEWw3A==' },
  PrenotazioneAccettata: { v: 'A', n: 'Pren. Accettata', d: '#64a338', id: 'vR1N2oAXYGmzP5hqQJevow==' },
  PrenotazioneRifiutata: { v: 'R', n: 'Pren. Rifiutata', d: '#cc0000', id: 'fh8URkV/fyrA/GYM9wTYXQ==' },
})

/** The folder for the pictures of each kind of record. */
export const vlPathFiles = valueList({
  Appl: 'App/',
  CatNegozio: 'CategoriaNegozio/',
  Negozio: 'Negozio/',
  CatProdotto: 'CategoriaProdotto/',
  Prodotto: 'Prodotto/',
  News: 'News/',
  Offerta: 'Offerta/',
  Notifica: 'Notifica/',
  Premio: 'Premi/',
  Banner: 'Banner/',
})

export const vlRuolo = valueList({ Cliente: 1, Esercente: 2, SubAgente: 5, GestoreApp: 3, Admin: 4 })

/** The screen that has opened the map and gets the address. */
export const vlView = valueList({
  Appl: 1,
  Negozio: 2,
  Cliente: 3,
  Registrazione: 4,
  Carrello: 5,
  Splash: 6,
})

/** How an order reaches the customer; the detail is the icon class. */
export const vlTipoConsegna = valueList({
  Domicilio: { v: 1, n: 'Consegna a Domicilio', d: 'vyk-camion', id: 'NOVLftburMhca4QYZvhW4w==' },
  Asporto: { v: 2, n: 'Ritiro al negozio (take away)', d: 'vyk-bag', id: 'nApcHbPULZPYQ0RiBxob9Q==' },
  Prenotazione: { v: 3, n: 'Prenotazione', d: 'vyk-prenotazione', id: 'LxDkYiPk4jPZ0RC8WKJDow==' },
})

/** Messages of the screens. The value is the message, and the text is its title. */
export const vlMessage = valueList({
  SalvataggioEseguito: {
    v: 'Salvataggio eseguito',
    n: 'Salvataggio eseguito',
    id: 'cE93ejlNGRjor9eWeIy5sg==',
  },
  ErroreSave: {
    v: 'Si è verificato un errore durante il salvataggio<br>Ricontrolla i campi inseriti o mancanti.',
    n: 'Errore durante il salvataggio',
    id: '/2TtZqbonLoKCP3ZzGQbBQ==',
  },
  ErroreInatteso: {
    v: 'Si è verificato un errore inatteso',
    n: 'Errore Inatteso',
    id: '0tzy4L6pFnuElirZpRcscQ==',
  },
  SalvataggioInCorso: {
    v: 'Salvataggio in corso...',
    n: 'Salvataggio in corso...',
    id: 'Vk+E4Mhgpig4oUFUMJZ2ZA==',
  },
})

export const vlViewCategoria = valueList({ Negozio: 1, Prodotto: 2 })

/** What opens when the user taps a banner, a news item, a campaign or an offer. */
export const vlTipoCollegamento = valueList({
  UrlEsterno: { v: 1, n: 'Url esterno\n' },
  SezioneInterna: { v: 2, n: 'Sezione interna\n' },
  Prodotto: { v: 3, n: 'Prodotto' },
  Negozio: { v: 4, n: 'Negozio' },
  CategoriaProdotto: { v: 5, n: 'Categoria prodotto' },
})

export const vlTipoCarrello = valueList({ Ospite: 1, Utente: 2 })

export const vlGenere = valueList({
  Maschio: { v: 'M', n: 'Maschio', id: '3/jSNGVDxA+e/Ld00xD4Eg==' },
  Femmina: { v: 'F', n: 'Femmina', id: 'QL4ArMQQjgzTnHnJmsvvCA==' },
  Altro: { v: 'A', n: 'Altro', id: 'ejkOar9UF6qfRbUPL3KPvQ==' },
})

/** Kinds of mails about an account. */
export const vlTipoEmail = valueList({
  Registrazione: '1',
  ResetPassword: '2',
  RichiestaAdesione: '3',
  Ordine: '4',
  PasswordDimenticata: '5',
})

/** Sections of the app that a link of kind `SezioneInterna` opens. */
export const vlSezioniApp = valueList({
  AttivitaCommerciali: { v: 'Negozi', n: 'Attivita commerciali' },
  OrariConsegne: { v: 'Orari', n: 'Orari consegna' },
  Contatti: 'Contatti',
  Info: 'Info',
  News: 'News',
  Condividi: 'Condividi',
  Coupon: 'Coupon',
  Login: 'Login',
  Registrazione: 'Registrazione',
})

export const vlTipoLogin = valueList({ Standard: { v: 1, n: 'Standard' }, Facebook: 2 })

/** Whose orders a query returns. */
export const vlTipoWhere = valueList({ Utente: 'U', SubAgente: 'S', Negozio: 'N' })

/**
 * Kinds of entries in a customer's points: earned with an order, spent on a reward, or brought along at the
 * registration.
 */
export const vlTipoPunto = valueList({ Punto: 'PU', Premio: 'PR', Saldo: 'SP' })

/** Whether a coupon's value is an amount or a percentage. The detail is the unit. */
export const vlTipoCoupon = valueList({
  Importo: { v: 1, n: 'Importo', d: '€' },
  Percentuale: { v: 2, d: '%' },
})

export const vlDestinatarioCoupon = valueList({ Tutti: 1, Utente: 2 })

/** Result codes of the delivery-dispatch service. */
export const vlTookanEsito = valueList({
  PARAMETER_MISSING: { v: 100, n: 'Parametri mancanti - 100', s: '#cc0000' },
  INVALID_KEY: { v: 101, n: 'Chiave non valida - 101', s: '#cc0000' },
  ACTION_COMPLETE: { v: 200, n: 'Inviato correttamente - 200', s: '#00cc00' },
  SHOW_ERROR_MESSAGE: { v: 201, n: 'Errore - 201', s: '#cc0000' },
  ERROR_IN_EXECUTION: { v: 404, n: "Errore nell'esecuzione - 404", s: '#cc0000' },
})

/** Whether a coupon can be used once or several times. */
export const vlTipoUtilizzo = valueList({
  SolaVolta: { v: 1, n: 'Una sola volta' },
  Continuativo: { v: 2, n: 'Continuativo' },
})

/** Where an entry of the app's diary comes from. */
export const vlTipoLog = valueList({ ServerSession: 1, Web: 2, App: 3, Library: 4 })
