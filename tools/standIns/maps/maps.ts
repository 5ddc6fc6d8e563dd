// The stand-in for the maps service. It only knows the invented town.

import { namesTown, nearestAddress, searchAddresses } from './addresses'
import type { Address } from './addresses'
import { TOWN } from './streets'
import type { GeocoderAnswer, GeocoderComponent, GeocoderResult, Prediction } from './search'
import { pageScript } from '../pageScript'
import { StandIn } from '../standIn'
import type { ServiceResponse } from '../standIn'

const MOST_PREDICTIONS = 5
/**
 * Sent in place of the script when the key is unknown. The page need not define gm_authFailure,
 * hence the optional call.
 */
const AUTHENTICATION_FAILURE = `console.error('Google Maps JavaScript API error: InvalidKeyMapError')
window.gm_authFailure?.()`

/**
 * The returned service still has to be started. Its paths under /page/ match the script's
 * requests, which are resolved against the script's own address: "geocode" becomes /page/geocode.
 */
export function mapsService(keys: readonly string[]): StandIn {
  const script = pageScript(new URL('page.ts', import.meta.url))
  return new StandIn(({ path, query }) => {
    const isKnown = keys.includes(query.get('key') ?? '')
    switch (path) {
      case '/page/script.js':
        // The status is 200 even for a refusal, because a browser doesn't run a script that
        // arrives with an error status.
        return isKnown ? script() : { status: 200, headers: SCRIPT, body: AUTHENTICATION_FAILURE }
      case '/page/geocode':
        return answer(isKnown ? geocode(query) : { status: 'REQUEST_DENIED', results: [] })
      case '/page/autocomplete':
        // Unlike a refused geocode, which is a normal answer with its own status, this makes the
        // script's request throw. The header lets the page read the 403.
        return isKnown ? answer(predictions(query)) : { status: 403, headers: OPEN }
      default:
        return { status: 404 }
    }
  })
}

/** The pages that use the service always belong to another site. */
const OPEN = { 'access-control-allow-origin': '*' }
const SCRIPT = { 'content-type': 'text/javascript', ...OPEN }

function answer(body: object): ServiceResponse {
  return { status: 200, headers: OPEN, body }
}

function geocode(query: URLSearchParams): GeocoderAnswer {
  const results = resultsOf(query)
  return { status: results.length > 0 ? 'OK' : 'ZERO_RESULTS', results }
}

/**
 * A position wins over a place id, and that over an address. "44.5,10.5" becomes [44.5, 10.5] and
 * gives the nearest address followed by the town.
 */
function resultsOf(query: URLSearchParams): GeocoderResult[] {
  const position = query.get('latlng')?.split(',').map(Number)
  if (position) {
    const address = nearestAddress({ lat: position[0]!, lng: position[1]! })
    return address ? [addressResult(address), townResult()] : []
  }
  const place = query.get('place_id')
  // A place id is just the encoded text of an address or the town, so it is decoded and searched
  // like typed text. What idOf encodes must therefore stay findable by this search.
  const text = place ? Buffer.from(place, 'base64url').toString() : (query.get('address') ?? '')
  return namesTown(text) ? [townResult()] : searchAddresses(text).slice(0, 1).map(addressResult)
}

function predictions(query: URLSearchParams): Prediction[] {
  // Without "it" among the regions there are no predictions; the comparison is exact, so "IT"
  // doesn't count.
  if (!query.get('regions')?.split(',').includes('it')) return []
  return searchAddresses(query.get('input') ?? '')
    .slice(0, MOST_PREDICTIONS)
    .map((address) => {
      // For Via Roma 12 the parts are "Via Roma, 12" and "Borgochiaro BC, Italia". The postal code
      // appears only in geocoder results.
      const [mainText, secondaryText] = [lineOf(address), `${TOWN.name} ${TOWN.province}, Italia`]
      return { place: idOf(mainText), text: `${mainText}, ${secondaryText}`, mainText, secondaryText }
    })
}

/**
 * An address without a number stands for the whole street: it loses the number component and
 * becomes a "route" instead of a "street_address".
 */
function addressResult(address: Address): GeocoderResult {
  const { street, number, position } = address
  return {
    address_components: [
      ...(number ? [component(String(number), 'street_number')] : []),
      component(street.name, 'route'),
      ...townComponents(),
      component(TOWN.postalCode, 'postal_code'),
    ],
    formatted_address: `${lineOf(address)}, ${TOWN.postalCode} ${TOWN.name} ${TOWN.province}, Italia`,
    geometry: { location: position, location_type: number ? 'ROOFTOP' : 'GEOMETRIC_CENTER' },
    place_id: idOf(lineOf(address)),
    types: [number ? 'street_address' : 'route'],
  }
}

function townResult(): GeocoderResult {
  return {
    address_components: townComponents(),
    formatted_address: `${TOWN.name} ${TOWN.province}, Italia`,
    geometry: { location: TOWN.centre, location_type: 'APPROXIMATE' },
    place_id: idOf(TOWN.name),
    types: ['locality', 'political'],
  }
}

function townComponents(): GeocoderComponent[] {
  return [
    component(TOWN.name, 'locality', 'political'),
    component(TOWN.name, 'administrative_area_level_3', 'political'),
    {
      ...component(TOWN.province, 'administrative_area_level_2', 'political'),
      long_name: `Provincia di ${TOWN.name}`,
    },
    { ...component('IT', 'country', 'political'), long_name: 'Italia' },
  ]
}

/**
 * Both names are equal here; callers that need another long name override it after the spread.
 */
function component(name: string, ...types: string[]): GeocoderComponent {
  return { long_name: name, short_name: name, types }
}

function lineOf({ street, number }: Address): string {
  return number ? `${street.name}, ${number}` : street.name
}

function idOf(text: string): string {
  return Buffer.from(text).toString('base64url')
}
