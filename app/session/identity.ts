// The user of this phone: a guest with an id, a customer or a merchant. Cookies keep this for the next start.

import { generateUID36 } from '../../common/ids'
import { plainText } from '../../common/texts'
import {
  claimIdentity,
  Collection,
  deserializeObject,
  EndedError,
  inBackground,
  launcherOf,
} from '../../runtime'
import type { Session } from '../../runtime'
import { Cliente } from '../data/accounts/cliente'
import { Esercente } from '../data/accounts/esercente'
import { Utente } from '../data/accounts/utente'
import type { LoginAnswer, Persona, SignedIn } from '../data/accounts/utente'
import { Carrello } from '../data/orders/cart/carrello'
import { mustTakeCart, restoreCart } from './cart'
import { keepCheckout, newCheckout } from './checkout'
import { loadTexts, speak } from './language'
import { forgetNewOrders, recallNewOrders } from './newOrders'
import { tellOfMissedOrders } from './orderNews'
import { registerPhone } from './shell'
import { untilDone } from './untilDone'
import type { Claim } from './visitor'

const COOKIES = { username: 'vykUser', loginKey: 'vykPwd', guest: 'vykGuest' } as const
/** Stays when the user signs out. */
const PHONE_KEY = 'vykPhone'
const DAYS = 999

/** Who used the phone at the last start. A new guest gets his id now, because his cart needs it. */
export function rememberedClaim(session: Session): Claim {
  const read = (name: string): string | undefined => {
    const value = session.cookies[name]
    return typeof value === 'string' && value !== '' ? value : undefined
  }
  const username = read(COOKIES.username)
  const loginKey = read(COOKIES.loginKey)
  const guest = read(COOKIES.guest) ?? generateUID36()
  session.idGuest = guest
  const isUser = username !== undefined && loginKey !== undefined
  return { launcher: launcherOf(session), guest, ...(isUser ? { username, loginKey } : {}) }
}

/** Whom the cloud has recognised. Nothing where it knows nothing of the login that the phone had kept. */
export async function findPerson(session: Session, { username }: Claim): Promise<Persona | undefined> {
  const persona = username === undefined ? null : await Utente.persona(session)
  if (!persona) return undefined
  await loadTexts(session, persona[0].IDLinguaApp)
  return persona
}

/** Without a person the user is a guest. The town must be known by now. */
export function becomePerson(session: Session, persona: Persona | undefined): void {
  const [utente, profilo] = persona ?? [new Utente(session), null]
  session.cliente = profilo instanceof Cliente ? profilo : null
  session.esercente = profilo instanceof Esercente ? profilo : null
  utente.assignValue('IDAppAttiva', session.appAttiva?.Codice)
  session.utente = utente
  speak(session, utente.IDLinguaApp || session.appAttiva?.IDLinguaDefault)
  if (session.esercente) recallNewOrders(session)
}

/**
 * `ask`: asks the cloud to sign the user in or to register him. Then the guest's cart belongs to him. Both may be asked
 * for again.
 */
export function signIn<Answer extends LoginAnswer>(
  session: Session,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  return becomeAnother(session, async () => {
    const answer = await ask()
    if (answer.login) await becomeUser(session, answer.login)
    return answer
  })
}

/** Who the user of each phone has last wanted to be. */
const wishes = new WeakMap<Session, symbol>()

/** When the network comes back late, only the last one counts who has signed in or out. */
function becomeAnother<T>(session: Session, change: () => Promise<T>): Promise<T> {
  const wish = Symbol('The wish to be somebody else')
  wishes.set(session, wish)
  return untilDone(session, () =>
    session.userTurns.run(() => {
      if (wishes.get(session) !== wish) throw new EndedError('The user has signed in or out again meanwhile')
      return change()
    }),
  )
}

async function becomeUser(session: Session, login: SignedIn): Promise<void> {
  const persona = deserializeObject(session, login.persona) as Persona
  keep(session, login)
  mustTakeCart(session)
  becomePerson(session, persona)
  // Otherwise the next screen would first be Italian.
  await Promise.all([restoreCart(session), loadTexts(session, persona[0].IDLinguaApp)])
  // The cart may have been dropped.
  if (session.carrello?.length) keepCheckout(session)
  else newCheckout(session)
  registerPhone(session)
  inBackground(session, () => tellOfMissedOrders(session))
}

/** Signs the user out. His cart stays on the cloud, and a new guest begins with an empty one. */
export function signOut(session: Session): Promise<void> {
  const guest = generateUID36()
  return becomeAnother(session, async () => {
    await Utente.esci(session, session.device.uuid ?? '', guest)
    session.idGuest = guest
    keep(session)
    becomePerson(session, undefined)
    session.carrello = new Collection(session, Carrello)
    newCheckout(session)
    forgetNewOrders(session)
    registerPhone(session)
  })
}

/** The new logins that phones wait for. */
const renewals = new WeakMap<Session, Promise<unknown>>()

/** `ask`: changes the password. That ends the old login, and the phone keeps the new one. It may be asked for again. */
export async function renewLogin(session: Session, ask: () => Promise<LoginAnswer>): Promise<LoginAnswer> {
  const renewal = session.userTurns.run(async () => {
    const answer = await untilDone(session, ask)
    if (answer.login) keep(session, answer.login)
    return answer
  })
  renewals.set(session, renewal)
  const answer = await renewal
  // The new password has ended the messages to all of the user's phones.
  if (answer.login) registerPhone(session)
  return answer
}

/** Whether the user has ended the old login himself, by the new password that he has chosen on this phone. */
export async function isRenewing(session: Session): Promise<boolean> {
  const before = session.cookies[COOKIES.loginKey]
  await renewals.get(session)?.catch(() => undefined)
  return session.cookies[COOKIES.loginKey] !== before
}

/** Whether another tab of this browser has kept a login since this one began: there the user has changed his password. */
export async function hasNewerLogin({ cookies, device }: Session): Promise<boolean> {
  const own = cookies[COOKIES.loginKey]
  const kept = (await device.lscookies.getCookies())[COOKIES.loginKey]
  return Boolean(kept) && kept !== own
}

/** Stores who the user is in the cookies, and for the next connection. */
export function keep(session: Session, login?: SignedIn): void {
  const guest = session.idGuest ?? ''
  const { username = '', loginKey = '', phoneKey } = login ?? {}
  const values = { username, loginKey, guest }
  for (const [name, value] of Object.entries(values))
    session.setCookie(COOKIES[name as keyof typeof COOKIES], value, { exdays: DAYS })
  if (phoneKey) session.setCookie(PHONE_KEY, phoneKey, { exdays: DAYS })
  claimIdentity(session, { launcher: launcherOf(session), guest, ...(login && { username, loginKey }) })
}

/** Asks the cloud to sign somebody in with his password. */
export function sendPassword(
  session: Session,
  username: string,
  password: string,
  ruolo: number,
): Promise<LoginAnswer> {
  return Utente.accedi(session, username, password, ruolo, plainText(session.cookies[PHONE_KEY] ?? ''))
}
