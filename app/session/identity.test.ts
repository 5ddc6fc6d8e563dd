// Who a phone is for the cloud, and in which language it reads.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { VFasceOrarie } from '../data/shops/fasciaOraria'
import { Utente } from '../data/accounts/utente'
import { Appl } from '../data/tenants/appl'
import { vlRuolo } from '../valueLists/app'
import { LOGIN_ENDED } from './visitor'
import { becomeGuest, becomeUser, loginKeyOf, offeredLanguage, setLanguage } from './identity.cloud'
import { ORDERS_CHANGED } from './orderNews'
import { mayHear } from './orderNews.cloud'
import { PATIENCE } from '../../test/support/patience'

/**
 * Each claim needs a launcher that the cloud knows, because findClaimedUser gives up without a
 * town and even a right login key then counts for nothing.
 */
const launcher = 'l1'
const SHOP = crypto.randomUUID().toUpperCase()
let cloud: AppCloud

/**
 * The order matters: beforeAll takes the third entry for the shop's profile, and a later test
 * destructures by position. Ada's language differs from the town's, so her texts show whether her
 * own setting was used.
 */
const PEOPLE = [
  { name: 'ada', role: vlRuolo.Cliente, language: 'ENG', profile: crypto.randomUUID().toUpperCase() },
  { name: 'bea', role: vlRuolo.Cliente, language: 'ITA', profile: crypto.randomUUID().toUpperCase() },
  { name: 'gino', role: vlRuolo.Esercente, language: 'ITA', profile: crypto.randomUUID().toUpperCase() },
  { name: 'capo', role: vlRuolo.GestoreApp, language: 'ITA', profile: crypto.randomUUID().toUpperCase() },
]

beforeAll(async () => {
  cloud = await openAppCloud()
  const { sql } = cloud
  // In this mode PostgreSQL skips ordinary triggers, foreign key checks among them, so the rows
  // below needn't have the records that they refer to.
  await sql.query('set session_replication_role = replica')
  await sql.query(
    `insert into "App" ("Codice", "IDLauncher", "Nome", "IDLinguaDefault") values ('vyk001', $1, 'Vicino', 'ITA')`,
    [launcher],
  )
  // French is in the list but not active, so offeredLanguage must fall back to the town's Italian
  // for it.
  for (const [language, isActive] of [
    ['ITA', true],
    ['ENG', true],
    ['FRA', false],
  ])
    await sql.query(
      `insert into "AppLingua" ("Codice", "IDApp", "IDLingua", "Attivo") values (gen_random_uuid(), 'vyk001', $1, $2)`,
      [language, isActive],
    )
  const band = crypto.randomUUID()
  await sql.query(
    `insert into "FasciaOraria" ("Codice", "IDApp", "Dalle", "Alle", "Attivo") values ($1, 'vyk001', '12:00', '13:00', true)`,
    [band],
  )
  // The same time band has one text per language, so the text that a phone reads gives away its
  // session's language. The French one exists too: it would show up if an inactive language were
  // accepted.
  for (const [language, text] of [
    ['ITA', 'pranzo'],
    ['ENG', 'lunch'],
    ['FRA', 'déjeuner'],
  ])
    await sql.query(
      `insert into "FasciaOrariaLingua" ("Codice", "IDFasciaOraria", "IDLingua", "Descrizione")
       values (gen_random_uuid(), $1, $2, $3)`,
      [band, language, text],
    )
  // Pwd is filled directly with a made-up stored value. The tests don't sign in with a password,
  // they compute login keys from the row.
  for (const { name, role, language, profile } of PEOPLE)
    await sql.query(
      `insert into "Utente" ("Codice", "IDCodice", "IDApp", "IDLingua", "Username", "Pwd", "Ruolo", "Email")
       values (gen_random_uuid(), $1, 'vyk001', $2, $3, $4, $5, $6)`,
      [profile, language, name, `cipher of ${name}`, role, `${name}@town.test`],
    )
  // The user's IDCodice points to this record, and factsOfRole reads the merchant's shop from its
  // IDNegozio.
  await sql.query(
    `insert into "Esercente" ("Codice", "IDNegozio", "Nome", "Cognome") values ($1, $2, 'Gino', 'Rossi')`,
    [PEOPLE[2]!.profile, SHOP],
  )
})
afterAll(() => cloud.close())

async function texts({ phone }: PhoneAndCloud): Promise<unknown[]> {
  return [...(await VFasceOrarie.loadCollection(phone, {}))].map(({ Descrizione }) => Descrizione)
}

/** As the cloud gives it at the sign-in. */
async function keyOf(name: string): Promise<string> {
  // Connects as a guest just to get a session on the cloud, which may read users. The key depends
  // on the stored password, so it must be computed again after Pwd has changed.
  const session = (await cloud.connect({ launcher })).cloudSession()
  const [user] = await Utente.loadCollection(session, { Username: name })
  return loginKeyOf(session, user!)
}

test('each reads in his language at once, also after he has chosen another', async () => {
  const guest = await cloud.connect({ launcher })
  // The capital letter and the space are deliberate: readClaim trims the name and puts it into
  // lower case before the lookup.
  const ada = await cloud.connect({ launcher, username: 'Ada ', loginKey: await keyOf('ada') })
  const bea = await cloud.connect({ launcher, username: 'bea', loginKey: await keyOf('bea') })
  expect(await Promise.all([guest, ada, bea].map(texts))).toEqual([['pranzo'], ['lunch'], ['pranzo']])
  const session = guest.cloudSession()
  setLanguage(session, await offeredLanguage(session, 'ENG'))
  expect(await texts(guest)).toEqual(['lunch'])
  // AppLingua has no active row for FRA, so this sets ITA again and the guest goes from 'lunch'
  // back to 'pranzo'.
  setLanguage(session, await offeredLanguage(session, 'FRA'))
  expect(await texts(guest)).toEqual(['pranzo'])
  expect(await texts(await cloud.connect({ launcher, language: 'ENG' }))).toEqual(['lunch'])
})

test('what the cloud knows of each role; staff has no business on a phone', async () => {
  const guest = crypto.randomUUID().toUpperCase()
  const known = async (name: string): Promise<unknown> =>
    (await cloud.connect({ launcher, guest, username: name, loginKey: await keyOf(name) })).cloudSession()
      .visitor
  const [ada, , gino] = PEOPLE
  // The database makes the user's id, so the test can't know it in advance. This matches any
  // string, for the user and for the owner.
  const user = expect.any(String)
  expect(await known('ada')).toEqual({
    user,
    owner: user,
    guest,
    app: 'vyk001',
    role: 1,
    customer: ada!.profile,
  })
  expect(await known('gino')).toEqual({
    user,
    owner: user,
    guest,
    app: 'vyk001',
    role: 2,
    merchant: gino!.profile,
    shop: SHOP,
  })
  // factsOfRole gives no facts for this role. Without a user, the owner falls back to the guest's
  // id, and just the role is added.
  expect(await known('capo')).toEqual({ guest, owner: guest, role: 3 })
})

test('a phone connects, and finds no town, where two towns have the same launcher', async () => {
  await cloud.sql.query(
    `insert into "App" ("Codice", "IDLauncher", "Nome", "IDLinguaDefault")
       values ('vyk008', 'twin', 'Sopra', 'ITA'), ('vyk009', 'twin', 'Sotto', 'ITA')`,
  )
  const { phone } = await cloud.connect({ launcher: 'twin' })
  expect(await Appl.loadByKey(phone, { IDLauncher: 'twin' })).toBeNull()
})

test('false claims make nobody anybody, and a new password ends the old key', async () => {
  const loginKey = await keyOf('ada')
  const { rows } = await cloud.sql.query<{ guest: string }>(
    `select "Codice" as guest from "Utente" where "Username" = 'ada'`,
  )
  // Each claim breaks one condition: a user's key sent as a guest's id, a key of somebody else, an
  // altered key, none, a launcher without a town, a name that isn't text. The last one sends facts
  // directly, which readClaim doesn't read.
  const claims: object[] = [
    // Whose cart would be his.
    ...rows,
    { username: 'bea', loginKey },
    { username: 'ada', loginKey: `${loginKey}x` },
    { username: 'ada' },
    { username: 'ada', loginKey, launcher: 'other' },
    { username: ['ada'], loginKey },
    { user: 'ada', role: 4, app: 'vyk001', shop: SHOP, owner: SHOP },
  ]
  for (const claim of claims) {
    const { visitor } = (await cloud.connect({ launcher, ...claim })).cloudSession()
    // No valid guest id was sent either, so there is no owner, and known() leaves an empty record.
    expect(visitor, JSON.stringify(claim)).toEqual({})
  }
  await cloud.sql.query(`update "Utente" set "Pwd" = 'new' where "Username" = 'ada'`)
  const late = await cloud.connect({ launcher, username: 'ada', loginKey })
  expect(late.cloudSession().visitor).toEqual({})
})

test('a new password ends the login on phones that are connected, within a minute', async () => {
  const { sql } = cloud
  const [own, other] = [await keyOf('ada'), await keyOf('bea')]
  const phones = await Promise.all([
    cloud.connect({ launcher, username: 'ada', loginKey: own }),
    cloud.connect({ launcher, username: 'bea', loginKey: other }),
  ])
  const known = () =>
    Promise.all(phones.map(async ({ phone }) => (await Utente.loadCollection(phone, {})).length))
  const told: unknown[][] = phones.map(({ phone }) => {
    const types: unknown[] = []
    phone.sync!.onMessage = ({ type }) => types.push(type)
    return types
  })
  await sql.query(`update "Utente" set "Pwd" = 'changed elsewhere' where "Username" = 'ada'`)
  // The sign-in was confirmed less than 60 seconds ago, so the old login still counts here.
  expect(await known()).toEqual([1, 1])
  // 61,000 ms is just over the 60,000 of CONFIRMED_FOR. Only Date is faked, so real timers keep
  // the connection working.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61_000 })
  onTestFinished(() => void vi.useRealTimers())
  // Two rounds at once must share one check, or the phone would be told twice. Each round rejects
  // because one of its two phones is now a guest, who may not load users.
  const outcomes = await Promise.allSettled([known(), known()])
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(phones.map(({ cloudSession }) => 'user' in cloudSession().visitor)).toEqual([false, true])
  expect(told).toEqual([[LOGIN_ENDED], []])
  // One that was away meanwhile learns it when it connects.
  const [away] = phones
  // The phone connects again with its old key. identify finds no user for the claimed name and
  // sends the message a second time.
  away.cut()
  await expect.poll(() => told).toEqual([[LOGIN_ENDED, LOGIN_ENDED], []])
})

test('whoever no longer works for a shop loses its rights within a minute, also while he stays connected', async () => {
  const { sql } = cloud
  const link = await cloud.connect({ launcher, username: 'gino', loginKey: await keyOf('gino') })
  const other = crypto.randomUUID().toUpperCase()
  // Moves both clocks: Date, by which a login is due for a new check, and performance.now through
  // `late`. Date.now() is already the faked time from the second call on, so the minutes add up.
  const waitMinute = (): void => {
    late += 61_000
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61_000 })
  }
  const aMinuteLater = async (): Promise<unknown> => {
    waitMinute()
    await Utente.loadCollection(link.phone, {})
    const { role, shop } = link.cloudSession().visitor
    return { role, shop }
  }
  const hears = async (shop: string): Promise<boolean> =>
    mayHear(link.cloudSession(), { type: ORDERS_CHANGED, shop })
  // By this clock the copies of profiles get old.
  const now = performance.now.bind(performance)
  let late = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + late)
  // The database is shared by the tests, so Gino gets his shop and role back even if an
  // expectation fails.
  onTestFinished(async () => {
    clock.mockRestore()
    vi.useRealTimers()
    await sql.query('update "Esercente" set "IDNegozio" = $1', [SHOP])
    await sql.query(`update "Utente" set "Ruolo" = $1 where "Username" = 'gino'`, [vlRuolo.Esercente])
  })
  const before = link.cloudSession().visitor
  expect(await aMinuteLater()).toEqual({ role: vlRuolo.Esercente, shop: SHOP })
  // The very same object, not an equal one: checkLogin replaces the visitor only when a fact
  // differs, and an order being placed relies on that.
  expect(link.cloudSession().visitor).toBe(before)
  expect([await hears(SHOP), await hears(other)]).toEqual([true, false])
  await sql.query('update "Esercente" set "IDNegozio" = $1', [other])
  waitMinute()
  // The phone has asked for nothing since.
  expect([await hears(SHOP), await hears(other)]).toEqual([false, true])
  expect(await aMinuteLater()).toEqual({ role: vlRuolo.Esercente, shop: other })
  await sql.query(`update "Utente" set "Ruolo" = $1 where "Username" = 'gino'`, [vlRuolo.Cliente])
  expect(await aMinuteLater()).toEqual({ role: vlRuolo.Cliente, shop: undefined })
})

test('whoever has signed in stays known also where many others guess passwords', async () => {
  const link = await cloud.connect({ launcher, username: 'ada', loginKey: await keyOf('ada') })
  // Each try has another user name, so the limit is reached by the sum of the tries and not by
  // those for one account.
  const guess = (i: number) => Utente.accedi(link.phone, `guess ${i}`, 'x', 1)
  // Tries are forgotten as time goes by, so a slow machine takes some more.
  for (let i = 0; !(await guess(i)).Testo?.includes('Troppi tentativi'); i++) expect(i).toBeLessThan(1000)
  link.phone.sync!.enabled = false
  // Waits until the cloud has dropped the session. Otherwise the phone might get its old one back,
  // and the login key wouldn't be checked again.
  await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
  link.phone.sync!.enabled = true
  await link.phone.sync!.connect()
  expect(link.cloudSession().visitor).toHaveProperty('user')
})

test('signing in and out changes the session that runs', async () => {
  const guest = crypto.randomUUID().toUpperCase()
  const link = await cloud.connect({ launcher, guest })
  const session = link.cloudSession()
  const [bea] = await Utente.loadCollection(session, { Username: 'ada' })
  await becomeUser(session, bea!)
  expect(await texts(link)).toEqual(['lunch'])
  expect((await Utente.loadByKey(link.phone, bea!.Codice))?.Username).toBe('ada')
  // No language is passed, so offeredLanguage returns the town's own, and the texts change from
  // 'lunch' to 'pranzo' on the same connection.
  await becomeGuest(session, { guest })
  expect(session.visitor).toEqual({ guest, owner: guest })
  expect(await texts(link)).toEqual(['pranzo'])
  await expect(Utente.loadByKey(link.phone, bea!.Codice)).rejects.toThrow("don't allows remote calls")
})
