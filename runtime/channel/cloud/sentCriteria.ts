// Reads the criteria of a load. They come from outside, so they can be anything.

import { isNull, isRecord } from '../../../common/values'
import { OPERATORS } from '../../dataMaps/searching/criteria'
import type { Criteria, Operator } from '../../dataMaps/searching/criteria'
import { StatusError } from '../../errors/statusError'

/** The most comparisons and values. Each is a condition that the database has to look at for each row. */
const MOST_COMPARISONS = 50
const MOST_VALUES = 2000
const DEEPEST = 50
/**
 * The most characters of all texts to look for. The database compares each row with them, and takes seconds when they fill a
 * message.
 */
const MOST_SOUGHT = 4000
/** Texts in a list only count from here on. It may hold many keys, and their number has its own limit. */
const KEY_LENGTH = 36

/** `isColumn`: whether the visitor may search by the column of this name. */
export function readCriteria(sent: unknown, isColumn: (name: string) => boolean): Criteria {
  let comparisons = 0
  let values = 0
  const sought: unknown[] = []
  const read = (criteria: unknown, depth: number): Criteria => {
    if (!isRecord(criteria) || depth > DEEPEST) throw refusal('These are no criteria')
    const { all, any, not, column, is, value } = criteria
    if (Array.isArray(all)) return { all: all.map((part) => read(part, depth + 1)) }
    if (Array.isArray(any)) return { any: any.map((part) => read(part, depth + 1)) }
    if (not !== undefined) return { not: read(not, depth + 1) }
    if (typeof column !== 'string' || !isColumn(column)) throw refusal('Criteria name an unknown column')
    const operator = OPERATORS.find((known) => known === is)
    if (!operator || !fits(operator, value)) throw refusal(`Nothing can be compared with ${column} so`)
    values += Array.isArray(value) ? value.length : 1
    if (++comparisons > MOST_COMPARISONS || values > MOST_VALUES) throw refusal('Too many criteria')
    sought.push(value)
    return { column, is: operator, value }
  }
  const criteria = read(sent, 0)
  mustBeShort(sought)
  return criteria
}

/** `sought`: all values that one search looks for. */
export function mustBeShort(sought: readonly unknown[]): void {
  const length = sought.reduce<number>((sum, value) => sum + lengthOf(value), 0)
  if (length > MOST_SOUGHT) throw refusal('The text to look for is too long')
}

function lengthOf(value: unknown): number {
  if (Array.isArray(value))
    return value.reduce<number>((sum, item) => sum + Math.max(lengthOf(item) - KEY_LENGTH, 0), 0)
  return typeof value === 'string' ? value.length : 0
}

function refusal(text: string): Error {
  return new StatusError(text, 400)
}

function fits(is: Operator, value: unknown): boolean {
  return is === 'in' ? Array.isArray(value) && value.every(isPlain) : isPlain(value)
}

function isPlain(value: unknown): boolean {
  return isNull(value) || ['string', 'number', 'boolean'].includes(typeof value)
}
