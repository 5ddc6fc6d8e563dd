// What can lie on the map: markers, windows with a text, and lines.

import { plainText } from '../../../common/texts'
import type { MapView } from './map'
import { Observed } from './observed'
import type { MapsEventListener } from './observed'
import { LatLng } from './positions'
import type { LatLngLiteral } from './positions'

const PIN = `<svg width="27" height="43" viewBox="0 0 27 43">
  <path d="M13.5 42C13 30 1 24 1 13.5a12.5 12.5 0 0 1 25 0C26 24 14 30 13.5 42z" fill="#ea4335" stroke="#b31412"/>
  <circle cx="13.5" cy="13.5" r="4.5" fill="#b31412"/>
</svg>`

export const Animation = { BOUNCE: 1, DROP: 2 } as const
const ANIMATIONS = new Map<unknown, string>([
  [Animation.BOUNCE, 'bounce'],
  [Animation.DROP, 'drop'],
])

/** An object on the map. It is drawn again when the map or one of its properties changes. */
abstract class Overlay extends Observed {
  private watching: MapsEventListener | undefined

  constructor(options: object = {}) {
    super()
    // Drawing can already happen here. With { map, position } the map comes first and a marker
    // draws nothing yet; setting the position then draws it.
    this.setOptions(options)
  }

  getMap(): MapView | null {
    return (this.get('map') as MapView | undefined) ?? null
  }

  setMap(map: MapView | null): void {
    this.set('map', map)
  }

  /**
   * A new map replaces the subscription to the old one, so that an overlay follows the bounds of
   * one map at a time. Any other property just redraws, and without a map nothing is drawn.
   */
  protected override changed(name: string): void {
    const map = this.getMap()
    if (name === 'map') {
      this.watching?.remove()
      this.watching = map?.addListener('bounds_changed', () => this.draw(map))
      if (!map) this.removeNode()
    }
    if (map) this.draw(map)
  }

  protected abstract draw(map: MapView): void
  protected abstract removeNode(): void
}

export class Marker extends Overlay {
  private node: HTMLButtonElement | undefined

  getPosition(): LatLng | null {
    const position = this.get('position') as LatLngLiteral | undefined
    // A new LatLng is made at each call, so callers get its methods even if a literal was set.
    // Coordinates that aren't finite throw here.
    return position ? new LatLng(position) : null
  }

  setPosition(position: LatLng | LatLngLiteral): void {
    this.set('position', position)
  }

  setAnimation(animation: number | null): void {
    this.set('animation', animation)
  }

  setIcon(icon: string | { url: string } | null): void {
    this.set('icon', icon)
  }

  protected draw(map: MapView): void {
    const position = this.getPosition()
    if (!position) return
    // The button is made at the first draw and reused afterwards, which keeps its click listener.
    // removeNode only detaches it, so a later draw can append it again.
    const node = (this.node ??= this.makeNode())
    if (!node.isConnected) map.pins.append(node)
    const { x, y } = map.offsetOf(position)
    Object.assign(node.style, { left: `${x}px`, top: `${y}px` })
    node.title = plainText(this.get('title') ?? '')
    node.className = `pin ${ANIMATIONS.get(this.get('animation')) ?? ''}`
    const icon = this.get('icon') as string | { url: string } | undefined
    const address = typeof icon === 'string' ? icon : icon?.url
    const picture = node.querySelector('img')
    // Drawing happens at every change of the bounds, so the picture is replaced only if its
    // address differs.
    if (address && picture?.src !== address)
      node.replaceChildren(Object.assign(new Image(), { src: address }))
  }

  protected removeNode(): void {
    this.node?.remove()
  }

  private makeNode(): HTMLButtonElement {
    const node = document.createElement('button')
    node.type = 'button'
    node.innerHTML = PIN
    node.addEventListener('click', (tap) => {
      // Keeps the browser's click from bubbling up to the map's element, where it could count as a
      // tap on the map.
      tap.stopPropagation()
      this.fire('click', { latLng: this.getPosition() })
    })
    return node
  }
}

/** A window with a text above a marker or a position. Only one is open at a time. */
export class InfoWindow extends Overlay {
  private node: HTMLElement | undefined

  setContent(content: string | Node): void {
    this.set('content', content)
  }

  /**
   * Takes either a map and a marker or one object with both; a map is recognised by being an
   * Observed. Without a map the marker's map is used, and if there is none either, the window
   * closes.
   */
  open(where: MapView | { map?: MapView; anchor?: Marker }, marker?: Marker): void {
    const { map, anchor } = where instanceof Observed ? { map: where, anchor: marker } : where
    // The position is copied when the window opens, so it doesn't follow a marker that moves
    // later. It is set before the map, so that the first draw on a new map already has it.
    if (anchor) this.set('position', anchor.getPosition())
    this.setMap(map ?? anchor?.getMap() ?? null)
  }

  close(): void {
    this.setMap(null)
  }

  protected draw(map: MapView): void {
    const position = this.get('position') as LatLngLiteral | undefined
    if (!position) return
    const node = (this.node ??= Object.assign(document.createElement('div'), { className: 'pin info' }))
    if (!node.isConnected) map.pins.append(node)
    const { x, y } = map.offsetOf(position)
    // The offset of 46 pixels exceeds the pin's height of 43: a position at y 200 gives a top of
    // 154.
    Object.assign(node.style, { left: `${x}px`, top: `${y - 46}px` })
    const content = this.get('content')
    // A node is moved into the window itself, so its listeners survive. Text is written again at
    // each draw, which replaces the elements made from it.
    if (content instanceof Node) node.replaceChildren(content)
    else node.innerHTML = plainText(content ?? '')
  }

  protected removeNode(): void {
    this.node?.remove()
  }
}

export class Polyline extends Overlay {
  private node: SVGElement | undefined

  setPath(path: readonly (LatLng | LatLngLiteral)[]): void {
    this.set('path', path)
  }

  protected draw(map: MapView): void {
    const path = (this.get('path') as LatLngLiteral[] | undefined) ?? []
    const node = (this.node ??= this.makeNode())
    // Lines go in front of the other children, so that pins come later in the document than the
    // lines.
    if (!node.isConnected) map.pins.prepend(node)
    const line = node.firstElementChild as SVGElement
    // Offsets { x: 10, y: 20 } and { x: 30, y: 5 } give "10,20 30,5". This relies on offsetOf
    // returning just x and y, in that order. An empty path draws nothing.
    line.setAttribute(
      'points',
      path.map((position) => Object.values(map.offsetOf(position)).join(',')).join(' '),
    )
    line.style.stroke = plainText(this.get('strokeColor') ?? '#4285f4')
    line.style.strokeWidth = plainText(this.get('strokeWeight') ?? 4)
  }

  protected removeNode(): void {
    this.node?.remove()
  }

  private makeNode(): SVGElement {
    // The namespace is needed: an "svg" made with createElement would be an unknown HTML element
    // and show no line.
    const node = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
    node.classList.add('line')
    node.innerHTML = '<polyline/>'
    return node
  }
}
