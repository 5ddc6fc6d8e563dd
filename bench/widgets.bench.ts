// A list of 1,000 rows, each with a button, a field and a switch of a set of widgets. The yardstick is the same list of
// plain elements.

import { launchBrowser } from '../test/support/browser'
import { addModule } from '../test/support/page'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import type * as WidgetsPage from './widgets.page'
import type { SetName, Times } from './widgets.page'

/**
 * Exists only inside the page, where the module is added under this name. Here it gives the types
 * for functions that are sent there.
 */
declare const kit: typeof WidgetsPage

const ROUNDS = 9
const SETS: readonly SetName[] = ['mobile', 'bootstrap', 'material']

export const benchmarks: Benchmark[] = SETS.flatMap((set) => [
  { name: `showing 1,000 rows of widgets, ${set}`, target: 8, run: () => compare(set, 'shown') },
  { name: `changing them all, ${set}`, target: 4, run: () => compare(set, 'changed') },
])

/**
 * Holds promises rather than results, so both benchmarks of a set share one measurement even if
 * the second asks while the first is running. A failed measurement is kept as well.
 */
const measured = new Map<SetName, Promise<{ ours: Times[]; plain: Times[] }>>()

async function compare(set: SetName, what: keyof Times): Promise<Measurement> {
  if (!measured.has(set)) measured.set(set, measure(set))
  const { ours, plain } = await measured.get(set)!
  const [time, yardstick] = [ours, plain].map((rounds) => median(rounds.map((round) => round[what]))) as [
    number,
    number,
  ]
  return {
    ratio: time / yardstick,
    notes: `${time.toFixed(0)} ms, plain elements ${yardstick.toFixed(0)} ms`,
  }
}

async function measure(set: SetName): Promise<{ ours: Times[]; plain: Times[] }> {
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage()
    await page.goto('about:blank')
    await addModule(page, 'bench/widgets.page.ts', 'kit')
    const [ours, plain]: [Times[], Times[]] = [[], []]
    // Both ways take turns in the same page, so each has to remove its rows before the other
    // starts.
    for (let i = 0; i < ROUNDS; i++) {
      // The function runs in the page and can't see variables from here, so the set is passed as
      // an argument.
      ours.push(await page.evaluate((name) => kit.measureWidgets(name), set))
      plain.push(await page.evaluate(() => kit.measurePlain()))
    }
    return { ours, plain }
  } finally {
    await browser.close()
  }
}
