/*
 * Checks which value of a statement list a device gets, and how names are replaced in style text
 * and in record keys. Plain objects serve as devices, so no session is needed.
 */
import { expect, test } from 'vitest'
import { firstStatementValue, replaceKeys, replaceNoDollarParams, replaceParameters } from './styleStatements'

// For "ie9-11", the 10 of ie10 lies within the range. For "-11", the range is 0 to 11, so chrome96
// falls through to "new".
test.each([
  ['$ua=safari:-webkit-flex;flex', 'safari14', '-webkit-flex'],
  ['$ua=safari:-webkit-flex;flex', 'chrome96', 'flex'],
  ['$ua=ie9-11:old;new', 'ie10', 'old'],
  ['$ua=-11:old;new', 'chrome96', 'new'],
  ['$platform= ios :a;b', 'chrome96', 'a'],
  ['$ua=edge:a', 'chrome96', null],
  ['$ua=safari:url(https://a.it/B);url(data:image/png;base64,Ab)', 'safari13', 'url(https://a.it/B)'],
  ['$ua=safari:url(https://a.it/B);url(data:image/png;base64,Ab)', '', 'url(data:image/png;base64,Ab)'],
  ['flexStart url(/Img/myLogo.png) var(--myColor)', '', 'flex-start url(/Img/myLogo.png) var(--myColor)'],
])('%s on %s gives %s', (statements, ua, expected) => {
  expect(firstStatementValue(statements, { ua, platform: 'ios' })).toBe(expected)
})

test('names are replaced whole, in one pass, whatever the values hold', () => {
  const theme = new Map([
    ['primary', '#FFC700'],
    ['primaryDark', '$primary'],
  ])
  // The colour comes out in lower case. The "$primary" that `primaryDark` brings in isn't looked
  // up again.
  expect(replaceParameters('a{color:$primary;b:$primaryDark;c:$primaryx}', theme, {})).toBe(
    'a{color:#ffc700;b:$primary;c:$primaryx}',
  )
  expect(replaceKeys({ '$primaryDark/$primary.css': 1 }, { primary: 'a', primaryDark: 'b' })).toEqual({
    'b/a.css': 1,
  })
})

test('free-standing style names are replaced in both spellings', () => {
  const style = new Map([['alignItems', '$ua=safari:-webkit-align-items;align-items']])
  // The blank after the brace matters: a name directly behind "{" doesn't count as free.
  const css = 'a{ align-items:x; -webkit-align-items:y; alignItems:z}'
  expect(replaceNoDollarParams(css, style, { ua: 'safari14' })).toBe(
    'a{ -webkit-align-items:x; -webkit-align-items:y; -webkit-align-items:z}',
  )
})
