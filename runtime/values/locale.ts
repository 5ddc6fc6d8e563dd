// A session's time zone, date patterns and language: the factory of its zoned date-times.

import { moment } from '../../common/moment'
import type { Moment } from '../../common/moment'
import { convertValue, DATA_TYPE_CLASSES } from './convert'
import type { ConvertOptions } from './convert'

/** A point in time, a text, [year, month from 0, day], or nothing for now. */
export type MomentInput = Date | Moment | string | number | readonly number[] | null | undefined

export type MomentFactory = (
  input?: MomentInput,
  format?: string | readonly string[],
  strict?: boolean,
) => Moment

/** Digits of a group of thousands. */
const THOUSAND = 3

export class Locale {
  dateFormat = ''
  timeFormat = ''
  language: string | undefined
  /** What `setLanguage` was last given. Others may know more languages than this side does. */
  tag: string | undefined
  /** Called after `setLanguage`. */
  onLanguage?: () => void
  private deviceZone = ''
  private firstMidnight: { readonly zone: string; readonly time: number } | undefined

  /** `ownZone`: the time zone of all the app's dates, whatever the device says. Phones only know it if `served.ts` names it, too. */
  constructor(readonly ownZone = '') {}

  /** Name of a zone of the tz database; empty for none. */
  get timeZone(): string {
    return this.ownZone || this.deviceZone
  }

  set timeZone(name: string) {
    this.deviceZone = name
  }

  /** Takes the date library's language that fits the tag best, or its default for no tag. */
  setLanguage(tag?: string | null): void {
    this.tag = tag ?? undefined
    this.language = bestLocale(tag)
    const data = moment.localeData(this.language)
    this.dateFormat = data.longDateFormat('L')
    this.timeFormat = data.longDateFormat('LTS')
    this.onLanguage?.()
  }

  readonly moment: MomentFactory = (input, format, strict = false) => {
    const value = this.timeZone ? this.inZone(input, format, strict) : this.withoutZone(input, format, strict)
    return this.language ? value.locale(this.language) : value
  }

  now(): Moment {
    return this.moment()
  }

  /** Midnight at the start of the current day. */
  today(): Moment {
    const now = this.now()
    return this.moment([now.year(), now.month(), now.date()])
  }

  /** The current time of day, on 1 January 1970. */
  time(): Moment {
    // The year is set first, then the month, then the day. Otherwise 29 February could meet a year or month that lacks
    // it.
    return this.now().year(1970).month(0).date(1)
  }

  /** A time of day as databases write it, "20:30:00", on 1 January 1970. Lists of shops have hundreds of them. */
  readTime(text: string): Date {
    const zone = this.timeZone
    if (this.firstMidnight?.zone !== zone)
      this.firstMidnight = { zone, time: this.moment('1970-01-01', 'YYYY-MM-DD', true).valueOf() }
    const [hours, minutes, seconds] = text.split(':').map(Number) as [number, number, number]
    return new Date(this.firstMidnight.time + ((hours * 60 + minutes) * 60 + seconds) * 1000)
  }

  /** A number as people of the language type it, "1.234,56", in the form that all read: "1234.56". Other texts stay. */
  plainNumber(text: string): string {
    const sample = new Intl.NumberFormat(this.language, { useGrouping: 'always' }).formatToParts(1234.5)
    const [, group = '', , decimal = ''] = sample.map(({ value }) => value)
    // Spaces and apostrophes only part thousands, in all languages.
    const typed = text.trim().replace(/(\d)[\s'’](?=\d{3}(?!\d))/g, '$1')
    // Somebody may just be about to type what follows.
    const isBegun = typed.endsWith(group) || typed.endsWith(decimal)
    const [whole = '', ...fraction] = typed.slice(0, isBegun ? -1 : undefined).split(decimal)
    const [first = '', ...others] = whole.split(group)
    // In "0.125" and "1234.567" the point isn't for thousands.
    const isGrouped = others.every((digits) => digits.length === 3 && /^-?[1-9]\d{0,2}$/.test(first))
    const plain = [first + others.join(''), ...fraction].join('.')
    return isGrouped ? plain.replace(/^(-?)0+(?=\d)/, '$1').replace(/^(-?)\./, '$10.') : typed
  }

  convertValue(value: unknown, options: ConvertOptions): unknown {
    return convertValue(value, options, this)
  }

  /** The same for what people type. They write numbers as their language does. `scale`: the decimals that there may be. */
  convertTyped(
    value: unknown,
    { scale = THOUSAND, ...options }: ConvertOptions & { scale?: number },
  ): unknown {
    const { dstDT } = options
    if (typeof value !== 'string' || !dstDT || DATA_TYPE_CLASSES[dstDT] !== 'number')
      return this.convertValue(value, options)
    // With fewer decimals, only thousands have three digits behind a point: "45.120".
    const isShort = dstDT === 'i' || (dstDT === 'd' && scale < THOUSAND)
    const read = isShort ? null : this.convertValue(value, options)
    return read ?? this.convertValue(this.plainNumber(value), options)
  }

  private inZone(
    input: MomentInput,
    format: string | readonly string[] | undefined,
    strict: boolean,
  ): Moment {
    // A phone only has the data of the town's zone. Any other one is the device's own, which is there without data.
    if (!moment.tz.zone(this.timeZone)) return this.inOwnZone(input, format, strict)
    if (typeof input === 'string') {
      return format === undefined
        ? moment.tz(input, this.timeZone)
        : moment.tz(input, mutable(format), this.parseLanguage(), strict, this.timeZone)
    }
    const value = libraryInput(input)
    return Array.isArray(value) ? moment.tz(value, this.timeZone) : moment(value).tz(this.timeZone)
  }

  private inOwnZone(
    input: MomentInput,
    format: string | readonly string[] | undefined,
    strict: boolean,
  ): Moment {
    if (typeof input !== 'string') return moment(libraryInput(input))
    return format === undefined ? moment(input) : moment(input, mutable(format), this.parseLanguage(), strict)
  }

  private withoutZone(
    input: MomentInput,
    format: string | readonly string[] | undefined,
    strict: boolean,
  ): Moment {
    // An offset that the input has is kept. Anything else is at offset zero, also on a machine in another zone: otherwise times
    // of day would move each time they are stored and read.
    if (moment.isMoment(input)) return moment(input)
    if (typeof input !== 'string') return moment.utc(libraryInput(input))
    return format === undefined
      ? moment.parseZone(input)
      : moment.parseZone(input, mutable(format), this.parseLanguage(), strict)
  }

  private parseLanguage(): string {
    return this.language ?? 'en'
  }
}

function libraryInput(input: Exclude<MomentInput, string>): Date | Moment | number | number[] {
  if (input === null || input === undefined) return new Date()
  return isDayList(input) ? [...input] : input
}

function isDayList(input: Date | Moment | number | readonly number[]): input is readonly number[] {
  return Array.isArray(input)
}

function mutable(format: string | readonly string[]): string | string[] {
  return typeof format === 'string' ? format : [...format]
}

/**
 * The loaded language whose name is the tag or the beginning of it: "it-IT" gives "it". Of a list, such as "ja,de;q=0.7", it
 * is the first one that is loaded.
 */
function bestLocale(tags: string | null | undefined): string {
  const known = new Set(moment.locales())
  for (const tag of (tags ?? '').toLowerCase().split(',')) {
    const parts = tag.replace(/;.*/, '').trim().split(/[-_]/)
    for (let length = parts.length; length > 0; length--) {
      const name = parts.slice(0, length).join('-')
      if (known.has(name)) return name
    }
  }
  return 'en'
}
