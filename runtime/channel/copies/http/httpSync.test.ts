// The older synchronisation with a server of its own kind, which a stand-in plays.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { tmpdir } from 'node:os'
import { XMLParser } from 'fast-xml-parser'
import initSqlJs from 'sql.js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { SqlJsEngine } from '../../../../common/sqlite/sqlJsEngine'
import { openSession } from '../../../../test/support/session'
import { townModel } from '../../../../test/support/town'
import { SqlitePools } from '../../../database/sqlite/pools'
import { sqliteClass } from '../../../database/sqlite/sqlite'
import { DataMap } from '../../../dataMaps/dataMap'
import { documentClass, registerDocuments } from '../../../documents/documentClass'
import { defineSchema } from '../../../documents/documentSchema'
import type { SavePhase } from '../../../documents/saving/documentSaving'
import { NodeDriver } from '../../../fs/node/nodeDriver'
import type { Session } from '../../../session/session'
import { PHONE_PORTS } from '../../phone/phoneSocket'
import { Sync } from '../../sync'
import { HttpSync, syncByHttp } from './httpSync'

class Shop extends documentClass(
  defineSchema({
    name: 'Test.Shop',
    model: 'Town',
    table: 'Shop',
    properties: {
      Code: { type: 'id', key: true, required: true },
      Name: { type: 'vc', required: true },
      Rating: { type: 'd' },
      Opened: { type: 'dt' },
      Logo: { type: 'bl' },
    },
    services: ['synchronization'],
  }),
) {
  /** A branch needs the shop to which it belongs. */
  override async onValidate(): Promise<void> {
    const main = /^Filiale (.*)/.exec(this.Name ?? '')?.[1]
    if (main && (await Shop.loadCollection(this.app, { Name: main })).length === 0)
      this.setError('Filiale di chi?', 'Name')
  }

  override onSave(phase: SavePhase): void {
    if (phase === 'afterSave' && this.isSynchronizing()) received.push([this.deleted, this.Name])
  }
}

/** What save hooks have heard of the server's documents. */
const received: unknown[] = []

type Attributes = Record<string, string>

/** The server's documents, its log of changes, and what it has been asked. */
const shops = new Map<string, Attributes>()
const log: Attributes[] = []
const asked: { $: Attributes; do?: { $: Attributes }[] }[] = []
/** Answers that say what they say, whatever is asked. */
let planned: object[] | undefined
let beforeAnswer: () => unknown = () => undefined

const parser = new XMLParser({
  ignoreAttributes: false,
  attributesGroupName: '$',
  attributeNamePrefix: '',
  htmlEntities: true,
  isArray: (name) => name === 'do' || name === 'par',
})

/** Sends one change at a time, and no more than that to those who ask for less. */
async function answer(form: FormData): Promise<unknown> {
  const sent = parser.parse(form.get('SYNCDATA') as string) as Record<string, unknown>
  if (sent.qry)
    return {
      qry: {
        MD: {
          Column: [
            { Name: 'Name', Type: 5 },
            { Name: 'Since', Type: 8 },
            { Name: 'Shops', Type: 1 },
          ],
        },
        Rows: { Row: { c1: JSON.stringify(sent.qry), c2: '24-12-2026 20:30:00', c3: '' } },
      },
    }
  const root = sent.ss as (typeof asked)[number]
  asked.push(root)
  if (root.$.password !== 'se&"greto') return { ss: { error: 'Chi sei&#63;' } }
  const refused: object[] = []
  for (const { $ } of root.do ?? []) {
    const { ss_id: _id, ss_dna, ss_stt, ...values } = $
    if (values.Name === 'Brutto') {
      refused.push({ ss_dna, ss_stt, ss_id: 7, ss_err: 2, Name_err: 'Che nome &#232;?' })
      continue
    }
    if (ss_stt === 'D') shops.delete(ss_dna!)
    else shops.set(ss_dna!, { ...shops.get(ss_dna!), ...values })
  }
  await beforeAnswer()
  if (planned) return { ss: { ...planned.shift(), maxid: log.length } }
  const from = Number(root.$.from)
  const next = log[from]
  const maxid = Math.min(from + 1, log.length)
  return {
    ss: { do: [...refused, ...(next ? [next] : [])], maxid, completed: maxid < log.length ? 'no' : 'yes' },
  }
}

const server = createServer((request, response) => {
  const reply = async (): Promise<void> => {
    const headers = { 'content-type': request.headers['content-type'] ?? '' }
    const form = await new Response(await buffer(request), { headers }).formData()
    response.end(JSON.stringify(await answer(form)))
  }
  reply().catch((error: Error) => response.destroy(error))
})

let session: Session
let sync: HttpSync
let url: string

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const pools = new SqlitePools(new SqlJsEngine(initSqlJs))
  class PhoneTown extends sqliteClass(pools) {
    override schema = townModel
  }
  ;({ session } = openSession({
    register(application) {
      application.logWriter = () => undefined
      application.createSync = (owner) => new Sync(owner, PHONE_PORTS)
      application.fileDriver = new NodeDriver({ rootPath: tmpdir(), publicUrl: '' })
      application.classes.register('DataMap', DataMap)
      application.classes.register('Town', PhoneTown)
      registerDocuments(application, [Shop])
    },
  }))
  await new Shop(session).dataStore!.updateSchema()
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  sync = syncByHttp(session, { url, username: 'ada', password: 'se&"greto' })
})

afterAll(() => new Promise((resolve) => server.close(resolve)))

const nameOf = (code: string): string => `{"Test$Shop","${code}"}`
const names = async (): Promise<unknown[]> =>
  [...(await Shop.loadCollection(session, {}))].map(({ Name }) => Name!).toSorted()

async function insert(values: Partial<Shop>): Promise<Shop> {
  const shop = new Shop(session, { Code: crypto.randomUUID().toUpperCase(), ...values })
  shop.inserted = true
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
  return shop
}

test('changes go there once, others come in as many exchanges as the server wants, and refusals are kept', async () => {
  const codes = ['A', 'B'].map(() => crypto.randomUUID().toUpperCase())
  log.push(
    {
      ss_id: '1',
      ss_dna: nameOf(codes[0]!),
      ss_stt: 'I',
      Name: 'Forno',
      Rating: '4.5',
      Opened: '2026-12-24 20:30:00',
    },
    { ss_id: '2', ss_dna: nameOf(codes[1]!), ss_stt: 'I', Name: 'Vini' },
    { ss_id: '3', ss_dna: nameOf(codes[1]!), ss_stt: 'D' },
    { ss_id: '4', ss_dna: nameOf(codes[0]!), ss_stt: 'U', Name: 'Forno Rossi' },
    { ss_id: '5', ss_dna: '{"Test$Nobody","1"}', ss_stt: 'U', Name: '?' },
  )
  const own = await insert({ Name: 'Caffè "Uno" & <Due> 🍕', Rating: 3.25 })
  const bad = await insert({ Name: 'Brutto' })
  expect(await sync.variationNumber()).toBe(2)
  // Somebody goes on while the server answers.
  beforeAnswer = async () => {
    beforeAnswer = () => undefined
    own.Rating = 5
    expect(await own.save()).toBe(true)
  }
  expect(await sync.synchronize()).toBe(false)
  expect(asked.map(({ $ }) => $.from)).toEqual(['0', '1', '2', '3', '4'])
  expect(asked.map((each) => each.do?.length ?? 0)).toEqual([2, 1, 0, 0, 0])
  expect(shops.get(nameOf(own.Code!))).toMatchObject({
    Name: 'Caffè "Uno" & <Due> 🍕',
    Rating: '5',
    Opened: '~~NULL~~',
  })
  expect(await names()).toEqual(['Brutto', 'Caffè "Uno" & <Due> 🍕', 'Forno Rossi'])
  expect(await Shop.loadByKey(session, codes[0]!)).toMatchObject({ Rating: 4.5, Name: 'Forno Rossi' })
  await expect.poll(() => received).toHaveLength(4)
  expect(received).toEqual([
    [false, 'Forno'],
    [false, 'Vini'],
    [true, 'Vini'],
    [false, 'Forno Rossi'],
  ])
  const [refusal] = await sync.refusals()
  expect(refusal!.body).toMatchObject({
    refused: 'Che nome è?',
    changed: { [bad.getDNA()]: { Name: 'Brutto' } },
  })
  expect([await sync.variationNumber(), await sync.lastSynchronization()]).toEqual([0, null])

  const trace = vi.spyOn(session.dttobj, 'log')
  expect(await sync.synchronize()).toBe(true)
  expect(trace.mock.calls.flat()).toEqual([
    'Start synchronization from ID=5',
    expect.stringMatching(/^Received \d+ chars from server$/),
    'Total documents to sync = 0',
    'End synchronization. Server MaxID=5',
  ])
  expect(asked.at(-1)!.do).toBeUndefined()
  expect(await sync.lastSynchronization()).toBeInstanceOf(Date)
})

test('documents that need each other come in any order, and the caller sees how far it is', async () => {
  const [branch, main, lost, wrong] = Array.from({ length: 4 }, () => crypto.randomUUID().toUpperCase())
  const entry = (code: string, Name: string, more: object = {}): object => ({
    ss_id: '9',
    ss_dna: nameOf(code),
    ss_stt: 'I',
    Name,
    ...more,
  })
  planned = [
    {
      total: 5,
      completed: 'no',
      do: [entry(branch!, 'Filiale Sale'), entry(lost!, 'Filiale Nessuno'), entry(main!, 'Pepe')],
    },
    {
      do: [
        { ss_id: '9', ss_dna: nameOf(main!), ss_stt: 'D' },
        { ...entry(main!, 'Sale'), Rating: '4' },
        entry(wrong!, 'Olio', { ss_err: 1, Name_err: 'Gi&#224; preso', do_err1: 'Uno' }),
      ],
    },
  ]
  const before = asked.length
  sync.preCount = true
  const seen: number[] = []
  beforeAnswer = () => seen.push(sync.progress)
  expect(await sync.synchronize()).toBe(false)
  beforeAnswer = () => undefined
  planned = undefined
  expect(asked.slice(before).map(({ $ }) => $.precount)).toEqual(['1', undefined])
  // Of three documents one is stored by then.
  expect(seen).toEqual([0, 0.4])
  expect(await names()).toEqual(expect.arrayContaining(['Filiale Sale', 'Olio', 'Sale']))
  expect(await names()).not.toContain('Pepe')
  const { serverErrors, clientErrors } = sync.getAllDocsInError()
  expect([...serverErrors].map((shop) => [shop.getError('Name'), shop.rowError])).toEqual([
    ['Già preso', 'Uno'],
  ])
  expect([...clientErrors].map((shop) => shop.getError('Name'))).toEqual(['Filiale di chi?'])
  const { clientTime, networkTime } = sync.getElapsedTimes()
  expect(Math.min(clientTime, networkTime)).toBeGreaterThan(0)
})

test('what a phone keeps to itself stays there, and changes of a class that comes anew wait for it', async () => {
  const secret = await insert({ Name: 'Segreto' })
  const before = asked.length
  secret.do_dontSync = ['Rating']
  secret.Rating = 1
  expect(await secret.save()).toBe(true)
  secret.suspendSync = true
  secret.Name = 'Sospeso'
  expect(await secret.save()).toBe(true)
  expect(await sync.variationNumber()).toBe(2)
  sync.resyncClass('Test.Shop')
  expect(await sync.synchronize()).toBe(true)
  expect(await sync.synchronize()).toBe(true)
  expect(asked.slice(before).map((each) => each.do?.map(({ $ }) => $.Name))).toEqual([undefined, ['Segreto']])
  expect(await sync.variationNumber()).toBe(1)
  expect(await names()).toContain('Sospeso')
  secret.suspendSync = false
  secret.Code = crypto.randomUUID().toUpperCase()
  expect(await secret.save()).toBe(false)
})

test('a picture comes back as it has left', async () => {
  const Logo = Uint8Array.of(1, 0, 255)
  const shop = await insert({ Name: 'Col logo', Logo })
  expect(await sync.synchronize()).toBe(true)
  const dna = nameOf(shop.Code!)
  await sync.processAndSave({ do: { ...shops.get(dna), ss_id: '9', ss_dna: dna, ss_stt: 'U' } })
  expect(await Shop.loadByKey(session, shop.Code)).toMatchObject({ Logo })
})

test('values that somebody has changed here stay when documents come in another way', async () => {
  sync.enableOptimisticLock('Test.Shop')
  const shop = await insert({ Name: 'Qui', Rating: 3 })
  const entry = { ss_id: '1', ss_dna: nameOf(shop.Code!), ss_stt: 'U', Name: 'Là', Name_old: 'Altrove' }
  expect(await sync.processAndSave({ do: { ...entry, Rating: '5', Rating_old: '3' } })).toBe(true)
  expect(await Shop.loadByKey(session, shop.Code)).toMatchObject({ Name: 'Qui', Rating: 5 })
  expect(sync.conflictPropList).toEqual([`${shop.getDNA()}§§§Name`])
})

test('an answer that gets lost repeats nothing, and nobody finds or sends what somebody else has left', async () => {
  const shop = await insert({ Name: 'Di Ada' })
  const before = asked.length
  beforeAnswer = () => {
    throw new Error('The line is cut')
  }
  await expect(sync.synchronize()).rejects.toThrow()
  beforeAnswer = () => undefined
  expect(await sync.variationNumber()).toBeGreaterThan(0)

  await sync.signOut()
  expect(await names()).toEqual([])
  const other = new HttpSync(session, { url, username: 'bea', password: 'se&"greto' })
  expect([await other.variationNumber(), await other.synchronize()]).toEqual([0, true])
  const sent = (index: number): unknown =>
    asked.at(index)!.do?.find(({ $ }) => $.ss_dna === `{${shop.getDNA()}}`)
  expect(sent(-1)).toBeUndefined()

  expect(await sync.synchronize()).toBe(true)
  // The server knows a repetition by the number of the change.
  expect(asked.findLast((each) => each.do)!.do).toEqual(asked[before]!.do)
  expect(await sync.variationNumber()).toBe(1)
})

test('a wrong password loses nothing that somebody has left here', async () => {
  await insert({ Name: 'Di Ada' })
  const waiting = await sync.variationNumber()
  await sync.signOut()
  const mistaken = new HttpSync(session, { url, username: 'ada', password: 'segreto' })
  expect([await mistaken.variationNumber(), await mistaken.refusals()]).toEqual([0, []])
  expect([await names(), await sync.variationNumber(), await names()]).toEqual([[], waiting, ['Di Ada']])
  expect(await sync.synchronize()).toBe(true)
})

test('whoever signs out while the server answers leaves nothing behind', async () => {
  await insert({ Name: 'Di Ada' })
  planned = [{ do: { ss_id: '9', ss_dna: nameOf(crypto.randomUUID()), ss_stt: 'I', Name: 'Per Ada' } }]
  beforeAnswer = () => sync.signOut()
  expect(await sync.synchronize()).toBe(false)
  beforeAnswer = () => undefined
  planned = undefined
  expect(await names()).toEqual([])
  expect(await sync.synchronize()).toBe(true)
})

test('a server that sends many documents may leave out the names of their properties', async () => {
  const byPosition = syncByHttp(session, { url: 'https://example.com', byPosition: ['Test.Shop'] })
  const code = crypto.randomUUID().toUpperCase()
  const entry = { ss_id: 0, ss_dna: nameOf(code), ss_stt: 'I', P2: 'Filiale Nessuno', P3: '2', Name: '?' }
  expect(await byPosition.processAndSave({ do: entry })).toBe(true)
  expect(await Shop.loadByKey(session, code)).toMatchObject({ Name: 'Filiale Nessuno', Rating: 2 })
})

test('a command gives rows with the types that the server names', async () => {
  const map = await sync.query('shops', [true, null, 'a"b'])
  const [row] = map!.rows as unknown as { getColumn(name: string): unknown }[]
  expect(JSON.parse(String(row!.getColumn('Name')))).toMatchObject({
    $: { cmd: 'shops' },
    par: [{ $: { val: '-1' } }, { $: { val: '~~NULL~~' } }, { $: { val: 'a"b' } }],
  })
  expect(session.locale.moment(row!.getColumn('Since') as Date).format('DD/MM HH:mm')).toBe('24/12 20:30')
  expect(row!.getColumn('Shops')).toBeNull()
})

test('no password goes to an address that isn’t encrypted', () => {
  expect(() => syncByHttp(session, { url: 'http://example.com', password: 'x' })).toThrow('https:')
})
