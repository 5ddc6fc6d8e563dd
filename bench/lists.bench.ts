// A phone builds a long list while its user goes on tapping.

import { launchBrowser } from '../test/support/browser'
import { addModule } from '../test/support/page'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import type * as ListsPage from './lists.page'

declare const kit: typeof ListsPage

const ROUNDS = 15
const ROWS = 1000
/** Milliseconds. People take a faster answer for immediate. */
const IMMEDIATE = 50

export const benchmarks: Benchmark[] = [
  { name: 'taps while a list of 1,000 rows is composed, against 50 ms', target: 1, run: measure },
]

async function measure(): Promise<Measurement> {
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage()
    await page.goto('about:blank')
    await addModule(page, 'bench/lists.page.ts', 'kit')
    const longest: number[] = []
    const totals: number[] = []
    for (let i = 0; i < ROUNDS; i++) {
      const { answers, total } = await page.evaluate((rows) => kit.compose(rows), ROWS)
      longest.push(Math.max(...answers))
      totals.push(total)
    }
    return {
      ratio: median(longest) / IMMEDIATE,
      notes: `slowest answer ${median(longest).toFixed(0)} ms, all rows after ${median(totals).toFixed(0)} ms`,
    }
  } finally {
    await browser.close()
  }
}
