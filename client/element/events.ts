// Captures what the user does on an element's node and tells the application side, each event at once.

import { capitalize } from '../../common/texts'
import type { ClientEvent } from '../../common/protocol'
import type { Client } from '../client'
import type { Element } from './element'

/** The plain record that the application side gets of a page event. */
export type SavedEvent = Record<string, unknown>

const COPIED_FIELDS = [
  'y',
  'x',
  'offsetY',
  'offsetX',
  'button',
  'metaKey',
  'altKey',
  'shiftKey',
  'ctrlKey',
  'clientY',
  'clientX',
  'screenY',
  'screenX',
  'which',
  'charCode',
  'keyCode',
  'pageY',
  'pageX',
  'layerY',
  'layerX',
  'detail',
  'key',
] as const
/** Nodes are sent as their ids. */
const NODE_FIELDS = ['target', 'relatedTarget'] as const

/** The launcher's page reads this to make taps faster. */
const CLICK_DELAY = '40'

export function attachEvents(element: Element, events: readonly string[]): void {
  const { gestures } = element.client.mainFrame
  let handler: ((event: Event) => void) | undefined
  for (const name of events) {
    // Only listeners that a command has asked for report keys.
    if (name === 'onKey' || !name.startsWith('on')) continue
    if (name === 'onEndAnimation') element.sendEndAnimation = true
    else if (!gestures.capture(element, name)) {
      handler ??= (event) => onPageEvent(element, event)
      Reflect.set(element.domObj, name.toLowerCase(), handler)
      ;(element.pageHandlers ??= []).push(name.toLowerCase())
      if (name === 'onClick') element.domObj.setAttribute('click-delay', CLICK_DELAY)
    }
  }
}

/** Events that the user hasn't caused directly, like "scroll" or "change", are sent as they are. */
export function saveEvent(client: Client, event: Event): SavedEvent | Event {
  return 'view' in event && event.view ? recordOf(client, event) : event
}

/** The fields of a pointer's or a key's event, with the ids of its nodes. */
export function recordOf(client: Client, event: Event): SavedEvent {
  const fields = event as Event & Record<string, unknown>
  const saved: SavedEvent = {}
  for (const name of COPIED_FIELDS) if (name in event) saved[name] = fields[name]
  for (const name of NODE_FIELDS) {
    if (fields[name] instanceof Node) saved[name] = nearestId(fields[name], () => true)
  }
  if (!client.eleMap.has(String(saved.target)) && event.target instanceof Node) {
    saved.targetElement = nearestId(event.target, (id) => client.eleMap.has(id))
  }
  return saved
}

function onPageEvent(element: Element, event: Event): void {
  if (event.type === 'click' || event.type === 'dblclick') {
    if (element.client.mainFrame.isClickPrevented()) return
    keepFromOthers(element, event)
    if (!acceptsClick(element, event)) return
  }
  if (event.type === 'contextmenu') event.preventDefault()
  const events: ClientEvent[] = event.type === 'scroll' ? scrollChanges(element) : []
  events.push({
    obj: element.id,
    id: `on${capitalize(event.type)}`,
    content: element.saveEvent(event),
  })
  element.client.mainFrame.sendEvents(events)
}

/**
 * A click only belongs to the innermost element that listens to clicks, even if that ignores it. A second tap on a
 * button must not open the list item around it.
 */
function keepFromOthers(element: Element, event: Event): void {
  if (element.preventClickPolicy() === 'prevent') element.client.mainFrame.preventClick()
  else event.stopPropagation()
}

function acceptsClick(element: Element, event: Event): boolean {
  const { domObj, debouncingTimeout, lastClickTime } = element
  if ('disabled' in domObj && domObj.disabled) return false
  if (event.type !== 'click' || !debouncingTimeout) return true
  const now = performance.now()
  if (lastClickTime !== undefined && now - lastClickTime < debouncingTimeout) return false
  element.lastClickTime = now
  return true
}

/** A list that only shows some of its rows reports its position itself. */
function scrollChanges(element: Element): ClientEvent[] {
  return element.rowCount ? [] : element.sendProp('clientWidth', 'clientHeight', 'scrollTop')
}

function nearestId(node: Node, isMeant: (id: string) => boolean): string | undefined {
  for (let at: Node | null = node; at; at = at.parentNode) {
    if ('id' in at && typeof at.id === 'string' && at.id !== '' && isMeant(at.id)) return at.id
  }
  return undefined
}
