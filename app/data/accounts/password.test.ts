/*
 * Checks that passwords survive storing and comparing, and that the stored form keeps its exact
 * value and size. The column's length comes from the table definition, so the test follows the
 * schema.
 */
import { expect, test } from 'vitest'
import { generateKey } from '../../../runtime/fs/crypt'
import type { FieldDefinition } from '../../../runtime/database/schema/definition'
import { Utente } from '../../tables/accountTables'
import { comparePassword, isStorable, storePassword } from './password.cloud'

const fields: readonly FieldDefinition[] = Utente.fields
const columnLength = fields.find(({ name }) => name === 'Pwd')?.maxlen

test('a password opens only what was stored with it, under the same key', async () => {
  const key = await generateKey()
  const stored = await storePassword(' Pizza&1birra ', key)
  expect(stored).not.toContain('Pizza')
  // Blanks at the ends don't matter, but case and key do. The empty password is refused before
  // anything is encrypted.
  for (const [typed, keyText, isRight] of [
    ['Pizza&1birra', key, true],
    ['Pizza&1birra  ', key, true],
    ['pizza&1birra', key, false],
    ['', key, false],
    ['Pizza&1birra', await generateKey(), false],
  ] as const)
    expect(await comparePassword(typed, stored, keyText), typed).toBe(isRight)
  expect(await comparePassword('x', null, key)).toBe(false)
})

test('the stored form stays as it is, and fits its column', async () => {
  // 16 bytes of vector and 32 of key.
  const key = btoa('0123456789abcdefABCDEFGHIJKLMNOPQRSTUVWXYZ012345')
  // A fixed result guards existing logins: if the cipher's output changed, their passwords would
  // no longer match.
  expect(await storePassword('Segreta1!', key)).toBe('IxAdYI2Dr4YOc4k4kFqDyw==')
  // An è takes two bytes, so this is 31 × 2 + 1 = 63 bytes, the most allowed. One more letter
  // makes 64.
  const longest = 'è'.repeat(31) + 'e'
  expect((await storePassword(longest, key)).length).toBeLessThanOrEqual(columnLength!)
  expect([isStorable(longest), isStorable(`${longest}e`), isStorable(' ')]).toEqual([true, false, false])
})
