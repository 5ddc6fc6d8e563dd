// In which time bands a shop delivers. A band that has begun is over for orders of today.

import type { Moment } from '../../../../common/moment'
import { inTown, isSameDay, minuteOfDay, startOfDay } from '../../library/dates'
import type { DateValue } from '../../library/dates'

/** An active band of the app that a shop serves on a day of the week, 0 for Sunday. */
export interface FasciaServita {
  readonly Giorno: number | null
  readonly Dalle: Date | null
  readonly Alle: Date | null
}

export interface ProssimaFascia<Fascia extends FasciaServita = FasciaServita> {
  readonly fascia: Fascia
  readonly data: Moment
}

/** Days that are looked ahead, today among them. */
const DAYS_AHEAD = 7

/** The earliest first. `now`: nothing, or the moment when the bands of that very day are asked for. */
export function fasceDelGiorno<Fascia extends FasciaServita>(
  fasce: readonly Fascia[],
  giorno: number,
  now?: DateValue,
): Fascia[] {
  return fasce
    .filter((fascia) => fascia.Giorno === giorno && (now === undefined || !iniziata(fascia, now)))
    .toSorted((a, b) => startOf(a) - startOf(b))
}

/** One that begins in this very minute has begun. */
export function iniziata(fascia: Pick<FasciaServita, 'Dalle'>, now: DateValue = Date.now()): boolean {
  return startOf(fascia) <= minuteOfDay(now)
}

function startOf({ Dalle }: Pick<FasciaServita, 'Dalle'>): number {
  return Dalle ? minuteOfDay(Dalle) : 0
}

/** The bands in which something ordered now can be delivered on that day. */
export function fasceOrdinabili<Fascia extends FasciaServita>(
  fasce: readonly Fascia[],
  data: DateValue,
  now: DateValue = Date.now(),
): Fascia[] {
  const day = startOfDay(data)
  if (day.isBefore(startOfDay(now))) return []
  return fasceDelGiorno(fasce, day.day(), isSameDay(day, now) ? now : undefined)
}

/** The next band in which the shop delivers, and its day. */
export function prossimaFascia<Fascia extends FasciaServita>(
  fasce: readonly Fascia[],
  now: DateValue = Date.now(),
): ProssimaFascia<Fascia> | undefined {
  for (let days = 0; days < DAYS_AHEAD; days++) {
    const data = startOfDay(now).add(days, 'days')
    const [fascia] = fasceOrdinabili(fasce, data, now)
    if (fascia) return { fascia, data }
  }
  return undefined
}

/** Whether the shop is delivering at this moment. */
export function consegnaAdesso(fasce: readonly FasciaServita[], now: DateValue = Date.now()): boolean {
  const [today, minute] = [inTown(now).day(), minuteOfDay(now)]
  return fasce.some(
    ({ Giorno, Dalle, Alle }) =>
      Giorno === today && Dalle && Alle && minuteOfDay(Dalle) < minute && minute < minuteOfDay(Alle),
  )
}
