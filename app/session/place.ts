// The customer's place, in an app for several towns. The phone remembers it for the next start.

import type { Collection, Session } from '../../runtime'
import type { Indirizzo } from '../data/accounts/indirizzo'
import { Negozio } from '../data/shops/negozio'
import type { Circle } from '../data/shops/zones'

const COOKIE = 'objIndVyk'
const DAYS = 999

export function keepPlace(session: Session, place: Indirizzo): void {
  session.objIndirizzoPindaro = place
  session.setCookie(COOKIE, JSON.stringify(place), { exdays: DAYS })
}

/** The surroundings of the customer's place in which the app shows shops. */
export function surroundings({ appAttiva, objIndirizzoPindaro: place }: Session): Circle {
  return {
    Raggio: appAttiva?.Raggio ?? 0,
    Lat: place?.Latitudine ?? Number.NaN,
    Lng: place?.Longitudine ?? Number.NaN,
  }
}

/** All shops within the app's radius. Featured ones come first, and then the nearest. */
export async function shopsAround(session: Session): Promise<Collection<Negozio>> {
  const IDApp = session.appAttiva!.Codice!
  const shops = await Negozio.getNegoziSub(session, { IDApp, ...surroundings(session) })
  shops.orderBy = 'Evidenza desc, Distanza'
  return shops
}
