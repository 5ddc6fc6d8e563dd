// Nodes that react to a finger. They look pressed, and on Android a ripple spreads from the touch. A tap that was
// really the end of a scroll or swipe does nothing. One set of listeners is enough for all of these nodes.

import { move, wantsLessMotion } from '../../widget'
import type { Client } from '../../widget'
import { platformOf } from './platform'

type OnTap = (event: MouseEvent, node: HTMLElement) => void

interface Pressable {
  onTap: OnTap | undefined
}

const pressables = new WeakMap<Element, Pressable>()
const PRESSED = 'activated'
/** The launcher's page reads this to make taps faster. */
const CLICK_DELAY = '40'
/** The smallest and the largest ripple, in pixels. */
const RIPPLE = { from: 64, to: 240 }

export function makePressable(node: HTMLElement, onTap?: OnTap): void {
  node.setAttribute('click-delay', CLICK_DELAY)
  pressables.set(node, { onTap })
}

/** Leaves the focus where it is when the node is pressed. So a phone's keyboard stays open. */
export function keepFocus(node: HTMLElement): void {
  node.addEventListener('mousedown', (event) => event.preventDefault())
}

/** Must be called once for each renderer. */
export function watchPresses(client: Client): void {
  const { root, mainFrame } = client
  let pressed: HTMLElement | undefined
  const release = (): void => {
    pressed?.classList.remove(PRESSED)
    pressed = undefined
  }
  const press = ({ target }: Event): void => {
    release()
    if (mainFrame.isClickPrevented()) return
    pressed = pressableAt(target)
    pressed?.classList.add(PRESSED)
  }
  const passive = { passive: true, capture: true }
  root.addEventListener('pointerdown', press, passive)
  for (const type of ['pointerup', 'pointercancel', 'pointerleave'] as const)
    root.addEventListener(type, release, passive)
  mainFrame.registerPreventListener('presses', release)
  root.addEventListener('click', (event) => onClick(client, event), true)
}

function onClick(client: Client, event: MouseEvent): void {
  const node = pressableAt(event.target)
  if (!node || client.mainFrame.isClickPrevented()) return
  pressables.get(node)?.onTap?.(event, node)
  // Clicks by key or by code have no place on the screen.
  const hasPlace = event.clientX !== 0 || event.clientY !== 0
  if (hasPlace && platformOf(client) === 'md' && !wantsLessMotion()) spreadRipple(node, event)
}

/** The innermost node that reacts. A press on a button in a row doesn't press the row. */
function pressableAt(target: EventTarget | null): HTMLElement | undefined {
  for (let at = target instanceof Element ? target : null; at; at = at.parentElement)
    if (pressables.has(at)) return at.matches(':disabled') ? undefined : (at as HTMLElement)
  return undefined
}

function spreadRipple(node: HTMLElement, { clientX, clientY }: MouseEvent): void {
  const { left, top, width, height } = node.getBoundingClientRect()
  const [x, y] = [clientX - left, clientY - top]
  const size = rippleSize({ x, y, width, height })
  const time = rippleTime(width + height)
  const ripple = document.createElement('ion-button-effect')
  Object.assign(ripple.style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${size}px`,
    height: `${size}px`,
    margin: `${-size / 2}px 0 0 ${-size / 2}px`,
  })
  node.append(ripple)
  const spread = [
    { transform: 'scale(0.001)', opacity: '0.2' },
    { transform: 'scale(1)', opacity: '0' },
  ] as const
  move(ripple, spread, { duration: time, easing: 'ease-out' }, () => ripple.remove())
}

function rippleSize({ x, y, width, height }: Record<'x' | 'y' | 'width' | 'height', number>): number {
  const across = 2 * Math.max(Math.abs(width - x), x)
  const down = 2 * Math.max(Math.abs(height - y), y)
  return Math.min(Math.max(Math.hypot(across, down), RIPPLE.from), RIPPLE.to)
}

/** Milliseconds of the ripple. It takes longer in larger nodes. */
function rippleTime(sides: number): number {
  return Math.max(1600 * Math.sqrt(Math.sqrt(sides) / 300) + 0.5, 260)
}
