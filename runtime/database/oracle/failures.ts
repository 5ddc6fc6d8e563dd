// What the codes of Oracle's errors mean.

import type { Failures } from '../sql/dialect'

/** Only the first lines of messages with these codes quote nothing but names: of columns, tables and constraints. */
const ABOUT_NAMES: ReadonlySet<string> = new Set(
  'ORA-00001 ORA-00904 ORA-00942 ORA-01400 ORA-02291 ORA-02292 ORA-12899'.split(' '),
)
/** Too long, out of range, or of another type. */
const UNFIT: ReadonlySet<string> = new Set(
  'ORA-01401 ORA-01438 ORA-01722 ORA-01830 ORA-01840 ORA-01843 ORA-01858 ORA-01861 ORA-12899'.split(' '),
)
/** A table, column, index or constraint is there already, or has gone. So has a demand on a column. */
const WAS_MADE: ReadonlySet<string> = new Set(
  `ORA-00904 ORA-00942 ORA-00955 ORA-00957 ORA-01408 ORA-01418 ORA-01430 ORA-01442 ORA-01451 ORA-02260 ORA-02261 ORA-02264
    ORA-02275 ORA-02441 ORA-02442 ORA-02443`.split(/\s+/),
)

export const FAILURES: Failures = {
  isUnfit: (code) => UNFIT.has(code),
  deadlock: 'ORA-00060',
  withoutValues(message, code) {
    const [first = ''] = message.split('\n')
    // Values stand between quotes or brackets, and may themselves contain such. So nothing is left from there on.
    return ABOUT_NAMES.has(code) ? first : first.replace(/['"(].*/, '?')
  },
  wasMade: (code) => WAS_MADE.has(code),
}
