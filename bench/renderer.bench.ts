// The renderer in Chromium. The yardstick makes the same changes directly on the page's nodes.

import { launchBrowser } from '../test/support/browser'
import { addModule } from '../test/support/page'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import type * as RendererPage from './renderer.page'
import type { Times } from './renderer.page'

/**
 * Opens a page, loads `kit` into it and repeats one of its two measurements 40 times. The page
 * times both ways itself, so the traffic between this process and the browser isn't in the
 * numbers. The ratio comes from the two medians.
 */
declare const kit: typeof RendererPage

const ROUNDS = 40

export const benchmarks: Benchmark[] = [
  {
    name: '5,000 property updates',
    target: 2,
    run: () => measure(() => kit.measureUpdates()),
  },
  {
    name: 'opening a screen of 1,000 elements',
    target: 3,
    run: () => measure(async () => kit.measureOpening()),
  },
]

async function measure(round: () => Promise<Times>): Promise<Measurement> {
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage()
    await addModule(page, 'bench/renderer.page.ts', 'kit')
    const times: Times[] = []
    // Rounds follow each other in the same page, so each has to clear away its own elements.
    for (let i = 0; i < ROUNDS; i++) times.push(await page.evaluate(round))
    const ours = median(times.map((time) => time.ours))
    const byHand = median(times.map((time) => time.byHand))
    // The worst frame of all rounds, not a median, because a single long one is what people
    // notice.
    const longest = Math.max(...times.map((time) => time.longestFrame))
    return {
      ratio: ours / byHand,
      notes: `${ours.toFixed(1)} ms, by hand ${byHand.toFixed(1)} ms, longest frame ${longest.toFixed(1)} ms`,
    }
  } finally {
    await browser.close()
  }
}
