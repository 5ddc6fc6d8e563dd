// Commands that change a node directly: its attributes, its tag, or a value as if the user had entered it.

import { plainText } from '../../common/texts'
import { isScriptAddress } from '../browser/addresses'
import type { Client } from '../client'
import type { Element } from './element'
import { newNode, nodeById } from './nodes'

export interface PropertyChangeOptions {
  propName?: string
  propValue?: unknown
  /** Names of the events to dispatch: "change". */
  events?: string[]
  domObj?: HTMLElement
}

/** Properties that a command may set as if the user had. */
const SETTABLE: ReadonlySet<string> = new Set(['value', 'checked'])

/**
 * Sets an attribute; without a value it removes it. The name may follow another word and a blank, which say whose
 * attribute it is: "BODY", "HTML", "#" with an id, or a tag or class of descendants. "class+" and "style+" add to the
 * present value.
 */
export function setAttribute(element: Element, name: string, value: unknown): void {
  const words = name.split(' ')
  const attribute = words.at(-1)!
  const nodes = words.length > 1 ? targets(element, words[0]!) : [element.domObj]
  for (const node of nodes) setNodeAttribute(node, attribute, value)
}

/** Sets a value and dispatches the events that the user's own change would have. */
export function setProperty(element: Element, options: PropertyChangeOptions): void {
  const { propName, propValue, domObj = element.domObj } = options
  if (!domObj || !propName) return
  const events = [...(options.events ?? [])]
  if (`on${propName}` in domObj && domObj[`on${propName}` as 'onclick']) events.push(propName)
  else if (SETTABLE.has(propName)) element.enter(propName, propValue || '')
  else return
  for (const event of events) domObj.dispatchEvent(new Event(event, { bubbles: true, cancelable: true }))
}

/** The property with the node's main content. */
export function getDefaultProp(node: HTMLElement): string {
  if (node.matches('input') || node.querySelector('input')) return 'value'
  return node.matches('img') || node.querySelector('img') ? 'src' : 'innerText'
}

export function changeTag(node: HTMLElement, tag: string): HTMLElement {
  if (node.tagName.toLowerCase() === tag.toLowerCase()) return node
  const changed = newNode(tag, 'div')
  changed.append(...node.childNodes)
  for (const { name, value } of node.attributes) changed.setAttribute(name, value)
  node.replaceWith(changed)
  return changed
}

function targets({ client, domObj }: Element, word: string): Iterable<globalThis.Element> {
  if (word === 'HTML' || word === 'BODY') return document.getElementsByTagName(word)
  if (word.startsWith('#')) return named(client, word.slice(1))
  const tagged = domObj.getElementsByTagName(word)
  return [...(tagged.length > 0 ? tagged : domObj.getElementsByClassName(word))]
}

function named(client: Client, id: string): HTMLElement[] {
  const node = nodeById(client, id)
  return node ? [node] : []
}

function setNodeAttribute(node: globalThis.Element, name: string, value: unknown): void {
  if (value === undefined || value === null) {
    node.removeAttribute(name)
    return
  }
  // Values of these attributes would run as scripts.
  if (/^(?:on|srcdoc$)/i.test(name)) return
  const text = plainText(value)
  if (name === 'class+') node.classList.add(...text.split(/\s+/).filter((word) => word !== ''))
  else if (name === 'style+') node.setAttribute('style', (node.getAttribute('style') ?? '') + text)
  else if (!isScriptAddress(text)) node.setAttribute(name, text)
}
