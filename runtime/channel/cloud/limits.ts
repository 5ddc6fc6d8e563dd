// Limits what strangers may do, for all processes and hosts together. Whoever is counted by his connection alone begins
// again with the next one, so the limits count in a table of the database.

import { blockOf, networkOf } from '../../../common/networks'
import type { Application } from '../../application/application'
import type { Database } from '../../database/database'
import { POSTGRES } from '../../database/postgres/dialect'
import { field, op, param, set, table } from '../../database/query'
import type { TableDefinition } from '../../database/schema/definition'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'
import { ensureTable } from '../../database/ownTable'
import type { OwnTable } from '../../database/ownTable'

/** Whoever has done it `most` times may do it again as time goes by: as often in each window. */
export interface Limit {
  /** What is limited, and for whom. */
  readonly id: string
  readonly most: number
  /** So many uses a process takes at once from the database. It asks again when they are used up. */
  readonly share?: number
}

export interface Use {
  /** The window. */
  readonly minutes?: number | undefined
  /** How many uses it counts for. */
  readonly amount?: number
}

/**
 * A row says until when a limit is used up a little. The counts needn't outlive a crash, and without that promise nobody
 * waits for the disk.
 */
export const LIMIT_TABLE: OwnTable = {
  name: 'z_limit',
  creation: (database) =>
    isPostgres(database)
      ? ['create unlogged table z_limit (id text primary key, until timestamptz not null)']
      : database.creationOf(LIMITS),
  cleaning: { column: 'until', days: 0 },
}

const LIMITS: TableDefinition = {
  id: 'z_limit',
  name: 'z_limit',
  fields: [
    { id: 'id', name: 'id', datatype: 'vc', maxlen: 100, pk: true, notn: true },
    { id: 'until', name: 'until', datatype: 'dt', notn: true },
  ],
}

const isPostgres = ({ compiler }: Database): boolean => compiler.dialect === POSTGRES

/** What lies further ahead than the window was counted by a clock that has been put back since. */
const USED_UNTIL = `greatest(now(),
  case when known.until <= clock_timestamp() + $3 * interval '1 second' then known.until end)`

/**
 * Parameters: the ids, the seconds after which each use is forgotten, and those of the window. A limit that is used up is
 * missing in the result.
 */
const COUNT = `insert into z_limit as known (id, until)
  select id, now() + seconds * interval '1 second' from unnest($1::text[], $2::float8[]) as used (id, seconds) order by id
  on conflict (id) do update set until = ${USED_UNTIL} + (excluded.until - now())
  where ${USED_UNTIL} + (excluded.until - now()) <= now() + $3 * interval '1 second'
  returning id`

/** So many networks of one owner may use up their limits. Neighbours may share them, so it must be more than one. */
const NETWORKS_OF_BLOCK = 4

/**
 * Limits for everybody who shares the session's network, which may be a family, an office or a street, and for all networks
 * that its owner may have.
 */
export function forNetwork({ device }: Session, what: string, most: number): Limit[] {
  const address = device.ipAddress ?? ''
  const [network, block] = [networkOf(address), blockOf(address)]
  const own = { id: `${what} ${network}`, most }
  return block === network ? [own] : [own, { id: `${what} ${block}`, most: NETWORKS_OF_BLOCK * most }]
}

/** Counts one more use of each limit. False when one of them is used up: then none of them counts. */
export async function mayUse(
  session: Session,
  store: Database,
  limits: readonly Limit[],
  use: Use = {},
): Promise<boolean> {
  await ensureTable(session, store, LIMIT_TABLE)
  const small = limits.filter((limit) => !isShared(limit))
  const counted = small.length > 0 ? await count(store, small, use) : []
  if (counted.length === small.length)
    for (const limit of limits.filter(isShared))
      if (await takeShare(session, store, limit, use)) counted.push(limit)
      else break
  if (counted.length === limits.length) return true
  await giveBack(session, store, counted, use)
  return false
}

/** The use doesn't count after all. */
export async function giveBack(
  session: Session,
  store: Database,
  limits: readonly Limit[],
  use: Use = {},
): Promise<void> {
  const amount = use.amount ?? 1
  const { left } = sharesOf(session)
  for (const { id } of limits.filter(isShared)) left.set(id, (left.get(id) ?? 0) + amount)
  const small = limits.filter((limit) => !isShared(limit))
  if (small.length > 0) await count(store, small, { ...use, amount: -amount })
}

/**
 * Many people may share a large limit. If each use were counted in the database, they would wait for each other there. So a
 * process takes a share of it at once.
 */
interface Shares {
  /** What isn't used yet, by limit. */
  readonly left: Map<string, number>
  /** Questions for the next share that have no answer yet. */
  readonly asked: Map<string, Promise<boolean>>
}

const LARGE = 100
const SHARE = 1 / 200
/** So many limits are remembered. The oldest are forgotten first. */
const MOST_SHARES = 10_000
const shares = new WeakMap<Application, Shares>()

function isShared({ most, share }: Limit): boolean {
  return share !== undefined || most >= LARGE
}

function sharesOf({ application }: Session): Shares {
  const known = shares.get(application) ?? { left: new Map(), asked: new Map() }
  shares.set(application, known)
  return known
}

async function takeShare(
  session: Session,
  store: Database,
  limit: Limit,
  { minutes, amount = 1 }: Use,
): Promise<boolean> {
  const { id, most } = limit
  const { left, asked } = sharesOf(session)
  const ask = async (): Promise<boolean> => {
    const share = Math.max(amount, limit.share ?? Math.ceil(most * SHARE))
    const isThere = (await count(store, [limit], { minutes, amount: share })).length > 0
    if (isThere) left.set(id, (left.get(id) ?? 0) + share)
    const [oldest] = left.keys()
    if (oldest !== undefined && left.size > MOST_SHARES) left.delete(oldest)
    return isThere
  }
  for (;;) {
    const rest = (left.get(id) ?? 0) - amount
    if (rest >= 0) {
      left.set(id, rest)
      return true
    }
    const answer = asked.get(id) ?? ask().finally(() => asked.delete(id))
    asked.set(id, answer)
    if (!(await answer)) return false
  }
}

/** Gives those that weren't used up. */
async function count(
  store: Database,
  limits: readonly Limit[],
  { minutes = 60, amount = 1 }: Use,
): Promise<Limit[]> {
  const seconds = limits.map(({ most }) => (Math.min(amount, most) / most) * minutes * 60)
  // Names, addresses and tokens don't stand in the table.
  const ids = await Promise.all(limits.map(({ id }) => computeHash(id)))
  const window = minutes * 60
  const counted = isPostgres(store)
    ? // Lists as texts let the statement be prepared.
      (await store.executeSQL(COUNT, false, [`{${ids.join()}}`, `{${seconds.join()}}`, window])).rows.map(
        ({ id }) => id,
      )
    : await countOneByOne(store, new Map(ids.map((id, i) => [id, seconds[i]!])), window)
  return limits.filter((_, i) => counted.includes(ids[i]))
}

/** The same for databases that can't do it by one statement. */
function countOneByOne(
  store: Database,
  seconds: ReadonlyMap<string, number>,
  window: number,
): Promise<string[]> {
  return store.transaction(async () => {
    const counted: string[] = []
    // Everybody takes the locks in the same order.
    for (const id of [...seconds.keys()].sort()) {
      await store.lock(`limit ${id}`)
      const isThis = [op('=', field('id'), param(id, 'vc'))]
      const [known] = await store.rows({
        select: [field('until')],
        from: [table(LIMITS.name)],
        where: isThis,
      })
      const now = Date.now()
      const before = known ? (store.convertValue(known.until, 'dt') as Date).getTime() : 0
      const latest = now + window * 1000
      const until = (before > latest ? now : Math.max(before, now)) + seconds.get(id)! * 1000
      if (until > latest) continue
      const select = [set('until', param(new Date(until), 'dt'))]
      await store.write(
        known
          ? { type: 'u', table: LIMITS.name, select, where: isThis }
          : { type: 'i', table: LIMITS.name, select: [set('id', param(id, 'vc')), ...select] },
      )
      counted.push(id)
    }
    return counted
  })
}
