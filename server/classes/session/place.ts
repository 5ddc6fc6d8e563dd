// Where the customer is, in an app for the shops of several towns. The phone keeps it for the next start.

import type { Collection, Session } from '../../runtime'
import type { Indirizzo } from '../ZOVIR/accounts/indirizzo'
import { Negozio } from '../ZOVIR/shops/negozio'

const COOKIE = 'objIndVyk'
const DAYS = 999

export function keepPlace(session: Session, place: Indirizzo): void {
  session.objIndirizzoPindaro = place
  session.setCookie(COOKIE, JSON.stringify(place), { exdays: DAYS })
}

/** As far away as the app reaches: the featured ones first, then the nearest. */
export async function shopsAround(session: Session): Promise<Collection<Negozio>> {
  const { appAttiva, objIndirizzoPindaro: place } = session
  const shops = await Negozio.getNegoziSub(session, {
    IDApp: appAttiva!.Codice!,
    Raggio: appAttiva!.Raggio ?? 0,
    Lat: place?.Latitudine ?? Number.NaN,
    Lng: place?.Longitudine ?? Number.NaN,
  })
  shops.orderBy = 'Evidenza desc, Distanza'
  return shops
}
