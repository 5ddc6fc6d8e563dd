// The mails about an account: its welcome by role, a new password, and a forgotten one.

import { htmlEscape } from '../../../common/texts'
import type { Session } from '../../../runtime'
import { MailError } from '../../../runtime/cloud'
import { sendEmail } from '../../mail/sendEmail.cloud'
import { vlRuolo, vlTipoLogin } from '../../valueLists/app'
import { Negozio } from '../shops/negozio'
import { Appl } from '../tenants/appl'
import { temporaryPassword } from './accedi.cloud'
import { Esercente } from './esercente'
import { SubAgente } from './subAgente'
import type { Utente } from './utente'

/** What the mails say about a person, made safe for HTML. */
interface Names {
  readonly app: string
  readonly username: string
  /** Only given when the cloud has made the password. Whoever has typed one knows it. */
  readonly password: string | undefined
  /** The shop or the agency that somebody works for. */
  readonly employer: string
  readonly playStore: string
  readonly appleStore: string
  readonly portal: string
  readonly isFacebook: boolean
}

const credentials = (where: string, { username, password }: Names): string =>
  `Di seguito le credenziali per effettuare il login${where}:<br>Username: <b>${username}</b><br>` +
  (password ? `Password: <b>${password}</b><br>` : '')

/** The text of the welcome mail for each role. */
const WELCOMES: ReadonlyMap<number, (names: Names) => string> = new Map([
  [
    vlRuolo.GestoreApp,
    (names) =>
      `Benvenuto su ${names.app}!!<br><br>Entra nel nostro portale per poter caricare negozi e prodotti!<br><br>` +
      `${credentials('', names)}${names.portal}Saluti dal team di Lunaverde!`,
  ],
  [
    vlRuolo.SubAgente,
    (names) =>
      `Benvenuto su ${names.app}!!<br><br>Sei un SubAgente dell'agenzia ${names.employer}!!<br><br>` +
      `Entra nel nostro portale per poter caricare negozi e prodotti!<br><br>` +
      `${credentials('', names)}${names.portal}Saluti dal team di ${names.app}!`,
  ],
  [
    vlRuolo.Esercente,
    (names) =>
      `Benvenuto su ${names.app}!!<br><br>Il tuo negozio <b>${names.employer}</b> è ora disponibile nel nostro catalogo!<br>` +
      `Entra nel nostro portale per poter caricare i tuoi prodotti!<br><br>` +
      `${credentials('', names)}${names.portal}Buone vendite!!<br>Saluti dal team di ${names.app}!`,
  ],
  [
    vlRuolo.Cliente,
    (names) =>
      `Grazie per esserti registrato su ${names.app}!<br><br>` +
      (names.isFacebook
        ? "Accedi sempre con <b>Facebook</b> per effettuare il login sull'app<br><br>"
        : `${credentials(" sull'app", names)}<br>`) +
      `Scarica la nostra app!<br>Android: <a href="${names.playStore}">Link Play Store</a><br>` +
      `Apple: <a href="${names.appleStore}">Link Apple Store</a><br><br>` +
      `Buono shopping!!<br>Saluti dal team di ${names.app}!`,
  ],
])

export async function sendWelcome(session: Session, user: Utente, drawn?: string): Promise<boolean> {
  const doApp = await appOf(session, user)
  const names = await namesFor(session, user, doApp, drawn)
  return sendEmail(
    session,
    {
      oggetto: `Registrazione su ${doApp?.Nome}`,
      titolo: 'Benvenuto!',
      testo: WELCOMES.get(user.Ruolo ?? 0)?.(names) ?? '',
      destinatario: user.Email ?? '',
    },
    doApp,
  )
}

/** Sends a temporary password, which is valid for an hour or two. No mail ever contains the current one. */
export async function sendForgottenPassword(session: Session, user: Utente): Promise<boolean> {
  return sendPassword(
    session,
    user,
    'Recupero password',
    'Hai richiesto il recupero della password. Quella che trovi qui vale al massimo due ore: accedi e scegline una nuova.',
  )
}

export async function sendNewPassword(session: Session, user: Utente, drawn: string): Promise<boolean> {
  const text = 'Hai richiesto la modifica della password e ne è stata generata una nuova'
  return sendPassword(session, user, 'Modifica password', text, drawn)
}

async function sendPassword(
  session: Session,
  user: Utente,
  subject: string,
  text: string,
  drawn?: string,
): Promise<boolean> {
  const doApp = await appOf(session, user)
  const names = await namesFor(session, user, doApp, drawn ?? (await temporaryPassword(session, user)))
  const mail = {
    oggetto: `${subject} - ${doApp?.Nome}`,
    titolo: `Ciao ${user.Username}!`,
    testo: `${text}<br><br>${credentials(" sull'app", names)}<br>Buono shopping!`,
    destinatario: user.Email ?? '',
  }
  try {
    return await sendEmail(session, mail, doApp)
  } catch (error) {
    // The mail service has refused. The user can ask for another mail.
    if (error instanceof MailError) return false
    throw error
  }
}

function appOf(session: Session, { IDApp }: Utente): Promise<Appl | null> {
  return Appl.loadByKey(session, { Codice: IDApp })
}

async function namesFor(
  session: Session,
  user: Utente,
  doApp: Appl | null,
  password: string | undefined,
): Promise<Names> {
  const { backOfficeUrl, backOfficeLabel } = session.application.cloudServices
  const portal = `Portale: <a href="${htmlEscape(backOfficeUrl)}">${htmlEscape(backOfficeLabel || backOfficeUrl)}</a><br><br>`
  return {
    app: htmlEscape(doApp?.Nome),
    username: htmlEscape(user.Username),
    password: password && htmlEscape(password),
    employer: htmlEscape(await employerOf(session, user)),
    playStore: htmlEscape(doApp?.LinkPlayStore || '-'),
    appleStore: htmlEscape(doApp?.LinkAppleStore || '-'),
    portal,
    isFacebook: user.TipoLogin === vlTipoLogin.Facebook,
  }
}

async function employerOf(session: Session, { Ruolo, IDCodice }: Utente): Promise<string | null | undefined> {
  if (Ruolo === vlRuolo.SubAgente) return (await SubAgente.loadByKey(session, IDCodice))?.NomeAgenzia
  if (Ruolo !== vlRuolo.Esercente) return undefined
  const merchant = await Esercente.loadByKey(session, IDCodice)
  return merchant && (await Negozio.loadByKey(session, merchant.IDNegozio))?.Nome
}
