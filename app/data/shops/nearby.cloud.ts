// Finds the shops around a point.

import { asRecord, isRecord } from '../../../common/values'
import { Collection, op, value } from '../../../runtime'
import type { Session } from '../../../runtime'
import { readNumber, readText } from '../../library/sent'
import { loadSelected, narrowed } from '../base/queries'
import { Negozio } from './negozio'
import { shopsQuery } from './negozioQueries'
import { nearbyShops } from './zones'
import type { Circle } from './zones'

/** The active shops of an app around a point, each with its distance. */
export async function getNegoziSub(session: Session, objFilter: unknown): Promise<Collection<Negozio>> {
  const IDApp = isRecord(objFilter) ? readText(objFilter.IDApp) : ''
  const { shop, query } = shopsQuery()
  const where = [op('=', shop.IDApp, value(IDApp)), op('=', shop.Attivo, value(true))]
  return inCircle(session, await loadSelected(session, Negozio, narrowed(query, { where })), objFilter)
}

/** `objFilter`: the centre and the radius, as a phone has sent them. Without them no shop is near. */
export function inCircle(
  session: Session,
  found: Collection<Negozio>,
  objFilter: unknown,
): Collection<Negozio> {
  const vicini = new Collection<Negozio>(session, Negozio)
  for (const { negozio, distance } of nearbyShops(found, readCircle(objFilter))) {
    negozio.assignValue('Distanza', distance)
    vicini.add(negozio)
  }
  return vicini
}

function readCircle(sent: unknown): Circle {
  const { Lat, Lng, Raggio } = asRecord(sent)
  const read = (number: unknown): number => readNumber(number) ?? Number.NaN
  return { Lat: read(Lat), Lng: read(Lng), Raggio: read(Raggio) }
}
