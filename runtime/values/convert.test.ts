/*
 * Pins down how a session's `Locale` turns values into the data types of the database layer, reads
 * dates, partial dates and typed numbers, and picks its language. Most tables go through `rome`,
 * which reaches `convertValue` in `convert.ts` with its own time zone and patterns. Expected
 * moments are written in UTC, so the offset of Rome shows in the numbers: midnight on 1 July is
 * 22:00 of the day before. Tests that need another language or no zone build a `Locale` of their
 * own. Equality of values is checked at the end, without a locale.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { compareValues } from '../../common/values'
import type { ConvertOptions, DataType } from './convert'
import { Locale } from './locale'
import { parsePartialDate } from './partialDate'

let rome: Locale

// A new object for each test, as the table for typed numbers switches the language of `rome`.
beforeEach(() => {
  rome = new Locale()
  // Fills the date patterns too. Without this call they stay empty, and "1/7/2026" would have no
  // format to match.
  rome.setLanguage('it-IT')
  rome.timeZone = 'Europe/Rome'
})

/**
 * The texts given here have an offset or are a bare ISO day, which JavaScript reads as UTC, so the
 * machine's zone doesn't matter.
 */
const date = (text: string): Date => new Date(text)

// Only "false", "0" and the empty text are false, in exactly this case, hence 'False' gives true.
// Numbers in texts follow JSON's grammar: "012" fails for its leading zero, while "1e999" passes
// the pattern but is infinite. Text becomes bytes with two per character, the low one first.
test.each<[unknown, ConvertOptions, unknown]>([
  [true, { dstDT: 'i' }, -1],
  ['', { dstDT: 'b' }, false],
  ['', { dstDT: 'ti' }, null],
  ['False', { dstDT: 'b' }, true],
  ['-12.7', { dstDT: 'i' }, -12],
  [' 1e3 ', { dstDT: 'f' }, 1000],
  ['012', { dstDT: 'f' }, null],
  ['1e999', { dstDT: 'd' }, null],
  ['1,5', { dstDT: 'd' }, null],
  [1e21, { dstDT: 'vc' }, '1e+21'],
  [-0, { dstDT: 'vc' }, '0'],
  [Number.NaN, { dstDT: 'vc' }, null],
  [{ a: 1 }, { dstDT: 'vc' }, null],
  [{ a: 1 }, { dstDT: 'vc', srcDT: 'j' }, '{"a":1}'],
  ['AB', { dstDT: 'bl' }, Uint8Array.of(0x41, 0, 0x42, 0)],
  [Uint8Array.of(1, 2), { dstDT: 'vc' }, 'data:application/octet-stream;base64,AQI='],
  ['data:;base64,AQI=', { dstDT: 'bl' }, Uint8Array.of(1, 2)],
  ['01234567-89AB-CDEF-0123-456789ABCDEF', { dstDT: 'id', maxLength: 20 }, 'N+/G(pSw7jN+;8Ipu5.u'],
  ['text of 24 characters ->', { dstDT: 'id', maxLength: 36 }, expect.stringMatching(/^[0-9a-f-]{36}$/)],
])('%j with %j gives %j', (value, options, expected) => {
  expect(rome.convertValue(value, options)).toEqual(expected)
})

// The null rows are texts in which a lenient parser could still find a date. In "24/12 10:30" the
// hour 10 would pass for a year, so `DATE_PARTS` refuses it. A time with an offset is moved to
// Rome first: 11:15-05:00 is 17:15 there, stored as 16:15Z on 1 January 1970.
test.each<[string, ConvertOptions, string | null]>([
  ['1/7/2026', { dstDT: 'da' }, '2026-06-30T22:00:00Z'],
  ['1-7-26', { dstDT: 'da' }, '2026-06-30T22:00:00Z'],
  ['2026-07-01 10:00', { dstDT: 'da' }, '2026-06-30T22:00:00Z'],
  ['2026-07-01T00:00:00+02:00', { dstDT: 'da', format: 'YYYY-MM-DDTHH:mm' }, '2026-06-30T22:00:00Z'],
  ['2026-07-01+02:00', { dstDT: 'da' }, '2026-06-30T22:00:00Z'],
  ['2026-07-01:2026-07-02', { dstDT: 'da' }, null],
  ['24/12 10:30', { dstDT: 'da' }, null],
  ['24.12. 10.30', { dstDT: 'dt' }, null],
  ['1.7.2026 9.30', { dstDT: 'dt' }, '2026-07-01T07:30:00Z'],
  ['2026-07-01T10:00:00', { dstDT: 'dt', format: 'YYYY-MM-DDTHH:mm' }, '2026-07-01T08:00:00Z'],
  ['2026-07-01T10:00:00.1234567Z', { dstDT: 'dt' }, '2026-07-01T10:00:00.123Z'],
  ['2026-07-01T10:00:00+02:00[Europe/Rome]', { dstDT: 'dt' }, '2026-07-01T08:00:00Z'],
  ['20260701T100000', { dstDT: 'da' }, '2026-06-30T22:00:00Z'],
  ['10h30', { dstDT: 'ti' }, '1970-01-01T09:30:00Z'],
  ['10:30:00+02', { dstDT: 'ti' }, '1970-01-01T09:30:00Z'],
  ['2026-12-28T11:15:00-05:00', { dstDT: 'ti', format: 'HH:mm:ss' }, '1970-01-01T16:15:00Z'],
  ['11:15:00.000', { dstDT: 'ti', format: 'HH:mm:ss' }, '1970-01-01T10:15:00Z'],
  ['<2026-07-01', { dstDT: 'da' }, null],
  ['<2026-07-01', { dstDT: 'dt' }, null],
  ['2026-07-01:2026-07-02', { dstDT: 'dt' }, null],
  ['5', { dstDT: 'da' }, null],
  ['9.1234', { dstDT: 'dt' }, null],
  ['a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11', { dstDT: 'dt' }, null],
  ['>10:30', { dstDT: 'ti' }, null],
])('a text is only a date if all of it is one: %s with %j', (text, options, iso) => {
  // Null must pass through untouched, since `new Date(null)` is the start of 1970.
  expect(rome.convertValue(text, options)).toEqual(iso && date(iso))
})

test('a day may lack its year, in the way of each language', () => {
  // The library fills in the current year, so the expected day can't be a constant.
  const christmas = new Date(rome.moment('12-24', 'MM-DD').valueOf())
  for (const text of ['24/12', '24.12.', '24.12'])
    expect(rome.convertValue(text, { dstDT: 'da' })).toEqual(christmas)
})

// The years 1000, 999 and 10000 lie around the limits within which `isoText` builds the text
// itself; outside them it calls `toISOString`.
test.each([
  '2026-01-02T03:04:05.006Z',
  '2026-12-31T23:59:59.999Z',
  '1000-10-10T10:10:10.010Z',
  '0999-01-01T00:00:00.000Z',
  '+010000-01-01T00:00:00.000Z',
])('the moment %s travels as this text', (iso) => {
  expect(rome.convertValue(date(iso), { srcDT: 'dt', dstDT: 'vc' })).toBe(iso)
})

describe("Rome's wall clock", () => {
  // One second after 01:59:59 (+01:00) comes 03:00:00 (+02:00), so the first two results are one
  // second apart too.
  test.each([
    // The clocks go from 02:00 to 03:00 on 29 March 2026 and from 03:00 back to 02:00 on 25 October.
    ['2026-03-29 01:59:59', '2026-03-29T00:59:59.000Z'],
    ['2026-03-29 03:00:00', '2026-03-29T01:00:00.000Z'],
    ['2026-10-25 01:59:59', '2026-10-24T23:59:59.000Z'],
    ['2026-10-25 03:00:00', '2026-10-25T02:00:00.000Z'],
    ['2026-07-01T10:00:00Z', '2026-07-01T10:00:00.000Z'],
    ['2026-07-01T10:00Z', '2026-07-01T10:00:00.000Z'],
    ['2026-07-01T10:00:00.000Z', '2026-07-01T10:00:00.000Z'],
    ['2026-07-01T10:00:00+05:00', '2026-07-01T05:00:00.000Z'],
    ['01/07/2026 10:00:00', '2026-07-01T08:00:00.000Z'],
  ])('%s is %s', (text, iso) => {
    expect(rome.convertValue(text, { dstDT: 'dt' })).toEqual(date(iso))
  })

  test('days that don’t exist are no moments, however they are written', () => {
    // With milliseconds a text is tried by `readIsoText` first, which writes the date back and
    // compares, so a day rolled over into March is noticed.
    for (const text of ['2026-02-30T10:00:00.000Z', '2026-02-30T10:00:00Z'])
      expect(rome.convertValue(text, { dstDT: 'dt' })).toBeNull()
  })

  // The last one is the second 02:30 of that night in Rome.
  test.each(['2026-03-29T00:30:00.000Z', '2026-03-29T01:30:00.000Z', '2026-10-25T01:30:00.000Z'])(
    '%s survives the way through a text',
    (iso) => {
      const text = rome.convertValue(date(iso), { srcDT: 'dt', dstDT: 'vc' })
      expect(rome.convertValue(text, { dstDT: 'dt' })).toEqual(date(iso))
      // The offset in the format keeps the two 02:30 apart: this one ends in +01:00.
      const shown = rome.convertValue(date(iso), { dstDT: 'vc', format: 'YYYY-MM-DD HH:mm:ssZ' })
      expect(rome.convertValue(shown, { dstDT: 'dt' })).toEqual(date(iso))
    },
  )

  test('days and times', () => {
    expect(rome.convertValue('2026-03-29', { dstDT: 'da' })).toEqual(date('2026-03-28T23:00:00Z'))
    // 08:30Z in July and 09:30Z in January are both 10:30 in Rome.
    for (const text of ['10:30', '2026-07-01T10:30', '2026-07-01T08:30:00Z', '1970-01-01T09:30:00.000Z'])
      expect(rome.convertValue(text, { dstDT: 'ti' }), text).toEqual(date('1970-01-01T09:30:00Z'))
    expect(rome.convertValue(date('1970-01-01T09:30:00Z'), { srcDT: 'ti', dstDT: 'vc' })).toBe('10:30:00.000')
    expect(rome.moment('2026-01-05', 'YYYY-MM-DD').format('D MMMM')).toBe('5 gennaio')
  })
})

test.each<[DataType, string]>([
  ['da', '2026-03-29'],
  ['ti', '20:30:00.000'],
])('a session without a time zone stores what it has read, on any machine (%s)', (srcDT, text) => {
  // Puts local time hours away from UTC, so a step that used the machine's zone would change the
  // day or the hour.
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const locale = new Locale()
  const read = locale.convertValue(text, { dstDT: srcDT })
  expect(locale.convertValue(read, { srcDT, dstDT: 'vc' })).toBe(text)
})

// The unit moved is the one that the text names: "2024" by 1 is the start of 2025, "3/2024" by 1
// is 1 April, already in summer time.
test.each<[string, number, string | null]>([
  ['2024', 0, '2023-12-31T23:00:00Z'],
  ['2024', 1, '2024-12-31T23:00:00Z'],
  ['3/2024', 1, '2024-03-31T22:00:00Z'],
  ['3.2024', 1, '2024-03-31T22:00:00Z'],
  ['gen 2024', 0, '2023-12-31T23:00:00Z'],
  ['soon', 0, null],
])('the partial date %s moved by %i', (text, amount, expected) => {
  expect(parsePartialDate(text, amount, rome)).toEqual(expected === null ? null : date(expected))
})

// The order of the list decides, as the q weights are cut off. Unknown languages are passed over,
// and English is the last resort.
test.each([
  ['de-CH', 'de'],
  ['de,en-US;q=0.7,en;q=0.3', 'de'],
  ['ja, de-CH;q=0.7', 'de'],
  ['ja', 'en'],
])('whoever reads %s gets dates in %s', (tag, language) => {
  const locale = new Locale()
  locale.setLanguage(tag)
  expect(locale.language).toBe(language)
})

test('whoever writes times in halves of the day means the right half', () => {
  // Has no time zone, so 9:30 PM is 21:30 in UTC.
  const english = new Locale()
  english.setLanguage('en-US')
  expect(english.convertValue('9:30 PM', { dstDT: 'ti' })).toEqual(date('1970-01-01T21:30:00Z'))
  expect(english.convertValue('7/1/2026 12:15 AM', { dstDT: 'dt' })).toEqual(date('2026-07-01T00:15:00Z'))
})

// A separator counts as one for thousands only before groups of three digits and after one to
// three digits that don't start with 0. Hence "1.234.567" is grouped, but "0.125" and "1234.567"
// keep their point. A separator at the end is dropped, as more may follow.
test.each([
  ['it', '1.234,56', '1234.56'],
  ['it', '-12,5', '-12.5'],
  ['it', ',5', '0.5'],
  ['it', '1.234,', '1234'],
  ['it', '1.', '1'],
  ['it', '1.234.567', '1234567'],
  ['it', '-007', '-7'],
  ['it', '0.125', '0.125'],
  ['it', '1234.567', '1234.567'],
  ['en', '1,234.56', '1234.56'],
  ['en', '-.5', '-0.5'],
  ['en', '12,5', '12,5'],
  ['fr', '1 234,56', '1234.56'],
  ['de', '1 234 567', '1234567'],
  ['de', "-1'234.567", '-1234.567'],
  ['it', '1’234,', '1234'],
])('in %s somebody types %s and means %s', (language, text, plain) => {
  rome.setLanguage(language)
  expect(rome.plainNumber(text)).toBe(plain)
})

test('words name whole days', () => {
  const today = rome.today().toDate()
  expect(parsePartialDate('Today', 0, rome)).toEqual(today)
  expect(parsePartialDate('yesterday', 1, rome)).toEqual(today)
})

test('equality tells never set from null and compares dates by their point in time', () => {
  expect(compareValues(undefined, null)).toBe(false)
  expect(compareValues(date('2026-01-01'), date('2026-01-01'))).toBe(true)
  expect(compareValues(date('2026-01-01'), '2026-01-01T00:00:00.000Z')).toBe(false)
  // The order of the keys counts.
  expect(compareValues({ a: 1, b: 2 }, { b: 2, a: 1 })).toBe(false)
})
