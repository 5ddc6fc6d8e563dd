/*
 * Checks that `readText` cuts a huge text to 4000 characters.
 */
import { expect, test } from 'vitest'
import { readText } from './sent'

test('a text that fills a message reaches no operation', () => {
  expect(readText(`${"'".repeat(900_000)}x`)).toMatch(/^'{4000}$/)
})
