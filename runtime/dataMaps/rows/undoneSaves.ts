// When a save is part of a transaction, its rows count as stored before that is certain. If the transaction is undone,
// these functions give the rows their changes back, so that the next save stores them.

import type { Database } from '../../database/database'
import type { DataRow } from '../dataRow'

/** Must be called inside the transaction. Outside one nothing can be undone. */
export function whenUndone(store: Database, restore: () => void): void {
  if (!store.isInTransaction()) return
  store.onTransactionEnd((isStored) => {
    if (!isStored) restore()
  })
}

/** Must be called before the rows lose the changes that are being stored. */
export function keepChanges(store: Database, rows: readonly DataRow[]): void {
  const changes = rows.map((row) => {
    const { datamap, inserted, deleted, originalValues } = row
    return { row, datamap, inserted, deleted, originals: [...(originalValues ?? [])] }
  })
  whenUndone(store, () => {
    for (const { row, datamap, inserted, deleted, originals } of changes) {
      // The save has already removed the deleted row from its list.
      if (deleted && row.index < 0) datamap?.add(row)
      row.intProps.inserted = inserted
      for (const [name, value] of originals) row.setOriginalValue(name, value)
      row.updateElement()
    }
  })
}
