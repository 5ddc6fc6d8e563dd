// Which documents a load finds, and in what order: by the phone's rights, and by what the phone wishes.

import { plainText } from '../../../common/texts'
import { isNull, isRecord } from '../../../common/values'
import type { RowValues } from '../../dataMaps/dataRow'
import { toCondition } from '../../dataMaps/searching/criteria'
import { readCriterion } from '../../dataMaps/searching/sorting'
import type { GivenCriteria } from '../../dataMaps/searching/sorting'
import { op } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import type { Collection, CollectionLoadOptions } from '../../documents/collection'
import type { DocumentClass } from '../../documents/documentClass'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import type { RowConditions } from './documentAccess'
import { isSearchable } from './documentFilter'
import { readCriteria } from './sentCriteria'

/**
 * The most values in all filters of a load, the most criteria, each of which becomes a condition, and the most dates,
 * which take long to read.
 */
const MOST_VALUES = 2000
const MOST_CRITERIA = 50
const MOST_DATES = 50
/** Nobody sorts by so many columns. */
const MOST_SORTED = 50
const BAD_REQUEST = 400

/** The phone's filters may have alternatives. The conditions of its rights must hold for all of them. */
export function addConditions(collection: Collection, query: QueryObject, conditions: RowConditions): void {
  const [first, ...others] = conditions
  if (others.length === 0) {
    for (const [column, value] of first) collection.addFilter(column, exactly(value), false)
    return
  }
  const alternatives = conditions.map((condition) =>
    op('and', ...Array.from(condition, ([column, value]) => equal(collection, column, value))),
  )
  // Somebody may have thousands of them.
  query.where = [...(query.where ?? []), op('or', ...alternatives)]
}

export function takeFilters(collection: Collection, sent: unknown): void {
  if (!isRecord(sent)) return
  collection.clearFilters()
  const { app, rowClass } = collection
  let values = 0
  let criteria = 0
  let dates = 0
  for (const [name, column] of collection.schema?.columns ?? []) {
    const filters = Object.hasOwn(sent, name) ? sent[name] : undefined
    if (!Array.isArray(filters) || !isSearchable(app, rowClass!.schema, name)) continue
    for (const filter of filters.filter(isRecord)) {
      const list = Array.isArray(filter.v) ? filter.v : null
      const count = list ? list.length : plainText(filter.v).split(column.getQBESep()).length
      values += count
      criteria += list ? 1 : count
      if (column.datatype && DATA_TYPE_CLASSES[column.datatype] === 'dateTime') dates += count
      if (values > MOST_VALUES || criteria > MOST_CRITERIA || dates > MOST_DATES)
        throw new StatusError('Too many filters', BAD_REQUEST)
      collection.addFilter(name, filter.v, filter.or === true, filter.qbe !== false)
    }
  }
}

export function filtersOf({ columnsData }: Collection): unknown[] {
  return [...columnsData.values()].flatMap(({ filters }) => filters.map(({ v }) => v))
}

/**
 * An order can contain SQL, so a phone may only name columns of the class. Each counts once: the condition for the next page
 * grows with the square of their number, and thousands of names would hold up everybody.
 */
export function checkedOptions(
  session: Session,
  { schema }: DocumentClass,
  { orderBy, groupBy, where: sent, ...others }: CollectionLoadOptions,
): CollectionLoadOptions {
  const where = isNull(sent) ? undefined : readCriteria(sent, (name) => isSearchable(session, schema, name))
  const options = { ...others, where }
  const items = [groupBy, orderBy].flatMap((criteria): readonly unknown[] =>
    typeof criteria === 'string'
      ? criteria.split(',', MOST_SORTED)
      : Array.isArray(criteria)
        ? criteria.slice(0, MOST_SORTED)
        : [],
  )
  const checked = new Map<string, string>()
  for (const item of items) {
    const { column, isDescending } = readCriterion(item)
    if (!checked.has(column) && isSearchable(session, schema, column))
      checked.set(column, isDescending ? 'desc' : 'asc')
  }
  if (checked.size === 0) return options
  return { ...options, orderBy: Array.from(checked, ([name, direction]) => ({ [name]: direction })) }
}

/** The texts after which a page begins. The condition for it repeats them for each sorted column. */
export function sortedValues(orderBy: GivenCriteria | undefined, row: RowValues): unknown[] {
  return Array.isArray(orderBy) ? orderBy.flatMap(Object.keys).map((name) => row[name]) : []
}

/** As a filter without this sign, a text would also find those that only begin with it, or whatever the phone wants. */
function exactly(value: unknown): unknown {
  return isNull(value) || value instanceof Date ? value : `=${plainText(value)}`
}

function equal(collection: Collection, column: string, value: unknown): QueryToken {
  const { dataStore } = collection
  if (!dataStore) throw new Error(`${column} can't be compared, so it can't limit a load`)
  return toCondition(collection, { column, is: 'eq', value }, dataStore)
}
