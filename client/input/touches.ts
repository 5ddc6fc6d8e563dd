// Tells taps from scrolls, and notices swipes that begin at a side of the screen.

import Hammer from 'hammerjs'
import type { MainFrame, ScrollRecord } from '../mainFrame'
import { terminate } from '../session/termination'

/** A touch has begun at an edge of the screen when it was no more than so many pixels away. */
const EDGE_WIDTH = 30
const EDGE_SWIPE_LENGTH = 60
const EDGE_SWIPE_TIME = 200
/** Milliseconds. A touch and a scroll that follow each other so quickly are one movement. */
const SCROLL_TOUCH_TIME = 100
const SCROLL_RELEASE_TIME = 200
const PASSIVE_CAPTURE = { passive: true, capture: true }

export function watchTouches(frame: MainFrame): void {
  const { root } = frame.client
  const listen = <K extends keyof HTMLElementEventMap>(
    type: K,
    listener: (event: HTMLElementEventMap[K]) => void,
  ): void => root.addEventListener(type, listener, PASSIVE_CAPTURE)
  listen('scroll', ({ target }) => {
    const srcElement = target as Node
    const touch = frame.lastTouchEvent
    frame.lastScrollEvent = { srcElement, timeStamp: Date.now() }
    if (isRecent(touch, SCROLL_TOUCH_TIME) && srcElement.contains(touch.srcElement)) frame.preventClick()
  })
  listen('touchstart', (event) => onTouchStart(frame, event))
  listen('touchmove', (event) => onTouchMove(frame, event))
  listen('mouseup', (event) => preventAfterScroll(frame, event, SCROLL_RELEASE_TIME))
  listen('click', () => (frame.lastClickTime = Date.now()))
  if (frame.device.isMobile && frame.device.insideShell) addExitGesture(frame)
}

/** Safari on iPhones goes back by itself when a finger comes from the edge. Both together would go back two pages. */
function ownsEdges({ device }: MainFrame): boolean {
  return device.insideShell || device.operatingSystem !== 'ios'
}

function onTouchStart(frame: MainFrame, event: TouchEvent): void {
  const { target, touches } = event
  const x = touches.length === 1 && ownsEdges(frame) ? touches[0]!.screenX : undefined
  frame.lastTouchEvent = { srcElement: target as Node, timeStamp: timeOf(event), edge: edgeAt(x) }
  preventAfterScroll(frame, event, SCROLL_TOUCH_TIME)
}

function onTouchMove(frame: MainFrame, event: TouchEvent): void {
  const { changedTouches } = event
  const touch = frame.lastTouchEvent
  if (!touch?.edge || changedTouches.length !== 1 || !isRecent(touch, EDGE_SWIPE_TIME, timeOf(event))) return
  const { screenX } = changedTouches[0]!
  const distance = touch.edge === 'left' ? screenX : screen.width - screenX
  if (distance <= EDGE_SWIPE_LENGTH) return
  const side = touch.edge
  // One touch can only make one swipe.
  touch.edge = undefined
  frame.edgeGesture?.(side)
}

function edgeAt(x: number | undefined): 'left' | 'right' | undefined {
  if (x === undefined) return undefined
  if (screen.width - x < EDGE_WIDTH) return 'right'
  return x < EDGE_WIDTH ? 'left' : undefined
}

function preventAfterScroll(frame: MainFrame, event: UIEvent, time: number): void {
  const scroll = frame.lastScrollEvent
  if (isRecent(scroll, time, timeOf(event)) && scroll.srcElement.contains(event.target as Node))
    frame.preventClick()
}

function isRecent<T extends ScrollRecord>(
  record: T | undefined,
  time: number,
  now = Date.now(),
): record is T {
  return record !== undefined && Math.abs(now - record.timeStamp) < time
}

/**
 * When the finger has moved. A busy page hears of it later, together with a scroll that has ended long before, and would
 * take both for one movement.
 */
function timeOf({ timeStamp }: Event): number {
  return Date.now() - (performance.now() - timeStamp)
}

/** Two fingers that move down the screen end an app that the launcher has started, but not the launcher's first app. */
function addExitGesture(frame: MainFrame): void {
  const swipe = new Hammer.Swipe({
    event: 'exitswipe',
    pointers: 2,
    direction: Hammer.DIRECTION_DOWN,
    threshold: 10,
    velocity: 0.3,
  })
  frame.gestures.recognise('exitswipe', swipe, () => {
    if (!frame.device.rootApp) terminate(frame)
  })
}
