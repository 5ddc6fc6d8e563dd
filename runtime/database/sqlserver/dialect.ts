// SQL Server's way of writing SQL. No driver uses it yet, and no real server has read it.

import type { DataType } from '../../values/convert'
import type { Dialect } from '../dialect'
import { functionTable } from '../functions'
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
  ['dt', ['datetimeoffset(3)', 'datetimeoffset', 'datetime', 'datetime2', 'smalldatetime']],
  ['id', ['uniqueidentifier']],
  ['ai', ['int identity']],
  ['j', ['nvarchar(max)']],
])

export const SQL_SERVER: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  quotes: ['[', ']'],
  // Without the letter the text would lose all signs that the server's code page lacks.
  quoteText: (text) => `N'${text.replaceAll("'", "''")}'`,
  quoteBytes: (digits) => `0x${digits}`,
  placeholder: (position) => `@P${position}`,
  limits: ({ top, offset, isOrdered }) =>
    offset
      ? {
          last: [
            ...(isOrdered ? [] : ['order by (select null)']),
            `offset ${offset} rows`,
            ...(top ? [`fetch next ${top} rows only`] : []),
          ],
        }
      : top
        ? { first: `top (${top})` }
        : {},
  savepoints: {
    set: (name) => `save transaction ${name}`,
    rollBack: (name) => `rollback transaction ${name}`,
  },
  functions: functionTable({
    operators: { '%': '@1 % @2', '||': '@1 + @2' },
    functions: {
      now: 'SYSDATETIMEOFFSET()',
      nowts: 'SYSDATETIMEOFFSET()',
      today: 'CONVERT(date, GETDATE())',
      time: 'CONVERT(time, GETDATE())',
      toDate: 'DATEFROMPARTS(@1, @2, @3)',
      toTime: 'TIMEFROMPARTS(@1, @2, @3, 0, 0)',
      year: 'YEAR(@1)',
      month: 'MONTH(@1)',
      day: 'DAY(@1)',
      hour: 'DATEPART(hour, @1)',
      minute: 'DATEPART(minute, @1)',
      second: 'DATEPART(second, @1)',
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
      length: 'LEN(@1)',
      exactText: 'CAST(@1 AS nvarchar(max))',
      left: 'LEFT(@1, @2)',
      right: 'RIGHT(@1, @2)',
      substr: 'SUBSTRING(@1, @2, @3)',
      spaces: 'SPACE(@1)',
      replicate: 'REPLICATE(LEFT(@1, 1), @2)',
      lpad: 'RIGHT(REPLICATE(LEFT(@3, 1), @2) + LEFT(@1, @2), @2)',
      rpad: 'LEFT(@1 + REPLICATE(LEFT(@3, 1), @2), @2)',
      find: 'CHARINDEX(@1, @2)',
      blobSize: 'DATALENGTH(@1)',
    },
  }),
  messageColumns: [
    'id int identity not null primary key',
    'uid char(24) unique',
    'device nvarchar(max)',
    'sender nvarchar(max)',
    'topics nvarchar(max)',
    'body nvarchar(max)',
    'ts datetimeoffset(3) default SYSDATETIMEOFFSET()',
    'expire datetimeoffset(3)',
  ],
}
