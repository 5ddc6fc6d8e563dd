/*
 * Feeds withoutInput first with messages that the engine itself throws, then with texts beside
 * what a phone has sent, up to sizes where only the mark remains.
 */
import { expect, test } from 'vitest'
import { withoutInput } from './withoutInput'

test('errors of the language don’t repeat what they were given', () => {
  const typed = 'segreto'
  const failures: (() => unknown)[] = [
    () => JSON.parse(typed),
    () => JSON.parse(`[${'1,'.repeat(50)} segreto ${'1,'.repeat(50)}]`),
    () => BigInt('segreto'),
    () => new RegExp(`${typed}(`),
    () => 'a' in ('segreto' as never),
    () => new Intl.DateTimeFormat('it', { timeZone: 'segreto' }),
  ]
  for (const fail of failures) {
    let message = ''
    try {
      fail()
    } catch (error) {
      message = (error as Error).message
    }
    // Without this, an engine that quotes nothing would let the next check pass unproven.
    expect(message).toContain('segreto')
    expect(withoutInput(message, null)).not.toContain('segreto')
  }
})

test('of what a phone has sent, a text keeps only names', () => {
  const command = { id: 'remoteCall', class: 'Town.Shop', args: [{ name: ' Da Gino ' }, ['da gino (2)']] }
  const text = 'Town.Shop: c’è già «da gino (2)» e "DA GINO"'
  const above = { command }
  expect(withoutInput(text, Object.assign(command, { above }))).toBe('Town.Shop: c’è già «…» e "…"')
  const long = 'Segreto '.repeat(50_000)
  // İ grows to two units as a small letter, so the whole text comes back in small letters.
  expect(withoutInput(`class ${long.toUpperCase()}not found, İ`, { dna: long })).toBe('class … not found, i̇')
  const quotes = '"'.repeat(900_000)
  expect(withoutInput(`Class ${quotes} not found`, null)).toBe('…')
  // Looking for these would take a minute.
  const similar = Array.from({ length: 400 }, (_, i) => `${'a'.repeat(300 + i)}b${'a'.repeat(700)}`)
  // One text of 1,001 characters at some 449,000 places already exceeds the 100 million
  // comparisons allowed.
  expect(withoutInput(`Class ${'a'.repeat(450_000)} not found`, similar)).toBe('…')
})
