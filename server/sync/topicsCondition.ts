// A receiver's topics as a condition on the stored topics. It may let through more messages than match, never fewer;
// the exact rules are applied to each message that was read.

import { isRecord } from '../../common/values'
import { field, fn, op, sql, value } from '../database/query'
import type { QueryToken } from '../database/query'
import type { Topics } from './types'

/** Null when every message may match. */
export function topicsCondition(topics: Topics): QueryToken | null {
  const patterns = searchTexts(topics)
  if (!patterns) return null
  // A message about everything, or about nothing, may concern anybody.
  return [...patterns, '"*"', '{}']
    .map((text) => op('>', fn('find', value(text), field('topics')), sql(0)))
    .reduce((left, right) => op('or', left, right), op('is null', field('topics')))
}

/** Texts of which a matching message holds at least one; null when there is no such text. */
function searchTexts(topics: Topics): string[] | null {
  if (topics === '*') return null
  if (Array.isArray(topics)) {
    const parts = topics.map((part: Topics) => searchTexts(part))
    return parts.includes(null) ? null : (parts as string[][]).flat()
  }
  // A message names a part of the receiver's topics, so one of their names is in it.
  if (isRecord(topics)) return Object.keys(topics).map((name) => `${JSON.stringify(name)}:`)
  return topics === undefined ? [] : [JSON.stringify(topics)]
}
