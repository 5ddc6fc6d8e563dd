// Wraps an element and its style. The wrappers notice every assignment, so that app code simply sets properties.

import type { StyleRecord } from './description'
import { readStyle, styleName } from './elementStyle'
import { isInternal } from './internalProperties'
import { leaveOthers } from './radioGroups'
import type { RemElem } from './remElem'
import { TreeNode } from './treeNode'

const INNER = Symbol('inner')
/** The page tells only those who listen how its user has scrolled. So the same value again may still move it. */
const SCROLLED: ReadonlySet<string | symbol> = new Set(['scrollTop', 'scrollLeft'])

/** The node's whole inline style, as browsers name it. An empty one clears what came as CSS text. */
export const WHOLE_STYLE = 'cssText'

/** The wrapper, through which all other code uses the element. */
export function wrapElement<E extends RemElem>(element: E): E {
  writeStyle(element, element.style)
  return wrap<E>(element, elementTraps)
}

/** The object inside its wrapper. Reading many properties is many times faster there, but changes go unnoticed. */
export function unwrap<T extends object>(wrapped: T): T {
  return (Reflect.get(wrapped, INNER) as T | undefined) ?? wrapped
}

/** Gives the element its own style. Text that isn't JSON goes to the renderer as CSS. */
export function writeStyle(element: RemElem, value: unknown): void {
  const record = readStyle(value)
  element.style = record ? wrap(record, new StyleTraps(element)) : (value as StyleRecord)
}

function wrap<T extends object>(inner: T, traps: ProxyHandler<T>): T {
  Object.defineProperty(inner, INNER, { value: inner })
  return new Proxy(inner, traps)
}

const elementTraps: ProxyHandler<RemElem> = {
  set(element, name, value: unknown, wrapper: RemElem) {
    if (name === 'style') {
      replaceStyle(element, value)
      return true
    }
    const old: unknown = Reflect.get(element, name)
    const isStored = Reflect.set(element, name, value)
    noteChange(element, name, old, value)
    if (value === true && (name === 'checked' || name === 'active')) leaveOthers(wrapper, name)
    return isStored
  },
  deleteProperty(element, name) {
    const old: unknown = Reflect.get(element, name)
    const isDeleted = Reflect.deleteProperty(element, name)
    noteChange(element, name, old, undefined)
    return isDeleted
  },
}

function noteChange(element: RemElem, name: string | symbol, old: unknown, value: unknown): void {
  if (!element.obs || (value === old && !SCROLLED.has(name)) || typeof name === 'symbol') return
  if (isInternal(name) && name !== 'animations') return
  if (typeof value === 'function' && !old && name.startsWith('on')) {
    const text = `${element.pid ?? element.id} never calls its ${name}: it was set after the page had got the element`
    element.app.dttobj.addWarning(element.id, text)
  }
  if (typeof value === 'function' || value instanceof TreeNode) return
  element.app.elementChanges.add(element, name)
}

function replaceStyle(element: RemElem, value: unknown): void {
  const old = styleEntries(element)
  writeStyle(element, value)
  if (!element.obs) return
  // Entries that the new style lacks must be cleared on the page.
  const names = [...(old ? Object.keys(old) : [WHOLE_STYLE]), ...Object.keys(styleEntries(element) ?? {})]
  element.app.elementChanges.add(element, 'style', names)
}

/** The entries of the style, or null where it is CSS text. */
export function styleEntries({ style }: RemElem): StyleRecord | null {
  return typeof style === 'object' ? unwrap(style) : null
}

class StyleTraps implements ProxyHandler<StyleRecord> {
  constructor(private readonly element: RemElem) {}

  set(style: StyleRecord, name: string, value: string | number): boolean {
    const key = styleName(name)
    const old = style[key]
    style[key] = value
    this.noteChange(key, old, value)
    return true
  }

  deleteProperty(style: StyleRecord, name: string): boolean {
    const key = styleName(name)
    const old = style[key]
    delete style[key]
    this.noteChange(key, old, undefined)
    return true
  }

  private noteChange(name: string, old: unknown, value: unknown): void {
    if (this.element.obs && old !== value) this.element.app.elementChanges.add(this.element, 'style', [name])
  }
}
