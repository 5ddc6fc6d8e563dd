// Draws busy indicators. Each is a ring of shapes that turn, grow or fade one after the other.

import { platformOf } from './platform'
import type { Client } from '../../widget'

interface Kind {
  /** Milliseconds of one round. */
  readonly duration: number
  readonly count: number
  /** A circle with this radius, or a line between two distances from the middle. */
  readonly shape: { readonly r: number } | { readonly y1: number; readonly y2: number }
  readonly place?: (at: number, count: number) => string
  readonly delay?: (at: number, count: number, duration: number) => number
}

const turned = (at: number): string => `transform:rotate(${30 * at + (at < 6 ? 180 : -180)}deg)`
const around = (at: number, count: number): string => {
  const angle = (2 * Math.PI * at) / count
  return `left:${9 * Math.cos(angle)}px;top:${9 * Math.sin(angle)}px`
}
const inTurn = (at: number, count: number, duration: number): number => (duration / count) * at - duration

export const SPINNERS: ReadonlyMap<string, Kind> = new Map<string, Kind>([
  ['ios', { duration: 1000, count: 12, shape: { y1: 17, y2: 29 }, place: turned, delay: inTurn }],
  ['ios-small', { duration: 1000, count: 12, shape: { y1: 12, y2: 20 }, place: turned, delay: inTurn }],
  ['bubbles', { duration: 1000, count: 9, shape: { r: 5 }, place: around, delay: inTurn }],
  ['circles', { duration: 1000, count: 8, shape: { r: 5 }, place: around, delay: inTurn }],
  ['crescent', { duration: 750, count: 1, shape: { r: 26 } }],
  [
    'dots',
    {
      duration: 750,
      count: 3,
      shape: { r: 6 },
      place: (at) => `left:${9 - 9 * at}px`,
      delay: (at) => -110 * at,
    },
  ],
])

/** The platform's own indicator. */
export function createSpinner(client: Client): HTMLElement {
  const kind = platformOf(client) === 'md' ? 'crescent' : 'ios'
  const node = document.createElement('ion-spinner')
  node.className = `spinner-${kind}`
  drawSpinner(node, kind)
  return node
}

/** Draws this kind of indicator. The node stays empty when there is no such kind. */
export function drawSpinner(node: HTMLElement, name: string, cycle?: number): void {
  const kind = SPINNERS.get(name)
  node.setAttribute('aria-hidden', 'true')
  node.innerHTML = kind ? drawing(kind, cycle || kind.duration) : ''
}

function drawing({ count, shape, place, delay }: Kind, duration: number): string {
  const drawn =
    'r' in shape
      ? `<circle r="${shape.r}" transform="translate(32,32)"></circle>`
      : `<line y1="${shape.y1}" y2="${shape.y2}" transform="translate(32,32)"></line>`
  return Array.from({ length: count }, (_, at) => {
    const styles = [place?.(at, count), delay && `animation-delay:${delay(at, count, duration)}ms`]
    const style = [...styles, `animation-duration:${duration}ms`].filter(Boolean).join(';')
    return `<svg viewBox="0 0 64 64" style="${style}">${drawn}</svg>`
  }).join('')
}
