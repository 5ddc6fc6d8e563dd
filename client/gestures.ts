// Touch gestures: one recogniser of each kind for the whole page. A gesture belongs to the innermost element under
// the finger that listens to it, so elements need no handlers that would outlive them.

import Hammer from 'hammerjs'
import type { Client } from './client'
import type { Element } from './element/element'
import { recordOf } from './element/events'
import type { SavedEvent } from './element/events'

export type GestureManager = Pick<HammerManager, 'on' | 'off' | 'add' | 'get'>

interface Gesture {
  recogniser: string
  create: () => Recognizer
  /** With a mouse the page's own event does. */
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

/** What a gesture holds beside its measures: nodes, lists of pointers and functions. */
const NOT_SENT: ReadonlySet<string> = new Set([
  'srcEvent',
  'center',
  'target',
  'pointers',
  'changedPointers',
  'preventDefault',
])

/** Takes the manager's place where gestures don't work. */
const INERT: GestureManager = { on() {}, off() {}, add: () => undefined!, get: () => undefined! }

export class Gestures {
  /** False once gestures turned out not to work on this device. */
  enabled = true
  private shared: GestureManager | undefined

  constructor(private readonly client: Client) {}

  /** The page's one manager. Widgets may add recognisers of their own. */
  get manager(): GestureManager {
    return (this.shared ??= this.createManager())
  }

  /** Listens to a gesture for the element; false when the name is none, or the page's own event serves. */
  capture(element: Element, eventName: string): boolean {
    const gesture = GESTURES.get(eventName)
    if (!gesture || !this.enabled) return false
    if (gesture.touchOnly && !this.client.mainFrame.device.isMobile) return false
    this.addRecogniser(eventName, gesture)
    ;(element.touchEventsList ??= []).push(gesture.recogniser)
    return true
  }

  private createManager(): GestureManager {
    const { operatingSystem, operatingSystemVersion } = this.client.mainFrame.device
    if (operatingSystem === 'ios' && operatingSystemVersion.trim() === '9.2') {
      this.enabled = false
      return INERT
    }
    return new Hammer.Manager(this.client.root, {
      // The page goes on scrolling, and its texts can be selected, while recognisers watch.
      touchAction: 'auto',
      cssProps: {} as CssProps,
      // Pointer events would end as soon as the browser begins to scroll.
      inputClass: Hammer.TouchMouseInput,
    })
  }

  private addRecogniser(eventName: string, { recogniser, create }: Gesture): void {
    if (this.manager.get(recogniser)) return
    this.manager.add(create())
    this.manager.on(recogniser, (input) => this.onGesture(eventName, recogniser, input))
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

/** The record of the gesture's last page event, with the gesture's own measures. */
export function saveTouchEvent(input: HammerInput, saved: SavedEvent): SavedEvent {
  const measures = Object.entries(input).filter(([name]) => !NOT_SENT.has(name))
  return { ...saved, ...Object.fromEntries(measures) }
}

function isPinchEnd({ type, srcEvent }: HammerInput): boolean {
  return type.startsWith('pinch') && (srcEvent.type === 'touchend' || srcEvent.type === 'pointerup')
}
