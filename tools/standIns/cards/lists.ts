// Lists of the card service. They come page by page, with the newest objects first.

import { group, text, whole } from './parameters'
import type { Shape, Values } from './parameters'
import { invalid, unknown } from './refusal'

const MOST_PER_PAGE = 100
const USUAL_PER_PAGE = 10

const PERIOD = { gt: whole, gte: whole, lt: whole, lte: whole } satisfies Shape

/**
 * Each bound is read as a whole number, so created[gte]=abc is refused before any entry is looked
 * at.
 */
export const PAGE = { created: group(PERIOD), limit: whole, starting_after: text } satisfies Shape

export function listPage<T extends { id: string; created: number }>(
  url: string,
  entries: Iterable<T>,
  { created, limit = USUAL_PER_PAGE, starting_after }: Values<typeof PAGE>,
): object {
  if (limit < 1 || limit > MOST_PER_PAGE)
    throw invalid('This value must be between 1 and 100.', 'parameter_invalid_integer', 'limit')
  // Nothing is sorted here. Reversing puts the newest first only if the entries arrive oldest
  // first.
  const newestFirst = [...entries].filter((entry) => isWithin(entry.created, created)).reverse()
  // Without a cursor this is -1 and the page starts at index 0. With the cursor at index 2 and a
  // limit of 10, the page holds indexes 3 to 12, and has_more is true from 14 entries on.
  const last = starting_after ? newestFirst.findIndex(({ id }) => id === starting_after) : -1
  // The search runs after the filter, so an object outside the created period is unknown here too.
  if (starting_after && last < 0) throw unknown('object', starting_after, 'starting_after')
  const data = newestFirst.slice(last + 1, last + 1 + limit)
  return { object: 'list', url, has_more: last + 1 + limit < newestFirst.length, data }
}

function isWithin(
  time: number,
  { gt = -Infinity, gte = -Infinity, lt = Infinity, lte = Infinity }: Values<typeof PERIOD> = {},
): boolean {
  return time > gt && time >= gte && time < lt && time <= lte
}
