// Keys that the application side asks an element to report, pressed on the element's node or elsewhere in the page.

import type { KeyEventOptions } from '../../common/screens'
import type { Element } from './element'
import { recordOf } from './events'
import { nodeById } from './nodes'

export interface KeyListener {
  node: HTMLElement
  type: string
  capture: boolean
  listen: (event: Event) => void
}

export function enableKeyEvent(element: Element, options: KeyEventOptions = {}): void {
  const { target = 'self', type = 'press', enable = true, capture = false } = options
  const node = findTarget(element, target)
  if (!node) return
  const eventType = `key${type}`
  if (!enable) {
    removeKeyListeners(element, (listener) => listener.node === node && listener.type === eventType)
    return
  }
  const keys = options.keys?.split(',')
  const listen = (event: Event): void => reportKey(element, event as KeyboardEvent, keys, options)
  node.addEventListener(eventType, listen, capture)
  ;(element.keyListeners ??= []).push({ node, type: eventType, capture, listen })
}

/** The listeners may be on other nodes, where they would outlive the element. */
export function removeKeyListeners(
  element: Element,
  isMeant: (listener: KeyListener) => boolean = () => true,
): void {
  for (const listener of element.keyListeners?.filter(isMeant) ?? []) {
    listener.node.removeEventListener(listener.type, listener.listen, listener.capture)
  }
  element.keyListeners = element.keyListeners?.filter((listener) => !isMeant(listener))
}

function reportKey(
  element: Element,
  event: KeyboardEvent,
  keys: readonly string[] | undefined,
  { inputs = false, cancel = false }: KeyEventOptions,
): void {
  const input = document.activeElement?.matches('input, textarea') ?? false
  if (input && !inputs) return
  const name = keyName(event)
  // "@" marks a key that counts only outside fields.
  if (keys && !keys.includes(name) && (input || !keys.includes(`@${name}`))) return
  if (cancel) {
    event.preventDefault()
    event.stopPropagation()
  }
  element.sendEvent('onKey', { ...recordOf(element.client, event), type: event.type, input })
}

/** "^s" for Ctrl and S, "|" in front for Shift, "/" in front for Alt. */
function keyName(event: KeyboardEvent): string {
  const control = event.ctrlKey || event.metaKey ? '^' : ''
  const key = event.key === ',' ? 'Comma' : event.key
  return (event.altKey ? '/' : '') + (event.shiftKey ? '|' : '') + control + key
}

function findTarget({ client, domObj }: Element, target: string): HTMLElement | null {
  switch (target) {
    case 'self':
      return domObj
    case 'app':
      return client.root
    case 'body':
      return document.body
    default:
      return nodeById(client, target)
  }
}
