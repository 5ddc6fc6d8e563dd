// Checks whether shops deliver to a place, by polygons or by a radius.

import { refusal } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import { getArrPolygon, getDistance, positionIsInside } from '../../library/positions'
import { inItalian } from '../../library/translation'

type Degrees = number | null

export interface Place {
  readonly Latitudine: Degrees
  readonly Longitudine: Degrees
}

export interface Zone {
  /** One corner on each line, as latitude and longitude. */
  readonly FileXml: string | null
}

/**
 * The distance in whole metres. A point without coordinates counts as 0° north, 0° east, which is far from every town.
 */
export function distanceBetween(from: Place, to: Place): number {
  return getDistance(from.Latitudine ?? 0, from.Longitudine ?? 0, to.Latitudine ?? 0, to.Longitudine ?? 0)
}

/** Whether the point lies in one of the zones. */
export function isInZone(zones: readonly Zone[], { Latitudine, Longitudine }: Place): boolean {
  const position = { latitude: Latitudine ?? 0, longitude: Longitudine ?? 0 }
  return zones.some(({ FileXml }) => FileXml && positionIsInside(position, getArrPolygon(FileXml)))
}

/** Where a tenant delivers. Its zones are used instead of its radius, which is in metres. */
export interface Territory extends Place {
  readonly Raggio: number | null
  readonly zones: readonly Zone[]
}

export const FUORI_ZONA_APP = {
  id: 'JRo8D7XyeobGkDTgl0OXTQ==',
  t: "L'app non è abilitata per consegnare nella tua zona",
}
const TROPPO_DISTANTE = {
  id: '/BZn9cRjCP/dCgyCMid1nw==',
  t: "L'indirizzo di consegna è troppo distante:<br>@dist mt.",
}
export const FUORI_ZONA_NEGOZIO = {
  id: 'V0YCPMnPC+xStaN0ZHEhaQ==',
  t: 'Il negozio non consegna nella tua zona',
}

/**
 * Whether both the tenant and the shop deliver to the place. A shop without zones delivers wherever the tenant does.
 */
export function checkDestination(
  place: Place,
  app: Territory,
  shopZones: readonly Zone[],
  translate = inItalian,
): Esito {
  // One turn around the earth is no distance, but no rider and no map knows such a place.
  if (Math.abs(place.Latitudine ?? 0) > 90 || Math.abs(place.Longitudine ?? 0) > 180)
    return refusal(translate(FUORI_ZONA_APP))
  if (app.zones.length > 0) {
    if (!isInZone(app.zones, place)) return refusal(translate(FUORI_ZONA_APP))
  } else {
    const dist = distanceBetween(app, place)
    if (dist > (app.Raggio ?? 0)) return refusal(translate(TROPPO_DISTANTE, { dist }))
  }
  if (shopZones.length > 0 && !isInZone(shopZones, place)) return refusal(translate(FUORI_ZONA_NEGOZIO))
  return { EsitoBool: true, Testo: '' }
}

/** A centre, and a radius in metres. */
export interface Circle {
  readonly Lat: number
  readonly Lng: number
  readonly Raggio: number
}

/** The shops within the radius, each with its distance. */
export function nearbyShops<Negozio extends Place>(
  shops: Iterable<Negozio>,
  { Lat, Lng, Raggio }: Circle,
): { negozio: Negozio; distance: number }[] {
  const centre = { Latitudine: Lat, Longitudine: Lng }
  return Array.from(shops, (negozio) => ({
    negozio,
    distance: distanceBetween(negozio, centre),
  })).filter(({ distance }) => distance < Raggio)
}
