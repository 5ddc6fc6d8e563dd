// Reads the text of a filter ("10;20", ">5", "5:10", "a*c", "03/2024") into criteria, for services that don't
// understand SQL. `conditions.ts` reads the same texts for databases.

import { isNull } from '../../../common/values'
import { dataMapLists } from '../../values/runtime'
import { valueList } from '../../values/valueList'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { parsePartialDate } from '../../values/partialDate'
import type { Session } from '../../session/session'
import type { LikeType } from '../dataColumn'

const { likeTypes } = dataMapLists

export const QBEOperators = valueList({
  in: 'in',
  equals: 'eq',
  like: 'lk',
  greatThan: 'gt',
  lessThan: 'lt',
  greatOrEqualsThan: 'ge',
  lessOrEqualsThan: 'le',
  isNull: 'nu',
  between: 'bw',
  soundex: 'sd',
})

export interface QBECriterion {
  op: 'in' | 'eq' | 'lk' | 'gt' | 'lt' | 'ge' | 'le' | 'nu' | 'bw' | 'sd'
  /** The values, in the type of the column. */
  p: unknown[]
  not?: true
  /** The date-time means exactly this moment. Without it the whole day is meant. */
  strict?: true
}

export interface QBEOptions {
  datatype?: DataType | undefined
  /** The sign between alternatives. */
  sep?: string
  /** False for a value without operators. */
  qbe?: boolean
  likeType?: LikeType
}

/** The alternatives of the filter. Nothing when one of its values can't be read. */
export function parseQBEFilter(
  app: Session,
  filter: unknown,
  options: QBEOptions = {},
): QBECriterion[] | undefined {
  const { datatype, sep = ';', qbe = true } = options
  const criteria = readCriteria(app, qbe && isNull(filter) ? '!' : filter, { ...options, sep, qbe })
  const convert = (value: unknown): unknown => app.locale.convertTyped(value, { dstDT: datatype })
  const converted = criteria.map((criterion) => ({ ...criterion, p: criterion.p.map(convert) }))
  return converted.some(({ p }) => p.some(isNull)) ? undefined : converted
}

function readCriteria(
  app: Session,
  filter: unknown,
  options: QBEOptions & { sep: string; qbe: boolean },
): QBECriterion[] {
  if (Array.isArray(filter)) return [{ op: 'in', p: filter }]
  if (typeof filter !== 'string') return [{ op: 'eq', p: [filter] }]
  if (!options.qbe) return [readValue(app, filter, options)]
  const texts = filter.startsWith('=') ? [filter] : filter.split(options.sep)
  return texts.map((text) => readCriterion(app, text, options))
}

function readCriterion(app: Session, text: string, options: QBEOptions): QBECriterion {
  const rest = (): QBECriterion => readValue(app, text.slice(1), options)
  // The value itself counts, too, or all of the day, month or year.
  if (text.startsWith('>=')) return { op: 'ge', p: readValue(app, text.slice(2), options).p.slice(0, 1) }
  if (text.startsWith('<=')) return { op: 'le', p: readValue(app, text.slice(2), options).p.slice(-1) }
  switch (text[0]) {
    case '.':
      return { op: 'nu', p: [], not: true }
    case '!':
      return { op: 'nu', p: [] }
    case '>':
      return { op: 'gt', p: rest().p.slice(-1) }
    case '<':
      return { op: 'lt', p: rest().p.slice(0, 1) }
    case '#':
      return { ...rest(), not: true }
    case '=':
      return rest()
    case '&':
      return { op: 'sd', p: [text.slice(1)] }
  }
  return readRange(app, text, options) ?? readPattern(text, options) ?? readValue(app, text, options)
}

/** "from:to"; either may be missing. If the texts contain colons themselves, the middle one divides them. */
function readRange(app: Session, text: string, { datatype }: QBEOptions): QBECriterion | undefined {
  const pieces = text.split(':')
  if (datatype === 'ti' || pieces.length % 2 === 1) return undefined
  const half = pieces.length / 2
  const [from, to] = [pieces.slice(0, half).join(':'), pieces.slice(half).join(':')]
  const first = periodOf(app, from, datatype)?.[0] ?? from
  const last = periodOf(app, to, datatype)?.[1] ?? to
  if (from && to) return { op: 'bw', p: [first, last] }
  return from ? { op: 'ge', p: [first] } : { op: 'le', p: [last] }
}

function readPattern(text: string, { datatype, likeType }: QBEOptions): QBECriterion | undefined {
  const isText = datatype !== undefined && DATA_TYPE_CLASSES[datatype] === 'text' && datatype !== 'id'
  if (!isText || likeType === likeTypes.noLike) return undefined
  if (/[*%]/.test(text) || likeType === likeTypes.equals) return { op: 'lk', p: [text.replaceAll('*', '%')] }
  return { op: 'lk', p: [likeType === likeTypes.startsWith ? `${text}%` : `%${text}%`] }
}

function readValue(app: Session, text: string, { datatype }: QBEOptions): QBECriterion {
  const period = periodOf(app, text, datatype)
  if (period) return { op: 'bw', p: period }
  const isStrict = (datatype === 'da' || datatype === 'dt') && text.indexOf(':') > 0
  return isStrict ? { op: 'eq', p: [text], strict: true } : { op: 'eq', p: [text] }
}

/** The first moment and the last day of the year, month or day that the text names. */
function periodOf(app: Session, text: string, datatype: DataType | undefined): [Date, Date] | undefined {
  if (datatype !== 'da' && datatype !== 'dt') return undefined
  const [first, next] = [parsePartialDate(text, 0, app.locale), parsePartialDate(text, 1, app.locale)]
  return first && next ? [first, app.locale.moment(next).subtract(1, 'day').toDate()] : undefined
}
