// What the numbers of SQL Server's errors mean.

import type { Failures } from '../sql/dialect'

/** Only messages with these numbers quote nothing but names: of columns, objects and constraints. */
const ABOUT_NAMES: ReadonlySet<string> = new Set(['207', '208', '515', '547'])
/** Too long, out of range, or of another type. */
const UNFIT: ReadonlySet<string> = new Set([
  '220',
  '241',
  '242',
  '245',
  '248',
  '2628',
  '8114',
  '8115',
  '8152',
  '8169',
])

export const FAILURES: Failures = {
  isUnfit: (code) => UNFIT.has(code),
  deadlock: '1205',
  // Values stand between quotes or brackets, and may themselves contain such. So nothing is left from there on.
  withoutValues: (message, code) => (ABOUT_NAMES.has(code) ? message : message.replace(/['(].*/s, '?')),
}
