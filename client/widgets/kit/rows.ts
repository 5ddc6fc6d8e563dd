// The rows of a list that a widget shows as a whole. They arrive together, and later changes one by one.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'

export type Row = readonly unknown[]

export class Rows {
  columns: readonly string[] = []
  rows: readonly Row[] = []

  take(payload: unknown): void {
    if (!isRecord(payload)) return
    const { columns, data, pos } = payload
    if (Array.isArray(columns)) {
      this.columns = columns.map((name) => plainText(name ?? ''))
      this.rows = Array.isArray(data) ? data.filter(Array.isArray) : []
    } else if (typeof pos !== 'number') this.rows = Array.isArray(data) ? [...this.rows, data] : this.rows
    else if (pos in this.rows) this.rows = this.rows.toSpliced(pos, 1, ...(Array.isArray(data) ? [data] : []))
  }
}
