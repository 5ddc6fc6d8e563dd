// The five mails about an order: who gets each of them, and how it begins.

import type { TranslatableText } from '../../../../common/texts'
import type { MailTemplate } from '../../../mail/templates.cloud'

export interface OrderMail {
  readonly template: Exclude<MailTemplate, 'templateEmailUtente'>
  readonly recipient: 'cliente' | 'negozio'
  /** The subject. The order's number, the customer and the town are added to it. */
  readonly subject: TranslatableText
  /** The greeting. The customer's name is added to it. */
  readonly greeting: TranslatableText
  /** Markup that gets a line of its own. */
  readonly sentence?: TranslatableText
}

export const ORDINE_AL_CLIENTE: OrderMail = {
  template: 'emailOrdine',
  recipient: 'cliente',
  subject: { id: '68p/q/ae4BDG/8xY6cNwvQ==', t: 'Ordine #' },
  greeting: { id: '7oyW805SJKY/nqB1rLuZBQ==', t: 'Gentile ' },
  sentence: { id: 'bTdYGC74fcnpeGCkAMPx7Q==', t: 'La ringraziamo per il Suo ordine<br>' },
}
export const ORDINE_AL_NEGOZIO: OrderMail = {
  template: 'emailOrdine',
  recipient: 'negozio',
  subject: { id: 'eK493yvMr+4MkUG30351MA==', t: 'Ordine #' },
  greeting: { id: 'HyecBgk9haNI7TwBLSqhtQ==', t: 'Ha ricevuto un ordine da ' },
}
export const PRENOTAZIONE_AL_CLIENTE: OrderMail = {
  template: 'emailOrdinePrenotazione',
  recipient: 'cliente',
  subject: { id: 'y5vwptNUIO3ATUyr4Vp+Nw==', t: 'Ordine #' },
  greeting: { id: '+K/zPg9nrD3rlOB2jfmLjQ==', t: 'Gentile ' },
  sentence: {
    id: '1ODpnWwBjz9iZtWTFShXpw==',
    t: 'La ringraziamo per la Sua richiesta di prenotazione<br>',
  },
}
export const PRENOTAZIONE_AL_NEGOZIO: OrderMail = {
  template: 'emailOrdinePrenotazione',
  recipient: 'negozio',
  subject: { id: 'QxPa40Bejg5yp/xUheruGA==', t: 'Ordine #' },
  greeting: { id: 'ODhHSrBbrlPgYXLpTX18HA==', t: 'Ha ricevuto una richiesta di prenotazione da ' },
}
export const RISPOSTA_AL_CLIENTE: OrderMail = {
  template: 'emailEsitoPrenotazione',
  recipient: 'cliente',
  subject: { id: '8pjz/74ru/9Ot8GneaiiZA==', t: 'Esito prenotazione #' },
  greeting: { id: 'W2fZAC2HCBUisV6E6N88ZQ==', t: 'Gentile ' },
  sentence: {
    id: '5lUHxnidxEUYLmqPWr3YZw==',
    t: "La tua richiesta è stata <b>@esito</b> dall'esercente",
  },
}
