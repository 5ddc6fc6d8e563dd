// Touch gestures. The whole page has one recogniser for each kind. A gesture belongs to the innermost element under the
// finger that listens to it. So elements need no handlers of their own, which could outlive them.

import Hammer from 'hammerjs'
import type { Client } from '../client'
import type { Element } from '../element/element'
import { recordOf } from '../element/events'
import type { SavedEvent } from '../element/events'

export type GestureManager = Pick<HammerManager, 'on' | 'off' | 'add' | 'get'>

interface Gesture {
  recogniser: string
  create: () => Recognizer
  /** With a mouse, the page's own event is used. */
  touchOnly?: boolean
}

const GESTURES: ReadonlyMap<string, Gesture> = new Map([
  [
    'onDblclick',
    {
      recogniser: 'doubleTap',
      create: () => new Hammer.Tap({ event: 'doubleTap', taps: 2 }),
      touchOnly: true,
    },
  ],
  [
    'onContextmenu',
    { recogniser: 'press', create: () => new Hammer.Press({ event: 'press' }), touchOnly: true },
  ],
  ['onSwipe', { recogniser: 'swipe', create: () => new Hammer.Swipe({ event: 'swipe', velocity: 0.1 }) }],
  ['onPinch', { recogniser: 'pinch', create: () => new Hammer.Pinch({ event: 'pinch' }) }],
  ['onRotate', { recogniser: 'rotate', create: () => new Hammer.Rotate({ event: 'rotate' }) }],
  ['onPan', { recogniser: 'pan', create: () => new Hammer.Pan({ event: 'pan' }) }],
])

/** Fields of a gesture that aren't sent: nodes, lists of pointers and functions. */
const NOT_SENT: ReadonlySet<string> = new Set([
  'srcEvent',
  'center',
  'target',
  'pointers',
  'changedPointers',
  'preventDefault',
])

/** Used where gestures don't work. It does nothing. */
const INERT: GestureManager = { on() {}, off() {}, add: () => undefined!, get: () => undefined! }

export class Gestures {
  /** False once gestures turned out not to work on this device. */
  enabled = true
  private shared: GestureManager | undefined
  private readonly recognisers: Recognizer[] = []

  constructor(private readonly client: Client) {}

  /** The page's only manager. Widgets may add recognisers to it. */
  get manager(): GestureManager {
    return (this.shared ??= this.createManager())
  }

  /**
   * Listens to a gesture for the element. False when there is no such gesture, or when the page's own event is enough.
   */
  capture(element: Element, eventName: string): boolean {
    const gesture = GESTURES.get(eventName)
    if (!gesture || !this.enabled) return false
    if (gesture.touchOnly && !this.client.mainFrame.device.isMobile) return false
    const { recogniser, create } = gesture
    if (!this.manager.get(recogniser))
      this.recognise(recogniser, create(), (input) => this.onGesture(eventName, recogniser, input))
    ;(element.touchEventsList ??= []).push(recogniser)
    return true
  }

  /** Acts on a gesture anywhere in the page, also while others act on theirs: the first to see its own would stop them. */
  recognise(name: string, recogniser: Recognizer, act: (input: HammerInput) => void): void {
    for (const other of this.recognisers) recogniser.recognizeWith(other)
    this.recognisers.push(recogniser)
    this.manager.add(recogniser)
    this.manager.on(name, act)
  }

  private createManager(): GestureManager {
    const { operatingSystem, operatingSystemVersion } = this.client.mainFrame.device
    if (operatingSystem === 'ios' && operatingSystemVersion.trim() === '9.2') {
      this.enabled = false
      return INERT
    }
    return new Hammer.Manager(this.client.root, {
      // The recognisers only watch. The page still scrolls, and texts can be selected.
      touchAction: 'auto',
      cssProps: {} as CssProps,
      // Pointer events end when the browser begins to scroll. Touch events don't.
      inputClass: Hammer.TouchMouseInput,
    })
  }

  private onGesture(eventName: string, recogniser: string, input: HammerInput): void {
    const element = this.findListener(recogniser, input.target)
    if (!element) return
    const { mainFrame } = this.client
    const isFinal = input.isFinal || isPinchEnd(input)
    if (!isFinal && mainFrame.isClickPrevented()) return
    if (recogniser === 'doubleTap' && 'disabled' in element.domObj && element.domObj.disabled) return
    element.sendEvent(eventName, saveTouchEvent(input, recordOf(this.client, input.srcEvent)))
  }

  private findListener(recogniser: string, target: HTMLElement): Element | undefined {
    const { eleMap, root } = this.client
    for (let node: HTMLElement | null = target; node && node !== root; node = node.parentElement) {
      const object = eleMap.get(node.id) as Element | undefined
      if (object?.touchEventsList?.includes(recogniser)) return object
    }
    return undefined
  }
}

/** The last page event of the gesture, with the measures of the gesture. */
export function saveTouchEvent(input: HammerInput, saved: SavedEvent): SavedEvent {
  const measures = Object.entries(input).filter(([name]) => !NOT_SENT.has(name))
  return { ...saved, ...Object.fromEntries(measures) }
}

function isPinchEnd({ type, srcEvent }: HammerInput): boolean {
  return type.startsWith('pinch') && (srcEvent.type === 'touchend' || srcEvent.type === 'pointerup')
}
