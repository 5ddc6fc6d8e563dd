// Errors in the form in which the channel sends them.

import { isRecord } from '../../common/values'
import { hasUnknownOutcome } from '../database/statementError'
import { textForOthers } from '../errors/exceptions'

export interface SentError {
  message: string
  /** The receiver sets it: the error has happened at the other end. */
  serverSide?: boolean
  /** The request may have been done nevertheless. */
  isUnknown?: boolean
}

/**
 * Sends only the text. The details of a database error may contain other people's data, and the stack tells strangers how
 * this side is built.
 */
export function serializeError(error: unknown): unknown {
  if (error instanceof Error) {
    const sent: SentError = { message: textForOthers(error) }
    return hasUnknownOutcome(error) ? { ...sent, isUnknown: true } : sent
  }
  return typeof error === 'string' ? ({ message: error } satisfies SentError) : error
}

export function deserializeError(sent: unknown): unknown {
  if (!isRecord(sent) || typeof sent.message !== 'string') return sent
  return new Error(sent.serverSide ? `Server exception: ${sent.message}` : sent.message)
}
