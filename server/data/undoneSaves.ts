// A save that is part of somebody's transaction marks its rows as stored. When that transaction is undone they have their
// changes again, so that the next save stores them.

import type { Database } from '../database/database'
import type { DataRow } from './dataRow'

/** Called inside the transaction that `restore` is for; outside one nothing can be undone. */
export function whenUndone(store: Database, restore: () => void): void {
  if (!store.isInTransaction()) return
  store.onTransactionEnd((isStored) => {
    if (!isStored) restore()
  })
}

/** Called as long as the rows have the changes that the transaction stores. */
export function keepChanges(store: Database, rows: readonly DataRow[]): void {
  const changes = rows.map((row) => {
    const { datamap, inserted, deleted, originalValues } = row
    return { row, datamap, inserted, deleted, originals: [...(originalValues ?? [])] }
  })
  whenUndone(store, () => {
    for (const { row, datamap, inserted, deleted, originals } of changes) {
      // The save has taken it out of its list.
      if (deleted && row.index < 0) datamap?.add(row)
      row.intProps.inserted = inserted
      for (const [name, value] of originals) row.setOriginalValue(name, value)
      row.updateElement()
    }
  })
}
