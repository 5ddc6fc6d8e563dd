// Turns a receiver's topics into a condition on the stored topics. It may find too many messages, but never too few.
// Each message is checked exactly after it was read.

import { isRecord } from '../../../common/values'
import { field, fn, op, sql, value } from '../../database/query'
import type { QueryToken } from '../../database/query'
import type { Topics } from '../types'

/** Null when every message may match. */
export function topicsCondition(topics: Topics): QueryToken | null {
  const patterns = searchTexts(topics)
  if (!patterns) return null
  // A message about everything or about nothing may concern anybody.
  return [...patterns, '"*"', '{}']
    .map((text) => op('>', fn('find', value(text), field('topics')), sql(0)))
    .reduce((left, right) => op('or', left, right), op('is null', field('topics')))
}

/** Texts of which a matching message contains at least one. Null when there is no such text. */
function searchTexts(topics: Topics): string[] | null {
  if (topics === '*') return null
  if (Array.isArray(topics)) {
    const parts = topics.map((part: Topics) => searchTexts(part))
    return parts.includes(null) ? null : (parts as string[][]).flat()
  }
  // The topics of a message are a part of the receiver's, so one of these names stands in it.
  if (isRecord(topics)) return Object.keys(topics).map((name) => `${JSON.stringify(name)}:`)
  return topics === undefined ? [] : [JSON.stringify(topics)]
}
