/// <reference types="google.maps" />
// The maps service, as far as the app asks it for anything but a map. Answers are plain records.

import { plainText } from '../../../common/texts'
import type { Client } from '../../widget'
import { vendorScript } from '../kit/vendorScript'
import { placeOf } from './places'
import type { Place, Position } from './places'

export type Maps = typeof google.maps

/** A suggestion of the service for a text that somebody types. */
export interface Prediction {
  description: string
  place_id: string
  structured_formatting: { main_text: string; secondary_text: string }
}

export interface PredictionRequest {
  input: string
  /** Codes of the countries to search, "it". */
  componentRestrictions?: { country?: string | string[] }
  /** "address" excludes shops and sights. */
  types?: string[]
  location?: unknown
  radius?: number
}

export interface NearbyRequest {
  location: unknown
  /** In metres. */
  radius?: number
  type?: string
}

export interface NearbyPlace {
  name: string
  place_id: string
  vicinity: string
  types: string[]
  geometry: { location: Position }
}

const ADDRESSES = ['street_address', 'route', 'premise']
const NEARBY = 500
const READY = 'onMapsReady'

export async function loadMaps(client: Client): Promise<Maps> {
  const { mapsScriptUrl, gmapKey } = client.mainFrame.theme ?? {}
  const address = `${plainText(mapsScriptUrl ?? '')}?${plainText(gmapKey ?? '')}`
  await vendorScript(client, `${address}&libraries=places&v=quarterly&callback=${READY}`, awaitReady)
  return google.maps
}

function awaitReady(): Promise<void> {
  return new Promise((resolve, reject) => {
    // The service calls a function with this name when it doesn't know the key.
    const gm_authFailure = (): void => reject(new Error('The maps service refuses the key'))
    Object.assign(window, { [READY]: resolve, gm_authFailure })
  })
}

/** Looks up an address or a position. When nothing is found the list is empty. */
export async function geocode(maps: Maps, wanted: Place): Promise<google.maps.GeocoderResult[]> {
  const request = typeof wanted === 'string' ? { address: wanted } : { location: wanted }
  try {
    const { results } = await new maps.Geocoder().geocode(request)
    // The copy has positions as records with two numbers.
    return JSON.parse(JSON.stringify(results)) as google.maps.GeocoderResult[]
  } catch (error) {
    if (statusOf(error) === 'ZERO_RESULTS') return []
    throw error
  }
}

export function statusOf(error: unknown): unknown {
  return error instanceof Error && 'code' in error ? error.code : undefined
}

export async function predict(
  maps: Maps,
  { input, componentRestrictions, types, location, radius }: PredictionRequest,
): Promise<Prediction[]> {
  if (input.trim() === '') return []
  const country = componentRestrictions?.country
  const center = placeOf(location)
  const { suggestions } = await maps.places.AutocompleteSuggestion.fetchAutocompleteSuggestions({
    input,
    ...(country && { includedRegionCodes: [country].flat() }),
    ...(types?.includes('address') && { includedPrimaryTypes: ADDRESSES }),
    ...(typeof center === 'object' && { locationBias: { center, radius: radius ?? NEARBY } }),
  })
  return suggestions.flatMap(({ placePrediction }) => {
    if (!placePrediction) return []
    const { text, placeId, mainText, secondaryText } = placePrediction
    const parts = { main_text: mainText?.text ?? '', secondary_text: secondaryText?.text ?? '' }
    return [{ description: text.text, place_id: placeId, structured_formatting: parts }]
  })
}

export async function searchNearby(
  maps: Maps,
  { location, radius = NEARBY, type }: NearbyRequest,
): Promise<NearbyPlace[]> {
  const center = placeOf(location)
  if (typeof center !== 'object') return []
  const { places } = await maps.places.Place.searchNearby({
    fields: ['displayName', 'formattedAddress', 'location', 'types'],
    locationRestriction: { center, radius },
    ...(type && { includedPrimaryTypes: [type] }),
  })
  return places.map((place) => ({
    name: place.displayName ?? '',
    place_id: place.id,
    vicinity: place.formattedAddress ?? '',
    types: place.types ?? [],
    geometry: { location: place.location?.toJSON() ?? center },
  }))
}
