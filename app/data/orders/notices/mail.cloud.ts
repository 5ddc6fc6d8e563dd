// Sends the mails about an order, and tells the town when one can't be sent. The outcome of each mail is stored
// (`EsitoMail`, `EsitoEmailPrenotazione`). It is null before the first try, empty while another try is due, and
// otherwise the mail service's status.

import { htmlEscape } from '../../../../common/texts'
import { op, source, translatorOf, value } from '../../../../runtime'
import type { QueryToken, Session, Translate } from '../../../../runtime'
import { cloudOf, Mailer, MailError } from '../../../../runtime/cloud'
import * as tables from '../../../tables/orderTables'
import { inItalian } from '../../../library/translation'
import { logoAddress, sendEmail } from '../../../mail/sendEmail.cloud'
import { fillPlaces, fillTemplate } from '../../../mail/templates.cloud'
import { vlStatoOrdine, vlTipoLog } from '../../../valueLists/app'
import { vlSendGridStatusCode } from '../../../valueLists/makerLibrary'
import { patiently } from '../../base/patiently.cloud'
import { writeColumns } from '../../base/writeColumns.cloud'
import type { Negozio } from '../../shops/negozio'
import type { Appl } from '../../tenants/appl'
import { AppTesto } from '../../tenants/appTesto'
import { scriviLog } from '../../tenants/scriviLog.cloud'
import type { Ordine } from '../ordine'
import type { OrdineNegozio } from '../ordineNegozio'
import { fullName, valuesOf, labelled, saidTo } from './mailBody'
import { openDossier } from './dossier.cloud'
import type { Dossier, ShopPart } from './dossier.cloud'
import { reachesCustomer } from './mailsOfDay.cloud'
import {
  ORDINE_AL_CLIENTE,
  ORDINE_AL_NEGOZIO,
  PRENOTAZIONE_AL_CLIENTE,
  PRENOTAZIONE_AL_NEGOZIO,
  RISPOSTA_AL_CLIENTE,
} from './orderMails'
import type { OrderMail } from './orderMails'

export async function mailCustomer(session: Session, dossier: Dossier): Promise<void> {
  const { ordine, parts } = dossier
  if (ordine.EsitoMail) return
  const mail = parts[0]?.parte.Prenotazione ? PRENOTAZIONE_AL_CLIENTE : ORDINE_AL_CLIENTE
  const { EsitoMail: known } = source(tables.Ordine)
  const esito = await sendLetter(session, dossier, { mail }, (EsitoMail) =>
    writeColumns(session, tables.Ordine, ordine.Codice, { EsitoMail }, ...ifItCounts(EsitoMail, known)),
  )
  if (isLastTry(esito) || ordine.EsitoMail === null)
    await segnalaEmailNonInviata(session, dossier, esito, ' al cliente')
}

export async function mailShop(session: Session, dossier: Dossier, reader: ShopPart): Promise<void> {
  const { parte } = reader
  if (parte.EsitoMail) return
  const mail = parte.Prenotazione ? PRENOTAZIONE_AL_NEGOZIO : ORDINE_AL_NEGOZIO
  const esito = await sendLetter(session, dossier, { mail, reader }, async (EsitoMail) => {
    if (EsitoMail) await writeColumns(session, tables.OrdineNegozio, parte.Codice, { EsitoMail })
  })
  if (isLastTry(esito) || parte.EsitoMail === null)
    await segnalaEmailNonInviata(session, dossier, esito, " all'esercente")
}

/** `answer`: the shop's answer in the words that the customer reads. */
export async function mailAnswer(
  session: Session,
  dossier: Dossier,
  parte: OrdineNegozio,
  answer: string,
): Promise<void> {
  const { Codice, Stato, EsitoEmailPrenotazione: prima } = parte
  const message = reasonOf(parte)
  const { Stato: now, EsitoEmailPrenotazione: known } = source(tables.OrdineNegozio)
  // The outcome only counts if the shop hasn't changed its answer meanwhile.
  const isSame = op('=', now, value(Stato))
  const letter = { mail: RISPOSTA_AL_CLIENTE, answer, message }
  const esito = await sendLetter(session, dossier, letter, (EsitoEmailPrenotazione) => {
    const conditions = [isSame, ...ifItCounts(EsitoEmailPrenotazione, known)]
    return writeColumns(session, tables.OrdineNegozio, Codice, { EsitoEmailPrenotazione }, ...conditions)
  })
  if (isLastTry(esito) || prima === null) await segnalaEmailNonInviata(session, dossier, esito, ' al cliente')
}

/** Why the shop has refused a reservation. It may have accepted it since. */
export function reasonOf({ Stato, MsgPrenotazioneRifiutata }: OrdineNegozio): string | null {
  return Stato === vlStatoOrdine.PrenotazioneRifiutata ? MsgPrenotazioneRifiutata : null
}

interface Letter {
  readonly mail: OrderMail
  readonly reader?: ShopPart
  /** The shop's answer to a reservation. */
  readonly answer?: string
  readonly message?: string | null
  /** The greeting is left to whoever sends the mail. */
  readonly isOpen?: boolean
}

/** That another try is due doesn't count any more once another process has sent the mail. */
function ifItCounts(outcome: string, known: QueryToken): QueryToken[] {
  return outcome ? [] : [op('is null', known)]
}

/**
 * Gives the mail service's status, which is empty when nobody can tell whether the mail has been sent. `note`: stores the
 * outcome.
 */
async function sendLetter(
  session: Session,
  dossier: Dossier,
  letter: Letter,
  note: (outcome: string) => Promise<unknown>,
): Promise<string> {
  const { ordine, app, cliente } = dossier
  const { mail, reader } = letter
  const isCliente = mail.recipient === 'cliente'
  const nome = `${app.Codice} - #${ordine.Numero} [${cliente?.Username ?? 'no-cli'}]`
  const oggetto = `${isCliente ? 'sendEmailCliente()' : 'sendEmailEsercente()'} ${nome}`
  const mailer = new Mailer({ application: cloudOf(session) })
  mailer.fromName = app.Nome ?? ''
  mailer.from = session.application.cloudServices.mailSender
  mailer.subject = `${translatorFor(session, letter)(mail.subject)}${ordine.Numero} [${cliente?.Username ?? ''}] - ${app.Nome}`
  addressTo(
    mailer,
    session,
    isCliente
      ? [(await reachesCustomer(session, ordine)) ? cliente?.Email : null, app.Email, app.EmailCC]
      : [reader?.negozio?.Email, app.Email],
  )
  mailer.htmlBody = await composeLetter(session, dossier, letter)
  // Until here it may have taken long. Whoever has the lock now sends this mail.
  if (!dossier.isHeld()) throw new Error('The connection to the database was lost before the mail')
  let esito: string
  let entry: [subject: string, text: string]
  try {
    const answer = await mailer.send()
    esito = String(answer.statusCode)
    entry = [`B-SEND - ${oggetto}`, JSON.stringify(answer)]
  } catch (error) {
    if (!(error instanceof MailError)) throw error
    esito = error.statusCode ? String(error.statusCode) : ''
    entry = [`${isCliente ? 'B-EX' : 'EX'} - ${oggetto}`, `ex: ${error.message}`]
  }
  // The mail would leave again without its outcome, so that doesn't wait for the diary.
  await Promise.all([
    patiently(session, () => note(isLastTry(esito) ? esito : '')),
    scriviLog(session, vlTipoLog.Library, ...entry),
  ])
  return esito
}

/**
 * `people`: addresses for the recipient, the copy and the hidden copy. Empty ones are skipped, so the first address is
 * always the recipient's.
 */
function addressTo(mailer: Mailer, { application }: Session, people: (string | null | undefined)[]): void {
  const testers = application.cloudServices.mailTestRecipients
  const [to, cc, bcc] = (testers ? testers.split(/\s+/) : people).filter(Boolean)
  if (to) mailer.addTO(to)
  if (cc) mailer.addCC(cc)
  if (bcc) mailer.addBCC(bcc)
}

export async function composeLetter(session: Session, dossier: Dossier, letter: Letter): Promise<string> {
  const { mail, reader, message } = letter
  const { app, ownOrdine } = dossier
  const { template } = mail
  const ordine = (reader && ownOrdine) ?? dossier.ordine
  const logo = logoAddress(session, app)
  const translate = translatorFor(session, letter)
  const valori = {
    ...valuesOf({ ...dossier, ordine, template, reader, translate }),
    ...(letter.isOpen ? {} : { benvenuto: greetingOf(session, dossier, letter) }),
    esitoRichiesta: labelled(translate({ t: "Messaggio dell'esercente:" }), message),
    lingua: (!reader && session.langCode) || 'it',
    logoNegozio: logo,
    imageUrl: logo,
  }
  const testi = reader ? null : await textsOf(session, app.Codice)
  // The town's own texts contain markup and places to fill.
  const testo = (text: string | null | undefined): string => fillPlaces(text ?? '', valori)
  const places = {
    ...valori,
    testoApertura: template === 'emailEsitoPrenotazione' ? '' : testo(testi?.MailOrdineInizio),
    testoChiusura: testo(testi?.MailOrderFine),
  }
  return fillTemplate(session, template, places, translate)
}

function greetingOf(session: Session, { cliente }: Dossier, letter: Letter): string {
  const { mail, reader, answer } = letter
  const translate = translatorFor(session, letter)
  const nome = htmlEscape(saidTo(reader, fullName(cliente?.Cognome, cliente?.Nome)))
  const frase = mail.sentence ? `,<br>${translate(mail.sentence, { esito: answer })}` : ''
  return translate(mail.greeting) + nome + frase
}

/** Shops read Italian, whatever their customer does. */
function translatorFor(session: Session, { reader }: Letter): Translate {
  return reader ? inItalian : translatorOf(session)
}

/** The texts in the reader's language, or else in the town's. */
async function textsOf(session: Session, IDApp: string | null): Promise<AppTesto | undefined> {
  const testi = [...(await AppTesto.loadCollection(session, { IDApp }))]
  const languages = [session.utente?.IDLinguaApp, session.appAttiva?.IDLinguaDefault]
  return languages
    .map((language) => testi.find(({ IDLingua }) => IDLingua === language))
    .find((testo) => testo !== undefined)
}

function isTaken(esito: string | null): boolean {
  return esito === vlSendGridStatusCode.Ok || esito === vlSendGridStatusCode.Accepted
}

/** Whether another try makes no sense. A service that is down or overloaded may take the mail the next time. */
function isLastTry(esito: string): boolean {
  return esito !== '' && esito !== vlSendGridStatusCode.TooManyRequests && !esito.startsWith('5')
}

/** Tells the town that a mail wasn't sent, so that it can call the recipient. */
async function segnalaEmailNonInviata(
  session: Session,
  { ordine, app }: Dossier,
  esito: string,
  aChi: string,
): Promise<void> {
  if (isTaken(esito)) return
  const errore = vlSendGridStatusCode.getText(esito) || 'Verificare i log'
  const numero = `${ordine.Numero}${aChi}`
  await mailTown(
    session,
    app,
    `Esito email ordine #${numero}`,
    `Non è stato possibile inviare l'email dell'ordine numero #${numero}<br>Errore: ${errore}`,
  )
}

/**
 * Tells the town that the money of an order wasn't taken. The shop may already be preparing it, so somebody must ask
 * for the money. If the shop has its mail, that says that the order is paid, so it is told, too.
 */
export async function reportUntakenMoney(session: Session, ordine: Ordine): Promise<void> {
  const { Numero, EsitoPagTesto } = ordine
  const { app, parts } = await openDossier(session, ordine)
  await mailTown(
    session,
    app,
    `Pagamento ordine #${Numero} non riuscito`,
    `Non è stato possibile incassare l'importo dell'ordine numero #${Numero}<br>Errore: ${htmlEscape(EsitoPagTesto ?? '')}`,
    parts.flatMap(({ parte, negozio }) => (isTaken(parte.EsitoMail) && negozio?.Email) || []),
  )
}

/** Tells the town that perhaps no courier comes for an order, so that it can look at the service and send one. */
export async function reportMissingRider(
  session: Session,
  { Numero }: Ordine,
  negozio: Negozio,
  errore: string,
): Promise<void> {
  await mailTown(
    session,
    session.appAttiva!,
    `Corriere ordine #${Numero} da verificare`,
    `Non è certo che un corriere ritiri l'ordine numero #${Numero} presso ${htmlEscape(negozio.Nome ?? '')}. Verificare nel servizio dei corrieri<br>Errore: ${htmlEscape(errore)}`,
  )
}

async function mailTown(
  session: Session,
  app: Appl,
  oggetto: string,
  testo: string,
  shops: readonly string[] = [],
): Promise<void> {
  const { mailAlerts, mailTestRecipients } = session.application.cloudServices
  const bcc = [...mailAlerts.split(/\s+/).filter(Boolean), ...(mailTestRecipients ? [] : shops)]
  const destinatario = app.Email ?? ''
  try {
    await sendEmail(session, { oggetto, titolo: 'Attenzione!', testo, destinatario, bcc }, app)
  } catch (error) {
    // A town without a right address can't be told. The log has the refusal, and the shop gets its own mail all the same.
    if (!(error instanceof MailError) || !isLastTry(String(error.statusCode ?? ''))) throw error
  }
}
