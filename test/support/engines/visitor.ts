// Somebody who uses the app with his finger and keys alone. He knows things by what they say, and taps them once they
// stand still.

import { setTimeout as pause } from 'node:timers/promises'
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
/** Milliseconds between two looks at a page. */
const LOOK_INTERVAL = 50
/**
 * So many looks until somebody taps again: because the page hasn't heard of his tap, or because it shows nothing new. Time
 * alone says little, since a busy page answers late. A second tap on "+" or on the way back would count, too.
 */
const [UNHEARD, UNANSWERED] = [20, 80]
/** So many looks, and all of his patience, until somebody gives up. */
const MOST_LOOKS = 600

export interface Visitor {
  /** `what`: how its text begins, or a selector that begins with a dot or bracket. */
  tap(what: string): Promise<void>
  type(field: string, text: string): Promise<void>
  /** Resolves with all that the page or question on top says, once that contains the text. */
  reads(text: string): Promise<string>
}

interface Sight {
  readonly text: string
  /** What a tap may change. */
  readonly state: string
  /** Whether the page has heard of the last tap. */
  readonly isTapped: boolean
  /** The middle of the thing, if a finger reaches it. */
  readonly place?: readonly [x: number, y: number]
}

export function visit(page: EnginePage): Visitor {
  /** Looks at the page again and again. On a busy machine each look takes longer, and so does all that he waits for. */
  const until = async (wish: string, isSo: () => Promise<boolean>): Promise<void> => {
    const start = Date.now()
    for (let looks = 0; !(await isSo()); looks++) {
      if (looks >= MOST_LOOKS && Date.now() - start >= PATIENCE) {
        const { text } = await page.run(look, '')
        throw new Error(`Nobody could ${wish} here: ${text.slice(0, 500)}`)
      }
      await pause(LOOK_INTERVAL)
    }
  }

  /** Looks for what the page makes of a tap. Without an answer, whether it has at least heard of it. */
  const awaitAnswer = async (before: string): Promise<'new' | 'heard' | 'unheard'> => {
    for (let looks = 0; ; looks++) {
      // A page that goes away changes nothing yet.
      const { isTapped, state } = await page.run(look, '').catch(() => ({ isTapped: true, state: before }))
      if (isTapped && state !== before) return 'new'
      if (looks >= (isTapped ? UNANSWERED : UNHEARD)) return isTapped ? 'heard' : 'unheard'
      await pause(LOOK_INTERVAL)
    }
  }

  const tap = async (what: string): Promise<void> => {
    let [place, since, isHeard] = ['', 0, false]
    /** What the page showed at the last tap. */
    let before: string | undefined
    await until(`tap "${what}"`, async () => {
      const sight = await page.run(look, what)
      // The answer has come after all. The same words may now belong to something else.
      if (before !== undefined && (isHeard || sight.isTapped) && sight.state !== before) return true
      const now = String(sight.place)
      if (now !== place) [place, since] = [now, Date.now()]
      if (!sight.place || Date.now() - since < STILL) return false
      before = sight.state
      await page.run(watchTap)
      await page.tap(...sight.place)
      const answer = await awaitAnswer(before)
      // The app takes no taps while a page comes or is filled, or while it waits for something. And some change nothing.
      if (answer === 'new' || (answer === 'heard' && isHeard)) return true
      isHeard ||= answer === 'heard'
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
  // The page hears nothing of a tap on a frame of others, but that takes the focus.
  const isTapped =
    document.documentElement.dataset.tapped !== 'no' || document.activeElement?.tagName === 'IFRAME'
  const state = [text, id, className, parentElement?.className, ...chosen, isWaiting].join()
  const found = [...(what ? (top?.querySelectorAll<HTMLElement>('*') ?? []) : [])]
    .filter((node) => (/^[.[]/.test(what) ? node.matches(what) : node.innerText?.trim().startsWith(what)))
    .findLast(isSeen)
  if (!top || !found) return { text, state, isTapped }
  const { x, y, width, height } = found.getBoundingClientRect()
  const middle = [x + width / 2, y + height / 2] as const
  const whole = found.closest('button, .item, [tabindex="0"]') ?? found
  if (whole.contains(document.elementFromPoint(...middle))) {
    window.wanted = whole
    return { text, state, isTapped, place: middle }
  }
  found.scrollIntoView({ block: 'center', behavior: 'instant' })
  return { text, state, isTapped }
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
