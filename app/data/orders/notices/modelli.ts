// The five mails about an order: who gets each of them, and how it begins.

import type { TranslatableText } from '../../../../common/texts'
import type { MailTemplate } from '../../../mail/templates.cloud'

export interface Modello {
  readonly template: Exclude<MailTemplate, 'templateEmailUtente'>
  readonly destinatario: 'cliente' | 'negozio'
  /** The subject. The order's number, the customer and the town are added to it. */
  readonly oggetto: TranslatableText
  /** The greeting. The customer's name is added to it. */
  readonly saluto: TranslatableText
  /** Markup that gets a line of its own. */
  readonly frase?: TranslatableText
}

export const ORDINE_AL_CLIENTE: Modello = {
  template: 'emailOrdine',
  destinatario: 'cliente',
  oggetto: { id: '68p/q/ae4BDG/8xY6cNwvQ==', t: 'Ordine #' },
  saluto: { id: '7oyW805SJKY/nqB1rLuZBQ==', t: 'Gentile ' },
  frase: { id: 'bTdYGC74fcnpeGCkAMPx7Q==', t: 'La ringraziamo per il Suo ordine<br>' },
}
export const ORDINE_AL_NEGOZIO: Modello = {
  template: 'emailOrdine',
  destinatario: 'negozio',
  oggetto: { id: 'eK493yvMr+4MkUG30351MA==', t: 'Ordine #' },
  saluto: { id: 'HyecBgk9haNI7TwBLSqhtQ==', t: 'Ha ricevuto un ordine da ' },
}
export const PRENOTAZIONE_AL_CLIENTE: Modello = {
  template: 'emailOrdinePrenotazione',
  destinatario: 'cliente',
  oggetto: { id: 'y5vwptNUIO3ATUyr4Vp+Nw==', t: 'Ordine #' },
  saluto: { id: '+K/zPg9nrD3rlOB2jfmLjQ==', t: 'Gentile ' },
  frase: {
    id: '1ODpnWwBjz9iZtWTFShXpw==',
    t: 'La ringraziamo per la Sua richiesta di prenotazione<br>',
  },
}
export const PRENOTAZIONE_AL_NEGOZIO: Modello = {
  template: 'emailOrdinePrenotazione',
  destinatario: 'negozio',
  oggetto: { id: 'QxPa40Bejg5yp/xUheruGA==', t: 'Ordine #' },
  saluto: { id: 'ODhHSrBbrlPgYXLpTX18HA==', t: 'Ha ricevuto una richiesta di prenotazione da ' },
}
export const RISPOSTA_AL_CLIENTE: Modello = {
  template: 'emailEsitoPrenotazione',
  destinatario: 'cliente',
  oggetto: { id: '8pjz/74ru/9Ot8GneaiiZA==', t: 'Esito prenotazione #' },
  saluto: { id: 'W2fZAC2HCBUisV6E6N88ZQ==', t: 'Gentile ' },
  frase: {
    id: '5lUHxnidxEUYLmqPWr3YZw==',
    t: "La tua richiesta è satata <b>@esito</b> dall'esercente",
  },
}
