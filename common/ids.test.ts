import { expect, test } from 'vitest'
import {
  convertUID,
  generateUID20,
  generateUID24,
  generateUID36,
  isGuid,
  UID20ToUID36,
  UID24ToUID36,
  UID36ToUID20,
  UID36ToUID24,
} from './ids'

test.each([
  ['00000000-0000-0000-0000-000000000000', '(((((((((((((((((((('.slice(0, 20), 'AAAAAAAAAAAAAAAAAAAAAA=='],
  ['01234567-89AB-CDEF-0123-456789ABCDEF', 'N+/G(pSw7jN+;8Ipu5.u', 'ASNFZ4mrze8BI0VniavN7w=='],
  ['FFFFFFFF-FFFF-FFFF-FFFF-FFFFFFFFFFFF', '(4^?z'.repeat(4), '/////////////////////w=='],
])('%s in its three forms', (uid36, uid20, uid24) => {
  expect(UID36ToUID20(uid36)).toBe(uid20)
  expect(UID36ToUID24(uid36)).toBe(uid24)
  expect(UID20ToUID36(uid20)).toBe(uid36.toLowerCase())
  expect(UID24ToUID36(uid24)).toBe(uid36.toLowerCase())
})

test('generated identifiers survive every round trip', () => {
  for (let i = 0; i < 200; i++) {
    const uid36 = generateUID36()
    expect(uid36).toMatch(/^[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}-[0-9A-F]{12}$/)
    expect(convertUID(convertUID(uid36, 20), 36)).toBe(uid36.toLowerCase())
    expect(convertUID(convertUID(uid36, 24), 36)).toBe(uid36.toLowerCase())
  }
  expect(UID20ToUID36(generateUID20())[14]).toBe('4')
  expect(generateUID24()).toMatch(/^[A-Za-z0-9+/]{22}==$/)
  expect(convertUID(generateUID24(), 20)).toHaveLength(24)
})

test.each([
  ['{01234567-89ab-cdef-0123-456789abcdef}', true],
  ['01234567-89AB-CDEF-0123-456789ABCDEF', true],
  ['{01234567-89ab-cdef-0123-456789abcdef', false],
  ['01234567-89ag-cdef-0123-456789abcdef', false],
  [' 01234567-89ab-cdef-0123-456789abcdef', false],
])('isGuid(%s) is %s', (text, expected) => {
  expect(isGuid(text)).toBe(expected)
})
