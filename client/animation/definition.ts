// Reads animations, which arrive as records or as JSON texts.

import type { AnimationDefinition, SegmentAnimation } from '../../common/animations'
import { isRecord } from '../../common/values'

/**
 * The cast checks no field; only that the value is a record is certain.
 */
export const readAnimation = (given: unknown): SegmentAnimation | undefined =>
  readRecord(given) as SegmentAnimation | undefined

export const readDefinition = (given: unknown): AnimationDefinition | undefined =>
  readRecord(given) as AnimationDefinition | undefined

function readRecord(given: unknown): unknown {
  // The empty text skips the parser, which would throw on it. Any other malformed text does throw,
  // and the caller gets the error.
  const record: unknown = typeof given === 'string' && given !== '' ? JSON.parse(given) : given
  return isRecord(record) ? record : undefined
}
