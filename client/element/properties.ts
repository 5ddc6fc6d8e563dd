// Applies properties to an element. Some names have a meaning for the renderer. All others are properties of the page's
// node, and are assigned to it.

import { transPropMap } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { abs, isScriptAddress } from '../browser/addresses'
import { hasTrigger } from '../animation/triggers'
import type { PropertySet } from './description'
import { DESIGN_PROPERTIES } from './designMarks'
import type { Element } from './element'
import { applyStyle } from './style'
import { applyVisibility } from './visibility'
import { masked } from '../commands/masking'
import { safeHtml } from '../browser/safeHtml'

type Apply<T = Element> = (element: T, value: never, props: PropertySet) => void
export type PropertyTable = ReadonlyMap<string, Apply>

/** The properties that a widget understands besides those of its base. */
export function declareProperties<T extends Element>(
  own: Readonly<Record<string, Apply<T>>>,
  inherited: PropertyTable = elementProperties,
): PropertyTable {
  return withShortNames([...inherited, ...(Object.entries(own) as unknown as [string, Apply][])])
}

/** Descriptions of new elements have short names for the most common properties. */
function withShortNames(entries: Iterable<readonly [string, Apply]>): PropertyTable {
  const table = new Map(entries)
  for (const [name, short] of transPropMap) table.set(short, table.get(name)!)
  return table
}

const ignore = (): void => {}
/** These are applied after all others, because they build on them. */
const visibility = (): void => {}
const animationList = (): void => {}
const valueError = (): void => {}

/** The properties that the renderer itself understands. */
export const elementProperties = withShortNames([
  // Other code reads these. They are never set on a node.
  ['name', ignore],
  ['ds', ignore],
  ['clid', ignore],
  ['replaced', ignore],
  ['dataTurn', (element, value: number) => (element.dataTurn = value)],
  ['visible', visibility],
  ['animations', animationList],
  ['pid', ignore],
  ['children', ignore],
  ['events', ignore],
  ['class', ignore],
  ['startHidden', ignore],
  ['req', ignore],
  ['fromanim', ignore],
  ['forhighlight', ignore],
  // Their markup would reach the page unchecked, with its scripts.
  ['outerHTML', ignore],
  ['srcdoc', ignore],
  // Assigning these would change the kind of the node.
  ['__proto__', ignore],
  ['constructor', ignore],
  ['exception', throwValue],
  [
    'rownum',
    (element, value: number) => {
      if (element.rownum !== value) element.setRownum(value)
    },
  ],
  ['itemSide', setItemSide],
  ['usePopupError', (element, value: boolean) => (element.usePopupError = value)],
  ['errorText', valueError],
  ['debouncingTimeout', (element, value: number) => (element.debouncingTimeout = value)],
  ['animate', (element, value: boolean) => (element.animate = value)],
  ['customNavigation', (element, value: boolean) => (element.customNavigation = value)],
  ['tooltip', (element, value: unknown) => element.addTooltip(value)],
  ['style', (element, value: unknown, props) => applyStyle(element, value, props.fromanim === true)],
  [
    'autoFocus',
    (element, value: unknown) => {
      if (value === true && element.view.canAutoFocus()) element.focus()
    },
  ],
  ['innerText', setText],
  ['textContent', setTextContent],
  ['innerHTML', setHtml],
  ['value', (element, value: unknown) => setNodeProperty(element, 'value', value)],
  // The general way would do the same, but more slowly, and many elements have these.
  ['id', (element, value: string | null) => (element.domObj.id = value ?? '')],
  ['title', (element, value: string | null) => (element.domObj.title = value ?? '')],
  ['className', (element, value: unknown) => setOwnWords(element, plainText(value ?? ''))],
  ['src', (element, value: unknown) => setAddress(element, 'src', value)],
  ['href', (element, value: unknown) => setAddress(element, 'href', value)],
  ...DESIGN_PROPERTIES,
])

function setItemSide(element: Element, side: string): void {
  element.itemSide = side
  const { parent } = element
  const place = parent.elements?.indexOf(element) ?? -1
  if (place >= 0 && 'onPositionChildObject' in parent) parent.onPositionChildObject(place)
}

/** The page and the widget also mark nodes with class words. Those stay. */
function setOwnWords(element: Element, words: string): void {
  const { domObj, classWords = '' } = element
  if (domObj.className === classWords) domObj.className = words
  else {
    domObj.classList.remove(...split(classWords))
    domObj.classList.add(...split(words))
  }
  element.classWords = words
}

const split = (words: string): string[] => words.split(/\s+/).filter((word) => word !== '')

export function applyProperties(element: Element, props: PropertySet): void {
  if (!element.domObj) return
  if (props.clid || element.entered) element.purgeMyProp(props)
  // Whether texts are masked must be known before the first of them is set.
  if (props.ds !== undefined) element.ds = Boolean(props.ds)
  element.client.editor?.beforeUpdate(element, props)
  const { properties } = element
  let visible: unknown
  let animations: unknown
  let error: string | null | undefined
  for (const name in props) {
    const apply = properties.get(name)
    if (!apply) element.setOther(name, props[name], props)
    else if (apply === visibility) visible = props[name]
    else if (apply === animationList) animations = props[name]
    else if (apply === valueError) error = props[name] as string | null
    else apply(element, props[name] as never, props)
  }
  if (error !== undefined) element.setError(error ?? undefined, true)
  if (Array.isArray(animations)) element.attachAnimations(animations)
  if (visible !== undefined)
    applyVisibility(element, Boolean(visible) && !awaitsAnimation(element, props.startHidden))
  element.client.editor?.afterUpdate(element, props)
}

/** An element with an enter animation is hidden at first. Its parent shows it when it has its place. */
function awaitsAnimation(element: Element, startHidden: unknown): boolean {
  if (!startHidden || !hasTrigger(element, 'enter')) return false
  element.startHidden = true
  return true
}

export function setNodeProperty(element: Element, name: string, value: unknown): void {
  const node = element.domObj as unknown as Record<string, unknown>
  let shown = element.ds ? masked(element, name, value) : value
  if (shown === null || shown === undefined) {
    // Otherwise the page would show "null".
    if (typeof node[name] === 'string') shown = ''
    // A width of 0 would hide the picture that shall have its own again.
    else if (typeof node[name] === 'number' && element.domObj.hasAttribute(name)) {
      element.domObj.removeAttribute(name)
      return
    }
  }
  try {
    node[name] = shown
  } catch {
    // Throws the error again, unless the property can only be read, like `clientWidth`. Such properties are skipped.
    Reflect.set(node, name, shown)
  }
}

function setText(element: Element, value: unknown): void {
  const text = (element.ds ? masked(element, 'innerText', value) : value) as string
  // Only line breaks become nodes of their own. Without them the page needs less time for the text.
  const isOneLine = typeof text === 'string' && !/[\n\r]/.test(text)
  setContent(element, isOneLine ? 'textContent' : 'innerText', text)
}

function setTextContent(element: Element, value: unknown): void {
  const text = (element.ds ? masked(element, 'innerText', value) : value) as string
  setContent(element, 'textContent', text)
}

function setHtml(element: Element, value: unknown): void {
  const html = safeHtml(element.client, element.ds ? masked(element, 'innerHTML', value) : value)
  setContent(element, 'innerHTML', html)
}

/** Replaces the element's own text or markup. Its children stay, as they do on the application side. */
function setContent(
  element: Element,
  kind: 'textContent' | 'innerText' | 'innerHTML',
  content: string,
): void {
  if (element.elements?.length) writeAround(element, (node) => (node[kind] = content))
  else element.textNode[kind] = content
  element.onAnimationTrigger('change')
}

function writeAround({ textNode, elements = [] }: Element, write: (node: HTMLElement) => void): void {
  const children = elements.flatMap((child) => child.rootNodes())
  const own = [...textNode.childNodes].filter((node) => !children.some((child) => node.contains(child)))
  const carrier = textNode.cloneNode(false) as HTMLElement
  write(carrier)
  for (const node of own) node.remove()
  textNode.prepend(...carrier.childNodes)
}

function setAddress(element: Element, name: 'src' | 'href', value: unknown): void {
  const address = typeof value === 'string' ? abs(element.client, value) : value
  // The browser takes an empty address for that of the page itself.
  if (!address || (typeof address === 'string' && isScriptAddress(address)))
    element.domObj.removeAttribute(name)
  else setNodeProperty(element, name, address)
}

function throwValue(_element: Element, value: unknown): void {
  throw value instanceof Error ? value : new Error(plainText(value))
}
