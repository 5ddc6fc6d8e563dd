// Changes of pages and taps on a weak phone. The processor is slowed down four times.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { launchBrowser } from '../test/support/browser'
import { addModule } from '../test/support/page'
import { writeWidgetSheets } from '../tools/styles/widgetSheets'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import type * as PagesPage from './pages.page'

/**
 * Runs the functions of `kit` in a browser page and turns their numbers into measurements.
 * `onPhone` prepares a page of phone size, opens the lists, slows the processor and passes on the
 * page with a meter for its thread. The page changes are compared with a version by hand, while
 * the taps are compared with the length of a display frame. Callbacks of `page.evaluate` run in
 * the page, which is where `kit` exists.
 */
declare const kit: typeof PagesPage

const ROUNDS = 10
const TAPS = 200
/**
 * About 16.7 ms, so a median of 25 ms gives a ratio of 1.5.
 */
const FRAME = 1000 / 60

export const benchmarks: Benchmark[] = [
  {
    name: 'changing pages with long lists, time of the page',
    target: 1.2,
    run: () =>
      onPhone(async (page, busyTime) => {
        const [ours, byHand]: [number[], number[]] = [[], []]
        const [frames, framesByHand]: [number[], number[]] = [[], []]
        for (let i = 0; i < ROUNDS; i++) {
          // One run gives two numbers: `busyTime` returns the thread's work, and the inner push
          // keeps the longest frame, which appears in the notes alone.
          ours.push(await busyTime(async () => frames.push(await page.evaluate(() => kit.changePages()))))
          byHand.push(
            await busyTime(async () => framesByHand.push(await page.evaluate(() => kit.changeByHand()))),
          )
        }
        const [own, other] = [median(ours), median(byHand)]
        const [longest, longestByHand] = [median(frames), median(framesByHand)]
        const notes = `${own.toFixed(0)} ms, by hand ${other.toFixed(0)} ms; longest frame ${longest.toFixed(0)} ms, by hand ${longestByHand.toFixed(0)} ms`
        return { ratio: own / other, notes }
      }),
  },
  {
    name: 'a row of a long list looks pressed, frames after the tap',
    target: 1.5,
    run: () =>
      onPhone(async (page) => {
        // The callback can't see this module's constants, so the count travels as an argument.
        const times = await page.evaluate((count) => kit.tapRows(count), TAPS)
        return {
          ratio: median(times) / FRAME,
          notes: `${TAPS} taps, slowest ${Math.max(...times).toFixed(0)} ms`,
        }
      }),
  },
]

/** Milliseconds that the page's thread has worked. Other work of the machine doesn't count. */
type BusyTime = (work: () => Promise<unknown>) => Promise<number>

async function onPhone(run: (page: Page, busyTime: BusyTime) => Promise<Measurement>): Promise<Measurement> {
  const folder = await mkdtemp(join(tmpdir(), 'sheets-'))
  const browser = await launchBrowser()
  try {
    await writeWidgetSheets(folder)
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    await page.addStyleTag({ path: join(folder, 'client/ionic/md.css') })
    await addModule(page, 'bench/pages.page.ts', 'kit')
    await page.evaluate(() => kit.open())
    const devTools = await page.context().newCDPSession(page)
    // Comes after `kit.open()`, so building the lists runs at full speed.
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    // Counts the thread's processor time instead of the time on the clock.
    await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
    const worked = async (): Promise<number> => {
      const { metrics } = await devTools.send('Performance.getMetrics')
      // The metric is a running sum in seconds. Hence the factor 1000, and the subtraction of two
      // readings below.
      return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
    }
    return await run(page, async (work) => {
      const before = await worked()
      await work()
      return (await worked()) - before
    })
  } finally {
    await browser.close()
    await rm(folder, { recursive: true })
  }
}
