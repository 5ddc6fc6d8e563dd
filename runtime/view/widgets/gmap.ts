import type { Reports } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import type { PageEvent } from '../../../common/events'
import { Container } from './container'

export interface MapPosition {
  lat: number
  lng: number
}

/** A position in one of its forms, or the text of an address. */
export type MapPlace = MapPosition | { latitude: number; longitude: number } | string

/** A text is the marker's title. */
export type MarkerOptions =
  | string
  | {
      title?: string
      icon?: string
      animation?: 'drop' | 'bounce'
      infowindow?: string
      [option: string]: unknown
    }

/** What the maps service has found for an address or a position. */
export interface FoundPlace {
  formatted_address: string
  place_id: string
  types: string[]
  geometry: { location: MapPosition }
  address_components: { long_name: string; short_name: string; types: string[] }[]
}

/** What the maps service suggests while somebody types. */
export interface PlacePrediction {
  description: string
  place_id: string
  structured_formatting: { main_text: string; secondary_text: string }
}

export interface PredictionRequest {
  input: string
  /** Codes of countries: "it". */
  componentRestrictions?: { country: string | string[] }
  /** "address" leaves out shops and sights. */
  types?: string[]
  location?: MapPlace
  radius?: number
}

/** A question to the maps service gives nothing when the service doesn't answer. */
export class Gmap extends Container {
  static override readonly reports: Reports<keyof Gmap> = {
    ...Container.reports,
    center: 'state',
    zoom: 'state',
    type: 'state',
  }

  type?: 'ROADMAP' | 'SATELLITE' | 'TERRAIN' | 'HYBRID'
  zoom?: number
  center?: MapPlace
  /** The service looks the address up, and the map's centre moves there. */
  address?: string
  /** Puts a marker at the centre that the application side has chosen. */
  marker?: boolean
  /** Between two addresses of markers that the service is asked for, in milliseconds. */
  mtdDelay?: number
  /** Further options of the service's map. */
  options?: object

  override onClick?(event: MapPosition & PageEvent, element: this): unknown
  onClickMarker?(id: string, element: this): unknown
  /** Centre, zoom or type have changed. */
  onChange?(event: PageEvent, element: this): unknown
  onMarkerDecoded?(event: { id: string; address: string; location: MapPosition }, element: this): unknown
  onError?(event: { location: string; name: string; message: string }, element: this): unknown

  addMarker(id: string, position: MapPlace, options?: MarkerOptions): void {
    callClient(this, 'addMarker', [id, position, options])
  }

  addMarkers(
    markers: readonly { id: string; pos: MapPlace; options?: MarkerOptions }[],
    fitBounds?: boolean,
    maxZoom?: number,
  ): void {
    callClient(this, 'addMarkers', [markers, fitBounds, maxZoom])
  }

  removeMarker(id: string): void {
    callClient(this, 'removeMarker', [id])
  }

  removeMarkers(ids: readonly string[]): void {
    callClient(this, 'removeMarkers', [ids])
  }

  deleteMarkers(): void {
    callClient(this, 'deleteMarkers')
  }

  /** `duration`: milliseconds. Without an animation the marker stands still. */
  setMarkerAnimation(id: string, animation?: 'drop' | 'bounce', duration?: number): void {
    callClient(this, 'setMarkerAnimation', [id, animation, duration])
  }

  setMarkerIcon(id: string, icon: string | object): void {
    callClient(this, 'setMarkerIcon', [id, icon])
  }

  enableMarkerClustering(options?: object): void {
    callClient(this, 'enableMarkerClustering', [options])
  }

  /** Draws a line, or hides the one with this id when it has no path. */
  polyLine(line: { id: string; path?: MapPlace[]; [option: string]: unknown }): void {
    callClient(this, 'polyLine', [line])
  }

  /** Moves and zooms the map so that all these places can be seen. */
  setBounds(points: readonly MapPlace[]): void {
    callClient(this, 'setBounds', [points])
  }

  resizeMap(): void {
    callClient(this, 'resizeMap')
  }

  geocodeLocation(location: MapPlace): Promise<FoundPlace[] | undefined> {
    return askClient(this, 'geocodeLocation', [location])
  }

  getPlacePredictions(request: PredictionRequest): Promise<PlacePrediction[] | undefined> {
    return askClient(this, 'getPlacePredictions', [request])
  }

  getQueryPredictions(request: PredictionRequest): Promise<PlacePrediction[] | undefined> {
    return askClient(this, 'getQueryPredictions', [request])
  }

  nearbySearch(request: {
    location: MapPlace
    radius?: number
    type?: string
  }): Promise<object[] | undefined> {
    return askClient(this, 'nearbySearch', [request])
  }

  /** Finds the way between two places. `show` draws it. Without a start, the drawn way is removed. */
  getDirections(request: {
    origin?: MapPlace
    destination?: MapPlace
    show?: boolean | object
    [option: string]: unknown
  }): Promise<object | undefined> {
    return askClient(this, 'getDirections', [request])
  }
}
