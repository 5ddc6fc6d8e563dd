/*
 * Feeds small functions of the renderer with inputs and compares the literal results, without
 * opening a page. Where a function expects the client or a keyboard event, it gets a plain object
 * with just a few properties. The cases share no state but the two constant clients, so they can
 * run in any order.
 */
import { describe, expect, test } from 'vitest'
import {
  abs,
  absoluteResources,
  absStyle,
  absUrl,
  getQueryVariable,
  isScriptAddress,
} from './browser/addresses'
import { base64FileDecode } from './browser/dataUri'
import { getKey } from './input/keys'
import { maskString } from './commands/masking'
import { expandCommand, expandNames } from './commands/nameExpansion'

/**
 * The two clients differ only in the home of the resources: with one, addresses are rewritten, and
 * without it they stay as they are.
 */
const home = { resourceHome: 'app1/', resourceOrigin: 'https://host' }
const ownPage = { resourceHome: undefined, resourceOrigin: 'https://host' }

describe('addresses of an app hosted in place', () => {
  // An absolute path into a container keeps only its part from `resources` on, below the home.
  // Another absolute path goes to the origin, and addresses with a scheme stay untouched.
  test.each([
    ['pictures/a.png', 'app1/pictures/a.png'],
    ['../resources/a.png', 'app1/../resources/a.png'],
    ['/var/containers/x/resources/a.png', 'app1/../resources/a.png'],
    ['/other/app/resources/a.png', 'https://host/other/app/resources/a.png'],
    ['https://shop/a.png', 'https://shop/a.png'],
    ['tel:112', 'tel:112'],
    ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ['', ''],
  ])('%s', (url, expected) => {
    expect(abs(home, url)).toBe(expected)
    expect(abs(ownPage, url)).toBe(url)
  })

  test('inside styles and markup', () => {
    const data = 'url(data:image/png;base64,AA)'
    // The last `url(` is never closed and must come out unchanged, like the embedded data.
    expect(absStyle(home, `url("../resources/a.png"), ${data}, url(b`)).toBe(
      `url('app1/../resources/a.png'), ${data}, url(b`,
    )
    expect(absUrl(home, "url('file:///var/containers/x/resources/a.png')")).toBe(
      "url('app1/../resources/a.png')",
    )
    // The same path stands in an attribute and in the text, and only the attribute may change.
    const html = `<img src="../resources/a.png" alt='b'> in /resources/`
    expect(absoluteResources(home, html)).toBe(`<img src="app1/../resources/a.png" alt='b'> in /resources/`)
  })
})

test('script addresses are found in every disguise', () => {
  // Browsers drop leading spaces and control characters, and line breaks inside the scheme, so
  // each of these would run.
  const scripts = ['javascript:alert(1)', ' JavaScript:x', 'java\nscript:x', '\u0001javascript:x']
  // Filtering instead of testing one by one makes a failure print the addresses that were missed.
  expect(scripts.filter((url) => !isScriptAddress(url))).toEqual([])
  expect(['javascript-course.html', 'https://a/?javascript:', '#'].filter(isScriptAddress)).toEqual([])
})

test('the first parameter of a name counts, decoded', () => {
  // `100%` is no valid escape and decodeURIComponent throws on it, so the raw text is expected.
  const page = { resourceQuery: 'a=1&sid=x%20y&a=2&b=c=d&off=100%' }
  const read = (name: string): string | undefined => getQueryVariable(page, name)
  expect(['a', 'sid', 'b', 'off', 'c'].map(read)).toEqual(['1', 'x y', 'c', '100%', undefined])
})

// Shift adds 12 to the number of a function key, and ctrl or meta adds 24. With code 123, which is
// F12, both together give 12 + 36 = 48.
test.each([
  ['F1', 112, ''],
  ['SHIFT-F13', 112, 'shift'],
  ['CTRL-F25', 112, 'meta'],
  ['CTRL-SHIFT-F48', 123, 'ctrl shift'],
  ['CTRL-ALT-ENTER', 13, 'ctrl alt'],
  ['CTRL-A', 65, 'ctrl'],
  ['0', 48, ''],
])('key %s', (name, keyCode, modifiers) => {
  const held = (modifier: string): boolean => modifiers.includes(modifier)
  const event = {
    keyCode,
    shiftKey: held('shift'),
    ctrlKey: held('ctrl'),
    metaKey: held('meta'),
    altKey: held('alt'),
  }
  expect(getKey(event)).toBe(name)
})

test('data URIs are read in both encodings', async () => {
  // `AP8=` holds the bytes 0 and 255. The latter is not valid UTF-8, so bytes are compared and not
  // text.
  const binary = base64FileDecode('data:image/png;base64,AP8=')
  expect(binary.type).toBe('image/png')
  expect([...new Uint8Array(await binary.arrayBuffer())]).toEqual([0, 255])
  expect(await base64FileDecode('data:text/plain,a%20b,c').text()).toBe('a b')
  expect(() => base64FileDecode('plain text')).toThrow('data URI')
})

test('masked texts keep their shape', () => {
  expect(maskString('Via Roma 1\r\n')).toBe('*** **** *\r*')
  // Sixty characters are cut to fifty stars, and the dots tell that there was more.
  expect(maskString('x'.repeat(60))).toBe(`${'*'.repeat(50)}...`)
  expect(maskString(null)).toBe('')
})

test('short names are expanded into new records, after the full ones', () => {
  const sent = { id: '1', c: 'Box', d: false, tag: 'p' }
  const expanded = expandNames(sent)
  // Entries are compared because toEqual ignores the order of an object's keys.
  expect(Object.entries(expanded)).toEqual([
    ['id', '1'],
    ['tag', 'p'],
    ['class', 'Box'],
    ['visible', false],
  ])
  expect(sent.c).toBe('Box')
  const update = { obj: '1', id: 'ue', cnt: { v: 1, src: 'a' } }
  expect(expandCommand(update)).toEqual({
    obj: '1',
    id: 'updateElement',
    cnt: { value: 1, src: 'a' },
  })
  // With the id already in full, the content is left alone too, so `v` stays short here.
  expect(expandCommand({ obj: '1', id: 'updateElement', cnt: { v: 1 } }).cnt).toEqual({ v: 1 })
})
