// Signs people in with their login of the social network. Somebody without an account gets one. An account with the
// same mail address is changed to this kind of login.

import { htmlEscape } from '../../../common/texts'
import { hashPassword, translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { findFacebookUser } from '../../../runtime/cloud'
import type { FacebookUser } from '../../../runtime/cloud'
import { refusal } from '../../library/esitoFx'
import { limited } from '../../library/limits.cloud'
import { vlMessage, vlRuolo, vlTipoLogin } from '../../valueLists/app'
import { findUser, signIn, signInFirst } from './accedi.cloud'
import { Cliente } from './cliente'
import { comparePassword, storePassword } from './password.cloud'
import { normalized } from './profile'
import { Utente } from './utente'
import type { LoginAnswer } from './utente'

const SOLO_CLIENTI = { t: 'Il login tramite facebook è abilitato solo per i clienti' }
const SENZA_EMAIL = {
  t: 'Il tuo profilo facebook non ha un indirizzo email.<br>Clicca su "Registrati" per creare un nuovo account.',
}
const USERNAME_USATO = {
  t: 'è un username già utilizzato.<br>Clicca su "Registrati" per creare un nuovo account.',
}

/** The answer's `Testo` greets new customers. */
export async function accediFacebook(session: Session, token: string): Promise<LoginAnswer> {
  // Nobody can guess a token. So each token is counted by itself, and not the failures of others behind the same
  // address.
  return limited(session, `facebook ${token}`, async () => {
    const { application, appAttiva } = session
    const person = await findFacebookUser(application, appAttiva?.FacebookID ?? '', token)
    if (!person) return refusal(vlMessage.ErroreInatteso)
    if (!person.email) return refusal(translatorOf(session)(SENZA_EMAIL))
    const credential = await credentialOf(session, person)
    const user = await findUser(session, { Email: normalized(person.email)! })
    if (!user) return registerByFacebook(session, person, credential)
    if (user.Ruolo !== vlRuolo.Cliente) return refusal(translatorOf(session)(SOLO_CLIENTI))
    await becomeFacebookAccount(session, user, credential)
    return { EsitoBool: true, Testo: '', login: await signIn(session, user) }
  })
}

/** What is stored in place of a password. It never leaves the cloud. */
function credentialOf({ application }: Session, { id }: FacebookUser): Promise<string> {
  return hashPassword(`facebook ${id}`, application.cloudServices.cipherKey)
}

async function becomeFacebookAccount(
  { application }: Session,
  user: Utente,
  credential: string,
): Promise<void> {
  const { cipherKey } = application.cloudServices
  if (await comparePassword(credential, user.Pwd, cipherKey)) return
  user.Pwd = await storePassword(credential, cipherKey)
  user.TipoLogin = vlTipoLogin.Facebook
  if (!(await user.save())) throw new Error(user.getDocErrors())
}

async function registerByFacebook(
  session: Session,
  { name, email, first_name, last_name }: FacebookUser,
  credential: string,
): Promise<LoginAnswer> {
  const translate = translatorOf(session)
  const Username = normalized(name)!
  if (await findUser(session, { Username }))
    return refusal(`<b>${htmlEscape(Username)}</b> ${translate(USERNAME_USATO)}`)
  const cliente = new Cliente(session, {
    Username,
    Pwd: credential,
    Email: email,
    Nome: first_name,
    Cognome: last_name,
    IDApp: session.appAttiva?.Codice,
    IDLingua: session.appAttiva?.IDLinguaDefault,
    TipoLogin: vlTipoLogin.Facebook,
  })
  cliente.inserted = true
  if (!(await cliente.save())) return refusal(vlMessage.ErroreInatteso)
  const [user] = await Utente.loadCollection(session, { IDCodice: cliente.Codice })
  if (!user) throw new Error('The new login is not there')
  return signInFirst(session, user)
}
