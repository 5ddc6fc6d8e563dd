// Covers a screen while its user waits for the cloud. No network may hold him: he can go back at any time.

import type { TranslatableText } from '../../../common/texts'
import { EndedError } from '../../../runtime'
import type { Session, View } from '../../../runtime'
import { untilAnswered, untilDone } from '../../session/untilDone'
import { Main } from '../navigation/main'
import { whileLate, whileWaiting } from './messages'

/** Milliseconds after which somebody who taps while a page is brought up to date sees that he has to wait. */
export const SHORT = 300

interface WaitOptions {
  /** Milliseconds after which the screen is covered. Until then taps count. */
  readonly patience?: number
  /** The one that waits. While a screen opens, the top one is still that below it. */
  readonly screen?: View
}

/** For what the next step needs. Whoever has gone back doesn't want that any more, so nothing follows. */
export function whileLoading<T>(
  session: Session,
  text: TranslatableText,
  load: () => Promise<T>,
  options?: WaitOptions,
): Promise<T> {
  return untilLeft(session, text, load(), options, () => {
    throw new EndedError('The user has gone back')
  })
}

/** The same for what he has tapped. It also comes when the network has just gone, as soon as that is back. */
export function whileAsking<T>(
  session: Session,
  text: TranslatableText,
  ask: () => Promise<T>,
  options?: WaitOptions,
): Promise<T> {
  return whileLoading(session, text, () => untilDone(session, ask), options)
}

/**
 * For what leaves without a further tap, although the network has gaps. Nothing when there is no answer for long, or when the
 * user has gone back before.
 */
export function whileLeaving<T>(
  session: Session,
  text: TranslatableText,
  ask: () => Promise<T>,
): Promise<T | undefined> {
  return whileLoading(session, text, () => untilAnswered(session, ask)).catch((error: unknown) => {
    if (error instanceof EndedError) return undefined
    throw error
  })
}

/** For what changes something. That goes on when the user has gone back, and he hears how it ends. */
export function whileSaving<T>(
  session: Session,
  text: TranslatableText,
  save: () => Promise<T>,
  options?: WaitOptions,
): Promise<T> {
  const work = save()
  return untilLeft(session, text, work, options, () => work)
}

/** `otherwise`: what comes of it when the user goes back first. */
async function untilLeft<T>(
  session: Session,
  text: TranslatableText,
  work: Promise<T>,
  { patience, screen }: WaitOptions = {},
  otherwise: () => Promise<T>,
): Promise<T> {
  let stopWatch: (() => void) | undefined
  const left = new Promise<true>((resolve) => {
    stopWatch = Main.of(session)?.stack.whenLeft(() => resolve(true), screen)
  })
  const wait = Promise.race([work.then(() => false), left])
  const options = { canGoBack: true }
  const hasLeft = await (
    patience
      ? whileLate(session, patience, text, wait, options)
      : whileWaiting(session, text, () => wait, options)
  ).finally(() => stopWatch?.())
  return hasLeft ? otherwise() : work
}
