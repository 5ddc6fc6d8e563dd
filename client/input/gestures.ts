// Touch gestures. The whole page has one recogniser for each kind. A gesture belongs to the innermost element under the
// finger that listens to it. So elements need no handlers of their own, which could outlive them.

import { loadScripts } from '../../common/lostScripts'
import type { Client } from '../client'
import type { Element } from '../element/element'
import { recordOf } from '../element/events'
import type { SavedEvent } from '../element/events'
import type { Recogniser } from './recognisers.later'

export type GestureManager = Pick<HammerManager, 'on' | 'off' | 'add' | 'get'>

interface Gesture {
  recogniser: Recogniser
  /** With a mouse, the page's own event is used. */
  touchOnly?: boolean
}

const GESTURES: ReadonlyMap<string, Gesture> = new Map<string, Gesture>([
  ['onDblclick', { recogniser: 'doubleTap', touchOnly: true }],
  ['onContextmenu', { recogniser: 'press', touchOnly: true }],
  ['onSwipe', { recogniser: 'swipe' }],
  ['onPinch', { recogniser: 'pinch' }],
  ['onRotate', { recogniser: 'rotate' }],
  ['onPan', { recogniser: 'pan' }],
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
  private shared: Promise<GestureManager> | undefined
  private readonly recognised = new Set<Recogniser>()

  constructor(private readonly client: Client) {}

  /** The page's only manager. Widgets may add recognisers to it. */
  get manager(): Promise<GestureManager> {
    return (this.shared ??= this.createManager())
  }

  /**
   * Listens to a gesture for the element. False when there is no such gesture, or when the page's own event is enough.
   */
  capture(element: Element, eventName: string): boolean {
    const gesture = GESTURES.get(eventName)
    if (!gesture || !this.enabled) return false
    if (gesture.touchOnly && !this.client.mainFrame.device.isMobile) return false
    const { recogniser } = gesture
    ;(element.touchEventsList ??= []).push(recogniser)
    this.recognise(recogniser, (input) => this.onGesture(eventName, recogniser, input)).catch(reportError)
    return true
  }

  /** Acts on each gesture of this kind, anywhere in the page. Only the first one who asks for a kind is told. */
  async recognise(recogniser: Recogniser, act: (input: HammerInput) => void): Promise<void> {
    if (this.recognised.has(recogniser)) return
    this.recognised.add(recogniser)
    const manager = await this.manager
    const { RECOGNISERS } = await loadLibrary()
    manager.add(RECOGNISERS[recogniser]())
    manager.on(recogniser, act)
  }

  private async createManager(): Promise<GestureManager> {
    const { operatingSystem, operatingSystemVersion } = this.client.mainFrame.device
    if (operatingSystem === 'ios' && operatingSystemVersion.trim() === '9.2') {
      this.enabled = false
      return INERT
    }
    return (await loadLibrary()).createManager(this.client.root)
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

const loadLibrary = () => loadScripts(() => import('./recognisers.later'))

/** The last page event of the gesture, with the measures of the gesture. */
export function saveTouchEvent(input: HammerInput, saved: SavedEvent): SavedEvent {
  const measures = Object.entries(input).filter(([name]) => !NOT_SENT.has(name))
  return { ...saved, ...Object.fromEntries(measures) }
}

function isPinchEnd({ type, srcEvent }: HammerInput): boolean {
  return type.startsWith('pinch') && (srcEvent.type === 'touchend' || srcEvent.type === 'pointerup')
}
