// Turns the text of a filter into a condition of the query: "10;20", ">5", "5:10", "a*c", "03/2024", "#x", "!".

import { isGuid } from '../../../common/ids'
import { isNull } from '../../../common/values'
import type { Database } from '../../database/database'
import { fn, op, sql } from '../../database/query'
import type { QueryToken } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { parsePartialDate } from '../../values/partialDate'
import type { Session } from '../../session/session'
import { copyToken } from '../loading/copyQuery'
import type { DataColumn, LikeType } from '../dataColumn'
import type { RowSet } from '../rowSet'
import type { Filter } from './filters'

const { likeTypes } = dataMapLists

/** A date-time with its zone. It means the same moment wherever it is read. */
const COMPLETE_DATE_TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)$/
/** One date with a time of day. The colon in it doesn't mean a range. */
const ONE_DATE_TIME = /^[^\s:]+[\s,]+\d{1,2}:\d\d(?::\d\d(?:\.\d+)?)?$/
/** Only dates have such signs, and times of day none: "5/3/2021", "2021-03-05", "5.3.2021", "5.3:31.3". */
const IN_DATE = /[/-]|\.\s?\d\d?(?:[.:]|$)/
const GUID_LENGTH = 36
/** "0000" would be the year 0, which PostgreSQL doesn't know. */
const FIRST_MOMENT = new Date('0001-01-02T00:00:00Z')

export function createCondition(
  map: RowSet,
  name: string,
  { v, qbe }: Filter,
  store = map.dataStore,
): QueryToken | null {
  const column = map.schema?.columns.get(name)
  const token = map.getSelectToken(name)
  if (!column || !token || !store) return null
  const operand = column.getOperand(copyToken(token), store)
  if (typeof v !== 'string') {
    const values = v.map((value) => column.stringToValue(value, map.app))
    return op('in', operand, sql(column.toSql(values, store)))
  }
  const { likeType } = { ...map.searchOptions, ...column.searchOptions }
  const reader = new CriterionReader(map.app, column, operand, store, likeType ?? likeTypes.startsWith)
  const text = v === '' && qbe ? '!' : v
  const criteria = qbe && !text.startsWith('=') ? text.split(column.getQBESep()) : [text]
  return criteria
    .map((criterion) => (qbe ? reader.read(criterion) : reader.equal(criterion)))
    .reduce((left, right) => op('or', left, right))
}

class CriterionReader {
  private readonly isText: boolean
  private readonly isDate: boolean
  private readonly isDateTime: boolean

  constructor(
    private readonly app: Session,
    private readonly column: DataColumn,
    private readonly operand: QueryToken,
    private readonly store: Database,
    private readonly likeType: LikeType,
  ) {
    const { datatype } = column
    const kind = datatype && DATA_TYPE_CLASSES[datatype]
    this.isText = kind === 'text' && datatype !== 'id' && likeType !== likeTypes.noLike
    this.isDate = datatype === 'da' || datatype === 'dt'
    this.isDateTime = datatype === 'dt'
  }

  read(text: string): QueryToken {
    const rest = text.slice(1)
    switch (text[0]) {
      case '>':
        return rest.startsWith('=') ? this.from(rest.slice(1)) : this.greater(rest)
      case '<':
        if (rest.startsWith('=')) return this.upTo(rest.slice(1))
        return this.compare('<', this.partialDate(rest) ?? this.value(rest))
      case '#':
        return this.different(rest)
      case '=':
        return this.exactly(rest)
      case '!':
        return op('is null', this.operand)
      case '.':
        return op('is not null', this.operand)
    }
    if (this.isText && text.endsWith('&')) return this.equal(`${text.slice(0, -1)}*`)
    return (text.includes(':') ? this.range(text) : null) ?? this.equal(text)
  }

  /** A text without operators. On texts it is a pattern, on dates a whole day, month or year. */
  equal(text: string): QueryToken {
    if (this.isText) return this.like('like', text)
    const start = this.partialDate(text)
    if (start) return this.between(start, this.partialDate(text, 1))
    if (!this.isDateTime || hasTime(text)) return this.exactly(text)
    const day = this.value(text)
    return day instanceof Date ? this.between(day, this.nextDay(day)) : this.exactly(text)
  }

  private greater(text: string): QueryToken {
    const next = this.endOfPeriod(text)
    return next ? this.compare('>=', next) : this.compare('>', this.value(text))
  }

  private different(text: string): QueryToken {
    if (this.isText) return this.like('not like', text)
    const next = this.endOfPeriod(text)
    if (!next) return this.compare('<>', this.value(text))
    const start = this.partialDate(text) ?? this.value(text)
    return op('or', this.compare('<', start), this.compare('>=', next))
  }

  private exactly(text: string): QueryToken {
    const value = this.value(text)
    // A text that can't be read finds nothing.
    return isNull(value)
      ? this.compare('=', value)
      : this.column.holds(this.comparable(value), value, this.store)
  }

  /** "from:to"; either may be missing. Null when the colon doesn't mean a range. */
  private range(text: string): QueryToken | null {
    const isSingle = COMPLETE_DATE_TIME.test(text) || ONE_DATE_TIME.test(text)
    const separator = isSingle && this.isDate ? -1 : this.findSeparator(text)
    const from = text.slice(0, separator)
    const to = text.slice(separator + 1)
    if (separator < 0 || (!from && !to)) return null
    const bounds = [...(from ? [this.from(from)] : []), ...(to ? [this.upTo(to)] : [])]
    return bounds.reduce((left, right) => op('and', left, right))
  }

  private from(text: string): QueryToken {
    return this.compare('>=', this.partialDate(text) ?? this.value(text))
  }

  /** An upper bound that names a day, month or year includes all of it. */
  private upTo(text: string): QueryToken {
    const next = this.endOfPeriod(text)
    return next ? this.compare('<', next) : this.compare('<=', this.value(text))
  }

  private findSeparator(text: string): number {
    const first = text.indexOf(':')
    if (this.column.datatype !== 'ti' && !this.isDate) return first
    const hasDate = IN_DATE.test(text)
    const isPartial = this.partialDate(text.slice(0, first)) ?? this.partialDate(text.slice(first + 1))
    if (this.isDate && (hasDate || isPartial)) {
      // Times of day contain colons, too. The one before the second date divides the range.
      const secondDate = text.slice(first + 1).search(IN_DATE)
      return secondDate < 0 ? first : text.lastIndexOf(':', first + 1 + secondDate)
    }
    const colons = [...text.matchAll(/:/g)].map(({ index }) => index)
    return colons.length > 2 && colons.length % 2 === 1 ? colons[(colons.length - 1) / 2]! : -1
  }

  private like(operator: 'like' | 'not like', text: string): QueryToken {
    const pattern = this.pattern(text)
    if (!pattern.includes('_')) return this.compare(operator, pattern)
    // Only "*" and "%" stand for any text here. All other signs are ordinary.
    return this.compare(`${operator} escaped`, pattern.replaceAll(/[_\\]/g, '\\$&'))
  }

  private pattern(text: string): string {
    if (/[*%]/.test(text)) return text.replaceAll('*', '%')
    if (this.likeType === likeTypes.contains) return `%${text}%`
    return this.likeType === likeTypes.startsWith ? `${text}%` : text
  }

  private compare(operator: string, value: unknown): QueryToken {
    return op(operator, this.comparable(value), sql(this.column.toSql(value, this.store)))
  }

  /** Some databases can't compare an identifier with a text that is none, such as the first half of one. */
  private comparable(value: unknown): QueryToken {
    const { datatype, maxlength = GUID_LENGTH } = this.column
    const isOther =
      datatype === 'id' && maxlength === GUID_LENGTH && typeof value === 'string' && !isGuid(value)
    return isOther ? fn('exactText', this.operand) : this.operand
  }

  private between(start: Date, end: Date | null): QueryToken {
    return op('and', this.compare('>=', start), this.compare('<', end))
  }

  private value(text: string): unknown {
    const { datatype: dstDT, maxlength: maxLength, scale } = this.column
    return known(this.app.locale.convertTyped(text, { dstDT, maxLength, scale }))
  }

  /** The start of the year, month or day that the text names. With 1 as `amount`, the start of the next one. */
  private partialDate(text: string, amount = 0): Date | null {
    return this.isDate ? known(parsePartialDate(text, amount, this.app.locale)) : null
  }

  /** The first moment after the day, month or year that the text names. Null when it names a single value. */
  private endOfPeriod(text: string): Date | null {
    const next = this.partialDate(text, 1)
    if (next || !this.isDateTime || hasTime(text)) return next
    const day = this.value(text)
    return day instanceof Date ? this.nextDay(day) : null
  }

  private nextDay(day: Date): Date {
    return this.app.locale.moment(day).add(1, 'day').toDate()
  }
}

function known<T>(value: T): T | null {
  return value instanceof Date && value < FIRST_MOMENT ? null : value
}

function hasTime(text: string): boolean {
  return /\d[T\s,]+\d{1,2}[:.]/.test(text)
}
