// Drags: a slider that somebody pulls, a row that he swipes aside or puts in another place, his name that he signs.

import { afterNextFrame } from '../../browser/frames'
import type { Client } from '../../client'
import { FingerDrag } from '../../viewEditor/fingers'
import { elementOf } from '../../viewEditor/nodes'
import { describeElement, elementAt } from './things'
import type { DragPoint, Step } from './walk'

/** Pixels. A tap may tremble. */
const LEAST = 15
/** Milliseconds between two points that are kept. */
const INTERVAL = 30
/** The boxes of elements have another size on each device. */
const SCALE = 1000

/** A press that may become a drag. */
export class DragRecord {
  private readonly box: DOMRect | undefined
  private readonly points: DragPoint[] = []
  private step: Extract<Step, { do: 'drag' }> | undefined
  /** Something reacts to it. Who pulls at anything else with a mouse does nothing. */
  isTaken: boolean

  constructor(
    private readonly client: Client,
    private readonly node: HTMLElement,
    private readonly start: PointerEvent,
  ) {
    // Where the page scrolls, the browser ends the press of a finger by itself.
    this.isTaken = start.pointerType === 'touch' || hearsGestures(client, node)
    this.box = elementAt(client, node)?.node.getBoundingClientRect()
    this.add(start)
  }

  move(event: MouseEvent): void {
    const { client, node, start, points } = this
    if (!this.step) {
      if (Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) < LEAST) return
      const element = elementAt(client, node)
      if (element) this.step = { do: 'drag', on: describeElement(client, element), path: points }
    }
    if (event.timeStamp - start.timeStamp > points.at(-1)![2] + INTERVAL) this.add(event)
  }

  get hasMoved(): boolean {
    return this.step !== undefined
  }

  /** Nothing when it was only a press. */
  end(event: MouseEvent): Step | undefined {
    if (!this.step || !this.isTaken) return undefined
    this.add(event)
    return this.step
  }

  private add({ clientX, clientY, timeStamp }: MouseEvent): void {
    const { left, top, width, height } = this.box ?? new DOMRect(0, 0, 1, 1)
    const share = (way: number, size: number): number => Math.round((SCALE * way) / (size || 1))
    const time = Math.round(timeStamp - this.start.timeStamp)
    this.points.push([share(clientX - left, width), share(clientY - top, height), time])
  }
}

function hearsGestures(client: Client, node: HTMLElement): boolean {
  for (let at: HTMLElement | null = node; at; at = at.parentElement)
    if (elementOf(client, at)?.touchEventsList?.length) return true
  return false
}

/** Does it again, as fast as it was. On a busy machine it takes longer, with all its pauses: rows make room in them. */
export async function drag(node: HTMLElement, path: readonly DragPoint[]): Promise<void> {
  const page = node.ownerDocument
  const window = page.defaultView!
  // A calendar knows where its hours are only once it has been shown, and timers can run before that.
  await new Promise<void>(afterNextFrame)
  const { left, top, width, height } = node.getBoundingClientRect()
  const placeOf = ([x, y]: DragPoint): { clientX: number; clientY: number } => ({
    clientX: left + (x * width) / SCALE,
    clientY: top + (y * height) / SCALE,
  })
  const [first, ...others] = path
  if (!first) return
  const start = placeOf(first)
  const source = page.elementFromPoint(start.clientX, start.clientY) ?? node
  const send = (action: 'down' | 'move' | 'up', place: object): void => {
    const event = {
      ...place,
      bubbles: true,
      cancelable: true,
      composed: true,
      buttons: action === 'up' ? 0 : 1,
    }
    const target = source.isConnected ? source : page.body
    target.dispatchEvent(
      new window.PointerEvent(`pointer${action}`, {
        ...event,
        pointerId: 1,
        pointerType: 'mouse',
        isPrimary: true,
      }),
    )
    target.dispatchEvent(new window.MouseEvent(`mouse${action}`, event))
  }
  // No pointer is really down, so none can be held. All events go to the source anyway.
  const { prototype } = window.Element
  const holding = Object.getOwnPropertyDescriptor(prototype, 'setPointerCapture')!
  Object.defineProperty(prototype, 'setPointerCapture', { ...holding, value: () => undefined })
  try {
    send('down', start)
    const draggable = source.closest('[draggable=true]')
    const dropping = draggable ? new FingerDrag(window, draggable) : undefined
    const isTaken = dropping?.begin(start) ?? false
    let [place, time] = [start, first[2]]
    for (const point of others) {
      await new Promise((resolve) => setTimeout(resolve, point[2] - time))
      ;[place, time] = [placeOf(point), point[2]]
      if (isTaken) dropping!.move(place)
      else send('move', place)
    }
    if (isTaken) dropping!.end(place)
    else send('up', place)
  } finally {
    Object.defineProperty(prototype, 'setPointerCapture', holding)
  }
}
