// What goes with a user to the page on which he agrees, and comes back with him. By its seal the cloud knows it again, whichever
// process he comes back to. Otherwise somebody could have the app work in an account of his. The seal is for the browser of
// whoever has asked. Otherwise he could have others agree by a link, and get what they have agreed to.

import { generateUID36 } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import * as seals from '../../fs/node/sealed'
import type { Session } from '../../session/session'

export interface Question {
  /** Where he comes back. */
  readonly redirectURL: string
  /** What the app wants to know then. */
  readonly state: string
}

const COOKIE = 'consent'
/** Milliseconds in which people must have agreed. */
const PATIENCE = 60 * 60_000
const DAY = 24 * 60 * 60_000

export function sealed(session: Session, question: Question, secret: string): string {
  // Another question may still be open there.
  const browser = browserOf(session) || generateUID36()
  session.setCookie(COOKIE, browser, { exdays: PATIENCE / DAY, samesite: 'Lax', isSent: true })
  return seals.sealed(purposeOf(browser), question, secret, PATIENCE)
}

/** Undefined for what the cloud has never asked in this browser, or long ago. */
export function unsealed(session: Session, answer: string, secret: string): Question | undefined {
  const browser = browserOf(session)
  return browser ? (seals.unsealed(purposeOf(browser), answer, secret) as Question | undefined) : undefined
}

function browserOf({ cookies }: Session): string {
  return plainText(cookies[COOKIE] ?? '')
}

function purposeOf(browser: string): string {
  return `question ${browser}`
}
