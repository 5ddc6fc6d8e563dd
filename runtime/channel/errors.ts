// Errors in the form in which the channel sends them.

import { isRecord } from '../../common/values'
import { hasUnknownOutcome, StatementError } from '../database/statementError'
import { textForOthers } from '../errors/exceptions'
import { StatusError } from '../errors/statusError'

const BAD_REQUEST = 400

export interface SentError {
  message: string
  /** The receiver sets it: the error has happened at the other end. */
  serverSide?: boolean
  /** The request may have been done nevertheless. */
  isUnknown?: boolean
  /** That of a `StatusError`. */
  status?: number
}

/**
 * Sends only the text. The details of a database error may contain other people's data, and the stack tells strangers how
 * this side is built.
 */
export function serializeError(error: unknown): unknown {
  if (error instanceof Error) {
    const sent: SentError = { message: textForOthers(error) }
    if (error instanceof StatusError) sent.status = error.status
    else if (error instanceof StatementError && error.isUnfit) sent.status = BAD_REQUEST
    return hasUnknownOutcome(error) ? { ...sent, isUnknown: true } : sent
  }
  return typeof error === 'string' ? ({ message: error } satisfies SentError) : error
}

export function deserializeError(sent: unknown): unknown {
  if (!isRecord(sent) || typeof sent.message !== 'string') return sent
  const { message, serverSide, status } = sent
  const text = serverSide ? `Server exception: ${message}` : message
  return typeof status === 'number' ? new StatusError(text, status) : new Error(text)
}
