// Who uses this phone: a guest with an id of his own, a customer or a merchant. The cookies keep it for the next start.

import { generateUID36 } from '../../../common/ids'
import type { Session } from '../../runtime'
import { vlRuolo } from '../valueLists/app'
import { Cliente } from '../ZOVIR/accounts/cliente'
import { Esercente } from '../ZOVIR/accounts/esercente'
import { Utente } from '../ZOVIR/accounts/utente'
import type { SignedIn } from '../ZOVIR/accounts/utente'
import { Carrello } from '../ZOVIR/orders/carrello'
import { loadCart, newCheckout, restoreCart } from './cart'
import { claimIdentity, launcherOf } from './cloudChannel'
import { registerPhone } from './shell'
import type { Claim } from './visitor'

const COOKIES = { username: 'vykUser', loginKey: 'vykPwd', guest: 'vykGuest' } as const
const DAYS = 999

/** As the last start has left it. A new guest gets an id at once, since his cart needs one. */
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

/** Takes over whom the cloud has recognised. False when it knows nothing of the login that the phone had kept. */
export async function loadIdentity(session: Session, { username }: Claim): Promise<boolean> {
  const [user] = username === undefined ? [] : await Utente.loadCollection(session, {})
  if (user) await becomeUser(session, user)
  else becomeGuest(session)
  return user !== undefined || username === undefined
}

/** After a sign-in or a registration that the cloud has accepted. What the guest had chosen is his now. */
export async function signedIn(session: Session, login: SignedIn): Promise<void> {
  keep(session, login)
  const [user] = await Utente.loadCollection(session, {})
  if (!user) throw new Error('The cloud has forgotten the login')
  await becomeUser(session, user)
  if (user.Ruolo === vlRuolo.Cliente) await Carrello.prendiCarrello(session)
  await restoreCart(session)
  registerPhone(session)
}

/** Once the cloud has signed him out. His cart stays there for the next time. */
export async function signedOut(session: Session): Promise<void> {
  session.idGuest = generateUID36()
  keep(session)
  becomeGuest(session)
  newCheckout(session)
  await loadCart(session)
  registerPhone(session)
}

/** Writes the cookies, and what the phone says at its next connection. */
export function keep(session: Session, login?: SignedIn): void {
  const guest = session.idGuest ?? ''
  const values = { username: login?.username ?? '', loginKey: login?.loginKey ?? '', guest }
  for (const [name, value] of Object.entries(values))
    session.setCookie(COOKIES[name as keyof typeof COOKIES], value, { exdays: DAYS })
  claimIdentity(session, { launcher: launcherOf(session), guest, ...login })
}

async function becomeUser(session: Session, user: Utente): Promise<void> {
  const profile = { Codice: user.IDCodice }
  const isMerchant = user.Ruolo === vlRuolo.Esercente
  session.cliente = isMerchant ? null : await Cliente.loadByKey(session, profile)
  session.esercente = isMerchant ? await Esercente.loadByKey(session, profile) : null
  use(session, user, user.IDLingua)
}

function becomeGuest(session: Session): void {
  session.cliente = null
  session.esercente = null
  use(session, new Utente(session), null)
}

function use(session: Session, user: Utente, language: string | null): void {
  user.assignValue('IDLinguaApp', language ?? session.appAttiva?.IDLinguaDefault)
  user.assignValue('IDAppAttiva', session.appAttiva?.Codice)
  session.utente = user
}
