// PostgreSQL's way of writing SQL.

import type { Dialect } from '../sql/dialect'
import { functionTable } from '../sql/functions'
import { FUNCTIONS } from './functions'
import { KEYWORDS } from './keywords'
import { MESSAGE_ORDER } from './messageOrder'
import { TYPEMAP } from './typemap'

/** Messages with these codes quote the value that they are about. Others quote only names. */
const UNFIT_VALUE = '22'
/**
 * An SQLSTATE code begins with its two-character class, so the prefix takes in the whole class:
 * '22001' and '22P02' are unfit values, '23505' isn't.
 */
const isUnfit = (code: string): boolean => code.startsWith(UNFIT_VALUE)

export const POSTGRES: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  functions: functionTable(FUNCTIONS),
  placeholder: (position) => `$${position}`,
  // `digits` must be hexadecimal, two for each byte: 'ff00' becomes '\xff00', which PostgreSQL
  // reads as two bytes.
  quoteBytes: (digits) => `'\\x${digits}'`,
  messageColumns: [
    'id serial not null primary key',
    'uid char(24) unique',
    'device text',
    'sender text',
    'topics text',
    'body text',
    'ts timestamp with time zone default CURRENT_TIMESTAMP',
    'expire timestamp with time zone',
  ],
  messageOrder: MESSAGE_ORDER,
  failures: {
    isUnfit,
    deadlock: '40P01',
    // The pattern is greedy and also crosses line breaks, because a value may itself hold quotes
    // or several lines: `type integer: "a"b"` becomes `type integer: "?"`. Stopping at the next
    // quote would leave a part of the value in the message.
    withoutValues: (message, code) => (isUnfit(code) ? message.replace(/".*"/s, '"?"') : message),
  },
}
