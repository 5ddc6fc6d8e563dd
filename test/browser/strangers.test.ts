// Sockets that speak the phones' protocol without being a phone: what they ask for in bad faith they don't get, and
// nobody else is harmed.

import { once } from 'node:events'
import { connect as connectSocket } from 'node:net'
import pg from 'pg'
import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { isRecord } from '../../common/values'
import { documentLists } from '../../runtime/values/runtime'
import type { LoginAnswer } from '../../app/data/accounts/utente'
import { LAUNCHER, TENANT } from '../../app/served/town/tenant'
import { vlRuolo } from '../../app/valueLists/app'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

const SHOP = 'ZOVIR.Negozio'
const LINE = 'ZOVIR.Carrello'
const REFUSED = /ZOVIR.Carrello don't allows remote calls|belongs to somebody else/

let server: TestHost
let sql: pg.Client
/** A line of the customer's cart, and one of somebody else's. */
let own: string
let foreign: string
/** Whose they are. */
let customer: string

beforeAll(async () => {
  server = await startTestHost({ app: 'app', install: installTown, environment: { LAUNCHER_ID: LAUNCHER } })
  sql = new pg.Client(server.database.url)
  await sql.connect()
  customer = (await sql.query(`select "Codice" from "Utente" where "Username" = 'ada'`)).rows[0].Codice
  own = await fillCart(customer)
  foreign = await fillCart(crypto.randomUUID())
  await sql.query(`update "App" set "TwlToken" = 'secret'`)
})

afterAll(async () => {
  await sql.end()
  await server.stop()
})

/** Gives the key of the only line. */
async function fillCart(user: string): Promise<string> {
  const { rows } = await sql.query<{ Codice: string }>(
    `insert into "Carrello" ("Codice", "Tipo", "IDNegozio", "IDUtente", "IDProdotto", "Quantita", "Prezzo", "Totale",
       "Assemblato", "IDApp")
     select gen_random_uuid(), 1, "IDNegozio", $1, "Codice", 1, "Prezzo", "Prezzo", false, $2 from "Prodotto" limit 1
     returning "Codice"`,
    [user, TENANT],
  )
  return rows[0]!.Codice
}

interface Stranger {
  socket: Socket
  send: (id: string, params?: unknown) => void
  /** The answer to a command: its result, or the text of its error. */
  ask: (cmd: unknown) => Promise<unknown>
}

async function connect(connectOptions: unknown = {}): Promise<Stranger> {
  const socket = io(server.origin, { forceNew: true, reconnection: false, transports: ['websocket'] })
  onTestFinished(() => void socket.disconnect())
  const send = (id: string, params?: unknown): void => void socket.emit('sync', { cnt: { id, params } })
  const answers = new Map<unknown, (answer: unknown) => void>()
  const joined = new Promise<void>((resolve) => {
    socket.on('sync', ({ cnt: { id, params } }: { cnt: { id: string; params: Record<string, unknown> } }) => {
      if (id === 'connected') resolve()
      const { cmdId, result, error } = params
      if (id === 'msg')
        answers.get(cmdId)?.(isRecord(error) ? error.message : isRecord(result) ? result.data : result)
    })
  })
  socket.on('connect', () => send('connect', { connectOptions }))
  await joined
  return {
    socket,
    send,
    ask(cmd) {
      const uid = crypto.randomUUID()
      send('msg', { type: 'cmd', class: 'cmdDO', uid, cmd })
      return new Promise((resolve) => answers.set(uid, resolve))
    },
  }
}

/** As one of the town. */
async function signIn(): Promise<Stranger> {
  const stranger = await connect({ launcher: LAUNCHER })
  const args = ['ada', PASSWORDS.ada, vlRuolo.Cliente]
  const answer = await stranger.ask({ id: 'remoteCall', met: 'accedi', class: 'ZOVIR.Utente', args })
  const { username, loginKey } = (answer as LoginAnswer).login!
  return connect({ launcher: LAUNCHER, username, loginKey })
}

const load = (more: object = {}, opts: object = {}): object => ({
  id: 'remoteLoad',
  opts: { loadType: 2, ...opts },
  doc: { '@s.type': SHOP },
  ...more,
})

const change = (doc: object): object => ({
  id: 'remoteSave',
  opts: { revalidate: false, dataStore: 'x', remote: true },
  doc: { '@s.type': LINE, '@s.loaded': true, Quantita: 9, '@o.Quantita': 1, ...doc },
})

async function foreignLine(): Promise<unknown> {
  return (await sql.query('select "IDUtente", "Quantita" from "Carrello" where "Codice" = $1', [foreign]))
    .rows
}

test('who claims to be somebody else stays a guest', async () => {
  const username = 'ada'
  for (const claim of [
    { username, loginKey: 'x' },
    { username, loginKey: null },
    { username: "' or 1=1 --", loginKey: 'x' },
  ]) {
    const { ask } = await connect({ launcher: LAUNCHER, ...claim, user: username, app: TENANT, role: 4 })
    expect(await ask({ id: 'remoteCall', met: 'persona', class: 'ZOVIR.Utente', args: [] })).toBeNull()
    expect(await ask(change({ Codice: own, IDUtente: customer }))).toMatch(REFUSED)
  }
})

test('nobody reaches records of others by naming one key and meaning another', async () => {
  const { ask } = await signIn()
  const fresh = crypto.randomUUID()
  const attempts = [
    { Codice: foreign, IDUtente: customer },
    { Codice: fresh, '@o.Codice': foreign, IDUtente: customer },
    { Codice: own, '@o.Codice': foreign, IDUtente: customer },
    // A record that is there would be written over.
    { Codice: foreign, IDUtente: customer, '@s.inserted': true },
    { Codice: fresh, '@o.Codice': foreign, IDUtente: customer, '@s.deleted': true },
  ]
  for (const attempt of attempts) expect(await ask(change(attempt)), JSON.stringify(attempt)).toMatch(REFUSED)
  expect(await foreignLine()).toEqual([{ IDUtente: expect.not.stringContaining(customer), Quantita: '1' }])
})

test('the answer to a save is for its sender alone, whoever else knows its id', async () => {
  const sender = await signIn()
  const key = 'k'.repeat(24)
  const outcome = { id: 'saveOutcome', class: LINE, key }
  const [line] = (await sender.ask(load({ doc: { '@s.type': LINE } }))) as Record<string, unknown>[]
  await sender.ask({ ...change({ ...line, Quantita: 7 }), key })
  expect(JSON.stringify(await sender.ask(outcome))).toContain('"Quantita":7')
  expect(await (await connect({ launcher: LAUNCHER })).ask(outcome)).toBeUndefined()
})

test('classes, methods and columns that no rule opens stay closed', async () => {
  const { ask } = await signIn()
  const closed: [object, string][] = [
    [
      load({ doc: { '@s.type': 'ZOVIR.Agenzia' } }),
      "ZOVIR.Agenzia don't allows remote calls: no right to load",
    ],
    [
      { id: 'remoteCall', met: 'constructor', class: SHOP, args: [] },
      'constructor cannot be invoked remotely',
    ],
    [{ id: 'remoteCall', met: 'loadByKey', class: SHOP, args: [] }, 'loadByKey cannot be invoked remotely'],
    [{ id: 'remoteCall', met: 'persona', class: 'Session', args: [] }, 'Document not found'],
    [{ id: 'toString' }, 'Command toString not supported'],
  ]
  for (const [command, text] of closed) expect(await ask(command)).toBe(text)
  const tenants = (filters: object): Promise<unknown> =>
    ask(load({ doc: { '@s.type': 'ZOVIR.Appl' }, filters, searchOptions: { likeType: 1 } }))
  expect(await ask(load({ doc: { '@s.type': 'ZOVIR.Negozio' } }, { childLevel: 9999 }))).toHaveLength(45)
  // Neither read nor guessed, letter by letter.
  for (const guess of ['secret', 'wrong']) {
    const found = (await tenants({ TwlToken: [{ v: guess }] })) as Record<string, unknown>[]
    expect(found).toHaveLength(1)
    expect(JSON.stringify(found)).not.toContain('secret')
  }
})

test('SQL in the place of numbers and names runs nowhere', async () => {
  const { ask } = await signIn()
  const evil = `1; drop table "Negozio" cascade; --`
  const paged = { pageMode: 1, pageSize: 20 }
  const commands = [
    load({}, { offset: evil, maxRows: evil, page: evil, childLevel: evil }),
    load({}, { orderBy: evil }),
    load({}, { orderBy: [{ [evil]: 'asc' }, { Nome: evil }] }),
    load({
      filters: { [evil]: [{ v: evil }], Nome: [{ v: evil }, { v: { evil } }, { v: [evil, { evil }] }] },
    }),
    load({
      filters: { Codice: [{ v: evil }], Evidenza: [{ v: [evil] }], Latitudine: [{ v: evil, qbe: false }] },
    }),
    load({ ...paged, pageSize: evil, pageMode: evil }),
    load(paged, { page: 1e15 }),
    load({ ...paged, pageMode: 2 }, { page: 1e15 }),
    load(
      { ...paged, pageMode: 2, lastRow: JSON.stringify({ Codice: evil, '@keys': { Codice: evil } }) },
      { page: 3 },
    ),
    load({ query: { type: 'd', table: 'Negozio' }, doc: { '@s.type': SHOP, query: evil, dataStore: evil } }),
    load({ collName: '__proto__' }, { loadType: 1 }),
    { id: 'remoteCall', met: 'stato', dna: `"${SHOP}","${evil}"` },
    {
      id: 'remoteCall',
      met: 'stato',
      class: SHOP,
      args: [{ type: 'dm', data: { query: { custom: [{ expr: evil }] } } }],
    },
  ]
  for (const command of commands) await ask(command)
  expect((await sql.query('select 1 from "Negozio"')).rowCount).toBe(45)
})

test('nobody keeps the server busy or fills its memory', async () => {
  const phone = await connect()
  const long = 'x'.repeat(200_000)
  // What stays in memory as long as the phone is there.
  const tooMuch = await connect({ long })
  await expect.poll(() => tooMuch.socket.connected).toBe(false)
  phone.send('topicsChg', { topics: long })

  // Each of the dates is read by itself.
  const dates = load({ filters: { DataInserimento: [{ v: '1;'.repeat(100_000) }] } })
  expect(await phone.ask(dates)).toBe('Too many filters')
  // Each row is compared with the text.
  const sought = 'The text to look for is too long'
  expect(await phone.ask(load({ filters: { Nome: [{ v: long }] } }))).toBe(sought)
  expect(await phone.ask(load({}, { where: { column: 'Nome', is: 'contains', value: long } }))).toBe(sought)
  const one = { doc: { '@s.type': SHOP, Nome: long } }
  expect(await phone.ask(load(one, { loadType: documentLists.loadTypes.load }))).toBe(sought)
  expect(await phone.ask({ id: 'remoteCall', met: 'stato', dna: `"${SHOP}","${long}"` })).toBe(sought)
  const args = [{ type: 'doc', data: { '@s.type': SHOP, Codice: long } }]
  expect(await phone.ask({ id: 'remoteCall', met: 'stato', class: SHOP, args })).toBe(sought)
  // The condition for the next page repeats it for each column of the order.
  const after = { pageMode: 2, lastRow: { '@s.type': SHOP, Nome: long } }
  expect(await phone.ask(load(after, { page: 1, orderBy: 'Nome' }))).toBe(sought)

  const answers = await Promise.all(Array.from({ length: 1000 }, () => phone.ask(load())))
  expect(answers).toContain('Too many commands at once')
  expect(answers[0]).toHaveLength(45)

  // Each kind of stored message has a table.
  phone.send('msg', { class: 'Mine', ttl: 9, uid: 'x' })
  phone.send('sync', { class: 'Mine', from: 1 })
  expect(await phone.ask(load())).toHaveLength(45)
  const tables = await sql.query(`select from information_schema.tables where table_name ilike 'z_sync%mine'`)
  expect(tables.rowCount).toBe(0)

  // Too deep to be written out again.
  const ended = new Promise((resolve) => phone.socket.once('disconnect', resolve))
  const deep = `${'['.repeat(100_000)}${']'.repeat(100_000)}`
  phone.socket.io.engine.write(`2["sync",{"cnt":{"id":"msg","params":${deep}}}]`)
  await ended
  expect(await (await connect()).ask(load())).toHaveLength(45)
})

test('senseless envelopes and huge messages harm nobody', async () => {
  const phone = await connect()
  const { socket, send, ask } = await connect()
  for (const envelope of [
    null,
    5,
    'x',
    [],
    {},
    { cnt: null },
    { cnt: { id: {} } },
    { cnt: { id: '__proto__' } },
  ])
    socket.emit('sync', envelope)
  for (const id of [
    'connect',
    'connected',
    'disconnect',
    'msg',
    'ack',
    'sync',
    'syncEnd',
    'topicsChg',
    'perfLog',
  ])
    for (const params of [null, 'x', [null], { class: 'cmdDO' }, { class: '__proto__', ttl: 9 }])
      send(id, params)
  for (const cmd of [null, 'x', {}, { id: {} }]) await ask(cmd)
  expect(await ask(load())).toHaveLength(45)

  // To all other phones, if it were for the sender.
  const heard: unknown[] = []
  phone.socket.on('sync', (envelope) => heard.push(envelope))
  phone.send('topicsChg', { topics: '*' })
  send('msg', { topics: '*', ttl: 1000, body: 'buy now' })
  expect(await ask(load())).toHaveLength(45)

  const closed = new Promise((resolve) => socket.once('disconnect', resolve))
  send('msg', 'x'.repeat(20_000_000))
  await closed
  expect(await phone.ask(load())).toHaveLength(45)
  expect(JSON.stringify(heard)).not.toContain('buy now')
})

test('an address that is none gets an answer, too', async () => {
  const asked = connectSocket(server.host.port, '127.0.0.1')
  asked.write('GET http://[ HTTP/1.1\r\nhost: x\r\nconnection: close\r\n\r\n')
  const [answer] = (await once(asked, 'data')) as [Buffer]
  expect(answer.toString()).toContain('400 Bad Request')
})
