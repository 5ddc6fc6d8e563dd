// SQLite's names of column types.

import type { DataType } from '../../values/convert'

/**
 * Each list has a single name here, but types share names: 'datetime' stands for both `ti` and
 * `dt`, so a name doesn't lead back to one type.
 */
export const TYPEMAP: ReadonlyMap<DataType, readonly string[]> = new Map([
  ['i', ['integer']],
  ['f', ['real']],
  ['d', ['decimal']],
  ['vc', ['varchar']],
  ['c', ['character']],
  ['bl', ['blob']],
  ['cl', ['text']],
  ['b', ['boolean']],
  ['da', ['date']],
  ['ti', ['datetime']],
  ['dt', ['datetime']],
  ['id', ['character']],
  ['ai', ['integer']],
  ['j', ['varchar']],
])
