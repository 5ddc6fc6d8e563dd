// A map with markers and lines. The application side also uses it to ask the maps service for addresses.

import { nextTurn } from '../../../common/turns'
import { plainText } from '../../../common/texts'
import { declareCommands } from '../../widget'
import type { ElementDescription, PropertySet } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { WrappedComponent } from '../kit/component'
import type { ComponentKind } from '../kit/component'
import { create } from '../kit/create'
import { AddressQueue } from './addressQueue'
import { findWay, fit, Lines } from './lines'
import type { LineOptions, RouteRequest } from './lines'
import { Markers } from './markers'
import type { MarkerOptions } from './markers'
import { placeOf } from './places'
import type { Position } from './places'
import { geocode, loadMaps, predict, searchNearby } from './service'
import type { Maps, NearbyRequest, PredictionRequest } from './service'

interface MapSettings {
  center?: Position
  zoom?: number
  mapTypeId?: string
  options?: google.maps.MapOptions
}

/** The parts of the map, once it is loaded. */
interface Shown {
  map: google.maps.Map
  markers: Markers
  lines: Lines
}

interface AddedMarker {
  id?: string
  pos: unknown
  options?: MarkerOptions | string
}

const USUAL_ZOOM = 8
const USUAL_STYLE = { position: 'relative', overflow: 'hidden', height: '100%' }
/**
 * Taken out of the properties before the base class gets them. Of these, mtdDelay counts just when
 * the node is created.
 */
const OWN = ['type', 'zoom', 'center', 'options', 'address', 'marker', 'mtdDelay']
/** Milliseconds between two addresses that are looked up. */
const PAUSE = 200
/** A movement is reported when the map has stood still for so many milliseconds. */
const REST = 100

const commands = declareCommands<MapWidget>(
  [
    'addMarker',
    'addMarkers',
    'removeMarker',
    'removeMarkers',
    'deleteMarkers',
    'setMarkerAnimation',
    'setMarkerIcon',
    'enableMarkerClustering',
    'polyLine',
    'setBounds',
    'resizeMap',
    'geocodeLocation',
    'getPlacePredictions',
    'getQueryPredictions',
    'nearbySearch',
    'getDirections',
  ],
  containerCommands,
)

/**
 * Questions need the service alone and go through answer(). Work on markers and lines goes through
 * try() and waits for the promise in shown, which is fulfilled when the component has built the
 * map. If the map is never built, such work stays pending and tells no error of its own.
 */
export class MapWidget extends Container {
  private component!: WrappedComponent<google.maps.Map, MapSettings>
  /**
   * Must stand before shown: the promise puts its resolver here while the fields are being set,
   * and an initial value that came later would overwrite it.
   */
  private showMap: (shown: Shown) => void = () => undefined
  private readonly shown = new Promise<Shown>((resolve) => (this.showMap = resolve))
  private readonly addresses = new AddressQueue(() => this.load(), PAUSE)
  /** Markers whose addresses are being looked up. One that is removed meanwhile disappears from here. */
  private awaited = new Map<object, string>()
  private autoMarker: google.maps.Marker | undefined
  /** True while the application side moves the map. */
  private isMovedByApp = false
  private readonly moved = new Map<string, unknown>()
  private timer: ReturnType<typeof setTimeout> | undefined

  override get commands(): ReadonlySet<string> {
    return commands
  }

  protected override createNode({ mtdDelay }: ElementDescription): HTMLElement {
    // Text such as 500 gives the number 500; a missing delay, 0 or something that isn't a number
    // gives 200.
    this.addresses.pause = Number(mtdDelay) || PAUSE
    const node = create('div')
    this.component = new WrappedComponent<google.maps.Map, MapSettings>(node, this.kind(), {})
    return node
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    const { type, zoom, center, options, address, marker } = props
    for (const name of OWN) delete props[name]
    super.updateElement(props)
    // A style of the app's takes the place of all earlier ones.
    const { style } = this.domObj
    for (const [name, usual] of Object.entries(USUAL_STYLE))
      if (!style.getPropertyValue(name)) style.setProperty(name, usual)
    const place = center === undefined ? undefined : placeOf(center)
    // A property that wasn't given stays out, so it changes nothing, whereas null brings back the
    // usual value: a zoom of null becomes 8, one of 12.7 becomes 12, and text without a leading
    // number gives 0. An address as the center isn't a setting; it is looked up below.
    const settings: MapSettings = {
      ...(options !== undefined && { options: options as google.maps.MapOptions }),
      ...(type !== undefined && { mapTypeId: plainText(type ?? 'ROADMAP').toLowerCase() }),
      ...(zoom !== undefined && { zoom: Number.parseInt(plainText(zoom ?? USUAL_ZOOM), 10) || 0 }),
      ...(typeof place === 'object' && { center: place }),
    }
    if (Object.keys(settings).length > 0) this.component.set(settings)
    const text = typeof place === 'string' ? place : plainText(address ?? '')
    if (text) this.try('updateElement', () => this.goTo(text))
    if (marker !== undefined) this.try('updateElement', () => this.markCentre(marker === true))
  }

  /**
   * Remembers the names without adding listeners. The map looks for onClick once, when it is
   * built, so the names must be here by then; onError and onMarkerDecoded are looked up when there
   * is something to tell.
   */
  override attachEvents(events: readonly string[] = []): void {
    this.asked = new Set(events)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // Without this a movement just before the end would still be reported for a closed widget.
    // Addresses that wait for their turn end without a position.
    clearTimeout(this.timer)
    this.addresses.close()
    this.component.close()
    super.close(firstLevel, triggerAnimation)
  }

  // --- Markers ---

  addMarker(id: string, position: unknown, options?: MarkerOptions | string): void {
    this.try('addMarker', () => this.placeMarker({ id, pos: position, ...(options && { options }) }))
  }

  /** Adds markers. `fitBounds` moves the map so that all can be seen, but not nearer than `maxZoom`. */
  addMarkers(markers: readonly AddedMarker[], fitBounds?: boolean, maxZoom?: number): void {
    this.try('addMarker', async () => {
      // All start at once, but their addresses go through the queue one by one, and the fitting
      // waits for the last. A failed lookup is told and counts as no position, so it doesn't
      // prevent the fitting.
      await Promise.all(markers.map((marker) => this.placeMarker(marker)))
      if (!fitBounds) return
      const { map, markers: placed } = await this.shown
      fit(map, placed.positions(), maxZoom)
    })
  }

  removeMarker(id: string): void {
    // A lookup under this name loses its ticket, so findMarker gives nothing when it comes back.
    this.awaited = new Map([...this.awaited].filter(([, awaited]) => awaited !== id))
    // A marker given by position has waited for the map since before this call, so it is added
    // before it is removed.
    this.try('removeMarker', async () => (await this.shown).markers.remove(id))
  }

  removeMarkers(ids: readonly string[]): void {
    for (const id of ids) this.removeMarker(id)
  }

  deleteMarkers(): void {
    this.awaited.clear()
    this.try('deleteMarkers', async () => (await this.shown).markers.remove())
  }

  setMarkerAnimation(id: string, animation?: string, duration?: number): void {
    this.try('setMarkerAnimation', async () => {
      const { markers } = await this.shown
      markers.animate(id, animation)
      if (duration) setTimeout(() => markers.animate(id, null), duration)
    })
  }

  setMarkerIcon(id: string, icon: google.maps.MarkerOptions['icon']): void {
    this.try('setMarkerIcon', async () => (await this.shown).markers.setIcon(id, icon))
  }

  enableMarkerClustering(options?: object): void {
    this.try('enableMarkerClustering', async () => (await this.shown).markers.cluster(options))
  }

  // --- Lines, routes and the size ---

  polyLine(line: LineOptions): void {
    this.try('polyLine', async () => (await this.shown).lines.draw(line))
  }

  setBounds(points: readonly unknown[]): void {
    const places = points.map(placeOf).filter((place): place is Position => typeof place === 'object')
    this.try('setBounds', async () => fit((await this.shown).map, places))
  }

  /** The map follows the size of its node by itself. Its middle stays the same. */
  resizeMap(): void {
    const { current } = this.component
    const center = current?.getCenter()
    if (center) nextTurn(() => current?.setCenter(center))
  }

  // --- Questions. Each gets an answer, even when the service doesn't respond ---

  geocodeLocation(location: unknown, cbId: unknown): void {
    this.answer('geocodeLocation', cbId, (maps) => geocode(maps, placeOf(location) ?? ''))
  }

  getPlacePredictions(request: PredictionRequest, cbId: unknown): void {
    this.answer('getPlacePredictions', cbId, (maps) => predict(maps, request))
  }

  getQueryPredictions(request: PredictionRequest, cbId: unknown): void {
    this.answer('getQueryPredictions', cbId, (maps) => predict(maps, { ...request, types: [] }))
  }

  nearbySearch(request: NearbyRequest, cbId: unknown): void {
    this.answer('nearbySearch', cbId, (maps) => searchNearby(maps, request))
  }

  getDirections({ show, ...request }: RouteRequest, cbId: unknown): void {
    const draw = async (way?: google.maps.DirectionsResult): Promise<void> =>
      (await this.shown).lines.showWay(way, typeof show === 'object' ? show : {})
    this.answer('getDirections', cbId, async (maps) => {
      // With an origin or with show the service is asked; a request with neither is answered with
      // an empty object. Whatever was drawn before disappears unless show is set, even when a way
      // was found.
      const way = request.origin || show ? await findWay(maps, request) : undefined
      // A map that can't be seen doesn't keep anybody from hearing the way.
      this.try('getDirections', () => draw(show ? way : undefined))
      // Objects of the service can't be sent, so plain copies are.
      return JSON.parse(JSON.stringify(way ?? {})) as object
    })
  }

  private load(): Promise<Maps> {
    return loadMaps(this.client)
  }

  /**
   * Sends one result per question. The error handler stands beside the result handler, not behind
   * it, so an error from sendResult itself doesn't lead to a second answer.
   */
  private answer(name: string, cbId: unknown, ask: (maps: Maps) => Promise<unknown>): void {
    this.load()
      .then(ask)
      .then(
        (result) => this.sendResult(result, cbId),
        (error: unknown) => {
          this.tellError(name, error)
          this.sendResult(undefined, cbId)
        },
      )
  }

  /**
   * The work must be an async function: what it throws at once then arrives as a rejection, too,
   * and not at the caller.
   */
  private try(name: string, work: () => Promise<unknown>): void {
    work().catch((error: unknown) => this.tellError(name, error))
  }

  private tellError(location: string, error: unknown): void {
    if (!this.asked.has('onError')) return
    const { name, message } = error instanceof Error ? error : new Error(plainText(error ?? ''))
    this.sendEvent('onError', { location, name, message })
  }

  private async placeMarker({ id, pos, options }: AddedMarker): Promise<void> {
    const place = placeOf(pos)
    if (place === undefined) return
    // Markers without a name get one by chance, such as M0.25, to be told apart.
    const name = id || `M${Math.random()}`
    const position = typeof place === 'string' ? await this.findMarker(name, place) : place
    if (position) (await this.shown).markers.add(name, position, options)
  }

  /** Nothing for an unknown address, and for a marker that was removed meanwhile. */
  private async findMarker(id: string, address: string): Promise<Position | undefined> {
    // An object of its own, because several lookups may run under the same id, and each must find
    // its own entry.
    const ticket = {}
    let isAsked = false
    this.awaited.set(ticket, id)
    // The queue calls the function when the turn comes. If the marker was removed before that, or
    // the service couldn't be loaded, isAsked stays false and there is no event.
    const position = await this.addresses
      .positionOf(address, () => (isAsked = this.awaited.has(ticket)))
      .catch((error: unknown) => {
        this.tellError('decodeAddress', error)
        return undefined
      })
    if (isAsked && this.asked.has('onMarkerDecoded'))
      this.sendEvent('onMarkerDecoded', { id, address, location: position ?? { lat: -1, lng: -1 } })
    // The ticket is gone if the marker was removed while the service was answering. The event has
    // been sent then, but no marker is added.
    return this.awaited.delete(ticket) ? position : undefined
  }

  private async goTo(address: string): Promise<void> {
    const position = await this.addresses.positionOf(address)
    if (!position) return
    const { map } = await this.shown
    // Not marked as a change by the app, so the app gets the position of its address reported as a
    // new center.
    map.setCenter(position)
    this.autoMarker?.setPosition(position)
  }

  private async markCentre(isMarked: boolean): Promise<void> {
    const { map } = await this.shown
    this.autoMarker?.setMap(null)
    this.autoMarker = isMarked
      ? new google.maps.Marker({ map, position: map.getCenter() ?? null })
      : undefined
  }

  private kind(): ComponentKind<google.maps.Map, MapSettings> {
    // Changes made in here aren't reported back. That holds for the events the map fires during
    // the call; a later one counts as a movement to report.
    const byApp = (change: () => void): void => {
      this.isMovedByApp = true
      change()
      this.isMovedByApp = false
    }
    return {
      load: async () => {
        const maps = await this.load().catch((error: unknown) => {
          this.tellError('initMap', error)
          throw error
        })
        return (node, { options, ...settings }) => {
          // Later entries win: the options over the settings, these over the usual values. A zoom
          // of 12 with a zoom of 5 in the options starts at 5.
          const start = {
            zoom: USUAL_ZOOM,
            center: { lat: 0, lng: 0 },
            gestureHandling: 'greedy',
            ...settings,
          }
          const map = new maps.Map(node, { ...start, ...options })
          this.listen(map)
          const markers = new Markers(this.client, map, (id) => this.sendEvent('onClickMarker', id))
          // Comes last: it lets the waiting work go on, and the movements which that causes can be
          // reported because the listeners are there.
          this.showMap({ map, markers, lines: new Lines(map) })
          return map
        }
      },
      destroy: (map) => google.maps.event.clearInstanceListeners(map),
      live: {
        center: (map, center) =>
          byApp(() => {
            const { lat, lng } = map.getCenter()?.toJSON() ?? {}
            // The same centre again changes nothing, so an app that sends back what it was told
            // doesn't disturb the map.
            if (!center || (center.lat === lat && center.lng === lng)) return
            map.setCenter(center)
            this.autoMarker?.setPosition(center)
          }),
        zoom: (map, zoom = USUAL_ZOOM) => byApp(() => map.setZoom(zoom)),
        mapTypeId: (map, type = 'roadmap') => byApp(() => map.setMapTypeId(type)),
        options: (map, options = {}) => byApp(() => map.setOptions(options)),
      },
    }
  }

  private listen(map: google.maps.Map): void {
    const read = {
      center: () => map.getCenter()?.toJSON(),
      zoom: () => map.getZoom(),
      type: () => map.getMapTypeId(),
    }
    for (const [name, event] of [
      ['center', 'center_changed'],
      ['zoom', 'zoom_changed'],
      ['type', 'maptypeid_changed'],
    ] as const)
      map.addListener(event, () => {
        if (this.isMovedByApp) return
        // The event brings no value, so it is read here. Events at 0, 60 and 120 milliseconds lead
        // to one report at 220, with the last values.
        this.moved.set(name, read[name]())
        clearTimeout(this.timer)
        this.timer = setTimeout(() => this.report(), REST)
      })
    if (this.asked.has('onClick'))
      map.addListener('click', ({ latLng }: google.maps.MapMouseEvent) =>
        this.sendEvent('onClick', latLng?.toJSON()),
      )
  }

  private report(): void {
    // Built before the collected values are cleared, so that one call sends all changes together.
    // If asked for, onChange follows them without details.
    const events = [...this.moved].map(([name, value]) => this.changeEvent(name, value))
    this.moved.clear()
    this.client.mainFrame.sendEvents([...events, ...this.eventIfAsked('onChange', {})])
  }
}
