// Errors as the channel carries them.

import { isRecord } from '../../common/values'
import { hasUnknownOutcome } from '../database/statementError'

export interface SentError {
  message: string
  stack?: string
  /** Set by the receiver: it happened at the other end. */
  serverSide?: boolean
  /** What was asked for may have been done all the same. */
  isUnknown?: boolean
}

/** Only the text and the stack travel: a database error's details may hold other people's data. */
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
