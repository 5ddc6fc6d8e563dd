// On which days a shop delivers.

import type { Moment } from '../../../../common/moment'
import type { Session } from '../../../../runtime'
import { startOfDay } from '../../../library/dates'
import { closureOn } from '../../../data/shops/chiusuraNegozio'
import type { VFasceOrarie } from '../../../data/shops/fasciaOraria'
import { Negozio } from '../../../data/shops/negozio'

/** Days after which nobody looks for a delivery any more. */
const FARTHEST = 60

/** The time bands that can still be chosen on that day. */
export async function bandsOn(
  session: Session,
  shop: Negozio,
  day: Moment,
): Promise<readonly VFasceOrarie[]> {
  const [closure, bands] = await Promise.all([closureOn(session, shop, day), servedOn(session, shop, day)])
  return closure ? [] : bands
}

/** Without regard to closures. */
async function servedOn(session: Session, shop: Negozio, day: Moment): Promise<readonly VFasceOrarie[]> {
  const isToday = day.isSame(startOfDay(), 'day')
  return [...(await Negozio.getCollFasceOrarie(session, shop.Codice!, day.day(), isToday))]
}

/** The first later day on which the shop delivers. */
export async function nextDayAfter(
  session: Session,
  shop: Negozio,
  day: Moment,
): Promise<Moment | undefined> {
  const idle = new Set<number>()
  for (let days = 1; days <= FARTHEST && idle.size < 7; days++) {
    const later = day.clone().add(days, 'days')
    if (idle.has(later.day()) || (await closureOn(session, shop, later))) continue
    if ((await servedOn(session, shop, later)).length > 0) return later
    idle.add(later.day())
  }
  return undefined
}
