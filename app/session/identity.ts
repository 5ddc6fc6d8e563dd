// The user of this phone: a guest with an id, a customer or a merchant. Cookies keep this for the next start.

import { generateUID36 } from '../../common/ids'
import { plainText } from '../../common/texts'
import { Collection, EndedError, inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { vlRuolo } from '../valueLists/app'
import { Cliente } from '../data/accounts/cliente'
import { Esercente } from '../data/accounts/esercente'
import { Utente } from '../data/accounts/utente'
import type { LoginAnswer, SignedIn } from '../data/accounts/utente'
import { Carrello } from '../data/orders/cart/carrello'
import { mustTakeCart, restoreCart } from './cart'
import { keepCheckout, newCheckout } from './checkout'
import { claimIdentity, launcherOf } from './cloudChannel'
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

interface Person {
  readonly user: Utente
  readonly cliente: Cliente | null
  readonly esercente: Esercente | null
  /** The language that the cloud uses for him, where it isn't the town's own. */
  readonly language: string | null
}

/** Whom the cloud has recognised. Nothing where it knows nothing of the login that the phone had kept. */
export async function findPerson(session: Session, { username }: Claim): Promise<Person | undefined> {
  if (username === undefined) return undefined
  try {
    const [user] = await Utente.loadCollection(session, {})
    return user && (await withProfile(session, user))
  } catch (error) {
    // The cloud refuses guests here. It has said before that the login has ended.
    if (session.cookies[COOKIES.username]) throw error
    return undefined
  }
}

/** The town must be known by now. */
export function becomePerson(session: Session, person: Person | undefined): void {
  if (!person) return becomeGuest(session)
  const { user, cliente, esercente, language } = person
  Object.assign(session, { cliente, esercente })
  use(session, user, language)
  if (esercente) recallNewOrders(session)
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
    session.cartTurns.run(() => {
      if (wishes.get(session) !== wish) throw new EndedError('The user has signed in or out again meanwhile')
      return change()
    }),
  )
}

async function becomeUser(session: Session, login: SignedIn): Promise<void> {
  const [user] = await Utente.loadCollection(session, {})
  if (!user) throw new Error('The cloud has forgotten the login')
  const person = await withProfile(session, user)
  // When the connection breaks before, the next one is that of the guest, whom the phone still shows.
  keep(session, login)
  mustTakeCart(session)
  becomePerson(session, person)
  await restoreCart(session)
  keepCheckout(session)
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
    becomeGuest(session)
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
  const renewal = untilDone(session, ask)
  renewals.set(session, renewal)
  const answer = await renewal
  if (answer.login) {
    keep(session, answer.login)
    // The new password has ended the messages to all of the user's phones.
    registerPhone(session)
  }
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

async function withProfile(session: Session, user: Utente): Promise<Person> {
  const profile = { Codice: user.IDCodice }
  const isMerchant = user.Ruolo === vlRuolo.Esercente
  const { IDLingua } = user
  const usaLingua = async (): Promise<string> => {
    const used = await Utente.usaLingua(session, IDLingua!)
    await loadTexts(session, used)
    return used
  }
  const [cliente, esercente, language] = await Promise.all([
    isMerchant ? null : Cliente.loadByKey(session, profile),
    isMerchant ? Esercente.loadByKey(session, profile) : null,
    // The town may have withdrawn the language that the user had chosen. The cloud then uses another one.
    IDLingua && IDLingua !== session.appAttiva?.IDLinguaDefault ? usaLingua() : null,
  ])
  return { user, cliente, esercente, language }
}

function becomeGuest(session: Session): void {
  session.cliente = null
  session.esercente = null
  use(session, new Utente(session), null)
}

function use(session: Session, user: Utente, language: string | null): void {
  user.assignValue('IDAppAttiva', session.appAttiva?.Codice)
  session.utente = user
  speak(session, language ?? session.appAttiva?.IDLinguaDefault)
}
