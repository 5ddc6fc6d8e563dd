// Signs people in with a password. Every refusal has its own text, and after too many failures nobody may try for a
// while.

import { hashPassword, serializeObject, translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { sendsMails } from '../../../runtime/cloud'
import { becomeUser, loginKeyOf } from '../../session/identity.cloud'
import { refusal } from '../../library/esitoFx'
import { limited } from '../../library/limits.cloud'
import { vlRuolo, vlTipoLogin } from '../../valueLists/app'
import { Cliente } from './cliente'
import { Esercente } from './esercente'
import { comparePassword, passwordState } from './password.cloud'
import { normalized, REGISTRATO, REGISTRATO_CON_MAIL } from './profile'
import { Utente } from './utente'
import type { LoginAnswer, Persona, SignedIn } from './utente'

const HOUR = 3_600_000
/**
 * The length of a temporary password. People copy it from a mail by hand, and nobody guesses it in years, however many tries he
 * has.
 */
const TEMPORARY_LENGTH = 14
const TEMPORARY = new RegExp(`^[0-9a-f]{${TEMPORARY_LENGTH}}$`)

export async function accedi(
  session: Session,
  typedName: string,
  password: string,
  ruolo: number | null,
  phoneKey: string,
): Promise<LoginAnswer> {
  const username = normalized(typedName) ?? ''
  const isKnown = phoneKey === (await phoneKeyOf(session, username))
  const attempt = async (): Promise<LoginAnswer> => {
    const user = await findUser(session, { Username: username })
    if (!user && username.includes('@'))
      return refusal(
        "Utente non trovato. Inserisci il tuo username e non l'email: lo trovi nella mail di registrazione.",
      )
    if (!user) return refusal('Utente non trovato')
    // Whoever has forgotten his password is looked for in the trace by his name. It is known here, not only typed.
    if (!session.visitor.user) session.sessionName = `${user.Username}?`
    if (user.TipoLogin === vlTipoLogin.Facebook && user.Ruolo === ruolo)
      return refusal('Eseguire login con Facebook')
    if (!(await knowsPassword(session, user, password))) return refusal('Password non corretta')
    if ((user.Ruolo ?? Infinity) > vlRuolo.Esercente)
      return refusal("Ruolo non abilitato per effettuare il login nell'app")
    return { EsitoBool: true, Testo: '', login: await signIn(session, user) }
  }
  // Somebody who guesses would otherwise keep its owner out for as long as he goes on.
  if (TEMPORARY.test(password.trim())) {
    const user = await findUser(session, { Username: username })
    if (user && (await isTemporary(session, user, password))) return attempt()
  }
  return limited(session, username, attempt, { isKnown })
}

export async function signIn(session: Session, user: Utente): Promise<SignedIn> {
  const username = user.Username ?? ''
  const [persona, loginKey, phoneKey] = await Promise.all([
    personaOf(session, user),
    loginKeyOf(session, user),
    phoneKeyOf(session, username),
  ])
  await becomeUser(session, user)
  return { username, loginKey, phoneKey, persona: serializeObject(persona) }
}

export async function personaOf(session: Session, user: Utente): Promise<Persona> {
  const profile = { Codice: user.IDCodice }
  const isMerchant = user.Ruolo === vlRuolo.Esercente
  return [
    user,
    isMerchant ? await Esercente.loadByKey(session, profile) : await Cliente.loadByKey(session, profile),
  ]
}

/** Signs in somebody who has just registered, and greets him. In a town without a mail service no welcome can leave. */
export async function signInFirst(session: Session, user: Utente): Promise<LoginAnswer> {
  const login = await signIn(session, user)
  const text = sendsMails(session.application.cloudServices) ? REGISTRATO_CON_MAIL : REGISTRATO
  return { EsitoBool: true, Testo: translatorOf(session)(text), login }
}

function phoneKeyOf({ application, appAttiva }: Session, username: string): Promise<string> {
  return hashPassword(
    `phone of ${normalized(username)} ${appAttiva?.Codice}`,
    application.cloudServices.cipherKey,
  )
}

/** The only login of the tenant with these values. Nothing when there are two. */
export async function findUser(
  session: Session,
  values: { Username: string } | { Email: string },
): Promise<Utente | undefined> {
  const IDApp = session.appAttiva?.Codice
  if (!IDApp) return undefined
  const users = await Utente.loadCollection(session, { IDApp, ...values })
  return users.length === 1 ? [...users][0] : undefined
}

/** Whether it is the stored password, or a temporary one. */
export async function knowsPassword(session: Session, user: Utente, password: string): Promise<boolean> {
  const { cipherKey } = session.application.cloudServices
  return (await comparePassword(password, user.Pwd, cipherKey)) || isTemporary(session, user, password)
}

/** Those of this hour and the last count. */
async function isTemporary(session: Session, user: Utente, password: string): Promise<boolean> {
  const temporary = await Promise.all([0, 1].map((hours) => temporaryPassword(session, user, hours)))
  return temporary.includes(password.trim())
}

/**
 * A password for the mail to somebody who has forgotten his own. It isn't stored, so nobody can lock others out by
 * asking for one.
 */
export async function temporaryPassword(
  { application }: Session,
  user: Utente,
  hoursAgo = 0,
): Promise<string> {
  const hour = Math.floor(Date.now() / HOUR) - hoursAgo
  const digest = await hashPassword(
    `${user.Codice} ${passwordState(user)} ${hour}`,
    application.cloudServices.cipherKey,
    'hex',
  )
  return digest.slice(0, TEMPORARY_LENGTH).toLowerCase()
}
