// SQLite's way of writing SQL.

import type { Dialect } from '../sql/dialect'
import { functionTable } from '../sql/functions'
import { FUNCTIONS } from './functions'
import { KEYWORDS } from './keywords'
import { TYPEMAP } from './typemap'

/**
 * The default of `ts` writes the same text form as `now` in the function table, so both can be
 * compared as texts.
 */
export const SQLITE: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  functions: functionTable(FUNCTIONS),
  countsTruth: true,
  sortsByCode: true,
  deleteFrom: (table, alias) => `delete from ${table} as ${alias}`,
  // SQLite counts numbered parameters from 1, and a number may occur repeatedly in a statement.
  placeholder: (position) => `?${position}`,
  // With `top` 10 and `offset` 20 this gives "limit 10" and "offset 20", with the offset alone
  // "limit -1" and "offset 20".
  limits: ({ top, offset }) => ({
    // An offset needs a limit before it. This limit means all rows.
    last: offset ? [`limit ${top ?? -1}`, `offset ${offset}`] : top ? [`limit ${top}`] : [],
  }),
  messageColumns: [
    'id integer primary key autoincrement',
    'uid char(24) unique',
    'device text',
    'sender text',
    'topics text',
    'body text',
    "ts datetime default (STRFTIME('%Y-%m-%dT%H:%M:%fZ','now'))",
    'expire datetime',
  ],
}
