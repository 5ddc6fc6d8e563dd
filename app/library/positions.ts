// Calculates distances between points on the map, and whether a point is inside a zone.

const RADIANS = Math.PI / 180
/** The earth's diameter in metres. */
const DIAMETER = 12_742_000

export interface Position {
  readonly latitude: number
  readonly longitude: number
}

/** Latitude and longitude of each corner. The last corner is connected to the first. */
export type Polygon = readonly (readonly [latitude: number, longitude: number])[]

/** The direct distance in whole metres, rounded down. */
export function getDistance(lat1: number, lon1: number, lat2: number, lon2: number): number {
  const [heightOfLatitudes, heightOfLongitudes] = [lat2 - lat1, lon2 - lon1].map(
    (degrees) => (1 - Math.cos(degrees * RADIANS)) / 2,
  )
  const shrink = Math.cos(lat1 * RADIANS) * Math.cos(lat2 * RADIANS)
  const chord = heightOfLatitudes! + shrink * heightOfLongitudes!
  return Math.floor(DIAMETER * Math.asin(Math.sqrt(chord)))
}

/**
 * Counts the edges on the way north from the point. A point on the southern or western border is inside, and one on the
 * other borders isn't.
 */
export function positionIsInside({ latitude, longitude }: Position, arPolygon: Polygon): boolean {
  const crossed = arPolygon.filter(([latA, lonA], index) => {
    const [latB, lonB] = arPolygon.at(index - 1)!
    if (lonA > longitude === lonB > longitude) return false
    return latitude < ((latB - latA) * (longitude - lonA)) / (lonB - lonA) + latA
  })
  return crossed.length % 2 === 1
}

/** Reads the text of a zone. Each line has the latitude and longitude of a corner. Other lines are skipped. */
export function getArrPolygon(txt: string): Polygon {
  return txt
    .split(/\r?\n/)
    .map((line) => line.split(',').map(Number))
    .filter(([latitude]) => latitude)
    .map(([latitude, longitude = NaN]) => [latitude!, longitude])
}

/** The map's suggestions of addresses, as items of a picker. */
export function getAddressList(
  suggestions: readonly { readonly description: string }[] | null | undefined,
): { v: string; n: string }[] {
  return (suggestions ?? []).map(({ description }) => ({ v: description, n: description }))
}
