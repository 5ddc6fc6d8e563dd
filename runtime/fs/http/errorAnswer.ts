/*
 * Turns whatever was thrown into an answer that holds only `error`, wrapping a value that is no
 * Error in one with its text.
 */
import type { UrlResponse } from './types'

export function toErrorAnswer(thrown: unknown): UrlResponse {
  return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) }
}
