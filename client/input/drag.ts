// Follows a finger or the mouse while it drags something: a menu, a list, a wheel.

import type { Client } from '../client'

export interface Drag {
  /** The distance from the start, in pixels. */
  readonly dx: number
  readonly dy: number
  /** Pixels in a millisecond along the axis, measured over the last moments. */
  readonly speed: number
  readonly event: Event
}

export interface DragHandler {
  /** The direction of the drag. The page handles movements in the other one, and may scroll. */
  readonly axis: 'x' | 'y'
  /** Milliseconds that a finger must rest before it drags. One that moves earlier scrolls the page. */
  readonly rest?: number
  /** Called once the direction is known. False leaves the whole movement to the page. */
  start?(drag: Drag): boolean
  move(drag: Drag): void
  end(drag: Drag): void
}

interface Point {
  x: number
  y: number
  time: number
}

/** A press may move so many pixels and is still a tap. */
const DEAD_ZONE = 8
/** The speed is measured over so many milliseconds. */
const SPEED_TIME = 100

/** Returns what ends the listening. */
export function onDrag(client: Client, node: HTMLElement, handler: DragHandler): () => void {
  let from: Point | undefined
  let isDragging = false
  let track: Point[] = []

  const dragAt = (point: Point, event: Event): Drag => {
    track = [...track.filter(({ time }) => point.time - time < SPEED_TIME), point]
    const [first] = track as [Point]
    const way = handler.axis === 'x' ? point.x - first.x : point.y - first.y
    const speed = way / Math.max(point.time - first.time, 1)
    return { dx: point.x - from!.x, dy: point.y - from!.y, speed, event }
  }

  const press = (event: Event): void => {
    if (isDragging || client.mainFrame.isClickPrevented(0)) return
    from = pointOf(event)
    track = from ? [from] : []
  }

  const move = (event: Event): void => {
    const point = from && pointOf(event)
    if (!point) return
    const drag = dragAt(point, event)
    if (!isDragging) {
      if (Math.hypot(drag.dx, drag.dy) < DEAD_ZONE) return
      const isAlong = Math.abs(drag.dx) > Math.abs(drag.dy) === (handler.axis === 'x')
      const isTooSoon = event.type === 'touchmove' && point.time - from!.time < (handler.rest ?? 0)
      if (!isAlong || isTooSoon || handler.start?.(drag) === false) {
        from = undefined
        return
      }
      isDragging = true
    }
    // Otherwise the page would scroll under the finger, too, or take the release for a tap.
    if (event.cancelable && event.type === 'touchmove') event.preventDefault()
    client.mainFrame.preventClick()
    handler.move(drag)
  }

  const release = (event: Event): void => {
    const last = track.at(-1)
    // Whoever has held still at the end hasn't tapped, either.
    if (isDragging) client.mainFrame.preventClick()
    if (isDragging && last) handler.end(dragAt(pointOf(event) ?? { ...last, time: event.timeStamp }, event))
    from = undefined
    isDragging = false
  }

  const listeners: [EventTarget, string, (event: Event) => void][] = [
    [node, 'touchstart', press],
    [node, 'touchmove', move],
    [node, 'touchend', release],
    [node, 'touchcancel', release],
    [node, 'mousedown', press],
    [window, 'mousemove', move],
    [window, 'mouseup', release],
  ]
  for (const [target, type, listener] of listeners)
    target.addEventListener(type, listener, { passive: type !== 'touchmove' })
  return () => {
    for (const [target, type, listener] of listeners) target.removeEventListener(type, listener)
  }
}

/** Nothing for a second finger, and for other buttons of the mouse. */
function pointOf(event: Event): Point | undefined {
  const time = event.timeStamp
  if (event instanceof MouseEvent)
    return event.button === 0 ? { x: event.clientX, y: event.clientY, time } : undefined
  const { touches, changedTouches } = event as TouchEvent
  const touch = touches.length > 1 ? undefined : changedTouches[0]
  return touch && { x: touch.clientX, y: touch.clientY, time }
}
