// The customer's place, in an app for several towns. The phone remembers it for the next start.

import type { Collection, Session } from '../../runtime'
import type { Indirizzo } from '../ZOVIR/accounts/indirizzo'
import { Negozio } from '../ZOVIR/shops/negozio'

const COOKIE = 'objIndVyk'
const DAYS = 999

export function keepPlace(session: Session, place: Indirizzo): void {
  session.objIndirizzoPindaro = place
  session.setCookie(COOKIE, JSON.stringify(place), { exdays: DAYS })
}

/** All shops within the app's radius. Featured ones come first, and then the nearest. */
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
