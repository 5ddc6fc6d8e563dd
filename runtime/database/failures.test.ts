// Messages of databases that can't be had here, as their makers document them. They must quote no value.

import { expect, test } from 'vitest'
import type { Failures } from './sql/dialect'
import { FAILURES as ORACLE } from './oracle/failures'
import { FAILURES as SQL_SERVER } from './sqlserver/failures'

// The value in a message may itself hold an apostrophe, as `o'hara` does, so looking for the
// closing quote would leave `hara'` behind. The expected texts therefore end with `?` where the
// first quoted part began, and drop all that follows, further lines included. Code 207 quotes only
// a column's name, so its message stays whole.
test.each<[Failures, code: string, message: string, shown: string]>([
  [
    SQL_SERVER,
    '2627',
    "Violation of PRIMARY KEY constraint 'PK_1'. Cannot insert duplicate key in object 'dbo.Utente'. The duplicate key value is (ada, o'hara).",
    'Violation of PRIMARY KEY constraint ?',
  ],
  [
    SQL_SERVER,
    '245',
    "Conversion failed when converting the nvarchar value 'secret' to data type int.",
    'Conversion failed when converting the nvarchar value ?',
  ],
  [
    ORACLE,
    'ORA-01722',
    "ORA-01722: unable to convert string value containing 'o'hara' to a number: C\nHelp: https://docs.oracle.com/",
    'ORA-01722: unable to convert string value containing ?',
  ],
  [
    ORACLE,
    'ORA-00001',
    'ORA-00001: unique constraint (SHOP.K) violated\nORA-03301: row with column values (MAIL:ada@secret) already exists',
    'ORA-00001: unique constraint (SHOP.K) violated',
  ],
  [SQL_SERVER, '207', "Invalid column name 'Nme'.", "Invalid column name 'Nme'."],
])('%# %s', ({ withoutValues }, code, message, shown) => {
  // The message goes first here, though the rows give the code first; both are strings, so the
  // type check wouldn't notice a swap.
  expect(withoutValues(message, code)).toBe(shown)
})
