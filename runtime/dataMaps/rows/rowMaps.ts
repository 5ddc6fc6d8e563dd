// Indexes over the loaded rows, for searches that are repeated often.

import type { DataRow, RowValues } from '../dataRow'

interface RowMap {
  columns: readonly string[]
  rows: Map<string, DataRow[]>
}

export class RowMaps {
  /** The indexes by the names of their columns. When an indexed value changes, the index must be prepared again. */
  private readonly maps = new Map<string, RowMap>()

  prepare(columns: string | readonly string[], rows: Iterable<DataRow>): void {
    const names = [columns].flat()
    const map: RowMap = { columns: names, rows: new Map() }
    this.maps.set(keyOf(names), map)
    for (const row of rows) addTo(map, row)
  }

  delete(columns: string | readonly string[]): void {
    this.maps.delete(keyOf([columns].flat()))
  }

  clear(): void {
    for (const { rows } of this.maps.values()) rows.clear()
  }

  add(row: DataRow): void {
    for (const map of this.maps.values()) addTo(map, row)
  }

  remove(row: DataRow): void {
    for (const { rows } of this.maps.values())
      for (const [key, found] of rows) {
        const at = found.indexOf(row)
        if (at < 0) continue
        found.splice(at, 1)
        if (found.length === 0) rows.delete(key)
        break
      }
  }

  /** The rows with these values. Nothing when there is no index for exactly these columns in this order. */
  find(filter: RowValues): DataRow[] | undefined {
    const map = this.maps.get(keyOf(Object.keys(filter)))
    return map && [...(map.rows.get(keyOf(Object.values(filter))) ?? [])]
  }
}

function addTo({ columns, rows }: RowMap, row: DataRow): void {
  const key = keyOf(columns.map((name) => row.getColumn(name)))
  const found = rows.get(key)
  if (found) found.push(row)
  else rows.set(key, [row])
}

function keyOf(values: readonly unknown[]): string {
  return JSON.stringify(values)
}
