// What the trace costs the processor of the cloud. Two servers do the same for signed-in customers, one of them with
// `TRACE=off`.

import { readFile } from 'node:fs/promises'
import pg from 'pg'
import { Utente } from '../app/data/accounts/utente'
import { Negozio } from '../app/data/shops/negozio'
import type { Session } from '../runtime'
import { openPhone } from '../test/storm/phone'
import { installTown } from '../test/support/borgochiaro'
import { addCustomers } from '../test/support/customers'
import { startTestHost } from '../test/support/host'
import type { TestHost } from '../test/support/host'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

const PHONES = 20
const ROUNDS = 15
/** Milliseconds of the unit in which Linux counts a process's time. */
const TICK = 10

type Ask = (phone: Session) => Promise<unknown>

/** The second one is the smallest that an app asks. */
const QUESTIONS: readonly (readonly [name: string, times: number, ask: Ask])[] = [
  ['lists of shops', 40, (phone) => Negozio.loadCollection(phone, { Attivo: true })],
  ['small questions', 200, (phone) => Utente.loadCollection(phone, {})],
]

export const benchmarks: Benchmark[] = QUESTIONS.map(([name, times, ask]) => ({
  name: `processor time for ${name} with the trace, by that without it`,
  target: 1.05,
  run: () => withPostgres((url) => compare(url, times, ask)),
}))

async function compare(url: string, times: number, ask: Ask): Promise<Measurement> {
  const sql = new pg.Client(url)
  await installTown(url)
  await sql.connect()
  const names = await addCustomers(sql, PHONES)
  await sql.end()
  const database = { url, drop: () => Promise.resolve() }
  const start = (trace: string): Promise<TestHost> =>
    startTestHost({ app: 'app', workers: 1, database, environment: { TRACE: trace } })
  const servers = [await start('on'), await start('off')] as const
  const crowds = await Promise.all(
    servers.map(({ origin }) => Promise.all(names.map((name) => openPhone(origin, name)))),
  )
  const costs: [number[], number[]] = [[], []]
  for (let round = 0; round <= ROUNDS; round++)
    for (const i of [0, 1] as const) {
      const before = await processorTime(servers[i])
      await Promise.all(
        crowds[i]!.map(async (phone) => {
          for (let time = 0; time < times; time++) await ask(phone)
        }),
      )
      // The first round only warms everybody up.
      if (round > 0) costs[i].push(((await processorTime(servers[i])) - before) / times / PHONES)
    }
  for (const phone of crowds.flat()) phone.sync!.enabled = false
  for (const server of servers) await server.stop()
  // Others disturb the processor's caches. The quietest round tells most.
  const [on, off] = costs.map((times) => Math.min(...times)) as [number, number]
  return {
    ratio: on / off,
    notes: `${(on * 1000).toFixed(0)} µs each, without it ${(off * 1000).toFixed(0)}`,
  }
}

async function processorTime(server: TestHost): Promise<number> {
  const [process_] = await server.processes()
  const fields = (await readFile(`/proc/${process_}/stat`, 'utf8')).split(') ')[1]!.split(' ')
  return (Number(fields[11]) + Number(fields[12])) * TICK
}
