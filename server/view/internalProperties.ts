// Which properties of an element belong to the runtime.

import type { RemElem } from './remElem'

const INTERNAL = [
  'app',
  'view',
  'parent',
  'elements',
  'animations',
  'dataMap',
  'dataRow',
  'dataGroup',
  'acsRules',
  'definedProperties',
  'sendChg',
  'obs',
  'clid',
  'cbmap',
  'endings',
] as const satisfies (keyof RemElem)[]

const IDENTITY = ['id', 'pid', 'name', 'class'] as const satisfies (keyof RemElem)[]

export type RuntimeProperty = (typeof INTERNAL | typeof IDENTITY)[number]

export type OperationNames<W> = {
  [P in keyof W]-?: NonNullable<W[P]> extends (...parameters: never[]) => unknown ? P : never
}[keyof W]

/** What isn't an operation, a handler or the runtime's own. */
export type PropertyNames<W> = Exclude<keyof W, OperationNames<W> | `on${string}` | RuntimeProperty | 'style'>

/** An element whose children may have the names of its properties, and hide them. */
export type AnyElement = Omit<RemElem, PropertyNames<RemElem> | 'clone'>

/** For code that uses no property by a name that a child could have. */
export function asElement(element: AnyElement): RemElem {
  return element as RemElem
}

/** Never sent to the renderer, and no change of them is reported. */
const internalProperties: ReadonlySet<string> = new Set(INTERNAL)

/** Say what the element is; only the application side decides that. */
const identity: ReadonlySet<string> = new Set(IDENTITY)

const SHOWN = ['visible', 'style', 'className', 'isOpen', 'opt', 'owner', 'requirements'] as const

/** Names that would hide something of an element or a screen if one of its children had them. */
export type ReservedName = RuntimeProperty | (typeof SHOWN)[number]

const reserved: ReadonlySet<string> = new Set([...internalProperties, ...identity, ...SHOWN])

export function isReserved(holder: object, name: string): boolean {
  return (
    reserved.has(name) || typeof Reflect.get(Object.getPrototypeOf(holder) as object, name) === 'function'
  )
}

export function isInternal(name: string): boolean {
  return internalProperties.has(name)
}
