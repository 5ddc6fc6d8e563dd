// Conversion of values between the data types of the database layer.

import { base64ToBuffer, bufferToBase64 } from '../../common/buffers'
import type { Bytes } from '../../common/buffers'
import { convertUID } from '../../common/ids'
import { moment } from '../../common/moment'
import type { Moment } from '../../common/moment'
import { isBuffer, parseJson } from '../../common/values'
import type { Locale, MomentFactory } from './locale'

/**
 * i integer, ai auto-increment, f float, d decimal, c fixed text, vc text, cl long text, id identifier,
 * b boolean, da date, ti time, dt date-time, bl bytes, j JSON.
 */
export type DataType =
  | 'i'
  | 'ai'
  | 'f'
  | 'd'
  | 'c'
  | 'vc'
  | 'cl'
  | 'id'
  | 'b'
  | 'da'
  | 'ti'
  | 'dt'
  | 'bl'
  | 'j'

export type DataTypeClass = 'number' | 'text' | 'boolean' | 'dateTime' | 'bytes' | 'json'

export const DATA_TYPE_CLASSES: Readonly<Record<DataType, DataTypeClass>> = {
  i: 'number',
  ai: 'number',
  f: 'number',
  d: 'number',
  c: 'text',
  vc: 'text',
  cl: 'text',
  id: 'text',
  b: 'boolean',
  da: 'dateTime',
  ti: 'dateTime',
  dt: 'dateTime',
  bl: 'bytes',
  j: 'json',
}

export interface ConvertOptions {
  /** The wanted type. Without it the value stays as it is. */
  dstDT?: DataType
  srcDT?: DataType
  format?: string | readonly string[]
  /** Declared length of the destination column. */
  maxLength?: number
  /** Give a zoned date-time in place of a plain point in time. */
  asMoment?: boolean
  withoutTimeZone?: boolean
  /** Reads and writes dates in place of the session's locale. A database with a time zone of its own needs that. */
  moment?: MomentFactory
}

type Patterns = Pick<Locale, 'dateFormat' | 'timeFormat'>

const JSON_NUMBER = /^\s*-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?\s*$/

const DATABASE_TIME = /^(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d$/

/** The value in the wanted type, or null when it can't be converted. */
export function convertValue(value: unknown, options: ConvertOptions, locale: Locale): unknown {
  const { dstDT, srcDT } = options
  if (!dstDT) return value
  const json = dstDT === 'j' || srcDT === 'j'
  if (Array.isArray(value) && !json) return value
  if (value === null || value === undefined) return null
  const factory = options.moment ?? locale.moment
  switch (typeof value) {
    case 'boolean':
      return convertBoolean(value, dstDT)
    case 'number':
      return Number.isFinite(value) ? convertNumber(value, dstDT) : null
    case 'string':
      if (dstDT === 'ti' && DATABASE_TIME.test(value) && isPlain(options)) return locale.readTime(value)
      return convertText(value, options, dstDT, factory, locale)
    case 'object':
      if (value instanceof Date || moment.isMoment(value)) return convertPoint(value, options, dstDT, factory)
      if (isBuffer(value)) return convertBytes(value, dstDT, srcDT)
      return convertRecord(value, dstDT, srcDT)
    default:
      return null
  }
}

/** Whether a text is read in the session's own way, as a plain point in time. */
function isPlain({ format, asMoment, moment: factory }: ConvertOptions): boolean {
  return format === undefined && !asMoment && !factory
}

function convertBoolean(value: boolean, dstDT: DataType): unknown {
  switch (DATA_TYPE_CLASSES[dstDT]) {
    case 'boolean':
    case 'json':
      return value
    case 'number':
      return value ? -1 : 0
    case 'text':
      return String(value)
    default:
      return null
  }
}

function convertNumber(value: number, dstDT: DataType): unknown {
  switch (DATA_TYPE_CLASSES[dstDT]) {
    case 'boolean':
      return value !== 0
    case 'number':
      return toNumberType(value, dstDT)
    case 'text':
      return String(value)
    case 'dateTime':
      return validDate(new Date(value))
    case 'json':
      return value
    default:
      return null
  }
}

function convertText(
  value: string,
  options: ConvertOptions,
  dstDT: DataType,
  factory: MomentFactory,
  patterns: Patterns,
): unknown {
  switch (DATA_TYPE_CLASSES[dstDT]) {
    case 'boolean':
      return value !== 'false' && value !== '0' && value !== ''
    case 'number':
      return JSON_NUMBER.test(value) && Number.isFinite(Number(value))
        ? toNumberType(Number(value), dstDT)
        : null
    case 'text':
      if (options.srcDT === 'j') return JSON.stringify(value)
      return dstDT === 'id' && options.maxLength ? convertUID(value, options.maxLength) : value
    case 'dateTime':
      return textToPoint(value, options, dstDT, factory, patterns)
    case 'bytes':
      return textToBytes(value)
    case 'json':
      return parseJson(value) ?? null
  }
}

function convertPoint(
  value: Date | Moment,
  options: ConvertOptions,
  dstDT: DataType,
  factory: MomentFactory,
): unknown {
  const point = validDate(value instanceof Date ? value : value.toDate())
  if (!point) return null
  switch (DATA_TYPE_CLASSES[dstDT]) {
    case 'boolean':
      return true
    case 'number':
      return point.getTime()
    case 'text':
      return pointToText(point, options, factory)
    case 'dateTime':
      return options.asMoment ? factory(point) : point
    case 'json':
      return point
    default:
      return null
  }
}

function convertBytes(value: Bytes, dstDT: DataType, srcDT: DataType | undefined): unknown {
  if (ArrayBuffer.isView(value) && !(value instanceof Uint8Array) && DATA_TYPE_CLASSES[dstDT] === 'bytes') {
    return Uint8Array.from(value as unknown as ArrayLike<number>)
  }
  switch (DATA_TYPE_CLASSES[dstDT]) {
    case 'text':
      return srcDT === 'j'
        ? JSON.stringify(value)
        : `data:application/octet-stream;base64,${bufferToBase64(value)}`
    case 'bytes':
    case 'json':
      return value
    default:
      return null
  }
}

function convertRecord(value: object, dstDT: DataType, srcDT: DataType | undefined): unknown {
  const text = toJson(value)
  if (dstDT === 'j') return text === undefined ? null : value
  return DATA_TYPE_CLASSES[dstDT] === 'text' && srcDT === 'j' ? (text ?? null) : null
}

function toNumberType(value: number, dstDT: DataType): number {
  // Adding 0 turns the negative zero of a cut fraction into 0.
  return dstDT === 'i' || dstDT === 'ai' ? Math.trunc(value) + 0 : value
}

function validDate(date: Date): Date | null {
  return Number.isNaN(date.getTime()) ? null : date
}

function pointToText(point: Date, options: ConvertOptions, factory: MomentFactory): string {
  if (options.format !== undefined) {
    return factory(point).format(typeof options.format === 'string' ? options.format : options.format[0])
  }
  switch (options.srcDT) {
    case 'da':
      return factory(point).format('YYYY-MM-DD')
    case 'ti':
      return factory(point).format('HH:mm:ss.SSS')
    case 'dt':
      return options.withoutTimeZone ? factory(point).format('YYYY-MM-DD HH:mm:ss.SSS') : isoText(point)
    default:
      return factory(point).format()
  }
}

/** What `toISOString` gives, in half its time. Lists bring hundreds of moments. */
function isoText(point: Date): string {
  const year = point.getUTCFullYear()
  if (year < 1000 || year > 9999) return point.toISOString()
  const day = `${year}-${TWO_DIGITS[point.getUTCMonth() + 1]}-${TWO_DIGITS[point.getUTCDate()]}`
  const minute = `${TWO_DIGITS[point.getUTCHours()]}:${TWO_DIGITS[point.getUTCMinutes()]}`
  const milliseconds = point.getUTCMilliseconds()
  const fraction = `${Math.trunc(milliseconds / 100)}${TWO_DIGITS[milliseconds % 100]}`
  return `${day}T${minute}:${TWO_DIGITS[point.getUTCSeconds()]}.${fraction}Z`
}

const TWO_DIGITS = Array.from({ length: 100 }, (_, i) => String(i).padStart(2, '0'))

function textToPoint(
  text: string,
  options: ConvertOptions,
  dstDT: DataType,
  factory: MomentFactory,
  patterns: Patterns,
): Date | Moment | null {
  if (dstDT === 'dt' && options.format === undefined && !options.asMoment) {
    const point = readIsoText(text)
    if (point) return point
  }
  const time = dstDT === 'ti'
  const own = time ? withoutDay(text, factory) : text
  // With the day that is written before it, any text would be a time.
  if (time && !/\d/.test(own)) return null
  let formats =
    options.format === undefined
      ? (databaseFormat(text, dstDT) ?? defaultFormats(dstDT, patterns))
      : [options.format].flat()
  if (time)
    formats = formats.map((format) => (format.startsWith('YYYY-MM-DD') ? format : `YYYY-MM-DD ${format}`))
  // Databases and services may know a moment more exactly than a date does.
  const full = (time ? `1970-01-01 ${own}` : text).replace(/(:\d\d\.\d{3})\d+/, '$1')
  const strict = factory(full, formats, true)
  const value = strict.isValid() ? strict : readForgivingly(full, formats, dstDT, factory)
  if (!value?.isValid()) return null
  return options.asMoment ? value : value.toDate()
}

/** What begins a date: its three parts, eight digits, or a day of this year, "24/12" or "24.12.". An hour is no year. */
const DATE_PARTS =
  /^\s*(?:\d{8}(?!\d)|[\p{L}\d]+(?:[^\p{L}\d]+[\p{L}\d]+){2}(?!\d|[:.]\d)|\d\d?[/.]\d\d?\.?\s*$)/u

/**
 * What may stand between and after the parts. A day may have its time with it, of which a field's format takes hours and minutes.
 * Hours are also written as "10h30".
 */
const BETWEEN_PARTS: Partial<Record<DataType, RegExp>> = {
  da: /^(?:[\s,./-]*|T\d.*|[\s,]+\d\d?[:.].*|(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)$/,
  dt: /^(?:[T\s,./-]*|(?::\d\d)?(?:\.\d+)?(?:Z|[+-]\d\d:?\d\d)?(?:\[.+\])?)$/,
  ti: /^(?:(?:[\s.:]|PT|[HMS])*|(?::\d\d)?(?:\.\d+)?)$/i,
}

/**
 * People leave out zeros and separate the parts in their own way. The date library would also find a date in most numbers,
 * codes and conditions, such as "<2026-03-01".
 */
function readForgivingly(
  text: string,
  formats: readonly string[],
  dstDT: DataType,
  factory: MomentFactory,
): Moment | undefined {
  if (!DATE_PARTS.test(text)) return undefined
  // In "1-7-26" the year isn't the first part.
  const isYearFirst = /^\s*\d{4}/.test(text)
  const value = factory(
    text,
    formats.filter((format) => isYearFirst || !format.startsWith('YYYY')),
    false,
  )
  const { unusedInput } = value.parsingFlags()
  return unusedInput.every((part) => BETWEEN_PARTS[dstDT]?.test(part)) ? value : undefined
}

/** The time of day in a text that may also have a day. With a zone it tells a moment, which is another time elsewhere. */
function withoutDay(text: string, factory: MomentFactory): string {
  const [, time, zone] = /^\d{4}-\d\d-\d\d(?:[T ](.*?)(Z|[+-]\d\d(?::?\d\d)?)?)?$/.exec(text) ?? [
    text,
    text.replace(/(:\d\d(?:\.\d+)?)(?:Z|[+-]\d\d(?::?\d\d)?)$/, '$1'),
  ]
  return zone ? factory(text).format('HH:mm:ss.SSS') : (time ?? '')
}

/**
 * Reads what phones' databases and the channel write. It names the same moment in each time zone, and the date library
 * takes a hundred times as long to try all formats.
 */
function readIsoText(text: string): Date | undefined {
  if (!/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/.test(text)) return undefined
  const point = new Date(text)
  // Days after the 28th may not exist.
  return !Number.isNaN(point.getTime()) && isoText(point) === text ? point : undefined
}

/**
 * Databases write nearly all texts that are converted, and always in the same format. The date library takes much longer
 * to try all formats. Days after the 28th may not exist, so they are tried in all formats, too.
 */
function databaseFormat(text: string, dstDT: DataType): string[] | undefined {
  if (dstDT === 'da' && /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])$/.test(text)) return ['YYYY-MM-DD']
  return undefined
}

function defaultFormats(dstDT: DataType, { dateFormat, timeFormat }: Patterns): string[] {
  // "h:mm A" in English, without which "10:30 PM" would be a time in the morning.
  const shortTime = timeFormat.replace(':ss', '')
  const formats: Record<string, string[]> = {
    da: ['YYYY-MM-DD', dateFormat],
    dt: [
      'YYYY-MM-DDTHH:mm:ss.SSSZ',
      'YYYY-MM-DDTHH:mm:ssZ',
      'YYYY-MM-DDTHH:mmZ',
      'YYYY-MM-DD HH:mm:ss.SSS',
      'YYYY-MM-DD HH:mm:ss.SSSZ',
      'YYYY-MM-DD HH:mm:ssZ',
      'YYYY-MM-DD HH:mm:ss',
      `${dateFormat} ${timeFormat}`,
      // People type dates in these forms.
      `${dateFormat} ${shortTime}`,
      `${dateFormat} HH:mm`,
      'YYYY-MM-DD HH:mm',
      'YYYY-MM-DD',
      dateFormat,
    ],
    ti: ['HH:mm:ss.SSS', 'HH:mm:ss', 'HH:mm', timeFormat, shortTime],
  }
  return (formats[dstDT] ?? []).filter((format) => format.trim() !== '')
}

function textToBytes(text: string): Uint8Array {
  if (text.startsWith('data:')) {
    const [, base64] = text.split(';base64,')
    if (base64 === undefined) throw new Error('The data URL holds no base64 part')
    return base64ToBuffer(base64)
  }
  const bytes = new Uint8Array(2 * text.length)
  for (let i = 0; i < text.length; i++) {
    bytes[2 * i] = text.charCodeAt(i)
    bytes[2 * i + 1] = text.charCodeAt(i) >> 8
  }
  return bytes
}

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
