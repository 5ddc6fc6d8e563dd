// The search for addresses. The script sends it to the service.

import { LatLng, toLiteral } from './positions'
import type { LatLngLiteral } from './positions'

export interface GeocoderComponent {
  long_name: string
  short_name: string
  types: string[]
}

/**
 * The form in which the service sends a result as JSON. Its location is a plain literal until
 * searchClasses wraps it.
 */
export interface GeocoderResult {
  address_components: GeocoderComponent[]
  formatted_address: string
  geometry: { location: LatLngLiteral; location_type: string }
  place_id: string
  types: string[]
  partial_match?: boolean
}

export interface GeocoderAnswer {
  status: string
  results: GeocoderResult[]
}

/**
 * "place" holds the place id, which toPlace passes on; "text" is the main and the secondary text
 * joined by a comma.
 */
export interface Prediction {
  place: string
  text: string
  mainText: string
  secondaryText: string
}

type Ask = <Answer>(path: string, query: Record<string, string>) => Promise<Answer>

/** The script's classes for searches. `ask`: sends a question to the service. */
export function searchClasses(ask: Ask) {
  // Geocoder and Place share this step. JSON can't carry a LatLng, so one is made for each result,
  // whatever the status.
  const geocode = async (query: Record<string, string>) => {
    const { status, results } = await ask<GeocoderAnswer>('geocode', query)
    const placed = results.map((result) => ({
      ...result,
      geometry: { ...result.geometry, location: new LatLng(result.geometry.location) },
    }))
    return { status, results: placed }
  }

  class Geocoder {
    /** When there is no result, this rejects and also tells the callback. */
    async geocode(
      request: { address?: string; location?: LatLng | LatLngLiteral; placeId?: string },
      callback?: (results: unknown[] | null, status: string) => void,
    ): Promise<{ results: unknown[] }> {
      const { status, results } = await geocode(queryOf(request))
      // The callback hears of the outcome before the promise settles. If the request itself fails,
      // the line above throws and the callback isn't called.
      callback?.(status === 'OK' ? results : null, status)
      if (status === 'OK') return { results }
      // Callers tell the cases apart by "code", for example ZERO_RESULTS for an address outside
      // the town.
      throw Object.assign(
        new Error(`GEOCODER_GEOCODE: ${status}: The request was refused or has no result.`),
        { code: status },
      )
    }
  }

  // Starts with nothing but an id; the other properties stay undefined until fetchFields has asked
  // the service for them.
  class Place {
    addressComponents: { longText: string; shortText: string; types: string[] }[] | undefined
    formattedAddress: string | undefined
    location: LatLng | undefined

    constructor(readonly options: { id: string }) {}

    get id(): string {
      return this.options.id
    }

    async fetchFields({ fields }: { fields: string[] }): Promise<{ place: Place }> {
      const { results } = await geocode({ place_id: this.id })
      const [result] = results
      if (!result) throw new Error('NOT_FOUND')
      const found = {
        addressComponents: result.address_components.map(({ long_name, short_name, types }) => ({
          longText: long_name,
          shortText: short_name,
          types,
        })),
        formattedAddress: result.formatted_address,
        location: result.geometry.location,
      }
      // Only the requested fields are copied, and unknown names are ignored. Asking for
      // ['location'] leaves formattedAddress as it was.
      Object.assign(this, Object.fromEntries(Object.entries(found).filter(([name]) => fields.includes(name))))
      return { place: this }
    }
  }

  const AutocompleteSuggestion = {
    async fetchAutocompleteSuggestions({
      input,
      includedRegionCodes = ['it'],
    }: {
      input: string
      includedRegionCodes?: string[]
    }) {
      // Empty input rejects the promise before anything is sent.
      if (!input) throw new Error('INVALID_ARGUMENT: Request contains an invalid argument: input')
      const predictions = await ask<Prediction[]>('autocomplete', {
        input,
        regions: includedRegionCodes.join(','),
      })
      return {
        suggestions: predictions.map(({ place, text, mainText, secondaryText }) => ({
          placePrediction: {
            placeId: place,
            text: formattable(text),
            mainText: formattable(mainText),
            secondaryText: formattable(secondaryText),
            // Makes no request yet; the details come with fetchFields, which sends the id back to
            // the service.
            toPlace: () => new Place({ id: place }),
          },
        })),
      }
    },
  }

  class AutocompleteSessionToken {
    readonly made = Date.now()
  }

  return { Geocoder, Place, AutocompleteSuggestion, AutocompleteSessionToken }
}

/**
 * Sends one kind of question even if the request holds several: the place id wins over the
 * location, and that over the address. The location 44.5, 10.5 becomes latlng "44.5,10.5", which
 * the service splits at the comma. An empty request asks for an empty address.
 */
function queryOf({
  address,
  location,
  placeId,
}: {
  address?: string
  location?: LatLng | LatLngLiteral
  placeId?: string
}): Record<string, string> {
  if (placeId) return { place_id: placeId }
  if (!location) return { address: address ?? '' }
  const { lat, lng } = toLiteral(location)
  return { latlng: `${lat},${lng}` }
}

/**
 * The toString lets a page put the object straight into a string and get the text.
 */
function formattable(text: string): { text: string; toString(): string } {
  return { text, toString: () => text }
}
