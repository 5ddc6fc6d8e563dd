// The value lists that both screens and data classes use.

import { valueList } from '../../runtime'

/** Patterns of the date formatter. */
export const vlDateFormat = valueList({
  Data: 'DD/MM/YYYY',
  DataOra: 'DD/MM/YYYY HH:mm',
  Ora: 'HH:mm',
  DDGennaioYYYY: 'DD MMMM YYYY',
  DDGenYYYY: 'DD MMM YYYY',
  DataOraSec: 'DD/MM/YYYY HH:mm:ss',
})

/** Ways to write minutes. The text is an example. */
export const vlMinuteFormat = valueList({
  hmin: { v: 'hmin', n: '3h 20min' },
  oremin: { v: 'oremin', n: '3ore 20min' },
})

/** Units of the difference between two dates. */
export const vlDatePart = valueList({ secondi: 'seconds', minuti: 'minutes' })

/** Kinds of entries in a trace file. */
export const vlTypeReq = valueList({ Log: 'l', Query: 'r', RisultatoQr: 'rs', Error: 'x' })

const SENT = '#00cc00'
const REFUSED = '#cc0000'
const SERVICE_FAILED = '#ff6600'

/** Answers of the mail service, as orders store them. The text explains a failure to the town. */
export const vlSendGridStatusCode = valueList({
  Ok: {
    v: '200',
    n: 'Your message is valid, but it is not queued to be delivered. †',
    d: 'OK',
    s: SENT,
  },
  Accepted: {
    v: '202',
    n: 'Your message is both valid, and queued to be delivered.\n',
    d: 'Accepted',
    s: SENT,
  },
  BadRequest: { v: '400', d: 'Bad request', s: REFUSED },
  Unauthorized: {
    v: '401',
    n: 'You do not have authorization to make the request.',
    d: 'Unauthorized',
    s: REFUSED,
  },
  Forbidden: { v: '403', d: 'Forbidden', s: REFUSED },
  NotFound: {
    v: '404',
    n: 'The resource you tried to locate could not be found or does not exist.',
    d: 'Not found',
    s: REFUSED,
  },
  MethodNotAllowed: { v: '405', d: 'Method not Allowed', s: REFUSED },
  PayloadTooLarge: { v: '413', d: 'Payload Too Large', s: REFUSED },
  UnsopportedMediaType: { v: '415', d: 'Unsopported Media Type', s: REFUSED },
  TooManyRequests: {
    v: '429',
    n: 'The number of requests you have made exceeds SendGrid’s rate limitations\n',
    d: 'TooManyRequests',
    s: REFUSED,
  },
  ServerUnavailable: {
    v: '500',
    n: 'An error occurred on a SendGrid server.',
    d: 'Server Unavailable',
    s: SERVICE_FAILED,
  },
  ServiceNotAvailable: {
    v: '503',
    n: 'The SendGrid v3 Web API is not available.',
    d: 'Service not available',
    s: SERVICE_FAILED,
  },
})

/** States of a card payment. */
export const intentStatus = valueList({
  succeeded: 'succeeded',
  requiresAction: 'requires_action',
  requiresConfirmation: 'requires_confirmation',
  requiresCapture: 'requires_capture',
})
