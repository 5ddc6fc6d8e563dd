// Places as the application side names them, in any of several forms.

import { isRecord } from '../../../common/values'

export interface Position {
  lat: number
  lng: number
}

/** A position, or the text of an address. */
export type Place = Position | string

/** Nothing at all means where the equator meets the first meridian; a text may hold a position as JSON. */
export function placeOf(given: unknown): Place | undefined {
  if (given === undefined || given === null || given === '') return { lat: 0, lng: 0 }
  if (typeof given === 'string') return positionIn(parsed(given)) ?? given
  return positionIn(given)
}

function positionIn(given: unknown): Position | undefined {
  if (!isRecord(given)) return undefined
  if (isRecord(given.latLng)) return positionIn(given.latLng)
  const lat = Number(given.lat ?? given.latitude)
  const lng = Number(given.lng ?? given.longitude)
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat, lng } : undefined
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
