// SQL Server's way of writing SQL. No real server has read it yet: the tests ask a published grammar and another database.

import type { DataType } from '../../values/convert'
import { ONE_AFTER_THE_OTHER } from '../sql/dialect'
import type { Dialect } from '../sql/dialect'
import { functionTable } from '../sql/functions'
import { quoteNational } from '../sql/quoteNational'
import { FAILURES } from './failures'
import { KEYWORDS } from './keywords'

const TYPEMAP: ReadonlyMap<DataType, readonly string[]> = new Map([
  ['i', ['int', 'bigint', 'smallint', 'tinyint']],
  ['f', ['float', 'real']],
  ['d', ['decimal', 'money', 'numeric', 'smallmoney']],
  ['vc', ['nvarchar', 'varchar']],
  ['c', ['char', 'nchar']],
  ['bl', ['varbinary(max)', 'image', 'binary', 'varbinary']],
  ['cl', ['nvarchar(max)', 'ntext', 'text']],
  ['b', ['bit']],
  ['da', ['date']],
  ['ti', ['time(3)', 'time']],
  ['dt', ['datetime2(3)', 'datetime2', 'datetimeoffset', 'datetime', 'smalldatetime']],
  ['id', ['uniqueidentifier']],
  ['ai', ['int']],
  ['j', ['nvarchar(max)']],
])

export const SQL_SERVER: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  quotes: ['[', ']'],
  quoteText: quoteNational,
  quoteBytes: (digits) => `0x${digits}`,
  placeholder: (position) => `@P${position}`,
  ordersResultsOnly: true,
  limits({ top, offset, isOrdered, isUnion, isDistinct }) {
    if (!offset && !top) return {}
    if (!offset && !isUnion) return { first: `top (${top})` }
    return {
      last: [
        ...(isOrdered ? [] : [`order by ${isUnion || isDistinct ? '1' : '(select null)'}`]),
        `offset ${offset ?? '0'} rows`,
        ...(top ? [`fetch next ${top} rows only`] : []),
      ],
    }
  },
  countsTruth: true,
  separatesTruth: true,
  updatesSilently: true,
  failures: FAILURES,
  messageOrder: {
    // Each transaction that stores messages keeps the table's first row, which is no message, to its end.
    announce: (table) => `select id from ${table} with (updlock, rowlock) where id = 1`,
    settled: ONE_AFTER_THE_OTHER.settled,
  },
  savepoints: {
    set: (name) => `save transaction ${name}`,
    rollBack: (name) => `rollback transaction ${name}`,
  },
  deleteFrom: (table, alias) => `delete ${alias} from ${table} ${alias}`,
  functions: functionTable({
    operators: {
      // Whole numbers would give a whole number, here and as an average.
      '^': 'POWER(CAST(@1 AS float), @2)',
      '%': '@1 % @2',
      // With a number it would add.
      '||': 'CAST(@1 AS nvarchar(max)) + CAST(@2 AS nvarchar(max))',
      // Whether small letters equal capitals depends on the database. An opening bracket has a meaning only here.
      like: "LOWER(@1) like LOWER(REPLACE(@2, '[', '[[]'))",
      'not like': "LOWER(@1) not like LOWER(REPLACE(@2, '[', '[[]'))",
      'like escaped': "LOWER(@1) like LOWER(REPLACE(@2, '[', '\\[')) escape '\\'",
      'not like escaped': "LOWER(@1) not like LOWER(REPLACE(@2, '[', '\\[')) escape '\\'",
    },
    aggregates: { avg: 'AVG(1.0 * (@1))', stdDev: 'STDEV(@1)', variance: 'VAR(@1)' },
    functions: {
      now: 'SYSUTCDATETIME()',
      nowts: 'SYSUTCDATETIME()',
      today: 'CONVERT(date, SYSUTCDATETIME())',
      time: 'CONVERT(time, SYSUTCDATETIME())',
      toDate: 'DATEFROMPARTS(@1, @2, @3)',
      toTime: 'TIMEFROMPARTS(@1, @2, @3, 0, 0)',
      year: 'YEAR(@1)',
      month: 'MONTH(@1)',
      day: 'DAY(@1)',
      hour: 'DATEPART(hour, @1)',
      minute: 'DATEPART(minute, @1)',
      second: 'DATEPART(second, @1)',
      // As in the other databases, Sunday is 0, whatever day the server begins the week with.
      weekDay: '((DATEPART(weekday, @1) + @@DATEFIRST - 1) % 7)',
      yearDay: 'DATEPART(dayofyear, @1)',
      week: 'DATEPART(iso_week, @1)',
      getDate: 'CONVERT(date, @1)',
      getTime: 'CONVERT(time, @1)',
      int: 'ROUND(@1, 0, 1)',
      ceil: 'CEILING(@1)',
      floor: 'FLOOR(@1)',
      round: 'ROUND(@1, @2)',
      trunc: 'ROUND(@1, @2, 1)',
      ln: 'LOG(@1)',
      log10: 'LOG10(@1)',
      // The function itself doesn't count blanks at the end.
      length: "(LEN((@1) + '.') - 1)",
      exactText: 'CAST(@1 AS nvarchar(max))',
      exactDecimal: 'CONVERT(nvarchar(max), @1, 2)',
      exactFloat: 'CONVERT(nvarchar(max), @1, 3)',
      exactMoment: 'CONVERT(nvarchar(max), @1, 126)',
      left: 'LEFT(@1, @2)',
      right: 'RIGHT(@1, @2)',
      substr: 'SUBSTRING(@1, @2, @3)',
      spaces: 'SPACE(@1)',
      replicate: 'REPLICATE(LEFT(@1, 1), @2)',
      lpad: 'RIGHT(REPLICATE(LEFT(@3, 1), @2) + LEFT(@1, @2), @2)',
      rpad: 'LEFT(@1 + REPLICATE(LEFT(@3, 1), @2), @2)',
      find: 'CHARINDEX(@1, @2)',
      findFrom: 'CHARINDEX(@1, @2, @3)',
      blobSize: 'DATALENGTH(@1)',
    },
  }),
  messageColumns: [
    'id int identity not null primary key',
    'uid char(24)',
    'device nvarchar(max)',
    'sender nvarchar(max)',
    'topics nvarchar(max)',
    'body nvarchar(max)',
    'ts datetime2(3) default SYSUTCDATETIME()',
    'expire datetime2(3)',
  ],
  // Only one row could have none if the column were unique.
  messageIndex: (table) => `create unique index unique_uid on ${table} (uid) where uid is not null`,
}
