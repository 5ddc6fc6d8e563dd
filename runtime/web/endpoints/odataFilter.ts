// Writes the filters of a list as $filter. The forms are those that simple services understand, too.

import { isGuid } from '../../../common/ids'
import { quoteString } from '../../database/sql/sqlValues'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { parseQBEFilter } from '../../dataMaps/searching/qbe'
import type { QBECriterion } from '../../dataMaps/searching/qbe'
import type { Comparison, Criteria } from '../../dataMaps/searching/criteria'
import type { Collection } from '../../documents/collection'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentProperty } from '../../documents/documentProperty'
import { getCurrentFilters } from '../../documents/loading/documentFilters'
import type { Session } from '../../session/session'
import type { DataType } from '../../values/convert'

/** The filters of all columns. Nothing when there are none. */
export function criteriaOf(collection: Collection, { schema }: DocumentClass): Criteria | undefined {
  const all: Criteria[] = []
  const any: Criteria[] = []
  const filters = getCurrentFilters(collection)
  // No document is without a key.
  const nothing: Criteria = { column: schema.keys[0]?.name ?? '', is: 'eq', value: null }
  for (const property of schema.properties)
    for (const { v, or, qbe } of filters[property.name] ?? []) {
      const { likeType } = { ...collection.searchOptions, ...property.searchOptions }
      const options = { datatype: property.datatype, sep: property.getQBESep(), qbe, likeType }
      const read = parseQBEFilter(collection.app, v, options)
      const found = read?.flatMap((one) => readCriterion(one, property, collection.app))
      // A value that can't be read is no value of the column. Services can't search by sound.
      if (!found || found.length > 0) (or ? any : all).push(found ? { any: found } : nothing)
    }
  if (any.length > 0) all.push({ any })
  return all.length > 0 ? { all } : undefined
}

function readCriterion(
  { op, p, not, strict }: QBECriterion,
  { name: column, datatype }: DocumentProperty,
  app: Session,
): Criteria[] {
  const [first, second] = p
  const compare = (is: Comparison['is'], value: unknown): Criteria => ({ column, is, value })
  /** A date-time without a time of day means all of that day. */
  const isDay = (value: unknown): value is Date =>
    datatype === 'dt' &&
    !strict &&
    value instanceof Date &&
    app.locale.moment(value).format('HHmmssSSS') === '000000000'
  const nextDay = (value: Date): Date => app.locale.moment(value).add(1, 'day').toDate()
  const upTo = (value: unknown): Criteria =>
    isDay(value) ? compare('lt', nextDay(value)) : compare('le', value)
  const found = ((): Criteria | undefined => {
    switch (op) {
      case 'in':
        return compare('in', p)
      case 'eq':
        return isDay(first) ? { all: [compare('ge', first), upTo(first)] } : compare('eq', first)
      case 'gt':
        return isDay(first) ? compare('ge', nextDay(first)) : compare('gt', first)
      case 'le':
        return upTo(first)
      case 'lt':
      case 'ge':
        return compare(op, first)
      case 'bw':
        return { all: [compare('ge', first), upTo(second)] }
      case 'nu':
        return compare('eq', null)
      case 'lk':
        return like(column, String(first))
      case 'sd':
        return undefined
    }
  })()
  if (!found) return []
  return [not ? { not: found } : found]
}

function like(column: string, pattern: string): Criteria {
  if (pattern === '%') return { not: { column, is: 'eq', value: null } }
  const [, start, text = '', end] = /^(%?)([^%]*)(%?)$/s.exec(pattern) ?? []
  const is = start ? (end ? 'contains' : 'endswith') : end ? 'startswith' : 'same'
  return { column, is, value: start === undefined ? pattern : text }
}

/** `literal`: writes a value of the column; `nameOf` gives the column's name at the service. */
export function writeFilter(
  criteria: Criteria,
  nameOf: (column: string) => string,
  literal: (column: string, value: unknown) => string,
): string {
  const write = (one: Criteria): string => {
    if ('not' in one) {
      const { not } = one
      if ('column' in not && not.is === 'eq')
        return `${nameOf(not.column)} ne ${literal(not.column, not.value)}`
      return `not (${write(not)})`
    }
    if ('column' in one) return writeComparison(one)
    const parts = 'all' in one ? one.all : one.any
    if (parts.length === 1) return write(parts[0]!)
    return parts.map((part) => `(${write(part)})`).join('all' in one ? ' and ' : ' or ')
  }
  const writeComparison = ({ column, is, value }: Comparison): string => {
    const equal = (each: unknown): Criteria => ({ column, is: 'eq', value: each })
    if (is === 'in' && (value as unknown[]).length > 0) return write({ any: (value as unknown[]).map(equal) })
    const name = nameOf(column)
    const text = literal(column, value)
    // No column is in an empty list, or has a value for which its value list has no name.
    if (is === 'in' || (text === 'null' && !isNull(value)))
      return write({ all: [equal(null), { not: equal(null) }] })
    const [folded, sought] = [`tolower(${name})`, `tolower(${text})`]
    if (is === 'contains') return `indexof(${folded},${sought}) gt -1`
    if (is === 'startswith' || is === 'endswith') return `${is}(${folded},${sought})`
    return is === 'same' ? `${folded} eq ${sought}` : `${name} ${is} ${text}`
  }
  return write(criteria)
}

const MOMENTS: ReadonlySet<DataType | undefined> = new Set(['da', 'dt', 'ti'] as const)

/** A value that was written for the service, as its addresses have it. GUIDs and dates stand there without quotes. */
export function literalOf(
  value: unknown,
  { datatype, valueList }: Partial<Pick<DocumentProperty, 'datatype' | 'valueList'>>,
): string {
  if (isNull(value)) return 'null'
  if (typeof value !== 'string') return plainText(value)
  const isBare = MOMENTS.has(datatype) || (datatype === 'id' && isGuid(value))
  return isBare && !valueList ? value : quoteString(value)
}
