// MySQL's way of writing SQL. Its sessions take "\" and '"' as the standard has them (`connection.ts`).

import type { DataType } from '../../values/convert'
import { ONE_AFTER_THE_OTHER } from '../sql/dialect'
import type { Dialect } from '../sql/dialect'
import { functionTable } from '../sql/functions'
import { FAILURES } from './failures'
import { KEYWORDS } from './keywords'

const TYPEMAP: ReadonlyMap<DataType, readonly string[]> = new Map([
  ['i', ['int', 'bigint', 'mediumint', 'smallint', 'tinyint']],
  ['f', ['double', 'float', 'real']],
  ['d', ['decimal']],
  ['vc', ['varchar', 'nvarchar', 'enum']],
  ['c', ['char', 'nchar']],
  ['bl', ['longblob', 'blob', 'mediumblob', 'tinyblob', 'binary', 'varbinary']],
  ['cl', ['longtext', 'text', 'mediumtext', 'tinytext']],
  ['b', ['tinyint', 'bit']],
  ['da', ['date']],
  ['ti', ['time(3)', 'time']],
  ['dt', ['datetime(3)', 'datetime', 'timestamp']],
  ['id', ['char']],
  ['ai', ['int']],
  ['j', ['json']],
])

export const MYSQL: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  quotes: ['`', '`'],
  limits: ({ top, offset }) => ({
    // An offset needs a limit before it. This limit means all rows.
    last: offset
      ? [`limit ${top ?? '18446744073709551615'}`, `offset ${offset}`]
      : top
        ? [`limit ${top}`]
        : [],
  }),
  deleteFrom: (table, alias) => `delete ${alias} from ${table} ${alias}`,
  functions: functionTable({
    // Without these endings they would be those of a whole population, other than elsewhere.
    aggregates: { stdDev: 'STDDEV_SAMP(@1)', variance: 'VAR_SAMP(@1)' },
    operators: {
      '%': 'MOD(@1, @2)',
      '||': 'CONCAT(@1, @2)',
      // MariaDB takes a backslash as an escape here, whatever the session says. No text holds this character.
      like: "@1 like @2 escape '\x01'",
      'not like': "@1 not like @2 escape '\x01'",
    },
    functions: {
      now: 'NOW(3)',
      nowts: 'NOW(3)',
      time: 'CURRENT_TIME(3)',
      toDate: "STR_TO_DATE(CONCAT(@1,'-',@2,'-',@3),'%Y-%m-%d')",
      toTime: 'MAKETIME(@1, @2, @3)',
      year: 'YEAR(@1)',
      month: 'MONTH(@1)',
      day: 'DAY(@1)',
      hour: 'HOUR(@1)',
      minute: 'MINUTE(@1)',
      second: 'SECOND(@1)',
      // As in the other databases, Sunday is 0.
      weekDay: '(DAYOFWEEK(@1)-1)',
      yearDay: 'DAYOFYEAR(@1)',
      week: 'WEEK(@1, 3)',
      getDate: 'DATE(@1)',
      getTime: 'TIME(@1)',
      int: 'TRUNCATE(@1, 0)',
      ceil: 'CEIL(@1)',
      floor: 'FLOOR(@1)',
      round: 'ROUND(@1, @2)',
      trunc: 'TRUNCATE(@1, @2)',
      log10: 'LOG10(@1)',
      exactText: 'CAST(@1 AS CHAR)',
      // Of a simple float it would give six digits.
      exactFloat: 'CAST(@1 + 0e0 AS CHAR)',
      // Some servers sort the texts of an expression by their last blanks, but compare them without.
      sortedText: "IF(@1 = CONCAT(@1, ' '), RTRIM(@1), CONCAT(@1))",
      length: 'CHAR_LENGTH(@1)',
      left: 'LEFT(@1, @2)',
      right: 'RIGHT(@1, @2)',
      substr: 'SUBSTRING(@1, @2, @3)',
      spaces: 'SPACE(@1)',
      replicate: 'REPEAT(LEFT(@1, 1), @2)',
      lpad: 'LPAD(@1, @2, SUBSTR(@3, 1, 1))',
      rpad: 'RPAD(@1, @2, SUBSTR(@3, 1, 1))',
      find: 'LOCATE(@1, @2)',
      findFrom: 'LOCATE(@1, @2, @3)',
    },
  }),
  updatesSilently: true,
  messageOrder: ONE_AFTER_THE_OTHER,
  failures: FAILURES,
  messageColumns: [
    'id int auto_increment not null primary key',
    'uid char(24) unique',
    'device text',
    'sender text',
    'topics text',
    'body longtext',
    'ts datetime(3) default CURRENT_TIMESTAMP(3)',
    'expire datetime(3)',
  ],
}
