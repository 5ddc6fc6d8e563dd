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
  readonly fascia: Fascia
  readonly data: Moment
}

/** How many days the search for the next band covers, beginning with today. */
const DAYS_AHEAD = 7

/** The bands of a day, the earliest first. `now`: when the day is today, leaves out bands that have begun. */
export function bandsOfDay<Fascia extends ServedBand>(
  fasce: readonly Fascia[],
  giorno: number,
  now?: DateValue,
): Fascia[] {
  return fasce
    .filter((fascia) => fascia.Giorno === giorno && (now === undefined || !hasBegun(fascia, now)))
    .toSorted((a, b) => startOf(a) - startOf(b))
}

/** A band that begins in this minute has begun. */
export function hasBegun(fascia: Pick<ServedBand, 'Dalle'>, now: DateValue = Date.now()): boolean {
  return startOf(fascia) <= minuteOfDay(now)
}

function startOf({ Dalle }: Pick<ServedBand, 'Dalle'>): number {
  return Dalle ? minuteOfDay(Dalle) : 0
}

/** The bands of that day for an order that is placed now. */
export function orderableBands<Fascia extends ServedBand>(
  fasce: readonly Fascia[],
  data: DateValue,
  now: DateValue = Date.now(),
): Fascia[] {
  const day = startOfDay(data)
  if (day.isBefore(startOfDay(now))) return []
  return bandsOfDay(fasce, day.day(), isSameDay(day, now) ? now : undefined)
}

/** The next band in which the shop delivers, and its day. `isChiuso`: whether the shop is closed on a day. */
export function nextBand<Fascia extends ServedBand>(
  fasce: readonly Fascia[],
  now: DateValue = Date.now(),
  isChiuso: (data: Moment) => boolean = () => false,
): NextBand<Fascia> | undefined {
  for (let days = 0; days < DAYS_AHEAD; days++) {
    const data = startOfDay(now).add(days, 'days')
    const [fascia] = isChiuso(data) ? [] : orderableBands(fasce, data, now)
    if (fascia) return { fascia, data }
  }
  return undefined
}

/** Whether a band is running at this moment. */
export function deliversNow(fasce: readonly ServedBand[], now: DateValue = Date.now()): boolean {
  const [today, minute] = [inTown(now).day(), minuteOfDay(now)]
  return fasce.some(
    ({ Giorno, Dalle, Alle }) =>
      Giorno === today && Dalle && Alle && minuteOfDay(Dalle) < minute && minute < minuteOfDay(Alle),
  )
}
