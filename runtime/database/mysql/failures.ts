// What the codes of MySQL's and MariaDB's errors mean.

import type { Failures } from '../sql/dialect'

/** Only messages with these codes quote nothing but names. */
const ABOUT_NAMES: ReadonlySet<string> = new Set([
  'ER_BAD_FIELD_ERROR',
  'ER_BAD_NULL_ERROR',
  'ER_NO_DEFAULT_FOR_FIELD',
  'ER_NO_SUCH_TABLE',
])

const UNFIT: ReadonlySet<string> = new Set([
  'ER_DATA_TOO_LONG',
  'ER_TRUNCATED_WRONG_VALUE',
  'ER_TRUNCATED_WRONG_VALUE_FOR_FIELD',
  'ER_WARN_DATA_OUT_OF_RANGE',
])

/** A table, column or key is there already, or has gone. */
const WAS_MADE: ReadonlySet<string> = new Set([
  'ER_BAD_FIELD_ERROR',
  'ER_BAD_TABLE_ERROR',
  'ER_CANT_DROP_FIELD_OR_KEY',
  'ER_DUP_FIELDNAME',
  'ER_DUP_KEYNAME',
  'ER_FK_DUP_NAME',
  'ER_MULTIPLE_PRI_KEY',
  'ER_NO_SUCH_TABLE',
  'ER_TABLE_EXISTS_ERROR',
])

export const FAILURES: Failures = {
  isUnfit: (code) => UNFIT.has(code),
  deadlock: 'ER_LOCK_DEADLOCK',
  withoutValues: (message, code) => (ABOUT_NAMES.has(code) ? message : message.replace(/'.*'/s, "'?'")),
  wasMade: (code) => WAS_MADE.has(code),
}
