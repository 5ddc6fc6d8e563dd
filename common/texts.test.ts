/*
 * Pins the edge cases of the text helpers with fixed inputs: which table a translation comes from,
 * what is encoded or left alone, and what happens to values that have no plain text.
 */
import { describe, expect, test } from 'vitest'
import {
  beautifyStack,
  formatMessage,
  htmlDecode,
  htmlEncode,
  htmlEscape,
  plainText,
  sqlEscape,
  t,
  unCamelCase,
} from './texts'
import type { LanguageMap } from './texts'

describe('t', () => {
  const languages: LanguageMap = {
    languages: new Map([
      [
        'en',
        new Map([
          ['shop', 'Shop'],
          ['Carrello', 'Cart'],
        ]),
      ],
      ['de', new Map()],
    ]),
  }

  test('falls back to the default language only when the wanted one has no table', () => {
    const text = { id: 'shop', t: 'Negozio' }
    expect(t({ ...text, lc: 'en' }, languages)).toBe('Shop')
    // "de" has a table, though an empty one, so the default language isn't asked. "fr" has none
    // and gets the English text.
    expect(t({ ...text, lc: 'de' }, { ...languages, defaultLangCode: 'en' })).toBe('Negozio')
    expect(t({ ...text, lc: 'fr' }, { ...languages, defaultLangCode: 'en' })).toBe('Shop')
    expect(t({ ...text, lc: 'fr' }, languages)).toBe('Negozio')
    expect(t({ id: 'n', t: 5, lc: 'en' }, languages)).toBe(5)
  })

  test('finds a text by its id, or else by its words', () => {
    expect(t({ id: 'shop', t: 'Carrello', lc: 'en' }, languages)).toBe('Shop')
    expect(t({ id: 'none', t: 'Carrello', lc: 'en' }, languages)).toBe('Cart')
    expect(t({ t: 'Carrello', lc: 'en' }, languages)).toBe('Cart')
    expect(t({ t: 'Carrello' }, languages)).toBe('Carrello')
  })

  test('replaces each parameter once, also when one name begins another or a value looks like a marker', () => {
    // The value of `prop` holds another marker and the replacement patterns of `String.replace`;
    // both must come out literally. Null gives an empty text, but 0 stays "0".
    const values = { prop: '@prop2 costs $1 $&', prop2: 0, gone: null }
    expect(t('@prop / @prop2 / @gone.', undefined, values)).toBe('@prop2 costs $1 $& / 0 / .')
  })
})

test('entities are written and read', () => {
  expect(htmlEncode('<a>\r\nè & "b"\'', { lineBreaks: true })).toBe(
    "&lt;a&gt;<br/>&#232; &amp; &quot;b&quot;'",
  )
  expect(htmlEncode('<b>\té</b>', { keepTags: true })).toBe('<b>&#9;&#233;</b>')
  // U+FFFE lies just above the last code that is kept, 0xFFFD. The tab is allowed in XML, so it is
  // encoded and not dropped.
  expect(htmlEncode('a\u0000\uFFFEb\t', { xmlClean: true })).toBe('ab&#9;')
  expect(htmlDecode('&#65;&#x41;&#zz; & &lt;&nbsp;', { named: true })).toBe('AA&#zz; & <&nbsp;')
  expect(htmlDecode('&lt;')).toBe('&lt;')
  expect(htmlEscape('<i>"\'&')).toBe('&lt;i&gt;&quot;&#39;&amp;')
  expect(htmlEscape(0)).toBe('')
  expect(sqlEscape("d'oro")).toBe("'d''oro'")
})

test('numbered messages keep markers without an argument', () => {
  expect(formatMessage('power(@1, @2)', ['x', 'y'], '@')).toBe('power(x, y)')
  // There is one argument, so index 2 is out of range and "|2" stays.
  expect(formatMessage("Property '|1' is not |2", ['Nome'], '|')).toBe("Property 'Nome' is not |2")
})

test('a stack is shortened once', () => {
  const error = new Error('no')
  // The message line names no script and is dropped. Of "app.js?1.2:10:5" the part from "?" to the
  // first colon goes, which leaves "app.js:10:5".
  error.stack = 'Error: no\n    at save (http://host/dist/app.js?1.2:10:5)\n    at http://host/a/b.js:1:2'
  beautifyStack(error)
  beautifyStack(error)
  expect(error.stack).toBe('at save (app.js:10:5)\nat b.js:1:2')
})

test('camel case to dashes', () => {
  expect(unCamelCase('alignItems')).toBe('align-items')
})

test('whatever a stranger sends has a text', () => {
  // `String` throws for both: the object's own `toString` can't be called, and the array meets
  // such an object when it joins its elements. JSON is the way out.
  for (const sent of ['{"toString":1}', '[{"toString":null}]']) expect(plainText(JSON.parse(sent))).toBe(sent)
})
