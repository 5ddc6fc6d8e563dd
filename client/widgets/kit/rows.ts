// The rows of a list that a widget shows as a whole. They arrive together, and later changes one by one.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'

export type Row = readonly unknown[]

export class Rows {
  columns: readonly string[] = []
  rows: readonly Row[] = []
  /** The kind of each column: "da" is a date. */
  kinds: readonly (string | undefined)[] = []
  /** The time zone of the rows' times, where these are written without one. */
  zone: string | undefined
  /** Those that have come one by one. A chart reads a short one from its end. */
  readonly single = new WeakSet<Row>()

  /** A plain list begins with the names of the columns. */
  take(payload: unknown): void {
    if (Array.isArray(payload)) this.take({ columns: payload[0], data: payload.slice(1) })
    if (!isRecord(payload)) return
    const { columns, data, pos, schema, zone } = payload
    if (Array.isArray(columns)) {
      this.zone = zone ? plainText(zone) : undefined
      this.columns = columns.map((name) => plainText(name ?? ''))
      this.kinds = this.columns.map((name) => kindOf(schema, name))
      this.rows = Array.isArray(data) ? data.filter(Array.isArray) : []
      return
    }
    const given = Array.isArray(data) ? [data] : []
    for (const row of given) this.single.add(row)
    if (typeof pos !== 'number') this.rows = [...this.rows, ...given]
    else if (pos in this.rows) this.rows = this.rows.toSpliced(pos, 1, ...given)
  }
}

function kindOf(schema: unknown, column: string): string | undefined {
  const described = isRecord(schema) && Object.hasOwn(schema, column) ? schema[column] : undefined
  return isRecord(described) && typeof described.dt === 'string' ? described.dt : undefined
}
