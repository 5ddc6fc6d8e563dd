// PostgreSQL's names of column types, as its catalogue spells them.

import type { DataType } from '../../values/convert'

export const TYPEMAP: ReadonlyMap<DataType, readonly string[]> = new Map([
  ['i', ['integer', 'bit', 'bigint', 'smallint']],
  ['f', ['real', 'double precision']],
  ['d', ['numeric']],
  ['vc', ['varchar', 'character varying']],
  ['c', ['char', 'character', '"char"']],
  ['bl', ['bytea']],
  ['cl', ['text']],
  ['b', ['boolean']],
  ['da', ['date']],
  ['ti', ['time without time zone', 'time with time zone']],
  ['dt', ['timestamp with time zone', 'timestamp without time zone']],
  ['id', ['uuid']],
  ['ai', ['serial', 'bigserial', 'smallserial']],
  ['j', ['json']],
])

/** Our codes of types, by the numbers that PostgreSQL gives in its results. */
export const TYPE_IDS: ReadonlyMap<number, DataType> = new Map([
  [20, 'i'],
  [21, 'i'],
  [23, 'i'],
  [701, 'f'],
  [790, 'd'],
  [1700, 'd'],
  [1043, 'vc'],
  [18, 'c'],
  [17, 'bl'],
  [25, 'cl'],
  [16, 'b'],
  [1082, 'da'],
  [1266, 'ti'],
  [1184, 'dt'],
  [2950, 'id'],
])

/** The number of whole numbers that JavaScript may have to round. Those arrive as texts. */
export const LONG_NUMBER = 20

/** The number of points in time without a zone, which only the databases of companies have. */
export const WITHOUT_ZONE = 1114

/** Values of these types arrive as texts. They are converted when a reader names the type. */
export const ARRIVE_AS_TEXT: ReadonlySet<DataType> = new Set(['d', 'da', 'ti'])
