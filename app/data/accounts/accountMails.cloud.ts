// The mails about an account: its welcome by role, a new password, and a forgotten one.

import { htmlEscape } from '../../../common/texts'
import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { MailError } from '../../../runtime/cloud'
import { sendEmail } from '../../mail/sendEmail.cloud'
import { setLanguage } from '../../session/identity.cloud'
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
  readonly employer?: string
  readonly playStore: string
  readonly appleStore: string
  readonly portal: string
  readonly isFacebook: boolean
}

type Letter = (say: Say, names: Names) => string

/** A sentence in the reader's language, with the names that it mentions. */
type Say = (sentence: string) => string

const credentials = (introduction: string, say: Say, { password }: Names): string =>
  `${say(introduction)}<br>${say('Username: <b>@username</b>')}<br>` +
  (password ? `${say('Password: <b>@password</b>')}<br>` : '')

const LOGIN_APP = "Di seguito le credenziali per effettuare il login sull'app:"
const LOGIN_PORTALE = 'Di seguito le credenziali per effettuare il login:'
const portal = (say: Say, names: Names): string =>
  `${credentials(LOGIN_PORTALE, say, names)}${say('Portale:')} ${names.portal}<br><br>`

/** The text of the welcome mail for each role. */
const WELCOMES: ReadonlyMap<number, Letter> = new Map([
  [
    vlRuolo.GestoreApp,
    (say, names) =>
      `${say('Benvenuto su @app!!')}<br><br>` +
      `${say('Entra nel nostro portale per poter caricare negozi e prodotti!')}<br><br>` +
      `${portal(say, names)}${say('Saluti dal team di Lunaverde!')}`,
  ],
  [
    vlRuolo.SubAgente,
    (say, names) =>
      `${say('Benvenuto su @app!!')}<br><br>${say("Sei un SubAgente dell'agenzia @employer!!")}<br><br>` +
      `${say('Entra nel nostro portale per poter caricare negozi e prodotti!')}<br><br>` +
      `${portal(say, names)}${say('Saluti dal team di @app!')}`,
  ],
  [
    vlRuolo.Esercente,
    (say, names) =>
      `${say('Benvenuto su @app!!')}<br><br>` +
      `${say('Il tuo negozio <b>@employer</b> è ora disponibile nel nostro catalogo!')}<br>` +
      `${say('Entra nel nostro portale per poter caricare i tuoi prodotti!')}<br><br>` +
      `${portal(say, names)}${say('Buone vendite!!')}<br>${say('Saluti dal team di @app!')}`,
  ],
  [
    vlRuolo.Cliente,
    (say, names) =>
      `${say('Grazie per esserti registrato su @app!')}<br><br>` +
      (names.isFacebook
        ? `${say("Accedi sempre con <b>Facebook</b> per effettuare il login sull'app")}<br><br>`
        : `${credentials(LOGIN_APP, say, names)}<br>`) +
      `${say('Scarica la nostra app!')}<br>Android: <a href="${names.playStore}">Link Play Store</a><br>` +
      `Apple: <a href="${names.appleStore}">Link Apple Store</a><br><br>` +
      `${say('Buono shopping!!')}<br>${say('Saluti dal team di @app!')}`,
  ],
])

/** The mail has the language of the login. */
export async function sendWelcome(session: Session, user: Utente, drawn?: string): Promise<boolean> {
  setLanguage(session, user.IDLingua ?? '')
  const doApp = await appOf(session, user)
  const names = {
    ...namesFor(session, user, doApp, drawn),
    employer: htmlEscape(await employerOf(session, user)),
  }
  const translate = translatorOf(session)
  return sendEmail(
    session,
    {
      oggetto: translate({ t: 'Registrazione su @app' }, { app: doApp.Nome }),
      titolo: translate({ t: 'Benvenuto!' }),
      testo: WELCOMES.get(user.Ruolo ?? 0)?.(speakerFor(session, names), names) ?? '',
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
  const names = namesFor(session, user, doApp, drawn ?? (await temporaryPassword(session, user)))
  const say = speakerFor(session, names)
  const translate = translatorOf(session)
  const mail = {
    oggetto: `${translate({ t: subject })} - ${doApp.Nome}`,
    titolo: translate({ t: 'Ciao @username!' }, { username: user.Username }),
    testo: `${say(text)}<br><br>${credentials(LOGIN_APP, say, names)}<br>${say('Buono shopping!')}`,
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

function speakerFor(session: Session, { app, username, password, employer }: Names): Say {
  const translate = translatorOf(session)
  return (sentence) => translate({ t: sentence }, { app, username, password, employer })
}

async function appOf(session: Session, { IDApp }: Utente): Promise<Appl> {
  const app = await Appl.loadByKey(session, { Codice: IDApp })
  if (!app) throw new Error('The login has lost its app')
  return app
}

function namesFor(session: Session, user: Utente, doApp: Appl, password: string | undefined): Names {
  const { backOfficeUrl, backOfficeLabel } = session.application.cloudServices
  const portal = `<a href="${htmlEscape(backOfficeUrl)}">${htmlEscape(backOfficeLabel || backOfficeUrl)}</a>`
  return {
    app: htmlEscape(doApp.Nome),
    username: htmlEscape(user.Username),
    password: password && htmlEscape(password),
    playStore: htmlEscape(doApp.LinkPlayStore || '-'),
    appleStore: htmlEscape(doApp.LinkAppleStore || '-'),
    portal,
    isFacebook: user.TipoLogin === vlTipoLogin.Facebook,
  }
}

/** Fails where the agency or the shop isn't there yet: the mail would welcome somebody to nothing. */
async function employerOf(session: Session, { Ruolo, IDCodice }: Utente): Promise<string | null> {
  if (Ruolo !== vlRuolo.SubAgente && Ruolo !== vlRuolo.Esercente) return null
  if (Ruolo === vlRuolo.SubAgente) {
    const agent = await SubAgente.loadByKey(session, IDCodice)
    if (agent) return agent.NomeAgenzia
  } else {
    const merchant = await Esercente.loadByKey(session, IDCodice)
    const shop = merchant && (await Negozio.loadByKey(session, merchant.IDNegozio))
    if (shop) return shop.Nome
  }
  throw new Error('The login has no shop or agency')
}
