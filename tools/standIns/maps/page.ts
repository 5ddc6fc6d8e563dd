// The stand-in for the maps service's script. As with the real one, its address contains the key and the name of the
// function to call when it is ready.

import { Animation, InfoWindow, Marker, Polyline } from './overlays'
import { MapView } from './map'
import { event } from './observed'
import { LatLng, LatLngBounds } from './positions'
import { searchClasses } from './search'

const address = new URL((document.currentScript as HTMLScriptElement).src)
const key = address.searchParams.get('key') ?? ''

async function ask<Answer>(path: string, query: Record<string, string>): Promise<Answer> {
  const question = new URL(path, address)
  question.search = new URLSearchParams({ ...query, key }).toString()
  const answer = await fetch(question)
  if (!answer.ok) throw new Error(`The maps service answers ${answer.status}`)
  return (await answer.json()) as Answer
}

const { Geocoder, ...places } = searchClasses(ask)
const maps = {
  version: 'stand-in',
  Map: MapView,
  Marker,
  InfoWindow,
  Polyline,
  LatLng,
  LatLngBounds,
  Geocoder,
  Animation,
  MapTypeId: { HYBRID: 'hybrid', ROADMAP: 'roadmap', SATELLITE: 'satellite', TERRAIN: 'terrain' },
  GeocoderStatus: { OK: 'OK', ZERO_RESULTS: 'ZERO_RESULTS', OVER_QUERY_LIMIT: 'OVER_QUERY_LIMIT' },
  event,
  places,
  importLibrary: (name: string) => Promise.resolve(name === 'places' ? places : maps),
}
Object.assign(window, { google: { maps } })

/** The function may be a member, as in "Client.callback". */
function callWhenReady(name: string): void {
  const path = name.split('.')
  const owner = path
    .slice(0, -1)
    .reduce<unknown>((object, member) => Reflect.get(Object(object), member), window)
  const ready: unknown = Reflect.get(Object(owner), path.at(-1)!)
  if (typeof ready === 'function') ready.call(owner)
}

const callback = address.searchParams.get('callback')
if (callback) callWhenReady(callback)
