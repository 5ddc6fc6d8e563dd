/*
 * Checks how paths are brought into one form, and that neither a path nor an archive's entry can
 * climb out of its folder.
 */
import { expect, test } from 'vitest'
import { normalizePath, unpackedPath } from './location'

test.each([
  ['docs\\a.txt', 'docs/a.txt'],
  ['./a/./b/../c', 'a/c'],
  ['/a/b', '/a/b'],
  ['/../x', 'x'],
  ['../resources/logo.png', '../resources/logo.png'],
])('%s is %s', (path, expected) => {
  expect(normalizePath(path)).toBe(expected)
})

// "../resourcesX/a" is refused because the exception for resources holds for that whole segment,
// not for names that begin alike.
test.each(['../x', 'a/../../x', '..\\x', '../resources/../x', '../resourcesX/a'])('%s is refused', (path) => {
  expect(() => normalizePath(path)).toThrow('Invalid path')
})

test.each(['../x', '/etc/x', 'a/../../x', '..\\x', 'C:\\x'])('an archive may not hold %s', (name) => {
  expect(() => unpackedPath('out', name)).toThrow('leads out')
})
