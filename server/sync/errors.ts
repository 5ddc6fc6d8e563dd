// Errors as the channel carries them.

import { isRecord } from '../../common/values'

export interface SentError {
  message: string
  stack?: string
  /** Set by the receiver: it happened at the other end. */
  serverSide?: boolean
}

/** Only the text and the stack travel: a database error's details may hold other people's data. */
export function serializeError(error: unknown): unknown {
  if (error instanceof Error) return { message: error.message, stack: error.stack } satisfies SentError
  return typeof error === 'string' ? ({ message: error } satisfies SentError) : error
}

export function deserializeError(sent: unknown): unknown {
  if (!isRecord(sent) || typeof sent.message !== 'string') return sent
  const error = new Error(sent.serverSide ? `Server exception: ${sent.message}` : sent.message)
  if (typeof sent.stack === 'string') error.stack = sent.stack
  return error
}
