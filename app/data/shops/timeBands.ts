// The time bands in which a shop delivers. Orders of today can't choose a band that has already begun.

import type { Moment } from '../../../common/moment'
import { inTown, isSameDay, minuteOfDay, startOfDay } from '../../library/dates'
import type { DateValue } from '../../library/dates'

/** An active band of the app on a weekday on which the shop delivers in it. Sunday is 0. */
export interface ServedBand {
  readonly Giorno: number | null
  readonly Dalle: Date | null
  readonly Alle: Date | null
}

export interface NextBand<Fascia extends ServedBand = ServedBand> {
  readonly band: Fascia
  readonly date: Moment
}

/** How many days the search for the next band covers, beginning with today. */
const DAYS_AHEAD = 7

/** The bands of a day, the earliest first. `now`: when the day is today, leaves out bands that have begun. */
export function bandsOfDay<Fascia extends ServedBand>(
  bands: readonly Fascia[],
  weekday: number,
  now?: DateValue,
): Fascia[] {
  return bands
    .filter((band) => band.Giorno === weekday && (now === undefined || !hasBegun(band, now)))
    .toSorted((a, b) => startOf(a) - startOf(b))
}

/** A band that begins in this minute has begun. */
export function hasBegun(band: Pick<ServedBand, 'Dalle'>, now: DateValue = Date.now()): boolean {
  return startOf(band) <= minuteOfDay(now)
}

function startOf({ Dalle }: Pick<ServedBand, 'Dalle'>): number {
  return Dalle ? minuteOfDay(Dalle) : 0
}

/** The bands of that day for an order that is placed now. */
export function orderableBands<Fascia extends ServedBand>(
  bands: readonly Fascia[],
  date: DateValue,
  now: DateValue = Date.now(),
): Fascia[] {
  const day = startOfDay(date)
  if (day.isBefore(startOfDay(now))) return []
  return bandsOfDay(bands, day.day(), isSameDay(day, now) ? now : undefined)
}

/** The next band in which the shop delivers, and its day. `isClosed`: whether the shop is closed on a day. */
export function nextBand<Fascia extends ServedBand>(
  bands: readonly Fascia[],
  now: DateValue = Date.now(),
  isClosed: (date: Moment) => boolean = () => false,
): NextBand<Fascia> | undefined {
  for (let days = 0; days < DAYS_AHEAD; days++) {
    const date = startOfDay(now).add(days, 'days')
    const [band] = isClosed(date) ? [] : orderableBands(bands, date, now)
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
