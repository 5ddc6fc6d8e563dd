/*
 * Checks which criteria `parseQBEFilter` makes of filter texts, nulls and lists. Each row of the
 * table holds the filter, the datatype, the expected criteria and sometimes further options. One
 * session serves all cases, and its time zone and language are set before the tests run, because
 * dates and numbers are read by its locale.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { parseQBEFilter } from './qbe'
import type { QBEOptions } from './qbe'

const { session } = openSession()
// `day` builds midnights in UTC, so the parsed days match them only in this zone.
session.locale.timeZone = 'UTC'
// In Italian the point groups thousands and the comma starts the decimals, so "1.234,5" is 1234.5,
// and "05/03/2021" is 5 March.
session.locale.setLanguage('it')

const day = (text: string): Date => new Date(`${text}T00:00:00Z`)

// A year is read as 1 January to 31 December: ">2020" takes the last day of it, ">=2020" the
// first. Undefined is expected where a value can't be converted, such as "abc" for a number.
test.each<[unknown, QBEOptions['datatype'], unknown, QBEOptions?]>([
  [
    '10;20',
    'i',
    [
      { op: 'eq', p: [10] },
      { op: 'eq', p: [20] },
    ],
  ],
  [
    '>5;<2',
    'i',
    [
      { op: 'gt', p: [5] },
      { op: 'lt', p: [2] },
    ],
  ],
  ['5:10', 'i', [{ op: 'bw', p: [5, 10] }]],
  ['>1.234', 'i', [{ op: 'gt', p: [1234] }]],
  ['>1.234,5', 'd', [{ op: 'gt', p: [1234.5] }]],
  ['5:', 'i', [{ op: 'ge', p: [5] }]],
  [':10', 'i', [{ op: 'le', p: [10] }]],
  ['#5', 'i', [{ op: 'eq', p: [5], not: true }]],
  ['!x', 'i', [{ op: 'nu', p: [] }]],
  ['.', 'i', [{ op: 'nu', p: [], not: true }]],
  ['abc', 'i', undefined],
  ['>abc', 'i', undefined],
  [null, 'i', [{ op: 'nu', p: [] }]],
  [null, 'i', undefined, { qbe: false }],
  [[1, '2'], 'i', [{ op: 'in', p: [1, 2] }]],
  [[1, 'x'], 'i', undefined],
  ['abc', 'vc', [{ op: 'lk', p: ['%abc%'] }]],
  ['abc', 'vc', [{ op: 'lk', p: ['abc%'] }], { likeType: 2 }],
  ['a*c', 'vc', [{ op: 'lk', p: ['a%c'] }]],
  ['abc', 'id', [{ op: 'eq', p: ['abc'] }]],
  ['=abc;def', 'vc', [{ op: 'eq', p: ['abc;def'] }]],
  ['#abc', 'vc', [{ op: 'eq', p: ['abc'], not: true }]],
  ['a:b:c:d', 'vc', [{ op: 'bw', p: ['a:b', 'c:d'] }]],
  ['2020', 'da', [{ op: 'bw', p: [day('2020-01-01'), day('2020-12-31')] }]],
  ['>2020', 'da', [{ op: 'gt', p: [day('2020-12-31')] }]],
  ['>=2020', 'da', [{ op: 'ge', p: [day('2020-01-01')] }]],
  ['<=2020', 'da', [{ op: 'le', p: [day('2020-12-31')] }]],
  ['<2020', 'da', [{ op: 'lt', p: [day('2020-01-01')] }]],
  ['03/2021:05/2021', 'da', [{ op: 'bw', p: [day('2021-03-01'), day('2021-05-31')] }]],
  ['=05/03/2021 10:00', 'dt', [{ op: 'eq', p: [new Date('2021-03-05T10:00:00Z')], strict: true }]],
  ['05/03/2021', 'dt', [{ op: 'eq', p: [day('2021-03-05')] }]],
  ['10:00', 'ti', [{ op: 'eq', p: [new Date('1970-01-01T10:00:00Z')] }]],
])('%j on %s', (filter, datatype, expected, options) => {
  expect(parseQBEFilter(session, filter, { datatype, ...options })).toEqual(expected)
})
