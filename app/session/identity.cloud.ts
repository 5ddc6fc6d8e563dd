// Finds out on the cloud who uses a phone, and changes the session to that of a guest or a user. The connection stays
// open, and running work goes on.

import { isDeepStrictEqual } from 'node:util'
import { plainText } from '../../common/texts'
import { hashPassword } from '../../runtime'
import type { Session, Visitor } from '../../runtime'
import { Esercente } from '../data/accounts/esercente'
import { passwordState } from '../data/accounts/password.cloud'
import { SubAgente } from '../data/accounts/subAgente'
import { noteUse } from '../data/accounts/unusedAccounts.cloud'
import { Utente } from '../data/accounts/utente'
import { Appl } from '../data/tenants/appl'
import { AppLingua } from '../data/tenants/lingua'
import { readNewKey } from '../library/sent'
import { languageCodeOf } from '../library/translation'
import { vlRuolo } from '../valueLists/app'
import { LOGIN_ENDED } from './visitor'
import type { Claim } from './visitor'

/**
 * Checks in the database what the phone claims, and accepts what is true. Fails when the database can't be asked now.
 */
export async function identify(session: Session, sent: Readonly<Record<string, unknown>>): Promise<void> {
  const claim = readClaim(sent)
  const { launcher: IDLauncher } = claim
  session.appAttiva = IDLauncher ? await Appl.loadByKey(session, { IDLauncher }, { cache: true }) : null
  const user = await findClaimedUser(session, claim)
  await becomeGuest(session, { ...claim, guest: await confirmGuest(session, claim) })
  if (user) await becomeUser(session, user)
  else if (claim.username) tellLoginEnded(session)
}

/** Milliseconds after which a login is checked again. The password may have been changed elsewhere. */
const CONFIRMED_FOR = 60_000
/** When the login of each session was last checked. */
const confirmed = new WeakMap<Session, number>()
/** The checks that run now. Whatever the phone asks meanwhile waits for the same one. */
const checks = new WeakMap<Session, Promise<void>>()

/**
 * Ends the login of a connected phone after the password was changed. Whoever no longer works for a shop loses its rights
 * here, too, and what the town has changed counts for him.
 */
export async function confirmIdentity(session: Session): Promise<void> {
  if (!session.utente?.Codice || Date.now() - (confirmed.get(session) ?? 0) < CONFIRMED_FOR) return
  const check = checks.get(session) ?? checkLogin(session).finally(() => checks.delete(session))
  checks.set(session, check)
  await check
}

async function checkLogin(session: Session): Promise<void> {
  const { utente, visitor, appAttiva } = session
  const [[stored], tenant] = await Promise.all([
    Utente.loadCollection(session, { Codice: utente!.Codice }),
    appAttiva && found(new Appl(session, { Codice: appAttiva.Codice })),
  ])
  const isValid = stored && passwordState(stored) === passwordState(utente!)
  const present = isValid ? await visitorOf(session, stored, visitor.guest) : undefined
  confirmed.set(session, Date.now())
  // Another user may have signed in while the database answered.
  if (session.utente !== utente) return
  // The town may have switched off coupons or rewards since the phone has connected.
  session.appAttiva = tenant
  if (present) {
    // An order that is being placed checks that its visitor is still the same one.
    if (!isDeepStrictEqual(present, visitor)) session.visitor = present
    return
  }
  await becomeGuest(session, { guest: visitor.guest })
  tellLoginEnded(session)
}

function tellLoginEnded({ sync }: Session): void {
  sync?.sendMessageToProxy({ type: LOGIN_ENDED })
}

/** The login key. A phone stores it instead of the password. It is no longer valid after the password has changed. */
export function loginKeyOf({ application }: Session, user: Utente): Promise<string> {
  const { Codice } = user
  return hashPassword(`${Codice?.toUpperCase()} ${passwordState(user)}`, application.cloudServices.cipherKey)
}

export async function becomeGuest(session: Session, { guest, language }: Claim): Promise<void> {
  session.visitor = known({ guest, owner: guest })
  setUser(session, new Utente(session), await offeredLanguage(session, language))
}

/** `sent`: the id that the phone has made for its next guest. */
export async function signOut(session: Session, sent: unknown): Promise<void> {
  const guest = (await confirmGuest(session, readClaim({ guest: sent }))) ?? session.visitor.guest
  // The phone's next guest reads the town's language.
  await becomeGuest(session, { guest })
}

/** The session keeps the guest's id, so that the user can take over his cart. */
export async function becomeUser(session: Session, user: Utente): Promise<void> {
  session.visitor = await visitorOf(session, user, session.visitor.guest)
  setUser(session, user, await offeredLanguage(session, user.IDLingua ?? undefined))
  confirmed.set(session, Date.now())
  noteUse(session, user)
}

/** Makes a session of the cloud act for this user, in his tenant and his language. */
export async function actFor(session: Session, user: Utente): Promise<void> {
  session.appAttiva = user.IDApp ? await found(new Appl(session, { Codice: user.IDApp })) : null
  await becomeUser(session, user)
}

/** Texts that are loaded from now on have this language. */
export function setLanguage(session: Session, language: string): void {
  session.utente?.assignValue('IDLinguaApp', language)
  session.langCode = languageCodeOf(language)
}

/** The wanted language if the tenant's app has it, and otherwise the app's own. */
export async function offeredLanguage(session: Session, wanted: string | undefined): Promise<string> {
  const { Codice: IDApp = null, IDLinguaDefault } = session.appAttiva ?? {}
  const ownLanguage = IDLinguaDefault ?? ''
  if (!wanted || !IDApp || wanted === ownLanguage) return ownLanguage
  const offered = await AppLingua.loadCollection(session, { IDApp, IDLingua: wanted, Attivo: true })
  return offered.length > 0 ? wanted : ownLanguage
}

function setUser(session: Session, user: Utente, language: string): void {
  user.assignValue('IDAppAttiva', session.appAttiva?.Codice)
  session.utente = user
  // Under this name the trace lists the session. Of a guest it tells only if something fails.
  session.sessionName = user.Username ?? ''
  setLanguage(session, language)
}

async function visitorOf(session: Session, user: Utente, guest: string | undefined): Promise<Visitor> {
  const facts = await factsOfRole(session, user)
  return known({ ...facts, role: user.Ruolo ?? undefined, guest, owner: facts.user ?? guest })
}

/** Only customers and merchants have rights on a phone. Everybody else gets what is public. */
async function factsOfRole(session: Session, login: Utente): Promise<Visitor> {
  const [user, app, profile] = [login.Codice, login.IDApp, login.IDCodice].map((code) => code ?? undefined)
  if (login.Ruolo === vlRuolo.Cliente) return { user, app, customer: profile }
  if (login.Ruolo === vlRuolo.Esercente) {
    const merchant = profile ? await found(new Esercente(session, { Codice: profile })) : null
    return { user, app, merchant: merchant ? profile : undefined, shop: merchant?.IDNegozio ?? undefined }
  }
  if (login.Ruolo !== vlRuolo.SubAgente || !profile) return {}
  const agent = await found(new SubAgente(session, { Codice: profile }))
  return { agency: agent?.IDAgenzia ?? undefined }
}

/** Nobody can guess a login key, so wrong ones aren't counted as failed tries. */
async function findClaimedUser(session: Session, { username, loginKey }: Claim): Promise<Utente | undefined> {
  const IDApp = session.appAttiva?.Codice
  if (!IDApp || !username || !loginKey) return undefined
  const users = await Utente.loadCollection(session, { IDApp, Username: username })
  for (const user of users) if ((await loginKeyOf(session, user)) === loginKey) return user
  return undefined
}

/**
 * A phone makes a guest's id at random. Whoever knows it must be that guest. The key of a user isn't accepted here,
 * because shops know it from his orders.
 */
async function confirmGuest(session: Session, { guest }: Claim): Promise<string | undefined> {
  if (!guest) return undefined
  const users = await Utente.loadCollection(session, { Codice: guest })
  return users.length > 0 ? undefined : guest
}

/** Null when the record doesn't exist. If the database can't be asked, this fails. */
async function found<D extends Appl | Esercente | SubAgente>(document: D): Promise<D | null> {
  await document.load({ cache: true })
  return document.loaded ? document : null
}

function readClaim(sent: Readonly<Record<string, unknown>>): Claim {
  const text = (name: keyof Claim): string | undefined => {
    const value = sent[name]
    return typeof value === 'string' && value !== '' ? plainText(value) : undefined
  }
  return {
    launcher: text('launcher'),
    guest: readNewKey(sent.guest),
    username: text('username')?.trim().toLowerCase(),
    loginKey: text('loginKey'),
    language: text('language'),
  }
}

/** Removes facts without a value. Rights only ask whether a fact exists. */
function known(facts: Visitor): Visitor {
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined))
}
