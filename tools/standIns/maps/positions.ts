// Positions and bounds, with the same functions as in the maps service's script.

export interface LatLngLiteral {
  lat: number
  lng: number
}

export class LatLng {
  private readonly point: LatLngLiteral

  constructor(lat: number | LatLngLiteral | LatLng, lng?: number) {
    // A number as latitude without a longitude gives NaN and is refused by the check below.
    const point = typeof lat === 'number' ? { lat, lng: Number(lng) } : toLiteral(lat)
    if (!Number.isFinite(point.lat) || !Number.isFinite(point.lng))
      throw new TypeError('InvalidValueError: not a LatLng or LatLngLiteral with finite coordinates')
    // The latitude is limited to the poles but the longitude isn't wrapped: 95, 370 becomes 90,
    // 370.
    this.point = { lat: Math.max(-90, Math.min(90, point.lat)), lng: point.lng }
  }

  lat(): number {
    return this.point.lat
  }

  lng(): number {
    return this.point.lng
  }

  equals(other: LatLng | LatLngLiteral | null): boolean {
    if (!other) return false
    const { lat, lng } = toLiteral(other)
    // The tolerance hides rounding errors. Longitudes are compared as plain numbers, so 180 and
    // -180 differ.
    return Math.abs(lat - this.point.lat) < 1e-9 && Math.abs(lng - this.point.lng) < 1e-9
  }

  toJSON(): LatLngLiteral {
    return { ...this.point }
  }

  toString(): string {
    return `(${this.point.lat}, ${this.point.lng})`
  }
}

export function toLiteral(position: LatLng | LatLngLiteral): LatLngLiteral {
  // In a LatLng, lat and lng are methods, so its numbers come from toJSON. Both branches return a
  // new object, which later changes to the argument don't affect.
  return position instanceof LatLng ? position.toJSON() : { lat: position.lat, lng: position.lng }
}

export class LatLngBounds {
  private points: LatLngLiteral[] = []

  constructor(southWest?: LatLng | LatLngLiteral, northEast?: LatLng | LatLngLiteral) {
    // The corners are simply two points, so their order doesn't matter.
    for (const corner of [southWest, northEast]) if (corner) this.extend(corner)
  }

  extend(position: LatLng | LatLngLiteral): this {
    this.points.push(toLiteral(position))
    return this
  }

  isEmpty(): boolean {
    return this.points.length === 0
  }

  /**
   * The corners are calculated from all points at each call. Check isEmpty first: without points
   * Math.min gives Infinity, which LatLng refuses with a TypeError.
   */
  getSouthWest(): LatLng {
    return new LatLng(
      Math.min(...this.points.map(({ lat }) => lat)),
      Math.min(...this.points.map(({ lng }) => lng)),
    )
  }

  getNorthEast(): LatLng {
    return new LatLng(
      Math.max(...this.points.map(({ lat }) => lat)),
      Math.max(...this.points.map(({ lng }) => lng)),
    )
  }

  getCenter(): LatLng {
    const [southWest, northEast] = [this.getSouthWest(), this.getNorthEast()]
    // Corners at 44, 10 and 45, 12 give the centre 44.5, 11.
    return new LatLng((southWest.lat() + northEast.lat()) / 2, (southWest.lng() + northEast.lng()) / 2)
  }

  contains(position: LatLng | LatLngLiteral): boolean {
    const { lat, lng } = toLiteral(position)
    const [southWest, northEast] = [this.getSouthWest(), this.getNorthEast()]
    // Points on the edge count as inside.
    return (
      lat >= southWest.lat() && lat <= northEast.lat() && lng >= southWest.lng() && lng <= northEast.lng()
    )
  }
}
