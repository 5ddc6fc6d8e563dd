// Points on the map: how far apart they are, and whether they lie inside a zone.

const RADIANS = Math.PI / 180
/** Of the earth, in metres. */
const DIAMETER = 12_742_000

export interface Position {
  readonly latitude: number
  readonly longitude: number
}

/** Latitude and longitude of each corner. The last one joins the first. */
export type Polygon = readonly (readonly [latitude: number, longitude: number])[]

/** Whole metres as the crow flies, rounded down. */
export function getDistance(lat1: number, lon1: number, lat2: number, lon2: number): number {
  const [heightOfLatitudes, heightOfLongitudes] = [lat2 - lat1, lon2 - lon1].map(
    (degrees) => (1 - Math.cos(degrees * RADIANS)) / 2,
  )
  const shrink = Math.cos(lat1 * RADIANS) * Math.cos(lat2 * RADIANS)
  const chord = heightOfLatitudes! + shrink * heightOfLongitudes!
  return Math.floor(DIAMETER * Math.asin(Math.sqrt(chord)))
}

/** Counts the edges that a way north crosses. Of a border only the southern and western sides belong to the zone. */
export function positionIsInside({ latitude, longitude }: Position, arPolygon: Polygon): boolean {
  const crossed = arPolygon.filter(([latA, lonA], index) => {
    const [latB, lonB] = arPolygon.at(index - 1)!
    if (lonA > longitude === lonB > longitude) return false
    return latitude < ((latB - latA) * (longitude - lonA)) / (lonB - lonA) + latA
  })
  return crossed.length % 2 === 1
}

/** Reads a zone's text, which has latitude and longitude of a corner in each line. Lines of anything else are skipped. */
export function getArrPolygon(txt: string): Polygon {
  return txt
    .split(/\r?\n/)
    .map((line) => line.split(',').map(Number))
    .filter(([latitude]) => latitude)
    .map(([latitude, longitude = NaN]) => [latitude!, longitude])
}

/** Address suggestions of the map as items of a picker. */
export function getAddressList(
  suggestions: readonly { readonly description: string }[] | null | undefined,
): { v: string; n: string }[] {
  return (suggestions ?? []).map(({ description }) => ({ v: description, n: description }))
}
