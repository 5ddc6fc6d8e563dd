// Registering, signing in, changing and recovering the password, and signing out, from a phone.

import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTables } from '../../../test/support/borgochiaro'
import { PATIENCE } from '../../../test/support/patience'
import type { PhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { mailService } from '../../../tools/standIns/mail'
import type { SentMail } from '../../../tools/standIns/mail'
import type { StandIn } from '../../../tools/standIns/standIn'
import { vlRuolo, vlTipoLogin } from '../../valueLists/app'
import type { Session } from '../../../runtime'
import { Cliente } from './cliente'
import { Esercente } from './esercente'
import { resetPassword } from './resetPassword.cloud'
import { Utente } from './utente'
import { promiseWelcome } from './welcome.cloud'

const launcher = 'l1'
const PASSWORD = 'Pomodoro1!'
let cloud: AppCloud
let mails: SentMail[] = []
let mailStandIn: StandIn

beforeAll(async () => {
  mailStandIn = await mailService(['key'], (mail) => mails.push(mail)).start()
  cloud = await openAppCloud({
    install: installTables,
    services: { SENDGRID_URL: mailStandIn.origin, SENDGRID_KEY: 'key', MAIL_SENDER: 'no@town.test' },
  })
  await cloud.sql.query('set session_replication_role = replica')
  await cloud.sql.query(
    `insert into "App" ("Codice", "IDLauncher", "Nome", "IDLinguaDefault") values ('vyk001', $1, 'Vicino & Buono', 'ITA')`,
    [launcher],
  )
  await cloud.sql.query(
    `insert into "AppLingua" ("Codice", "IDApp", "IDLingua", "Attivo") values (gen_random_uuid(), 'vyk001', 'ENG', true)`,
  )
})
afterAll(async () => {
  await cloud.close()
  await mailStandIn.stop()
})
beforeEach(async () => {
  mails = []
  await cloud.sql.query('truncate "Utente", "Cliente", z_limit cascade')
})

const form = (name: string): Record<string, string | number> => ({
  Codice: crypto.randomUUID(),
  Username: ` ${name.toUpperCase()} `,
  Pwd: PASSWORD,
  Email: `${name}@Town.test`,
  Nome: 'Ada',
  Cognome: 'Rossi',
  IDLingua: 'ITA',
  IndirizzoGeo: 'Via Roma 1, Lunaverde',
  Indirizzo: 'Via Roma',
  Civico: '1',
  Citta: 'Lunaverde',
  Cap: '50100',
  PV: 'FI',
})

async function logins(): Promise<unknown[]> {
  return (await cloud.sql.query('select "Username", "Ruolo"::int from "Utente" order by 1')).rows
}

const signIn = ({ phone }: PhoneAndCloud, name: string, password = PASSWORD) =>
  Utente.accedi(phone, name, password, vlRuolo.Cliente)

/** A customer who has read his welcome. */
async function register(name: string): Promise<void> {
  await Utente.registra((await cloud.connect({ launcher })).phone, form(name))
  await expect.poll(() => mails.length).toBe(1)
  mails = []
}

function temporaryOf({ content }: SentMail): string {
  return /Password: <b>([^<]+)</.exec(content.at(-1)!.value)![1]!
}

test('a customer registers once, whatever his form claims and however often it is sent', async () => {
  const link = await cloud.connect({ launcher })
  const sent = { ...form('ada'), Ruolo: 4, StripeCustomerID: 'cus_other', PuntiImport: 1000, IDApp: 'vyk002' }
  const answer = await Utente.registra(link.phone, sent)
  expect(answer).toMatchObject({
    EsitoBool: true,
    Testo: expect.stringContaining('Riceverai una mail'),
    login: { username: 'ada' },
  })
  const again = await cloud.connect({ launcher })
  // A town without a mail service.
  again.cloud.services = { ...again.cloud.services!, sendGridKey: '' }
  expect(await Utente.registra(again.phone, sent)).toMatchObject({
    EsitoBool: true,
    Testo: 'Registrazione effettuata con successo!',
  })
  expect(await logins()).toEqual([{ Username: 'ada', Ruolo: 1 }])
  const [profile] = await Cliente.loadCollection(link.phone, {})
  expect(profile).toMatchObject({
    Username: 'ada',
    Email: 'ada@town.test',
    IDApp: 'vyk001',
    StripeCustomerID: null,
    Pwd: null,
  })
  await expect.poll(() => mails.map(({ subject }) => subject)).toEqual(['Registrazione su Vicino & Buono'])
  expect(JSON.stringify(mails)).not.toContain(PASSWORD)
})

test('a form tells what is wrong with it, and a name belongs to one customer', async () => {
  const { phone } = await cloud.connect({ launcher })
  await Utente.registra(phone, form('ada'))
  const other = (await cloud.connect({ launcher })).phone
  expect(
    await Utente.registra(other, { ...form('bea'), Username: 'Ada', Civico: '', Cap: '' }),
  ).toMatchObject({
    EsitoBool: false,
    errori: { Username: 'Username già in uso', Civico: 'Campo obbligatorio', Cap: 'Campo obbligatorio' },
  })
  expect((await Utente.registra(other, { ...form('bea'), Pwd: 'short' })).errori.Pwd).toContain(
    'almeno 8 caratteri',
  )
  expect(await logins()).toHaveLength(1)
})

test('a login says how its user signs in, and in which language he reads', async () => {
  await register('ada')
  const session = (await cloud.connect({ launcher })).cloudSession()
  const [user] = await Utente.loadCollection(session, { Username: 'ada' })
  expect(user!.IDLinguaApp).toBe('ITA')
  const other = new Utente(session, { TipoLogin: 0 })
  other.inserted = true
  expect(other.TipoLogin).toBe(vlTipoLogin.Standard)
})

test('of two phones that register one name at once, one gets it', async () => {
  const names = Array.from({ length: 20 }, (_, i) => `pair${i}`)
  const tryFor = async (name: string) =>
    (await Utente.registra((await cloud.connect({ launcher })).phone, form(name))).EsitoBool
  const answers = await Promise.all(names.map((name) => Promise.all([tryFor(name), tryFor(name)])))
  expect(answers.map((pair) => pair.filter(Boolean))).toEqual(names.map(() => [true]))
  expect(await logins()).toEqual(names.toSorted().map((Username) => ({ Username, Ruolo: 1 })))
  expect((await cloud.sql.query('select from "Cliente"')).rowCount).toBe(names.length)
})

test('signing in, out, and with a new password; each refusal has its text', async () => {
  const first = await cloud.connect({ launcher })
  const { login } = await Utente.registra(first.phone, form('ada'))
  await Utente.esci(first.phone, 'device', '')
  expect(await Cliente.loadCollection(first.phone, {}).catch((error: Error) => error.message)).toContain(
    'remote calls',
  )

  const link = await cloud.connect({ launcher })
  expect((await signIn(link, 'nobody')).Testo).toBe('Utente non trovato')
  expect((await signIn(link, 'ada@example.com')).Testo).toContain("non l'email")
  expect((await signIn(link, 'ada', 'wrong')).Testo).toBe('Password non corretta')
  // Whoever reads the trace looks for her by this name.
  expect(link.cloudSession().sessionName).toBe('ada?')
  const again = await signIn(link, ' Ada', `${PASSWORD} `)
  expect(again).toEqual({ EsitoBool: true, Testo: '', login })

  const change = (...passwords: [string, string, string]) => Utente.updatePassword(link.phone, ...passwords)
  expect((await change('', 'x', 'x')).Testo).toBe('È necessario inserire tutti i valori')
  expect((await change('wrong', 'x', 'y')).Testo).toBe('La vecchia password non corrisponde')
  expect((await change(PASSWORD, 'x', 'y')).Testo).toBe('Le due password non coincidono')
  const long = PASSWORD.repeat(7)
  expect((await change(PASSWORD, long, long)).Testo).toBe('La password può avere al massimo 63 caratteri')
  const changed = await change(PASSWORD, 'Basilico2?!', 'Basilico2?!')
  expect(changed).toMatchObject({ EsitoBool: true, Testo: 'Password aggiornata' })
  expect((await cloud.connect({ launcher, ...login })).cloudSession().visitor).toEqual({})
  expect((await cloud.connect({ launcher, ...changed.login })).cloudSession().visitor).toHaveProperty('user')
  // A login that has ended stays so when its password comes back.
  expect((await change('Basilico2?!', PASSWORD, PASSWORD)).EsitoBool).toBe(true)
  expect((await cloud.connect({ launcher, ...login })).cloudSession().visitor).toEqual({})
})

test('whoever signs in another way, or works elsewhere, reads so', async () => {
  await register('ada')
  const link = await cloud.connect({ launcher })
  const become = (change: string) => cloud.sql.query(`update "Utente" set ${change}`)
  const recover = async (email: string) => (await Utente.recuperaPassword(link.phone, email)).Testo
  await become('"TipoLogin" = 2')
  expect([(await signIn(link, 'ada')).Testo, await recover('ada@town.test'), await recover(' ')]).toEqual([
    'Eseguire login con Facebook',
    'Devi effettuare il login con Facebook',
    "Inserire l'email",
  ])
  await become('"TipoLogin" = 1, "Ruolo" = 3')
  expect((await signIn(link, 'ada')).Testo).toBe("Ruolo non abilitato per effettuare il login nell'app")
  expect(mails).toEqual([])
})

test('nobody guesses a password without end: not by many tries at once, nor by registering again', async () => {
  const own = form('ada')
  await Utente.registra((await cloud.connect({ launcher })).phone, own)
  const guesses = Array.from({ length: 30 }, (_, i) => `Sbagliata${i}!`)
  const ways = {
    // The database finds her by both names.
    accedi: (link: PhoneAndCloud, guess: string) => signIn(link, guess.length % 2 ? 'ada' : 'a\0da', guess),
    registra: ({ phone }: PhoneAndCloud, Pwd: string) => Utente.registra(phone, { ...own, Pwd }),
  }
  for (const [way, guess] of Object.entries(ways)) {
    const link = await cloud.connect({ launcher })
    const answers = await Promise.all(guesses.map((password) => guess(link, password)))
    const refused = answers.filter(({ Testo }) => Testo.startsWith('Troppi tentativi'))
    expect(refused, way).toHaveLength(20)
    expect((await guess(link, PASSWORD)).EsitoBool, way).toBe(false)
    await cloud.sql.query('truncate z_limit')
    expect((await guess(link, PASSWORD)).EsitoBool, way).toBe(true)
  }
})

test('whoever has used a phone before gets in there while others of his network guess passwords', async () => {
  await register('ada')
  const { login } = await signIn(await cloud.connect({ launcher }), 'ada')
  const stranger = await cloud.connect({ launcher })
  for (let i = 0; i < 10; i++) await signIn(stranger, 'ada', `Sbagliata${i}!`)
  const answers = ['', 'x', login!.phoneKey].map(async (phoneKey) => {
    const { phone } = await cloud.connect({ launcher })
    return (await Utente.accedi(phone, 'ada', PASSWORD, vlRuolo.Cliente, phoneKey)).EsitoBool
  })
  expect(await Promise.all(answers)).toEqual([false, false, true])
})

test('on a phone that is new to him, the owner gets in by mail while others of his network guess passwords', async () => {
  await register('ada')
  const [stranger, own] = [await cloud.connect({ launcher }), await cloud.connect({ launcher })]
  const recover = async (name: string) =>
    (await Utente.recuperaPassword(own.phone, `${name}@town.test`)).Testo
  for (const name of ['ada', 'nobody']) await recover(name)
  for (let i = 0; i < 10; i++) await signIn(stranger, 'ada', `Sbagliata${i}!`)
  await cloud.sql.query(`update z_limit set until = now() + interval '15 minutes'`)
  expect((await signIn(own, 'ada')).Testo).toContain('Troppi tentativi')
  const sent = mails.length
  expect([await recover('ada'), await recover('nobody')]).toEqual(
    Array(2).fill(expect.stringContaining('arriva comunque')),
  )
  await expect.poll(() => mails.length).toBe(sent + 1)
  expect((await signIn(own, 'ada', temporaryOf(mails.at(-1)!))).EsitoBool).toBe(true)
})

test('who registers gets no free hand with mails: neither in number nor in what they say', async () => {
  const { phone, cloud: application } = await cloud.connect({ launcher })
  const names = [
    'vinto 500 euro: truffa.example oggi',
    'https://truffa.example',
    'x'.repeat(101),
    `x ${'x'.repeat(300_000)}`,
  ]
  for (const Username of names)
    expect((await Utente.registra(phone, { ...form('eva'), Username })).errori).toHaveProperty('Username')
  const tooLong = { Telefono: '3'.repeat(21), Citta: 'x'.repeat(51), IndirizzoGeo: 'x'.repeat(2001) }
  const { errori } = await Utente.registra(phone, { ...form('eva'), ...tooLong })
  expect(Object.keys(errori).toSorted()).toEqual(Object.keys(tooLong).toSorted())
  for (const Username of ['mario.rossi', 'mario@rossi.test'])
    expect((await Utente.registra(phone, { ...form(`m${Username.length}`), Username })).errori).toEqual({})

  await expect.poll(() => mails.length).toBe(2)
  await cloud.sql.query(`update z_limit set until = now() + interval '1 hour'`)
  const warnings: string[] = []
  application.logWriter = ({ message }) => void warnings.push(message)
  expect((await Utente.registra(phone, form('eva'))).EsitoBool).toBe(true)
  await expect.poll(() => warnings).toEqual([expect.stringContaining('A welcome has not left yet')])
  expect(mails).toHaveLength(2)
})

test('nobody asks by forms without end who has an account, while good forms still count', async () => {
  await register('ada')
  const { phone } = await cloud.connect({ launcher })
  // Such a form is never stored, so it can be sent for one address after the other.
  const ask = () => Utente.registra(phone, { ...form('ada'), Citta: 'x'.repeat(51) })
  expect((await ask()).errori).toHaveProperty('Email')
  await cloud.sql.query(`update z_limit set until = now() + interval '1 hour'`)
  expect(await ask()).toMatchObject({ Testo: expect.stringContaining('Troppi tentativi'), errori: {} })
  expect((await Utente.registra(phone, form('eva'))).EsitoBool).toBe(true)
})

test('whoever has many networks registers little more than others', async () => {
  const registerFrom = async (address: string, name: string): Promise<string> => {
    const link = await cloud.connect({ launcher })
    link.cloudSession().device.ipAddress = address
    return (await Utente.registra(link.phone, form(name))).Testo
  }
  expect(await registerFrom('2001:db8:1:1::1', 'eva')).toContain('successo')
  await cloud.sql.query(`update z_limit set until = now() + interval '1 hour'`)
  expect(await registerFrom('2001:db8:1:2::1', 'ida')).toContain('Troppi tentativi')
  expect(await registerFrom('2001:db8:2:1::1', 'ida')).toContain('successo')
})

test('a forgotten password comes back by a mail that holds a temporary one', async () => {
  await register('ada')
  const link = await cloud.connect({ launcher })
  expect((await Utente.recuperaPassword(link.phone, 'nobody@town.test')).Testo).toBe('Email non esistente')
  expect((await Utente.recuperaPassword(link.phone, 'ADA@town.test')).EsitoBool).toBe(true)
  expect(JSON.stringify(mails)).not.toContain(PASSWORD)
  const temporary = temporaryOf(mails[0]!)
  expect((await signIn(link, 'ada', temporary)).EsitoBool).toBe(true)
  expect((await Utente.updatePassword(link.phone, temporary, 'Basilico2?!', 'Basilico2?!')).EsitoBool).toBe(
    true,
  )
  expect((await signIn(link, 'ada', temporary)).EsitoBool).toBe(false)
})

test('a request for a mail that is repeated, because its answer got lost, sends no second one', async () => {
  await register('ada')
  const link = await cloud.connect({ launcher })
  const request = crypto.randomUUID()
  const ask = async (email: string) => (await Utente.recuperaPassword(link.phone, email, request)).EsitoBool
  expect(await ask('nobody@town.test')).toBe(false)
  expect(await Promise.all([ask('ada@town.test'), ask('ada@town.test')])).toEqual([true, true])
  expect(mails).toHaveLength(1)
})

test('a temporary password counts for an hour at least, and for two at most', async () => {
  await register('ada')
  const link = await cloud.connect({ launcher })
  onTestFinished(() => void vi.useRealTimers())
  const at = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(`2026-12-24T${time}Z`) })
  at('10:59:59')
  await Utente.recuperaPassword(link.phone, 'ada@town.test')
  const temporary = temporaryOf(mails[0]!)
  const answers: unknown[] = []
  for (const time of ['11:00:00', '11:59:59', '12:00:00']) {
    at(time)
    answers.push((await signIn(link, 'ada', temporary)).EsitoBool)
  }
  expect(answers).toEqual([true, true, false])
})

test('nobody fills the mailbox of somebody else, who can sign in meanwhile', async () => {
  await register('dora')
  const link = await cloud.connect({ launcher })
  const ask = () => Utente.recuperaPassword(link.phone, 'dora@town.test')
  const answers = await Promise.all(Array.from({ length: 15 }, ask))
  expect(answers.filter(({ EsitoBool }) => EsitoBool)).toHaveLength(10)
  for (const address of ['192.0.2.1', '192.0.2.2', '2001:db8::1']) {
    link.cloudSession().device.ipAddress = address
    await Promise.all(Array.from({ length: 15 }, ask))
  }
  await expect.poll(() => mails.length).toBe(20)
  await cloud.sql.query(`update z_limit set until = until - interval '1 hour'`)
  await Promise.all(Array.from({ length: 15 }, ask))
  await expect.poll(() => mails.length).toBe(21)
  expect((await signIn(link, 'dora')).EsitoBool).toBe(true)
})

test.each(['silent', 'slow', 'cutBefore', 'page'] as const)(
  'an account stands at once while the mail service is %s',
  async (failure) => {
    mailStandIn.fail(failure, { times: 1 })
    const { phone } = await cloud.connect({ launcher })
    const asked = mailStandIn.requests.length
    expect((await Utente.registra(phone, form('ada'))).EsitoBool).toBe(true)
    await expect.poll(() => mailStandIn.requests.length).toBeGreaterThan(asked)
    const { rows } = await cloud.sql.query(
      `select query from pg_stat_activity where datname = current_database() and state like 'idle in transaction%'`,
    )
    expect([rows, await logins()]).toEqual([[], [{ Username: 'ada', Ruolo: 1 }]])
  },
)

test('a welcome leaves once the mail service takes it, and what it refuses is not sent again', async () => {
  const link = await cloud.connect({ launcher })
  await Utente.registra(link.phone, form('ada'))
  await expect.poll(() => mails.length).toBe(1)
  const { Codice } = link.cloudSession().utente!
  mailStandIn.fail('error', { times: 2 })
  promiseWelcome(link.cloudSession(), Codice!, undefined, [0, 0, 0])
  await expect.poll(() => mails.length).toBe(2)
  expect(mails[1]).toEqual(mails[0])
  await cloud.sql.query(`update "Utente" set "Email" = ''`)
  const asked = mailStandIn.requests.length
  promiseWelcome(link.cloudSession(), Codice!, undefined, [0, 0, 0])
  await expect.poll(() => link.cloud.sessionMap.size).toBe(1)
  expect(mailStandIn.requests.length).toBe(asked + 1)
})

test('a welcome that the database holds up leaves once it answers', async () => {
  const link = await cloud.connect({ launcher })
  await Utente.registra(link.phone, form('ada'))
  await expect.poll(() => mails.length).toBe(1)
  const session = link.cloudSession()
  const warnings: string[] = []
  link.cloud.logWriter = ({ message }) => void warnings.push(message)
  await cloud.sql.query('alter table "App" rename to "Altro"')
  try {
    promiseWelcome(session, session.utente!.Codice!, undefined, Array(PATIENCE / 10).fill(10))
    await expect.poll(() => warnings.length, { timeout: PATIENCE }).toBeGreaterThan(0)
  } finally {
    await cloud.sql.query('alter table "Altro" rename to "App"')
  }
  await expect.poll(() => mails, { timeout: PATIENCE }).toEqual([mails[0], mails[0]])
})

async function addMerchant(session: Session, IDNegozio: string): Promise<void> {
  const gino = new Esercente(session, { IDNegozio, Nome: 'Gino', Cognome: 'Ferri', Pwd: PASSWORD })
  Object.assign(gino, { IDApp: 'vyk001', Username: 'gino', Email: 'gino@town.test', IDLingua: 'ITA' })
  gino.inserted = true
  expect([await gino.save(), gino.getDocErrors()]).toEqual([true, ''])
}

test('a merchant is welcomed once the shop is there that his mail names', async () => {
  const link = await cloud.connect({ launcher })
  const session = link.cloudSession()
  const warnings: string[] = []
  link.cloud.logWriter = ({ message }) => void warnings.push(message)
  const shop = crypto.randomUUID()
  await addMerchant(session, shop)
  await expect.poll(() => warnings).toEqual([expect.stringContaining('no shop')])
  expect(mails).toEqual([])
  await cloud.sql.query(
    `insert into "Negozio" ("Codice", "IDApp", "Nome", "IDCategoria", "DataInserimento", "Evidenza", "Attivo")
     values ($1, 'vyk001', 'Da Gino', gen_random_uuid(), now(), false, true)`,
    [shop],
  )
  const [user] = await Utente.loadCollection(session, { Username: 'gino' })
  promiseWelcome(session, user!.Codice!)
  await expect.poll(() => JSON.stringify(mails)).toContain('Il tuo negozio <b>Da Gino</b>')
})

test('a merchant changes his password, and gets back into his app after he has forgotten it', async () => {
  await addMerchant((await cloud.connect({ launcher })).cloudSession(), crypto.randomUUID())
  const { phone } = await cloud.connect({ launcher })
  const enter = (password: string) => Utente.accedi(phone, 'gino', password, vlRuolo.Esercente)
  expect((await enter(PASSWORD)).EsitoBool).toBe(true)
  expect((await Utente.updatePassword(phone, PASSWORD, 'Basilico2?!', 'Basilico2?!')).Testo).toBe(
    'Password aggiornata',
  )
  await Utente.esci(phone, 'device', '')
  expect((await enter(PASSWORD)).Testo).toBe('Password non corretta')
  expect((await Utente.recuperaPassword(phone, 'gino@town.test')).EsitoBool).toBe(true)
  expect((await enter(temporaryOf(mails[0]!))).EsitoBool).toBe(true)
  expect(await Esercente.loadCollection(phone, {})).toHaveLength(1)
})

test('a new password counts once its mail has left', async () => {
  await register('ada')
  const link = await cloud.connect({ launcher })
  const [user] = await Utente.loadCollection(link.cloudSession(), { Username: 'ada' })
  mailStandIn.fail('error')
  expect(await resetPassword(user!)).toBe(false)
  expect((await Utente.recuperaPassword(link.phone, 'ada@town.test')).Testo).toBe(
    'Non è stato possibile inviare la mail',
  )
  mailStandIn.work()
  expect((await signIn(link, 'ada')).EsitoBool).toBe(true)
  mails = []
  expect(await resetPassword(user!)).toBe(true)
  expect((await signIn(link, 'ada')).Testo).toBe('Password non corretta')
  expect(mails.map(({ subject }) => subject)).toEqual(['Modifica password - Vicino & Buono'])
})
