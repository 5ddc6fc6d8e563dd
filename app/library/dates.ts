// Dates and times in the town's time zone. Its shops open, deliver and close by that, wherever the phone or the server
// is.

import { moment } from '../../common/moment'
import type { Moment } from '../../common/moment'
import { vlDateFormat, vlDatePart, vlMinuteFormat } from '../valueLists/makerLibrary'
import { pad } from './numbers'

export const TOWN_TIME_ZONE = 'Europe/Rome'
/** How days travel, and how queries name them: "2026-12-31". */
export const ISO_DAY = 'YYYY-MM-DD'
const zone = moment.tz.zone(TOWN_TIME_ZONE)!
const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

/** A text without an offset is a time of the town. */
export type DateValue = Date | Moment | number | string

export function inTown(value: DateValue = Date.now()): Moment {
  return moment.tz(value, TOWN_TIME_ZONE)
}

/** Midnight at the beginning of the day. */
export function startOfDay(value?: DateValue): Moment {
  return inTown(value).startOf('day')
}

export function isSameDay(a: DateValue, b: DateValue): boolean {
  return dayOf(a) === dayOf(b)
}

/** The minutes that the clock shows since midnight. */
export function minuteOfDay(value: DateValue = Date.now()): number {
  return Math.floor((clockOf(value) - dayOf(value) * DAY) / MINUTE)
}

/** Counts the days of the town. */
function dayOf(value: DateValue): number {
  return Math.floor(clockOf(value) / DAY)
}

/**
 * What the town's clock shows, in milliseconds since it showed the beginning of 1970. Lists of shops ask so often for days
 * and minutes that moments would take most of their time.
 */
function clockOf(value: DateValue): number {
  const time = (typeof value === 'string' ? inTown(value) : value).valueOf()
  return time - zone.utcOffset(time) * MINUTE
}

export function formatData(data: DateValue, mask: string = vlDateFormat.Data, isoLang = 'it'): string {
  return inTown(data).locale(isoLang).format(mask)
}

/** `month`: 1 to 12. Other numbers mean months of the years before and after. */
export function getDaysInMonth(month: number, year: number): number {
  return new Date(Date.UTC(year, month, 0)).getUTCDate()
}

/** The first and the last day of a month of this year. `month`: 0 to 11; without it, the current month. */
export function getStartEndDate(month: number | string = inTown().month()): [start: Moment, end: Moment] {
  const start = inTown().startOf('year').month(Number(month))
  return [start, start.clone().endOf('month').startOf('day')]
}

/**
 * The year and the week, as in "202501". The first week of a year may begin in December, and then those days count for
 * the new year.
 */
export function getYearWeek(data: DateValue, isoLang = 'it'): string {
  const date = inTown(data).locale(isoLang)
  const isNextYear = date.week() === 1 && date.month() === 11
  return `${date.year() + (isNextYear ? 1 : 0)}${pad(date.week(), 2)}`
}

export function isBefore(date1: DateValue, date2: DateValue): boolean {
  return inTown(date1).isBefore(inTown(date2))
}

export function isAfter(date1: DateValue, date2: DateValue): boolean {
  return inTown(date1).isAfter(inTown(date2))
}

/** Compares days. The first and the last day belong to the period. */
export function isBetWeen(dataCheck: DateValue, dataStart: DateValue, dataEnd: DateValue): boolean {
  const day = dayOf(dataCheck)
  return dayOf(dataStart) <= day && day <= dayOf(dataEnd)
}

/** 75 seconds are "01:15". There can be more than 59 minutes. */
export function secondsToMinutes(time: number): string {
  const minutes = Math.floor(time / 60)
  return [minutes, time - minutes * 60].map((part) => (part < 10 ? `0${part}` : String(part))).join(':')
}

/** `datePart`: one of `vlDatePart`. The result is negative when the second date is the earlier one. */
export function diffBetweenDates(datePart: string, data1: DateValue, data2: DateValue): number | undefined {
  const seconds = inTown(data2).diff(inTown(data1)) / 1000
  if (datePart === vlDatePart.secondi) return Math.round(seconds)
  return datePart === vlDatePart.minuti ? Math.round(seconds / 60) : undefined
}

/** For example "3h 20min". Whole hours are only a number, unless `lblHours` is given. */
export function formatMinutes(
  vMin: number,
  mask: string = vlMinuteFormat.hmin,
  lblHours = false,
): string | number {
  const hours = Math.floor(vMin / 60)
  const minutes = Math.round((vMin / 60 - hours) * 60)
  const units = new Map<string, string>([
    [vlMinuteFormat.hmin, 'h'],
    [vlMinuteFormat.oremin, hours === 1 ? 'ora' : 'ore'],
  ])
  const unit = units.get(mask)
  if (unit === undefined) return hours
  if (minutes !== 0) return `${hours}${unit} ${minutes}min`
  return lblHours ? `${hours}${unit}` : hours
}

export function getAge(birthday: DateValue, today?: DateValue): number {
  return startOfDay(today).diff(startOfDay(birthday), 'years')
}
