// Errors in the form in which the channel sends them.

import { isRecord } from '../../common/values'
import { hasUnknownOutcome } from '../database/statementError'

export interface SentError {
  message: string
  stack?: string
  /** The receiver sets it: the error has happened at the other end. */
  serverSide?: boolean
  /** The request may have been done nevertheless. */
  isUnknown?: boolean
}

/** Sends only the text and the stack. The details of a database error may contain other people's data. */
export function serializeError(error: unknown): unknown {
  if (error instanceof Error) {
    const sent: SentError = { message: error.message, stack: error.stack }
    return hasUnknownOutcome(error) ? { ...sent, isUnknown: true } : sent
  }
  return typeof error === 'string' ? ({ message: error } satisfies SentError) : error
}

export function deserializeError(sent: unknown): unknown {
  if (!isRecord(sent) || typeof sent.message !== 'string') return sent
  const error = new Error(sent.serverSide ? `Server exception: ${sent.message}` : sent.message)
  if (typeof sent.stack === 'string') error.stack = sent.stack
  return error
}
