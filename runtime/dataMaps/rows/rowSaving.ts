// Writes the changed rows of a map back, each with its own statement and in their order. The map opens no transaction.
// Whoever wants all rows or none saves inside a transaction of the database.

import { compareValues } from '../../../common/values'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import { toError } from '../../errors/exceptions'
import type { QueryObject } from '../../database/query'
import type { Scope } from '../../database/transactions/scope'
import { keepChanges, whenUndone } from './undoneSaves'
import type { RowSet } from '../rowSet'
import type { DataRow } from '../dataRow'

export interface SaveOptions {
  /** The database for this save alone. */
  dataStore?: Database
}

/** Milliseconds that a save waits for a load. A hook of that may be waiting for the save. */
const LONGEST_WAIT = 30_000
const STILL_LOADING =
  'The list can’t be saved yet: it is still being loaded, or a hook of that waits for the save'

const STEPS = {
  insert: { before: 'beforeInsert', getQuery: 'getInsertQuery', after: 'afterInsert' },
  update: { before: 'beforeUpdate', getQuery: 'getUpdateQuery', after: 'afterUpdate' },
  delete: { before: 'beforeDelete', getQuery: 'getDeleteQuery', after: 'afterDelete' },
} as const

/** A running save of a list or of a document, and the save whose hook has started it. */
export interface ListSave {
  readonly map?: RowSet
  readonly outer: ListSave | undefined
}

declare module '../../application/application' {
  interface Application {
    /** Where several call chains run at once: tells to whose save a hook belongs. */
    listSaves?: Scope<ListSave>
  }
}

/**
 * Which saves a save waits for. Inside an open transaction it waits only for saves of that transaction: others may be
 * waiting for the transaction's end, and have written nothing yet.
 */
export type SaveTurns = 'all' | 'transaction'

/**
 * Runs the saves of one map one after the other. Otherwise two of them would insert the same rows. The routine must not
 * fail.
 */
export async function inTurn(
  map: RowSet,
  routine: () => Promise<boolean>,
  turns: SaveTurns = 'all',
): Promise<boolean> {
  const { listSaves } = map.app.application
  const outer = listSaves?.current()
  const fail = (thrown: unknown): false => {
    map.fireOnError(toError(thrown), { source: 'save' })
    return false
  }
  for (let save = outer; save; save = save.outer)
    if (save.map === map) return fail(new Error('A hook can’t save the list whose save it belongs to'))
  try {
    // A load may need what a transaction keeps from others until its end. On a phone, any save may belong to that.
    if (turns === 'all' && !map.dataStore?.isInTransaction()) await endOfLoad(map)
  } catch (thrown) {
    return fail(thrown)
  }
  const { lastSaves } = map
  const run = () => (listSaves ? listSaves.run({ map, outer }, routine) : routine())
  const own = map.hooks.wait(lastSaves[turns]).then(run, fail)
  lastSaves[turns] = Promise.all([lastSaves[turns], own]).then(() => undefined)
  return own
}

/**
 * What is typed during a load comes with its rows. It has to be saved before the next load, which begins a turn later. While a hook
 * runs, the save may be the hook's own, for which the load waits.
 */
async function endOfLoad(map: RowSet): Promise<void> {
  const loading = map.findLoading()
  if (loading?.fullLoad && !loading.hooks.areRunning)
    await within(LONGEST_WAIT, loading.fullLoad.shown, STILL_LOADING)
}

/**
 * Saves a map of plain rows. Once a transaction has begun to save the map, saves outside it wait for the transaction's end:
 * they would find rows that count as stored and may still be undone. The transaction's own saves wait only for the save that
 * is running, because the others are waiting for the transaction.
 */
export function saveInTurn(map: RowSet, options: SaveOptions): Promise<boolean> {
  const store = options.dataStore ?? map.dataStore
  // Only the cloud can tell to which transaction a caller belongs.
  if (map.app.application.listSaves && store?.isInTransaction()) {
    keepOthersOut(map, store)
    return inTurn(map, () => save(map, options), 'transaction')
  }
  return inTurn(map, async () => {
    while (map.openParts.size > 0) await Promise.all(map.openParts)
    const running = save(map, options)
    map.lastSaves.transaction = Promise.all([map.lastSaves.transaction, running])
    return running
  })
}

function keepOthersOut({ openParts }: RowSet, store: Database): void {
  let tellEnd = (): void => {}
  const end = new Promise<void>((resolve) => (tellEnd = resolve))
  openParts.add(end)
  store.onTransactionEnd(() => {
    openParts.delete(end)
    tellEnd()
  })
}

async function save(map: RowSet, { dataStore }: SaveOptions): Promise<boolean> {
  let current: DataRow | undefined
  try {
    if (!map.query?.from?.length) throw new Error('Datamap not updatable')
    const store = dataStore && map.goodDataStore(dataStore) ? dataStore : map.dataStore
    if (!store) throw new Error(`${map.name ?? 'The data map'} has no database to save to`)
    const written = new Set<DataRow>()
    for (let row = nextModified(map, written); row; row = nextModified(map, written)) {
      if (written.size === 0) await map.hooks.run(() => map.beforeSave?.())
      written.add(row)
      current = row
      const endStoring = map.ownChanges.begin()
      await saveRow(map, row, store).finally(endStoring)
      current = undefined
    }
    if (written.size > 0) await map.hooks.run(() => map.afterSave?.())
    return true
  } catch (thrown) {
    map.fireOnError(toError(thrown), { source: 'save', ...(current ? { row: current } : {}) })
    return false
  }
}

/**
 * New rows that were deleted again simply leave the map. What a hook changes in a row that is written already waits for the
 * next save: otherwise this one might never end.
 */
function nextModified(map: RowSet, written: ReadonlySet<DataRow>): DataRow | undefined {
  for (const row of Array.from(map)) {
    if (row.inserted && row.deleted) map.remove(row)
    else if (row.isModified() && !written.has(row)) return row
  }
  return undefined
}

async function saveRow(map: RowSet, row: DataRow, store: Database): Promise<void> {
  const kind = row.inserted ? 'insert' : row.deleted ? 'delete' : 'update'
  const { before, getQuery, after } = STEPS[kind]
  const mustSkip = (await map.hooks.run(() => map[before]?.(row))) === true
  const written = [...(row.getSchema()?.columns.keys() ?? [])].map(
    (name) => [name, row.getColumn(name)] as const,
  )
  const query = mustSkip ? null : row[getQuery](store)
  const counter = map.schema?.getAutoincrementColumn()
  const number = counter && row.getColumn(counter.name)
  // After a rollback another insert may get this number, so the row gives it back.
  if (counter && kind === 'insert') whenUndone(store, () => row.setValue(counter.name, number, false))
  keepChanges(store, [row])
  const id = query ? await write(query, store) : undefined
  if (counter && id) row.setValue(counter.name, id)
  try {
    await map.hooks.run(() => map[after]?.(row))
  } finally {
    // The row is in the table now. Even if a hook fails, the next save must not write it again.
    if (kind === 'delete') {
      map.remove(row)
      row.close()
    } else {
      // What has changed since the statement was written still has to be saved.
      const newer = written.filter(
        ([name, value]) => name !== counter?.name && !compareValues(value, row.getColumn(name)),
      )
      row.setOriginal()
      for (const [name, value] of newer) row.setOriginalValue(name, value)
    }
  }
}

/** Gives the value that the database has put into the counting column. */
async function write(query: QueryObject, store: Database): Promise<number | undefined> {
  const { affectedRows, insertId } = await store.write(query)
  if (affectedRows === 0) throw new Error('No record affected')
  return query.type === 'i' ? insertId : undefined
}
