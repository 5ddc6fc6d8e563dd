/*
 * Moves a clock by hand to show when failed tries stop one name at an address, when they stop the
 * whole address, and when both are free again.
 */
import { expect, test } from 'vitest'
import { Tries } from './tries'

test('a guesser is stopped for a while, and only where he sits', () => {
  let time = 0
  const tries = new Tries(() => time)
  for (let i = 0; i < 10; i++) {
    expect(tries.mayTry('ada', '10.0.0.1')).toBe(true)
    tries.noteFailure('ada', '10.0.0.1')
  }
  expect(tries.mayTry('ada', '10.0.0.1')).toBe(false)
  expect(tries.mayTry('ada', '10.0.0.2')).toBe(true)
  expect(tries.mayTry('bea', '10.0.0.1')).toBe(true)
  // With ada's ten this makes 200 from the address, which stops bea though she never failed.
  for (let i = 0; i < 190; i++) tries.noteFailure(`guess ${i}`, '10.0.0.1')
  expect(tries.mayTry('bea', '10.0.0.1')).toBe(false)
  time += 16 * 60_000
  expect(tries.mayTry('ada', '10.0.0.1')).toBe(true)
})
