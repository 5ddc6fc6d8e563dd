// Reads places, which the application side writes in several forms.

import { isRecord, parseJson } from '../../../common/values'

export interface Position {
  lat: number
  lng: number
}

/** A position, or the text of an address. */
export type Place = Position | string

/** A text can hold a position as JSON. Without any place it is 0° north, 0° east. */
export function placeOf(given: unknown): Place | undefined {
  if (given === undefined || given === null || given === '') return { lat: 0, lng: 0 }
  if (typeof given === 'string') return positionIn(parseJson(given)) ?? given
  return positionIn(given)
}

function positionIn(given: unknown): Position | undefined {
  if (!isRecord(given)) return undefined
  if (isRecord(given.latLng)) return positionIn(given.latLng)
  const lat = Number(given.lat ?? given.latitude)
  const lng = Number(given.lng ?? given.longitude)
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat, lng } : undefined
}
