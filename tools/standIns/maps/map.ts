// The map of the invented town. It is drawn instead of photographed, but people move, zoom and tap it like the real
// one.

import { toPlace, toPosition } from './addresses'
import { BUILT_UP, PARKS, RIVER, STREETS, TOWN } from './streets'
import type { Place } from './streets'
import { Observed } from './observed'
import { LatLng, LatLngBounds, toLiteral } from './positions'
import type { LatLngLiteral } from './positions'

/**
 * Elements made without this namespace would not be drawn as SVG.
 */
const SVG = 'http://www.w3.org/2000/svg'
const EARTH_CIRCUMFERENCE = 40_075_016
const TILE = 256
/** A finger that moves by so many pixels still taps. */
const TAP_TOLERANCE = 6
const [LEAST_ZOOM, MOST_ZOOM] = [3, 21]
/** From this zoom on, there is room for the names of streets. */
const NAMES_ZOOM = 15

/**
 * Lines keep their width on the screen whatever the scale of the drawing, so draw gives stroke
 * widths in pixels. The pins' container starts in the middle of the map, which is also where
 * offsetOf counts from.
 */
const STYLE = `
.stand-in-map { position: absolute; inset: 0; overflow: hidden; background: #eef0e6; touch-action: none; user-select: none; cursor: grab; font: 500 12px system-ui, sans-serif }
.stand-in-map > svg { position: absolute; inset: 0; width: 100%; height: 100% }
.stand-in-map polyline, .stand-in-map polygon { vector-effect: non-scaling-stroke; fill: none; stroke-linejoin: round; stroke-linecap: round }
.stand-in-map .built-up { fill: #e4e4dc }
.stand-in-map .park { fill: #c5e3b4 }
.stand-in-map .river { stroke: #a8d3ee }
.stand-in-map .edge { stroke: #d3d6cb }
.stand-in-map .street { stroke: #fff }
.stand-in-map text { fill: #555d50; text-anchor: middle; dominant-baseline: central; paint-order: stroke; stroke: #fff; stroke-linejoin: round }
.stand-in-map .pins { position: absolute; left: 50%; top: 50% }
.stand-in-map .pin { position: absolute; padding: 0; border: 0; background: none; cursor: pointer; transform: translate(-50%, -100%) }
.stand-in-map .info { padding: 8px 12px; max-width: 240px; width: max-content; border-radius: 8px; background: #fff; box-shadow: 0 2px 7px #0005 }
.stand-in-map .line { position: absolute; overflow: visible; width: 1px; height: 1px; pointer-events: none }
.stand-in-map .note { position: absolute; right: 0; bottom: 0; padding: 2px 6px; font-size: 10px; color: #555d50; background: #fffc }
.stand-in-map .drop { animation: stand-in-drop 0.35s ease-in }
.stand-in-map .bounce { animation: stand-in-bounce 0.35s ease-out infinite alternate }
@keyframes stand-in-drop { from { translate: 0 -300px } }
@keyframes stand-in-bounce { to { translate: 0 -20px } }`

/**
 * Shows the town in a div and keeps centre and zoom as observed values. Setters, fingers and wheel
 * all end in set, which tidies the value; changed then redraws, and draw fires bounds_changed.
 * Positions, metres and pixels are converted by offsetOf and its reverse, positionAt, which must
 * agree with the transform that draw sets.
 */
export class MapView extends Observed {
  readonly pins = document.createElement('div')
  private readonly root = document.createElement('div')
  private readonly drawing = document.createElementNS(SVG, 'g')
  /** Fingers on the map, by their ids. */
  private readonly fingers = new Map<number, Place>()
  /**
   * The length of the whole path since the first finger came down, not the distance from the
   * start. A finger that returns to its starting point has still moved.
   */
  private moved = 0
  /** The distance between two fingers when they last changed the zoom. */
  private spread = 0

  constructor(
    private readonly div: HTMLElement,
    options: Record<string, unknown> = {},
  ) {
    super()
    this.root.className = 'stand-in-map'
    const sheet = document.createElement('style')
    sheet.textContent = STYLE
    const svg = document.createElementNS(SVG, 'svg')
    svg.append(this.drawing)
    this.drawing.innerHTML = townDrawing()
    this.pins.className = 'pins'
    const note = document.createElement('div')
    note.className = 'note'
    note.textContent = `${TOWN.name}, città inventata`
    this.root.append(sheet, svg, this.pins, note)
    div.append(this.root)
    this.watchFingers()
    // The observer calls back later, when the options below have set centre and zoom, so draw
    // finds both. It also redraws when the div gets another size.
    new ResizeObserver(() => this.draw()).observe(div)
    // The given options come after the defaults and replace them.
    this.setOptions({ center: { lat: 0, lng: 0 }, zoom: 8, mapTypeId: 'roadmap', ...options })
  }

  getDiv(): HTMLElement {
    return this.div
  }

  getCenter(): LatLng {
    return this.get('center') as LatLng
  }

  setCenter(center: LatLng | LatLngLiteral): void {
    this.set('center', center)
  }

  /**
   * Jumps at once, just as setCenter does.
   */
  panTo(center: LatLng | LatLngLiteral): void {
    this.set('center', center)
  }

  getZoom(): number {
    return this.get('zoom') as number
  }

  setZoom(zoom: number): void {
    this.set('zoom', zoom)
  }

  getMapTypeId(): string {
    return this.get('mapTypeId') as string
  }

  setMapTypeId(type: string): void {
    this.set('mapTypeId', type)
  }

  getBounds(): LatLngBounds {
    const { clientWidth: width, clientHeight: height } = this.div
    // Pixels count downwards, so the bottom left corner is the south-west and the top right one
    // the north-east.
    return new LatLngBounds(this.positionAt(0, height), this.positionAt(width, 0))
  }

  /** As with the real one, the map moves later. */
  fitBounds(bounds: LatLngBounds, padding = 45): void {
    // Empty bounds have no middle to go to, so the map stays where it is.
    if (bounds.isEmpty()) return
    setTimeout(() => this.fitNow(bounds, padding))
  }

  private fitNow(bounds: LatLngBounds, padding: number): void {
    const [west, south] = toPlace(bounds.getSouthWest().toJSON())
    const [east, north] = toPlace(bounds.getNorthEast().toJSON())
    // The pixels available for a metre, in the tighter of the two directions. Taking at least 1
    // metre avoids a division by zero when the bounds are a single point.
    const room = Math.min(
      (this.div.clientWidth - 2 * padding) / Math.max(east - west, 1),
      (this.div.clientHeight - 2 * padding) / Math.max(north - south, 1),
    )
    this.set('center', bounds.getCenter())
    // Each zoom step doubles the scale, so the logarithm gives the step that fits. If the room is
    // 3000 times the scale of zoom 0, log2 is about 11.55 and the zoom 11; rounding up would cut
    // off the edges. The 1e-9 keeps the logarithm finite when the padding is wider than the map.
    this.set('zoom', Math.floor(Math.log2(Math.max(room, 1e-9) / pixelsAMetre(0))))
  }

  /** Setting the same value again causes no event. */
  override set(name: string, value: unknown): void {
    if (name === 'center') {
      const center = new LatLng(value as LatLngLiteral)
      // The first time there is no centre yet, and null takes its place in the comparison.
      if (!center.equals(this.getCenter() ?? null)) super.set(name, center)
    } else if (name === 'zoom') {
      // 15.4 becomes 15 and 30 becomes 21. The comparison uses the tidied value, so zooming in
      // further at 21 causes no event.
      const zoom = Math.max(LEAST_ZOOM, Math.min(MOST_ZOOM, Math.round(Number(value))))
      if (zoom !== this.getZoom()) super.set(name, zoom)
    } else {
      super.set(name, value)
    }
  }

  /** The distance from the middle of the map, in pixels. */
  offsetOf(position: LatLng | LatLngLiteral): { x: number; y: number } {
    const [east, north] = toPlace(toLiteral(position))
    const [centreEast, centreNorth] = toPlace(this.getCenter().toJSON())
    const scale = pixelsAMetre(this.getZoom())
    // North grows upwards and pixels grow downwards, hence the swapped order for y. A place north
    // of the centre gets a negative y.
    return { x: (east - centreEast) * scale, y: (centreNorth - north) * scale }
  }

  protected override changed(name: string): void {
    // While the map is being set up, the centre can arrive before the zoom. Without a zoom there
    // is no scale to draw with.
    if ((name === 'center' || name === 'zoom') && this.get('zoom')) this.draw()
  }

  private draw(): void {
    const { clientWidth, clientHeight } = this.div
    const zoom = this.getZoom()
    const scale = pixelsAMetre(zoom)
    // The town's centre is the zero point of the drawing, so its offset is the shift that the
    // drawing needs. Half the size is added because the SVG counts from its top left corner.
    const { x, y } = this.offsetOf(TOWN.centre)
    this.drawing.setAttribute(
      'transform',
      `translate(${x + clientWidth / 2} ${y + clientHeight / 2}) scale(${scale})`,
    )
    // A street is 12 metres wide, but never thinner than 1.5 or thicker than 16 pixels. At half a
    // pixel a metre it gets 6, and its edge 8, which leaves 1 pixel on each side.
    const width = Math.max(1.5, Math.min(16, 12 * scale))
    for (const [name, value] of [
      ['edge', width + 2],
      ['street', width],
      ['river', Math.max(2, 45 * scale)],
    ] as const)
      for (const line of this.drawing.querySelectorAll<SVGElement>(`.${name}`))
        line.style.strokeWidth = String(value)
    for (const text of this.drawing.querySelectorAll<SVGElement>('text')) {
      text.style.display = zoom < NAMES_ZOOM ? 'none' : ''
      // The transform enlarges text together with the town. Dividing by the scale cancels this, so
      // names stay 12 pixels high.
      text.style.fontSize = `${12 / scale}px`
      text.style.strokeWidth = String(3 / scale)
    }
    this.fire('bounds_changed')
  }

  private positionAt(x: number, y: number): LatLng {
    // Reverses offsetOf: pixels from the middle become metres, and these are added to the centre.
    const [east, north] = toPlace(this.getCenter().toJSON())
    const scale = pixelsAMetre(this.getZoom())
    return new LatLng(
      toPosition([
        east + (x - this.div.clientWidth / 2) / scale,
        north - (y - this.div.clientHeight / 2) / scale,
      ]),
    )
  }

  private watchFingers(): void {
    const { root, fingers } = this
    root.addEventListener('pointerdown', (press) => {
      // Only the first finger starts a new count. A second one that joins a drag must not turn it
      // into a tap.
      if (fingers.size === 0) this.moved = 0
      fingers.set(press.pointerId, [press.clientX, press.clientY])
      this.spread = this.fingerDistance()
    })
    root.addEventListener('pointermove', (move) => {
      const before = fingers.get(move.pointerId)
      if (!before) return
      const [x, y] = [move.clientX - before[0], move.clientY - before[1]]
      fingers.set(move.pointerId, [move.clientX, move.clientY])
      this.moved += Math.hypot(x, y)
      // Moves below the tolerance are swallowed, so a trembling tap does not shift the map.
      if (this.moved < TAP_TOLERANCE) return
      // Keeps the moves coming when the finger leaves the map. A tap does not get this far, so it
      // still reaches the pin under it.
      root.setPointerCapture(move.pointerId)
      if (fingers.size === 1) this.drag(x, y)
      else this.pinch()
    })
    // A cancelled finger must be forgotten too. If it stayed, the next drag with one finger would
    // count as a pinch.
    for (const end of ['pointerup', 'pointercancel'] as const)
      root.addEventListener(end, ({ pointerId }) => fingers.delete(pointerId))
    root.addEventListener('click', ({ clientX, clientY }) => {
      // The browser sends a click after a drag as well. The count lasts until the next press, so
      // that click is ignored here.
      if (this.moved >= TAP_TOLERANCE) return
      const { left, top } = root.getBoundingClientRect()
      this.fire('click', { latLng: this.positionAt(clientX - left, clientY - top) })
    })
    root.addEventListener('wheel', (wheel) => {
      // Stops the page from scrolling under the map. Only the sign of the wheel counts: each event
      // changes the zoom by one step, and scrolling down zooms out.
      wheel.preventDefault()
      this.setZoom(this.getZoom() - Math.sign(wheel.deltaY))
    })
  }

  private drag(x: number, y: number): void {
    // The town follows the finger, so the centre goes the other way: after a move of 30 pixels to
    // the right, the point 30 pixels left of the middle becomes the centre.
    this.setCenter(this.positionAt(this.div.clientWidth / 2 - x, this.div.clientHeight / 2 - y))
    this.fire('drag')
  }

  private pinch(): void {
    // Fingers that go from 100 to 140 pixels apart give log2 of about 0.49, so no step; at 150 it
    // is 0.58, which makes one. The spread then starts again from 150, or the same step would be
    // taken with each further move.
    const steps = Math.round(Math.log2(this.fingerDistance() / this.spread))
    if (steps === 0) return
    this.spread = this.fingerDistance()
    this.setZoom(this.getZoom() + steps)
  }

  private fingerDistance(): number {
    // Measures the first two fingers and ignores others. With a single finger the result has no
    // meaning, but the second press replaces it before pinch reads it.
    const [first = [0, 0], second = [0, 0]] = [...this.fingers.values()]
    return Math.hypot(first[0] - second[0], first[1] - second[1])
  }
}

/**
 * At zoom 0 the whole equator fits into one tile of 256 pixels, and each step doubles that. The
 * cosine accounts for the stretching of the projection at the town's latitude, which is used for
 * the whole map.
 */
function pixelsAMetre(zoom: number): number {
  return (TILE * 2 ** zoom) / (EARTH_CIRCUMFERENCE * Math.cos((TOWN.centre.lat * Math.PI) / 180))
}

/** The drawing of the town. It is measured in metres from the centre, and south is positive, as in all pictures. */
function townDrawing(): string {
  const points = (line: readonly Place[]): string =>
    line.map(([east, north]) => `${east},${-north}`).join(' ')
  // Called once for all edges and then once for all streets. With the edges underneath, no outline
  // runs across a crossing.
  const streets = (className: string): string =>
    STREETS.map(({ line }) => `<polyline class="${className}" points="${points(line)}"/>`).join('')
  const names = STREETS.map(({ name, line }) => {
    const [start, end] = longestPart(line)
    const [east, north] = [end[0] - start[0], end[1] - start[1]]
    // Names stand beside the market square, where streets cross.
    const middle = Math.abs(east) < Math.abs(north) ? 0.42 : 0.5
    // The part runs from left to right, so the text does not stand on its head. A street towards
    // the north-east gets -45 degrees, which rises in a picture where y grows downwards.
    const angle = (Math.atan2(-north, east) * 180) / Math.PI
    const place = `${start[0] + east * middle} ${-start[1] - north * middle}`
    return `<text transform="translate(${place}) rotate(${angle})">${name}</text>`
  })
  return [
    `<polygon class="built-up" points="${points(BUILT_UP)}"/>`,
    ...PARKS.map((outline) => `<polygon class="park" points="${points(outline)}"/>`),
    `<polyline class="river" points="${points(RIVER)}"/>`,
    streets('edge'),
    streets('street'),
    ...names,
  ].join('')
}

/** Gives the longest part of a line from left to right, in which its name can be read. */
function longestPart(line: readonly Place[]): [Place, Place] {
  // The slice drops the first point, so line[index] is the point before each end. A line needs at
  // least two points, because reduce has no starting value.
  const parts = line.slice(1).map((end, index): [Place, Place] => [line[index]!, end])
  const length = ([a, b]: [Place, Place]): number => Math.hypot(a[0] - b[0], a[1] - b[1])
  const [start, end] = parts.reduce((longest, part) => (length(part) > length(longest) ? part : longest))
  // Only a start more than 20 metres east of the end is swapped. Streets that run nearly north to
  // south keep the direction in which they are listed.
  return start[0] > end[0] + 20 ? [end, start] : [start, end]
}
