// The time bands in which a shop delivers. Orders of today can't choose a band that has already begun.

import type { Moment } from '../../../common/moment'
import { inTown, isSameDay, minuteOfDay, startOfDay } from '../../library/dates'
import type { DateValue } from '../../library/dates'

/** When an active band of the app begins, on a weekday on which the shop delivers in it. Sunday is 0. */
export interface DayBand {
  readonly Giorno: number | null
  readonly Dalle: Date | null
}

export interface ServedBand extends DayBand {
  readonly Alle: Date | null
}

export interface NextBand<Fascia extends DayBand = DayBand> {
  readonly band: Fascia
  readonly date: Moment
}

/** How many days the search for the next band covers, beginning with today. */
const DAYS_AHEAD = 7

/** The bands of a day, the earliest first. `now`: when the day is today, leaves out bands that have begun. */
export function bandsOfDay<Fascia extends DayBand>(
  bands: readonly Fascia[],
  weekday: number,
  now?: DateValue,
): Fascia[] {
  return bands
    .filter((band) => band.Giorno === weekday && (now === undefined || !hasBegun(band, now)))
    .toSorted((a, b) => startOf(a) - startOf(b))
}

/** A band that begins in this minute has begun. */
export function hasBegun(band: Pick<DayBand, 'Dalle'>, now: DateValue = Date.now()): boolean {
  return startOf(band) <= minuteOfDay(now)
}

function startOf({ Dalle }: Pick<DayBand, 'Dalle'>): number {
  return Dalle ? minuteOfDay(Dalle) : 0
}

/** The bands of that day for an order that is placed now. */
export function orderableBands<Fascia extends DayBand>(
  bands: readonly Fascia[],
  date: DateValue,
  now: DateValue = Date.now(),
): Fascia[] {
  const day = startOfDay(date)
  if (day.isBefore(startOfDay(now))) return []
  return bandsOfDay(bands, day.day(), isSameDay(day, now) ? now : undefined)
}

/** Today and the days after it in which the search for the next band looks. */
export function nextDays(now: DateValue): Moment[] {
  const today = startOfDay(now)
  return Array.from({ length: DAYS_AHEAD }, (_day, days) => today.clone().add(days, 'days'))
}

/** The next band in which the shop delivers, and its day. `isClosed`: whether the shop is closed on a day. */
export function nextBand<Fascia extends DayBand>(
  bands: readonly Fascia[],
  now: DateValue = Date.now(),
  isClosed: (date: Moment) => boolean = () => false,
  days: readonly Moment[] = nextDays(now),
): NextBand<Fascia> | undefined {
  for (const date of days) {
    const [band] = isClosed(date) ? [] : bandsOfDay(bands, date.day(), date === days[0] ? now : undefined)
    if (band) return { band, date }
  }
  return undefined
}

/** Whether a band is running at this moment. */
export function deliversNow(bands: readonly ServedBand[], now: DateValue = Date.now()): boolean {
  const [today, minute] = [inTown(now).day(), minuteOfDay(now)]
  return bands.some(
    ({ Giorno, Dalle, Alle }) =>
      Giorno === today && Dalle && Alle && minuteOfDay(Dalle) < minute && minute < minuteOfDay(Alle),
  )
}
