/*
 * Checks the small helpers for numbers, money, texts, lists, positions and sign-up data, mostly
 * with tables of inputs and exact results. The tests share no state and need no session or
 * database. Drawn passwords and numbers differ on each run, so those tests repeat the draw and
 * check a rule or a spread instead of one value.
 */
import { expect, test } from 'vitest'
import { FS } from '../../runtime/fs/fs'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { checkRegularEmail, isCorrectCF, isCorrectPwd } from './checks'
import { getCoupon, getRandomPwd } from './codes'
import { concatArray, getMatchingArray } from './lists'
import { shareOf, toCents, toEuro } from './money'
import { formatNumToLocal, getRandomInt, pad, roundOne, roundTwo } from './numbers'
import { getArrPolygon, getDistance, positionIsInside } from './positions'
import { readText } from './sent'
import {
  capitalizeFirstLetter,
  decodeHTML,
  encodedEmoji,
  formatHttpUrl,
  formatTotaleScontrino,
  getSessNumber,
  removeHtmlTags,
  toCapitalize,
} from './texts'

test('numbers as the town writes them', () => {
  // With `true` there are at least two decimals, but a third is kept: 12.3456 becomes "12,346".
  // Null counts as zero.
  const written = [1234.5, 12.3456, 0, null, -1234567.891].map((value) => formatNumToLocal(value, true))
  expect(written).toEqual(['1.234,50', '12,346', '0,00', '0,00', '-1.234.567,891'])
  expect([formatNumToLocal(1234.5), formatNumToLocal(0), formatNumToLocal(2, true, 4)]).toEqual([
    '1.234,5',
    '0',
    '2,0000',
  ])
  expect([pad(9, 4), pad(10, 4, '-'), pad('12345', 4), pad(7, 3, 'ab')]).toEqual([
    '0009',
    '--10',
    '12345',
    'abab7',
  ])
  // Halves go upwards, so -0.125 gives -0.12. 1.005 gives 1 because the nearest binary number lies
  // just below it.
  expect([0.125, -0.125, 1.005, null].map(roundTwo)).toEqual([0.13, -0.12, 1, 0])
  expect(roundOne(0.25)).toBe(0.3)
})

test('money is exact to the cent', () => {
  expect([0.08, 16.13, 3.79].map(toCents).reduce((sum, cents) => sum + cents)).toBe(2000)
  // The exact shares are 24.5, 252.5, 43.5 and 1.01 cents. Halves round up, and `Math.ceil` turns
  // even the last into 2.
  expect([shareOf(70, 35), shareOf(1010, 25), shareOf(1000, 4.35), shareOf(101, 1, Math.ceil)]).toEqual([
    25, 253, 44, 2,
  ])
  // `expect` runs only for an amount that doesn't come back unchanged. No whole number is NaN, so
  // it then fails and names the amount.
  for (let cents = 0; cents < 100_000; cents++) if (toCents(toEuro(cents)) !== cents) expect(cents).toBe(NaN)
})

test('texts get their capital letters, markup that does no harm, and their width', () => {
  expect([capitalizeFirstLetter('VIA ROMA'), toCapitalize('via ROMA nord'), toCapitalize('(roma)')]).toEqual([
    'Via roma',
    'Via Roma Nord',
    '(Roma)',
  ])
  expect(toCapitalize("l'aquila")).toBe("L'aquila")
  expect([formatHttpUrl('HTTPS://a.it'), formatHttpUrl('a.it')]).toEqual(['HTTPS://a.it', 'http://a.it'])
  expect([decodeHTML('a<b>&"'), decodeHTML(0)]).toEqual(['a&lt;b&gt;&amp;&quot;', 'null'])
  expect(removeHtmlTags('uno\r\ndue<b>tre</b>')).toBe('unoduetre')
  expect([encodedEmoji('U+1F48B'), encodedEmoji('&#x1F60D', '&#x')]).toEqual(['💋', '😍'])
  expect([formatTotaleScontrino('12,00', 8), formatTotaleScontrino('12,00').length]).toEqual(['   12,00', 30])
  expect(getSessNumber('town.test', '/x')).toMatch(/^http:\/\/sess\d{6,7}\.town\.test\/x$/)
})

test('lists are compared and joined without repeating what both have', () => {
  const first = [10, 9, 2]
  expect(getMatchingArray(first, [9, 10])).toEqual([10, 9])
  // The first list is left sorted in place, and as texts: "10" comes before "2". A caller who
  // needs his order must pass a copy.
  expect(first).toEqual([10, 2, 9])
  // Only what the first list has already is left out. The second list's own repetition of 3 stays.
  expect(concatArray([1, 2], [2, 3, 3])).toEqual([1, 2, 3, 3])
})

test('distances in whole metres', () => {
  expect(getDistance(45, 12, 45, 12)).toBe(0)
  // A hundredth of a degree of latitude is about 1111.9 metres, cut to 1111. At 45 degrees north
  // the same step in longitude is shorter by the cosine, about 786.
  expect(getDistance(45, 12, 45.01, 12)).toBe(1111)
  expect(getDistance(45, 12, 45, 12.01)).toBe(786)
  expect(getDistance(0, 0, 0, 180)).toBe(Math.floor(6_371_000 * Math.PI))
})

test('only texts and plain values of a phone become texts, and no files or records with what they know', () => {
  const file = new FS(new NodeDriver({ rootPath: '/srv', publicUrl: '' })).file('a.txt')
  // `String` would throw for the object whose `toString` isn't a function, and would turn the list
  // into "pm_1". Both must give an empty text instead.
  const sent = [' pm\0_1 ', 5, true, null, undefined, file, { toString: 'x' }, ['pm_1']]
  expect(sent.map(readText)).toEqual(['pm_1', '5', 'true', '', '', '', '', ''])
})

test('a zone has its southern and western border, whatever else its text holds', () => {
  const corners = ['45.0,12.0', '45.0,12.1', '45.1,12.1', '45.1,12.0']
  // A heading, an empty line, markup, a third column, carriage returns and a repeated first corner
  // must not change the answers below.
  const untidy = [
    'lat,lng',
    '',
    '<b>45.05,12.2',
    ...corners.map((line) => ` ${line} , 30\r`),
    '45.0,12.0',
  ].join('\n')
  // Latitude 45 and longitude 12 belong to the square, 45.1 and 12.1 don't. So squares side by
  // side don't both claim their common edge.
  const cases: [latitude: number, longitude: number, isInside: boolean][] = [
    [45.05, 12.05, true],
    [45, 12.05, true],
    [45.05, 12, true],
    [45, 12, true],
    [45.1, 12.05, false],
    [45.05, 12.1, false],
    [45.1, 12.1, false],
    [45.2, 12.05, false],
  ]
  // The corners are also read in reverse, since the direction in which a zone is drawn must not
  // matter.
  for (const text of [corners.join('\n'), corners.toReversed().join('\n'), untidy])
    for (const [latitude, longitude, isInside] of cases)
      expect(positionIsInside({ latitude, longitude }, getArrPolygon(text)), `${latitude} ${longitude}`).toBe(
        isInside,
      )
  expect(positionIsInside({ latitude: 45, longitude: 12 }, [])).toBe(false)
  expect(getArrPolygon('45.1')).toEqual([[45.1, NaN]])
})

test('wrong e-mail addresses are refused, and unusual ones are not', () => {
  // The pattern counts the digits of a numeric address but not their range, so 999 passes. Accents
  // are accepted before the @ only.
  const right = ['a@b.it', 'a.b+c@d-e.f.com', 'è@b.it', '"a b"@c.it', 'a@[1.2.3.999]', 'a@-b.it']
  const wrong = [
    '',
    'a',
    'a@b',
    'a..b@c.it',
    '.a@b.it',
    'a b@c.it',
    'a@b.i',
    'a@è.it',
    'a@b.it\n',
    'a@[1.2.3]',
  ]
  expect(right.filter((address) => !checkRegularEmail(address))).toEqual([])
  expect(wrong.filter(checkRegularEmail)).toEqual([])
  // Of the processor's time, since a busy machine takes longer.
  const start = process.cpuUsage()
  // Long repetitions with an ending that can't match force the pattern to try its alternatives. If
  // pieces could be split in several ways, the time would explode. The limit is in microseconds:
  // half a second for all four.
  for (const piece of ['a', 'a.', '"@', '"a@a.']) checkRegularEmail(`${piece.repeat(50_000)}!`)
  expect(process.cpuUsage(start).user).toBeLessThan(500_000)
})

test('a password is refused with what it lacks, and drawn ones always pass', () => {
  // This password has all four kinds but seven characters. The length is checked first, so the
  // message names nothing else.
  expect(isCorrectPwd('Aa1!aaa').Testo).toBe('La password deve essere lunga almeno 8 caratteri')
  expect(isCorrectPwd('aaaaaaaa')).toEqual({
    EsitoBool: false,
    Testo:
      'La password deve contenere almeno un carattere MAIUSCOLO, un numero, un carattere speciale: ! @ # $ % ^ & * ( ) - _ + < >',
  })
  // Spaces count towards the length. In the next line "À" isn't a capital, because the pattern
  // knows only A to Z.
  expect(isCorrectPwd('Aa1-    ')).toEqual({ EsitoBool: true, Testo: '' })
  expect(isCorrectPwd('Àa1-aaaa').EsitoBool).toBe(false)
  for (let i = 0; i < 200; i++) expect(isCorrectPwd(getRandomPwd()).EsitoBool).toBe(true)
  // With four characters each kind takes one place and none is left over, the shortest password
  // that `getRandomPwd` makes.
  expect(isCorrectPwd(getRandomPwd(4), 4).EsitoBool).toBe(true)
  expect(getCoupon(10)).toMatch(/^[A-Z\d]{10}$/)
  expect(getCoupon()).toBe('')
})

test('drawn numbers reach both ends and favour none', () => {
  const counts = [0, 0, 0]
  for (let i = 0; i < 30_000; i++) counts[getRandomInt(5, 7) - 5]! += 1
  // Each count has a standard deviation of about 82, so 600 is more than seven of them and chance
  // practically never fails the test.
  for (const count of counts) expect(Math.abs(count - 10_000)).toBeLessThan(600)
})

// An empty text means that the code is accepted. D69 is a woman's 29 February (69 - 40) in 1980, a
// leap year. A40 fails because 40 is only taken off above 40, which leaves day 40. Places with Z
// need a number from 100, others from 1, so Z099 and H000 fail. The final U or X makes no
// difference.
test.each([
  ['RSSMRA80A01H501', 'Il codice fiscale deve essere lungo 16 caratteri'],
  ['RSSMRA80A01H501U', ''],
  ['rssmra80a01h501x', ''],
  ['RSSMRA80D69H501U', ''],
  // Letters for digits: 29 February of 2004, then of 2001.
  ['RSSMRALQBNVH501U', ''],
  ['RSSMRALMBNVH501U', 'Il codice fiscale non è corretto'],
  ['RSSMRA80F01H501U', 'Il codice fiscale non è corretto'],
  ['RSSMRA80D31H501U', 'Il codice fiscale non è corretto'],
  ['RSSMRA80A40H501U', 'Il codice fiscale non è corretto'],
  ['RSSMRA80A01Z099U', 'Il codice fiscale non è corretto'],
  ['RSSMRA80A01H000U', 'Il codice fiscale non è corretto'],
])('the tax code %s', (code, text) => {
  expect(isCorrectCF(code)).toEqual({ EsitoBool: text === '', Testo: text })
})
