// Gives the locators of the tests eyes. The app ignores taps on what has only just come, moved or been scrolled there, since
// people can't have meant them. Playwright scrolls and taps at once, so without this a tap would count or not by luck.

import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Locator, Page } from 'playwright-core'

/** Milliseconds between two glances at what will be tapped. */
const INTERVAL = 50
/** So many glances must show the same. Together they last longer than people need to decide. */
const CALM = 10
/** Milliseconds after which a tap is no repetition of the one before. */
const APART = 750
/** What never stands still is tapped after so many glances. */
const MOST = 200
/** After so many glances, what is still covered is scrolled out from below a bar. */
const COVERED = 10

const TAPS = ['click', 'tap', 'dblclick', 'check', 'uncheck', 'setChecked'] as const

type Options = Parameters<Locator['click']>[0]
type Tap = (this: Locator, ...values: unknown[]) => Promise<void>

/** Playwright's class of locators. All browsers share it, so it must learn this once: otherwise each would look again. */
const taught = new WeakSet<object>()
const lastTaps = new WeakMap<Page, number>()

/** From now on, each tap on a locator waits until somebody could have seen what is there. One with `force` doesn't. */
export function lookBeforeTaps(browser: Browser): void {
  browser.on('context', (context) => context.on('page', teach))
}

function teach(page: Page): void {
  // Playwright keeps the class to itself.
  const locators = Object.getPrototypeOf(page.locator('html')) as Record<string, Tap>
  if (taught.has(locators)) return
  taught.add(locators)
  scrollAgain(locators)
  for (const name of TAPS) {
    const tap = locators[name]!
    locators[name] = async function (...values) {
      const options = values.at(-1) as Options
      const page = this.page()
      if (!options?.force) {
        const isAroundApp = await this.evaluate(() => 'Preview' in window, undefined, {
          timeout: options?.timeout,
        })
        // The development page itself takes every tap.
        if (isAroundApp) return tap.apply(this, values)
        await look(this, (lastTaps.get(page) ?? -APART) + APART, options)
      }
      await tap.apply(this, values)
      lastTaps.set(page, performance.now())
    }
  }
}

/** `end`: the time until which it looks at least. The tap follows the last glance, since the page goes on changing. */
async function look(
  locator: Locator,
  end: number,
  { position, timeout }: NonNullable<Options> = {},
): Promise<void> {
  await locator.scrollIntoViewIfNeeded({ timeout })
  let [seen, calm, covered] = ['', 0, 0]
  for (let glances = 0; (calm < CALM || performance.now() < end) && glances < MOST; glances++) {
    await delay(INTERVAL)
    const sight = await locator.evaluate(glance, [position, covered === COVERED] as const, { timeout })
    calm = sight.isFree && sight.text === seen ? calm + 1 : 0
    covered = sight.isFree ? 0 : covered + 1
    seen = sight.text
  }
}

/** Runs in the page. Numbers may go on changing: a tap on "+" does just that. */
function glance(
  node: Element,
  [position, mustScroll]: readonly [{ x: number; y: number } | undefined, boolean],
): { text: string; isFree: boolean } {
  if (mustScroll) node.scrollIntoView({ block: 'center' })
  const page = node.ownerDocument
  const { left, top, right, bottom } = node.getBoundingClientRect()
  // Playwright taps the middle of what the window shows.
  const x = position ? left + position.x : (Math.max(left, 0) + Math.min(right, innerWidth)) / 2
  const y = position ? top + position.y : (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2
  const hit = (node.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y)
  return {
    text: `${left} ${top} ${right} ${bottom} ${page.body.textContent.replace(/\d/g, '')}`,
    isFree:
      hit !== null && (node.contains(hit) || hit.contains(node) || hit.closest('label')?.control === node),
  }
}

/** Playwright taps what the page draws anew just then, but doesn't scroll to it. */
function scrollAgain(locators: Record<string, Tap>): void {
  const scroll = locators.scrollIntoViewIfNeeded!
  locators.scrollIntoViewIfNeeded = async function again(...values) {
    try {
      await scroll.apply(this, values)
    } catch (error) {
      if (!String(error).includes('Element is not attached')) throw error
      await again.apply(this, values)
    }
  }
}
