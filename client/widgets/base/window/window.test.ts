import { expect, test } from 'vitest'
import { isOutdated, rangeAround, visibleRange } from './ranges'
import type { Range } from './ranges'
import { ScrollScale } from './scrollScale'

test.each([
  // Scroll positions, one after the other, and what the list then asks for.
  [{ count: 1000, perLine: 1, line: 48, height: 480 }, [0, 96, 240, 960], [[0, 23], null, [0, 28], [7, 43]]],
  [{ count: 10, perLine: 1, line: 48, height: 480 }, [0], [[0, 10]]],
  // The last rows are seen at the end, and the first ones again at the beginning.
  [
    { count: 27, perLine: 1, line: 48, height: 480 },
    [0, 816, 0],
    [
      [0, 23],
      [4, 27],
      [0, 23],
    ],
  ],
  [
    { count: 50, perLine: 4, line: 100, height: 480 },
    [0, 400],
    [
      [0, 41],
      [0, 50],
    ],
  ],
  // A row higher than the list is there before it comes into sight.
  [{ count: 60, perLine: 1, line: 420, height: 300 }, [11_800, 11_600, 11_100], [[27, 30], null, [25, 29]]],
])('a list %j at %j asks for %j', (sizes, places, requests) => {
  let asked: Range = { start: -1, end: -1 }
  const made = places.map((top) => {
    const wanted = rangeAround(visibleRange(top, sizes), sizes)
    if (!isOutdated(asked, wanted, sizes)) return null
    asked = wanted
    return [wanted.start, wanted.end]
  })
  expect(made).toEqual(requests)
})

test('a list that is higher than any node reaches every row, and small steps stay as they are', () => {
  const [whole, visible] = [48_000_000, 500]
  const scale = new ScrollScale()
  const end = scale.resize(whole, visible) - visible
  expect([scale.follow(0), scale.follow(end)]).toEqual([0, whole - visible])
  let top = end / 2
  let place = scale.follow(top)
  expect(place).toBeCloseTo((whole - visible) / 2, -2)
  for (const step of [100, -250, 900]) {
    const next = scale.follow((top += step))
    expect(next - place).toBe(step)
    place = next
  }
  for (const wanted of [0, 7, 30_000_017, 30_000_500, 47_999_000, whole - visible]) {
    const found = scale.find(wanted)
    expect([scale.follow(found), found <= end]).toEqual([wanted, true])
  }
  // Wherever somebody begins, small steps end at the last row and at the first.
  for (top = scale.find(47_000_000); top < end; top += 1000) scale.follow(top)
  expect(scale.follow(end)).toBe(whole - visible)
  for (top = scale.find(500_000); top > 0; top -= 1000) scale.follow(top)
  expect(scale.follow(0)).toBe(0)
})

test('a list of usual height is scrolled as it is', () => {
  const scale = new ScrollScale()
  expect([scale.resize(4800, 480), scale.follow(3600), scale.follow(100), scale.find(2000)]).toEqual([
    4800, 3600, 100, 2000,
  ])
})
