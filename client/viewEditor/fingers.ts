// Lets a finger do in the editor what the mouse does. Browsers have no drag and drop for fingers, or only after a long press.

import type { Client } from '../client'
import { isInPopup } from './nodes'

/** Pixels after which a finger moves something, and no longer taps. */
const TAP_RANGE = 6
/** Milliseconds between two taps that mean a double click. */
const DOUBLE_TAP = 400

/** What a drag carries. The browser's own object for it only works in a drag of the mouse. */
class Carried {
  dropEffect = 'move'
  private readonly data = new Map<string, string>()

  get types(): string[] {
    return [...this.data.keys()]
  }

  setData(type: string, value: string): void {
    this.data.set(type, value)
  }

  getData(type: string): string {
    return this.data.get(type) ?? ''
  }

  setDragImage(): void {}
}

interface Place {
  /** In the window of the app. */
  readonly clientX: number
  readonly clientY: number
}

/** A drag with a finger. It may begin in another page. */
export class FingerDrag {
  readonly dataTransfer = new Carried()
  private over: Element | undefined
  private isTaken = false

  constructor(
    private readonly window: Window & typeof globalThis,
    private readonly source?: Element,
  ) {}

  /** False when nobody wants to drag the source. */
  begin(place: Place): boolean {
    return this.source !== undefined && this.fire('dragstart', this.source, place)
  }

  move(place: Place): void {
    const target = this.window.document.elementFromPoint(place.clientX, place.clientY) ?? undefined
    if (target !== this.over) {
      if (this.over) this.fire('dragleave', this.over, place)
      this.over = target
      if (target) this.fire('dragenter', target, place)
    }
    // Whoever takes it may refuse it by this.
    this.dataTransfer.dropEffect = 'move'
    this.isTaken = target !== undefined && !this.fire('dragover', target, place)
  }

  end(place: Place): void {
    if (this.over)
      this.fire(
        this.isTaken && this.dataTransfer.dropEffect !== 'none' ? 'drop' : 'dragleave',
        this.over,
        place,
      )
    this.fire('dragend', this.source ?? this.window.document.body, place)
  }

  /** False when somebody has taken the event. */
  private fire(name: string, target: Element, place: Place): boolean {
    const event = new this.window.DragEvent(name, {
      ...place,
      bubbles: true,
      cancelable: true,
      composed: true,
    })
    Object.defineProperty(event, 'dataTransfer', { value: this.dataTransfer })
    return target.dispatchEvent(event)
  }
}

export function fingersAsMouse(client: Client, signal: AbortSignal): void {
  const window = client.root.ownerDocument.defaultView!
  let start: Place | undefined
  let last: Place = { clientX: 0, clientY: 0 }
  let pressed: Element | undefined
  let drag: FingerDrag | undefined
  let tap: (Place & { readonly time: number }) | undefined
  const mouse = (name: string, place: Place, target = nodeAt(place), detail = 1): boolean =>
    target.dispatchEvent(
      new window.MouseEvent(name, { ...place, detail, bubbles: true, cancelable: true, composed: true }),
    )
  const nodeAt = ({ clientX, clientY }: Place): Element =>
    window.document.elementFromPoint(clientX, clientY) ?? window.document.body

  const handlers = {
    touchstart(place: Place) {
      start = last = place
      pressed = nodeAt(place)
      // A mouse would have come from somewhere.
      mouse('mousemove', place)
      mouse('mousedown', place)
    },
    touchmove(place: Place) {
      last = place
      if (drag) drag.move(place)
      else if (start && isFar(start, place)) {
        const source = pressed?.closest('[draggable=true]')
        const begun = source && new FingerDrag(window, source)
        if (begun?.begin(start)) drag = begun
        else mouse('mousemove', place)
      }
    },
    touchend() {
      if (drag) drag.end(last)
      else if (start) {
        // A tap ends where it has begun, however the finger trembles.
        const place = isFar(start, last) ? last : start
        mouse('mouseup', place)
        if (place === start) {
          mouse('click', place)
          const time = performance.now()
          const isSecond = tap && time - tap.time < DOUBLE_TAP && !isFar(tap, place)
          tap = isSecond ? undefined : { ...place, time }
          if (isSecond) mouse('dblclick', place)
        }
        mouse('mouseout', place)
      }
      start = drag = undefined
    },
  }
  for (const [name, handle] of Object.entries(handlers))
    window.addEventListener(
      name,
      (event) => {
        const [touch] = (event as TouchEvent).changedTouches
        if (!touch || isInPopup(client, touch.target)) return
        // The browser would scroll, and send the events of a mouse by itself.
        event.preventDefault()
        const { clientX, clientY } = touch
        handle({ clientX, clientY })
      },
      { capture: true, passive: false, signal },
    )
}

function isFar(from: Place, to: Place): boolean {
  return Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) > TAP_RANGE
}
