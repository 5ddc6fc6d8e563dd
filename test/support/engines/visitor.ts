// Somebody who uses the app with his finger and keys alone. He knows things by what they say, and taps them once they
// stand still.

import { setTimeout as pause } from 'node:timers/promises'
import { vi } from 'vitest'
import { PATIENCE } from '../patience'
import type { Client } from '../../../client/client'
import type { EnginePage } from './engine'

declare const window: Window & {
  Client?: Client
  /** What the visitor wants to tap. */
  wanted?: Element
}

/** Milliseconds. People don't tap sooner on what they have just seen, and the app takes no such taps. */
const STILL = 450
/** Milliseconds until somebody taps again because nothing has happened. Sooner it would still be the first tap. */
const IMPATIENCE = 800
/** So many looks at a page, with milliseconds between them, show whether it has heard of a tap. */
const [MOST_LOOKS, LOOK_INTERVAL] = [80, 50]
/** Some taps change nothing. */
const MOST_TRIES = 2

export interface Visitor {
  /** `what`: how its text begins, or a selector that begins with a dot or bracket. */
  tap(what: string): Promise<unknown>
  type(field: string, text: string): Promise<void>
  /** Resolves with all that the page or question on top says, once that contains the text. */
  reads(text: string): Promise<string>
}

interface Sight {
  readonly text: string
  /** What a tap may change. */
  readonly state: string
  /** The middle of the thing, if a finger reaches it. */
  readonly place?: readonly [x: number, y: number]
}

export function visit(page: EnginePage): Visitor {
  const until = (wish: string, isSo: () => Promise<boolean>): Promise<unknown> =>
    vi.waitUntil(isSo, { timeout: PATIENCE, interval: 50 }).catch(async (error: unknown) => {
      const { text } = await page.run(look, '')
      throw new Error(`Nobody could ${wish} here: ${text.slice(0, 500)}`, { cause: error })
    })

  /**
   * Whether the page has changed in the time that people wait for it. While it stands still it answers nothing, and no time
   * passes here: a second tap on "+" would count, too.
   */
  const reacts = async (before: string): Promise<boolean> => {
    for (let looks = 0; looks < MOST_LOOKS; looks++) {
      // A page that goes away changes nothing yet.
      const { state } = await page.run(look, '').catch(() => ({ state: before }))
      if (state !== before) return true
      await pause(LOOK_INTERVAL)
    }
    return false
  }

  const tap = (what: string): Promise<unknown> => {
    let [place, since, tries] = ['', 0, 0]
    return until(`tap "${what}"`, async () => {
      const sight = await page.run(look, what)
      const now = String(sight.place)
      if (now !== place) [place, since] = [now, Date.now()]
      if (!sight.place || Date.now() - since < STILL) return false
      await page.run(watchTap)
      await page.tap(...sight.place)
      // The app takes no taps while a page comes or is filled, or while it waits for something.
      if ((await page.run(wasTapped)) && ((await reacts(sight.state)) || ++tries === MOST_TRIES)) return true
      since = Date.now() + IMPATIENCE - STILL
      return false
    })
  }

  return {
    tap,
    async type(field, text) {
      await tap(field)
      await page.type(text)
    },
    async reads(text) {
      let sight: Sight | undefined
      await until(`read "${text}"`, async () => {
        sight = await page.run(look, '')
        return sight.text.includes(text)
      })
      return sight!.text
    },
  }
}

// These run in the page.

function look(what: string): Sight {
  const isSeen = (node: HTMLElement): boolean =>
    node.getClientRects().length > 0 && getComputedStyle(node).visibility !== 'hidden'
  const top = ['[aria-modal=true]', 'ion-menu', 'ion-page']
    .flatMap((kind) =>
      [...document.querySelectorAll<HTMLElement>(kind)]
        .filter((node) => isSeen(node) && !node.closest('[inert]'))
        .slice(-1),
    )
    .at(0)
  const text = top?.innerText ?? ''
  const { className = '', id = '', parentElement } = document.activeElement ?? {}
  const chosen = [...(top?.querySelectorAll('[aria-selected=true]') ?? [])].map((node) => node.textContent)
  const isWaiting = document.querySelector('ion-loading') !== null
  const state = [text, id, className, parentElement?.className, ...chosen, isWaiting].join()
  const found = [...(what ? (top?.querySelectorAll<HTMLElement>('*') ?? []) : [])]
    .filter((node) => (/^[.[]/.test(what) ? node.matches(what) : node.innerText?.trim().startsWith(what)))
    .findLast(isSeen)
  if (!top || !found) return { text, state }
  const { x, y, width, height } = found.getBoundingClientRect()
  const middle = [x + width / 2, y + height / 2] as const
  const whole = found.closest('button, .item, [tabindex="0"]') ?? found
  if (whole.contains(document.elementFromPoint(...middle))) {
    window.wanted = whole
    return { text, state, place: middle }
  }
  found.scrollIntoView({ block: 'center', behavior: 'instant' })
  return { text, state }
}

function watchTap(): void {
  if (document.activeElement instanceof HTMLIFrameElement) document.activeElement.blur()
  document.documentElement.dataset.tapped = 'no'
  const note = (event: Event): void => {
    // The engine may take long to bring the finger down, and meanwhile something else may have come there.
    if (!window.wanted?.contains(event.target as Node)) event.stopImmediatePropagation()
    else if (!window.Client?.mainFrame.isClickPrevented()) document.documentElement.dataset.tapped = 'yes'
  }
  document.addEventListener('click', note, { capture: true, once: true })
}

/** The click may come a little later. The page hears nothing of one on a frame of others, but that takes the focus. */
async function wasTapped(): Promise<boolean> {
  for (let i = 0; i < 50; i++) {
    if (document.documentElement.dataset.tapped !== 'no' || document.activeElement?.tagName === 'IFRAME')
      return true
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  return false
}
