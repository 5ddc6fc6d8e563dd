// Strangers who send masses: nobody else waits for long.

import { fork } from 'node:child_process'
import { once } from 'node:events'
import pg from 'pg'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { installTown } from '../support/borgochiaro'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { connectStranger } from '../support/stranger'
import type { Flood } from '../support/floodingStranger'

/** A little less than the longest message. */
const SIZE = 1_000_000
/**
 * Copied from a single row into the table, so that a question for all shops has a large answer to
 * build.
 */
const SHOPS = 5000
/** Of the stranger. */
const SOCKETS = 20
/** Milliseconds of the server's work. */
const PATIENCE = 2000

let server: TestHost

beforeAll(async () => {
  // One worker serves the strangers and the phone alike, so work for the flood delays the phone's
  // answer and shows in the measurement.
  server = await startTestHost({ app: 'app', workers: 1, install })
})

afterAll(() => server.stop())

async function install(url: string): Promise<void> {
  await installTown(url)
  const sql = new pg.Client(url)
  await sql.connect()
  // The subquery yields at most one existing shop, which is crossed with the numbers 1 to 5000.
  // The copies take over its app and category and get a new code. This needs a shop from
  // `installTown`; with an empty table nothing would be inserted.
  await sql.query(
    `insert into "Negozio" ("Codice", "IDApp", "Nome", "IDCategoria", "DataInserimento", "Evidenza", "Attivo")
     select gen_random_uuid(), "IDApp", 'Negozio ' || n, "IDCategoria", now(), false, true
     from (select * from "Negozio" limit 1) as one, generate_series(1, $1) as n`,
    [SHOPS],
  )
  await sql.end()
}

const command = (cmd: object): unknown => ({
  cnt: { id: 'msg', params: { class: 'cmdDO', type: 'cmd', uid: crypto.randomUUID(), cmd } },
})
const SHOP = { '@s.type': 'ZOVIR.Negozio', DataInserimento: 'x' }
const LOAD = { id: 'remoteLoad', opts: { loadType: 2 }, doc: { '@s.type': 'ZOVIR.Negozio' } }
const CALL = { id: 'remoteCall', class: 'ZOVIR.Negozio', met: 'x' }
const CALL_WITH_MANY = {
  ...CALL,
  met: 'sonoAperto',
  args: [{ type: 'coll', data: Array.from({ length: 1990 }, () => SHOP) }],
}
/**
 * Repeats an item until its JSON, with a comma after each, fills SIZE. SHOP takes 49 characters,
 * so 1,000,000 / 50 gives 20,000 documents; `{}` takes 2 and gives 333,333.
 */
const fill = (item: unknown): unknown[] =>
  Array.from({ length: Math.floor(SIZE / (JSON.stringify(item).length + 1)) }, () => item)
const words = Array.from({ length: 1990 }, (_, i) => `*w${i}*a*`).join(';')
/**
 * The year repeats after 30 entries and the day after 20, so the 1990 dates hold 60 different
 * ones, from 2000-01-10 onwards.
 */
const dates = Array.from({ length: 1990 }, (_, i) => `${2000 + (i % 30)}-01-${10 + (i % 20)}`).join(';')

/**
 * Title, how often the message is sent, and the message. Cheap messages need high counts to weigh
 * on the server, large ones need few.
 */
const FLOODS: [string, number, unknown][] = [
  ['documents to save', 20, command({ id: 'remoteSaveCollection', coll: fill(SHOP) })],
  ['documents for a method', 20, command({ ...CALL, args: [{ type: 'coll', data: fill(SHOP) }] })],
  ['documents that a method looks at', 20, command(CALL_WITH_MANY)],
  ['words to search by', 50, command({ ...LOAD, filters: { Nome: [{ v: words }] } })],
  ['dates to search by', 195, command({ ...LOAD, filters: { DataInserimento: [{ v: dates }] } })],
  ['questions for all shops', 200, command(LOAD)],
  ['questions for all that lies below them', 200, command({ ...LOAD, opts: { loadType: 2, childLevel: 9 } })],
  ['records without sense', 20, command({ id: 'x', x: fill({}) })],
  ['long texts', 10, command({ id: 'x', x: 'x'.repeat(SIZE) })],
  ['small commands', 30_000, command({ id: 'x' })],
]

test.each(FLOODS)('%s', async (_name, times, message) => {
  // The flood comes from a process of its own, so that sending it doesn't hold up the phone that
  // is measured here.
  const stranger = fork('test/support/floodingStranger.ts', [server.origin, String(SOCKETS)], {
    execArgv: ['--import', 'tsx'],
  })
  onTestFinished(() => void stranger.kill())
  // The child's first message shows that it is listening; only then is it told what to send.
  await once(stranger, 'message')
  // "42" begins an event of the socket protocol, of which the engine adds the first digit.
  const flood: Flood = { text: `2${JSON.stringify(['sync', message])}`, times }
  stranger.send(flood)
  expect(await longestWait()).toBeLessThan(PATIENCE)
})

/** Milliseconds that the server works at worst until a phone has a page of shops, in the next two seconds. */
async function longestWait(): Promise<number> {
  const socket = await connectStranger(server.origin)
  let onAnswer = (): void => undefined
  // The server says beforehand that a long answer comes.
  socket.on('sync', ({ cnt }: { cnt: { id: string } }) => cnt.id === 'msg' && onAnswer())
  const end = performance.now() + 2000
  let longest = 0
  while (performance.now() < end) {
    // The server's own count of work is read before and after, so a slow test machine or network
    // doesn't lengthen the result.
    const start = await server.workTime()
    // `onAnswer` has to point to the new promise before the question goes out, or a quick answer
    // would be missed and the loop would hang.
    const answered = new Promise<void>((resolve) => (onAnswer = resolve))
    socket.emit('sync', command({ ...LOAD, pageMode: 2, pageSize: 20 }))
    await answered
    longest = Math.max(longest, (await server.workTime()) - start)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  socket.disconnect()
  return longest
}
