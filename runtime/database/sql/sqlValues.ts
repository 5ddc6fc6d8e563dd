// Names and values on their way into SQL, and values on their way back.

import { bufferToHex, toBytes } from '../../../common/buffers'
import type { Bytes } from '../../../common/buffers'
import { isGuid } from '../../../common/ids'
import { moment } from '../../../common/moment'
import { plainText } from '../../../common/texts'
import { isBuffer, isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { Locale } from '../../values/locale'
import type { Session } from '../../session/session'
import type { Dialect } from './dialect'
import type { FunctionTable } from './functions'
import type { DataModelSchema, FieldDefinition } from '../schema/definition'

type Sized = Pick<FieldDefinition, 'datatype' | 'maxlen' | 'scale'>

/** Some databases are used with SQL alone and need no definition. */
export const NO_SCHEMA: DataModelSchema = { id: '', name: '', type: '', cs: false, tables: [] }

/** What names and values depend on. */
export interface Described {
  readonly schema: DataModelSchema
  /** Its columns may have types that ours never have. */
  readonly isForeign?: boolean
  /** The session whose zone and language the values follow. */
  readonly app?: Session
}

const DOUBLE_QUOTES = ['"', '"'] as const

const DEFAULT_LENGTHS: Partial<Record<DataType, number>> = { i: 9, ai: 9, f: 7, d: 10, id: 36 }
const DEFAULT_SCALES: Partial<Record<DataType, number>> = { d: 2 }

export abstract class Values {
  abstract readonly dialect: Dialect

  /**
   * Names that differ between the database and the definition, by the definition's table: "_" holds the table's own
   * name, the other entries its columns.
   */
  dmCodesMap: Readonly<Record<string, Readonly<Record<string, string>>>> = {}

  private zone: Locale | undefined
  private readonly tableSubstitutions = new Map<string, string>()

  constructor(private readonly database: Described = { schema: NO_SCHEMA }) {}

  get app(): Session | undefined {
    return this.database.app
  }

  get schema(): DataModelSchema {
    return this.database.schema
  }

  get isForeign(): boolean {
    return this.database.isForeign ?? false
  }

  get typemap(): Dialect['typemap'] {
    return this.dialect.typemap
  }

  get functions(): FunctionTable {
    return this.dialect.functions
  }

  get caseSensitive(): boolean {
    return this.schema.cs
  }

  /** The time zone of date-times that are stored without one. Empty for none. */
  get timeZone(): string {
    return this.zone?.timeZone ?? ''
  }

  set timeZone(name: string) {
    this.zone = name ? new Locale() : undefined
    if (this.zone) this.zone.timeZone = name
  }

  /** What a column without a zone holds for the point in time. Both are written as "2026-12-24T18:30:00.000Z". */
  protected storedTime(point: string, format = 'YYYY-MM-DDTHH:mm:ss.SSS[Z]'): string {
    return this.zone ? this.zone.moment(point).format(format) : point
  }

  /** The value from such a column. Client libraries read all as if they were in UTC. */
  inOwnZone(value: unknown, dataType?: DataType): unknown {
    const isLocal = this.zone && dataType === 'dt' && value instanceof Date
    return isLocal ? value.toISOString().replace(/T|Z/g, ' ').trim() : value
  }

  // --- Names ---

  quote(name: string, force = false): string {
    // Most names end with the first tests, which matters because a query holds dozens of them.
    const mustQuote =
      force ||
      (this.caseSensitive && this.requireCaseSensitivity(name)) ||
      /\W|^\d/.test(name) ||
      this.dialect.keywords.has(name.toUpperCase())
    if (!mustQuote) return name
    const [before, after] = this.dialect.quotes ?? DOUBLE_QUOTES
    return before + (name.includes(after) ? name.replaceAll(after, after + after) : name) + after
  }

  /** The name as the database's catalogue has it when the case isn't kept. */
  normalizeName(name: string): string {
    return name.toLowerCase()
  }

  requireCaseSensitivity(name: string): boolean {
    return this.normalizeName(name) !== name
  }

  compareNames(first: string, second: string): boolean {
    return this.caseSensitive ? first === second : first.toLowerCase() === second.toLowerCase()
  }

  /** Name in the database of a table, or of one of its columns. */
  getObjDMCode(table: string, field?: string): string {
    return this.dmCodesMap[table]?.[field ?? '_'] ?? field ?? table
  }

  composeTableName(table: string, schema?: string): string {
    let name = this.getObjDMCode(table)
    for (const [part, replacement] of this.defaultInstance().tableSubstitutions) {
      name = name.replace(part, () => replacement)
    }
    const prefix = schema && !this.app?.runsLocally() ? `${this.quote(schema)}.` : ''
    return prefix + this.quote(name)
  }

  /** Replaces the first occurrence of `part` in the names of tables, in all later statements. */
  addTableSubstitution(part: string, replacement: string): void {
    this.tableSubstitutions.set(part, replacement)
  }

  clearTableSubstitutions(): void {
    this.tableSubstitutions.clear()
  }

  // --- Values ---

  /** The value as a literal. */
  toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    if (Array.isArray(value) && dataType !== 'j') {
      const items = value.map((item: unknown) => this.toSql(item, dataType, maxLength, scale))
      return `(${items.join(',') || 'null'})`
    }
    if (isBytes(value, dataType)) return this.quoteBytes(value)
    const prepared = this.forSql(value, dataType)
    if (typeof prepared === 'string') return this.quoteText(prepared)
    if (typeof prepared === 'number' && dataType === 'd' && scale !== undefined)
      return toDecimals(prepared, scale)
    return String(prepared)
  }

  quoteText(text: string): string {
    return (this.dialect.quoteText ?? quoteString)(text)
  }

  /** The value as the driver takes it. */
  forSql(value: unknown, dataType?: DataType): unknown {
    if (isNull(value) || (typeof value === 'number' && !Number.isFinite(value))) return null
    if (value instanceof Date || moment.isMoment(value)) return this.dateForSql(value, dataType)
    if (isBytes(value, dataType)) return toBytes(value).slice()
    if (dataType === 'j' || typeof value === 'object') return toJson(value)
    if (dataType === 'b' || (this.dialect.countsTruth && typeof value === 'boolean')) return value ? 1 : 0
    return dataType && DATA_TYPE_CLASSES[dataType] === 'text' ? plainText(value) : value
  }

  /** The value as the application uses it. */
  convertValue(value: unknown, dataType?: DataType): unknown {
    // Identifiers are in capitals, so that a record is the same from all databases.
    if (dataType === 'id' && typeof value === 'string' && isGuid(value)) return value.toUpperCase()
    if (!this.app || !dataType || hasType(value, dataType)) return value
    const zone = dataType === 'dt' && this.zone
    return this.app.locale.convertValue(
      value,
      zone ? { dstDT: dataType, moment: zone.moment } : { dstDT: dataType },
    )
  }

  // --- Columns ---

  /** 0 for a column without a length. */
  getFieldMaxLength({ maxlen, datatype }: Sized): number {
    return toSize(maxlen) ?? DEFAULT_LENGTHS[datatype] ?? 0
  }

  getFieldScale({ scale, datatype }: Sized): number {
    return toSize(scale) ?? DEFAULT_SCALES[datatype] ?? 0
  }

  /** The column's default as a definition states it. */
  getFieldDefVal({
    defval,
    datatype,
  }: Pick<FieldDefinition, 'defval' | 'datatype'>): FieldDefinition['defval'] {
    if (defval === undefined || defval === '') return defval
    const kind = DATA_TYPE_CLASSES[datatype]
    if (kind === 'boolean' && this.dialect.countsTruth) return Number(String(defval) === 'true')
    if (kind === 'dateTime' && (defval === 'now' || defval === 'today' || defval === 'time')) {
      return this.functions.get(defval)!.expr
    }
    // In the form of all others in the column, so that they can be compared.
    if (kind === 'dateTime') return this.toSql(String(defval), datatype)
    return kind === 'text' ? this.quoteText(String(defval)) : defval
  }

  /** The instance that the session has under the name of the data model. */
  private defaultInstance(): Values {
    const instance = this.app?.defaultInstance.get(this.schema.name)
    const compiler = instance && 'compiler' in instance ? instance.compiler : undefined
    return compiler instanceof Values ? compiler : this
  }

  private quoteBytes(bytes: Bytes): string {
    const digits = bufferToHex(bytes)
    return this.dialect.quoteBytes?.(digits) ?? `x'${digits}'`
  }

  private dateForSql(value: Date | moment.Moment, dataType: DataType | undefined): unknown {
    if (!this.app) return value.toISOString()
    const zone = dataType === 'dt' && this.zone
    return this.app.locale.convertValue(value, {
      dstDT: 'vc',
      // Texts have milliseconds. A column that holds days gets the day in the session's zone.
      ...(dataType ? { srcDT: dataType } : { format: 'YYYY-MM-DD HH:mm:ss.SSSZ' }),
      ...(zone ? { moment: zone.moment, withoutTimeZone: true } : {}),
    })
  }
}

/** The text as a literal. */
export function quoteString(text: string): string {
  return `'${text.replaceAll("'", "''")}'`
}

/** Digits of which numbers lose none, also when they are calculated. */
const SURE_DIGITS = 15

/**
 * Halves go away from zero, as in the databases themselves. `toFixed` takes the number 1.045 for less than its text says, and
 * would lose a cent of a tax. 5 % of 0.70 are 0.034999999999999996.
 */
function toDecimals(number: number, scale: number): string {
  const text = String(Number(number.toPrecision(SURE_DIGITS)))
  const isHalf = text.endsWith('5') && text.split('.')[1]?.length === scale + 1
  return (isHalf ? Number(`${text}1`) : number).toFixed(scale)
}

/** Whether the value goes into the database as bytes. Nobody has to name their type. */
export function isBytes(value: unknown, dataType?: DataType): value is Bytes {
  return dataType ? dataType === 'bl' && !isNull(value) : isBuffer(value)
}

/** Whether the value needs no conversion. Most values don't, and there are many of them. */
function hasType(value: unknown, dataType: DataType): boolean {
  const kind = DATA_TYPE_CLASSES[dataType]
  switch (typeof value) {
    case 'string':
      return kind === 'text'
    case 'boolean':
      return kind === 'boolean'
    case 'number':
      return kind === 'number' && Number.isInteger(value)
    default:
      return value instanceof Date && kind === 'dateTime'
  }
}

function toJson(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch {
    return String(value)
  }
}

function toSize(size: number | undefined): number | undefined {
  return size !== undefined && size >= 0 ? Math.trunc(size) : undefined
}
