// Applies a set of properties to an element. A few names mean something to the renderer; every other one is the name
// of a property of the page's node and is assigned to it.

import { plainText } from '../../common/texts'
import { abs, isScriptAddress } from '../addresses'
import { hasTrigger } from '../animation/triggers'
import type { PropertySet } from '../description'
import { DESIGN_PROPERTIES } from '../designMarks'
import type { Element } from './element'
import { applyStyle } from './style'
import { applyVisibility } from './visibility'
import { masked } from '../masking'
import { safeHtml } from '../safeHtml'

type Apply<T = Element> = (element: T, value: never, props: PropertySet) => void
export type PropertyTable = ReadonlyMap<string, Apply>

/** What a widget understands besides what its base does. */
export function declareProperties<T extends Element>(
  own: Readonly<Record<string, Apply<T>>>,
  inherited: PropertyTable = elementProperties,
): PropertyTable {
  return new Map([...inherited, ...(Object.entries(own) as unknown as [string, Apply][])])
}

const ignore = (): void => {}
/** Applied after all others, which they build on. */
const last = (): void => {}

/** What the renderer itself understands. */
export const elementProperties: PropertyTable = new Map<string, Apply>([
  // Read elsewhere, never set on a node.
  ['name', ignore],
  ['ds', ignore],
  ['clid', ignore],
  ['visible', last],
  ['animations', last],
  ['pid', ignore],
  ['children', ignore],
  ['events', ignore],
  ['class', ignore],
  ['startHidden', ignore],
  ['req', ignore],
  ['fromanim', ignore],
  ['forhighlight', ignore],
  // Their markup would come into the page as it is, with its scripts.
  ['outerHTML', ignore],
  ['srcdoc', ignore],
  // Assigning these would change what kind of object the node is.
  ['__proto__', ignore],
  ['constructor', ignore],
  ['exception', throwValue],
  [
    'rownum',
    (element, value: number) => {
      if (element.rownum !== value) element.setRownum(value)
    },
  ],
  ['itemSide', (element, value: string) => (element.itemSide = value)],
  ['usePopupError', (element, value: boolean) => (element.usePopupError = value)],
  ['errorText', (element, value: string) => element.setError(value, true)],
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
  // As any other property of the node would be, only faster: nearly every element has them.
  ['id', (element, value: string | null) => (element.domObj.id = value ?? '')],
  ['className', (element, value: string | null) => setOwnWords(element, value ?? '')],
  ['src', (element, value: unknown) => setAddress(element, 'src', value)],
  ['href', (element, value: unknown) => setAddress(element, 'href', value)],
  ...DESIGN_PROPERTIES,
])

/** The page and the widget itself mark nodes with class words too; those stay. */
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
  if (props.clid) element.purgeMyProp(props)
  // Whether texts are masked must be known before the first of them is set.
  if (props.ds !== undefined) element.ds = Boolean(props.ds)
  element.client.editor?.beforeUpdate(element, props)
  let more = false
  for (const name of Object.keys(props)) {
    const apply = element.properties.get(name)
    if (apply === last) more = true
    else if (apply) apply(element, props[name] as never, props)
    else setNodeProperty(element, name, props[name])
  }
  if (more) {
    if (Array.isArray(props.animations)) element.attachAnimations(props.animations)
    if (props.visible !== undefined) applyVisibility(element, isShownNow(element, props))
  }
  element.client.editor?.afterUpdate(element, props)
}

/** An element with an enter animation starts hidden; its parent shows it once it stands in its place. */
function isShownNow(element: Element, props: PropertySet): boolean {
  if (!props.visible) return false
  if (!props.startHidden || !hasTrigger(element, 'enter')) return true
  element.startHidden = true
  return false
}

function setNodeProperty(element: Element, name: string, value: unknown): void {
  const node = element.domObj as unknown as Record<string, unknown>
  let shown = element.ds ? masked(element, name, value) : value
  // A text that is set to nothing would read "null".
  if ((shown === null || shown === undefined) && typeof node[name] === 'string') shown = ''
  try {
    node[name] = shown
  } catch {
    // Fails again, unless the property is one that can only be read, like `clientWidth`. Those are left alone.
    Reflect.set(node, name, shown)
  }
}

function setText(element: Element, value: unknown): void {
  const text = (element.ds ? masked(element, 'innerText', value) : value) as string
  setContent(element, (node) => (node.innerText = text))
}

function setTextContent(element: Element, value: unknown): void {
  const text = (element.ds ? masked(element, 'innerText', value) : value) as string
  setContent(element, (node) => (node.textContent = text))
}

function setHtml(element: Element, value: unknown): void {
  const html = safeHtml(element.client, element.ds ? masked(element, 'innerHTML', value) : value)
  setContent(element, (node) => (node.innerHTML = html))
}

/** Takes the place of what the element said by itself. Its children stay, as they do on the application side. */
function setContent(element: Element, write: (node: HTMLElement) => void): void {
  if (element.elements?.length) writeAround(element, write)
  else write(element.domObj)
  element.onAnimationTrigger('change')
}

function writeAround({ domObj, elements = [] }: Element, write: (node: HTMLElement) => void): void {
  const children = elements.flatMap((child) => child.rootNodes())
  const own = [...domObj.childNodes].filter((node) => !children.some((child) => node.contains(child)))
  const carrier = domObj.cloneNode(false) as HTMLElement
  write(carrier)
  for (const node of own) node.remove()
  domObj.prepend(...carrier.childNodes)
}

function setAddress(element: Element, name: 'src' | 'href', value: unknown): void {
  const address = typeof value === 'string' ? abs(element.client, value) : value
  // An empty one would mean the page itself.
  if (!address || (typeof address === 'string' && isScriptAddress(address)))
    element.domObj.removeAttribute(name)
  else setNodeProperty(element, name, address)
}

function throwValue(_element: Element, value: unknown): void {
  throw value instanceof Error ? value : new Error(plainText(value))
}
