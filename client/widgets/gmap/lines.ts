// Lines on a map: those of the app, and the way from one place to another.

import { placeOf } from './places'
import type { Position } from './places'
import type { Maps } from './service'

export type LineOptions = Omit<google.maps.PolylineOptions, 'path'> & {
  id?: string
  /** The points of the line. Without them it is hidden. */
  path?: unknown[]
  /** Moves the map to show the whole line, or its points from the first number to the second. */
  setBounds?: boolean | [number, number]
}

interface Route extends Record<string, unknown> {
  origin?: unknown
  destination?: unknown
  waypoints?: { location: unknown; stopover?: boolean }[]
  travelMode?: google.maps.TravelMode
}

export interface RouteRequest extends Route {
  /** Draws the way. A record gives details of the drawing. */
  show?: boolean | google.maps.DirectionsRendererOptions
}

export class Lines {
  private readonly known = new Map<string, google.maps.Polyline>()
  private way: google.maps.DirectionsRenderer | undefined

  constructor(private readonly map: google.maps.Map) {}

  draw({ id, path = [], setBounds, ...options }: LineOptions): void {
    if (!id) return
    const points = path.map(placeOf).filter((place): place is Position => typeof place === 'object')
    const line = this.known.get(id) ?? new google.maps.Polyline()
    this.known.set(id, line)
    line.setOptions({ ...options, path: points, map: points.length > 0 ? this.map : null })
    if (!setBounds || points.length === 0) return
    const [from, to] = Array.isArray(setBounds) ? setBounds : [0, points.length]
    fit(this.map, points.slice(Math.max(from, 0), to + 1))
  }

  /** Draws the way in place of the last one. Without one, that is removed. */
  showWay(
    directions?: google.maps.DirectionsResult,
    options: google.maps.DirectionsRendererOptions = {},
  ): void {
    if (directions) this.way ??= new google.maps.DirectionsRenderer()
    this.way?.setMap(directions ? this.map : null)
    if (directions) this.way?.setOptions({ ...options, directions })
  }
}

export function findWay(maps: Maps, request: Route): Promise<google.maps.DirectionsResult> {
  return new maps.DirectionsService().route({
    ...request,
    origin: placeOf(request.origin) ?? '',
    destination: placeOf(request.destination) ?? '',
    travelMode: request.travelMode ?? maps.TravelMode.DRIVING,
    waypoints: (request.waypoints ?? []).map(({ location, ...others }) => ({
      ...others,
      location: placeOf(location) ?? '',
    })),
  })
}

/** Moves the map so that all places can be seen, but not nearer than `maxZoom`. */
export function fit(
  map: google.maps.Map,
  places: readonly (Position | google.maps.LatLng)[],
  maxZoom?: number,
): void {
  if (places.length === 0) return
  const bounds = new google.maps.LatLngBounds()
  for (const place of places) bounds.extend(place)
  if (maxZoom) widen(bounds, map.getDiv(), maxZoom)
  map.fitBounds(bounds, MARGIN)
}

/** Pixels that stay free at each side of what is fitted into the map. */
const MARGIN = 45

/** Adds what surrounds the places, nearly as much as the map shows of it at this zoom. */
function widen(
  bounds: google.maps.LatLngBounds,
  { clientWidth, clientHeight }: HTMLElement,
  zoom: number,
): void {
  const { lat, lng } = bounds.getCenter().toJSON()
  // At the equator. Elsewhere a pixel has fewer of latitude.
  const degreesPerPixel = 360 / (256 * 2 ** zoom)
  const [east = 0, north = 0] = [clientWidth, clientHeight].map(
    (size) => 0.45 * (size - 2 * MARGIN) * degreesPerPixel,
  )
  const up = north * Math.cos((lat * Math.PI) / 180)
  for (const side of [-1, 1]) bounds.extend({ lat: lat + side * up, lng: lng + side * east })
}
