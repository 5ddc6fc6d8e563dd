// Times come from a clock of the test's own, so a busy machine changes nothing.

import { afterEach, expect, test, vi } from 'vitest'
import { turnEnded } from '../../common/turns'
import { LongWork } from './longWork'

/**
 * Milliseconds that the clock moves for one row: 20 rows take 2, and 200 take 20.
 */
const ROW = 0.1

afterEach(() => vi.restoreAllMocks())

test('many lists at once share the time of a turn, and a short one waits for nobody', async () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const longWork = new LongWork()
  const list = async (rows: number): Promise<number> => {
    const pieces = longWork.begin({})
    for (let row = 0; row < rows; row++) {
      if (pieces.isOver()) await pieces.next()
      now += ROW
    }
    return now
  }
  const all = Promise.all([...Array.from({ length: 10 }, () => list(200)), list(20)])
  // Each list has run up to its first wait: one for about 5 ms, nine for their 20 free rows or 2
  // ms, and the short one to its end, about 25 together.
  const first = now
  const turns: number[] = []
  for (let turn = 0; turn < 100; turn++) {
    const start = now
    await turnEnded()
    turns.push(now - start)
  }
  expect(first).toBeLessThan(30)
  expect(Math.max(...turns)).toBeLessThan(8)
  expect((await all).at(-1)).toBe(first)
})
