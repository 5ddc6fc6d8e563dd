// How much a load may read. Short loads run beside others, and long ones where there is room for them.

import { StatusError } from '../../errors/statusError'
import { MassesError } from './commandWork'

export interface Measure {
  /** The most documents, including all below them. */
  readonly most: number
  /** The number of collections of children so far. */
  lists: number
  readonly mostLists: number
}

/** Most rows of one load. Whoever needs more loads them page by page. */
const MOST_ROWS = 10_000
/**
 * Most collections of children in one load, each of which takes a query. With the second number or fewer, other phones
 * notice nothing.
 */
const MOST_CHILD_LISTS = 3000
const FEW_CHILD_LISTS = 30
const BAD_REQUEST = 400

/** `most`: how many documents there may be at the place where the load runs. */
export function measureFor(most: number): Measure {
  return most < MOST_ROWS
    ? { most, lists: 0, mostLists: FEW_CHILD_LISTS }
    : { most: MOST_ROWS, lists: 0, mostLists: MOST_CHILD_LISTS }
}

export function tooMany({ most }: Measure): Error {
  return most < MOST_ROWS ? new MassesError() : new StatusError('Too many documents at once', BAD_REQUEST)
}
