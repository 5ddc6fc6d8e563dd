// Errors on their way from app code to whoever tells of them.

import { beautifyStack, plainText } from '../../common/texts'

export type ExceptionHandler = (error: unknown) => void

/** An error that has left app code. `sid` tells whose session it was. */
export interface SessionError extends Error {
  sid?: string
}

/**
 * What the app's hooks for failures get. A hook that sets `terminate` ends the session, or on the cloud the whole
 * process.
 */
export interface FailureOptions {
  exception: Error
  terminate?: boolean
}

/**
 * Thrown to code that still waits for an answer when the one who should give it has gone. Nobody needs to hear of it.
 */
export class EndedError extends Error {}

/** Thrown to code that still waits for the user when the session ends. */
export class SessionEndedError extends EndedError {
  constructor() {
    super('The session has ended')
  }
}

/** The device, or the launcher in which the app runs, lacks what the app has asked of it. */
export class NotSupportedError extends Error {}

const logged = new WeakSet<Error>()

export function toError(thrown: unknown): SessionError {
  const error = thrown instanceof Error ? thrown : new Error(plainText(thrown))
  beautifyStack(error)
  return error
}

/** PostgreSQL's codes for a machine that has no room left, or whose files can't be read. */
const MACHINE_FAILURE = /^5[38]/
/** What people can put right themselves, by the databases' codes for it. */
const PLAIN_WORDS: readonly [RegExp, string][] = [
  [
    /^(23503|23001|ER_(NO_REFERENCED_ROW|ROW_IS_REFERENCED)(_2)?|ORA-0229[12])$/,
    'A related record was deleted meanwhile, or still needs this one',
  ],
  [/^(22001|ER_DATA_TOO_LONG|ORA-12899|2628|8152)$/, 'A text in this record is too long'],
  [/^(22003|ER_WARN_DATA_OUT_OF_RANGE|ORA-01438|220|8115)$/, 'A number in this record is too large'],
]

/** The error's text for people outside. Errors of the system name files and addresses, which only the log may show. */
export function textForOthers(error: Error): string {
  const code = 'code' in error ? plainText(error.code) : ''
  if ('syscall' in error || MACHINE_FAILURE.test(code)) return 'The server cannot do this now'
  return PLAIN_WORDS.find(([codes]) => codes.test(code))?.[1] ?? error.message
}

/** The text without the words by which the channel marks an error of the other session. */
export function withoutOrigin(text: string): string {
  return text.replace(/^Server exception: /, '')
}

/** Whether the error still has to be logged. True only once for each error, whatever way it takes. */
export function mustLog(error: Error): boolean {
  const isNew = !logged.has(error)
  logged.add(error)
  return isNew
}
