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
  'dataTurn',
  'acsRules',
  'definedProperties',
  'sendChg',
  'obs',
  'clid',
  'cbmap',
  'formulas',
] as const satisfies (keyof RemElem)[]

const IDENTITY = ['id', 'pid', 'name', 'class'] as const satisfies (keyof RemElem)[]

export type RuntimeProperty = (typeof INTERNAL | typeof IDENTITY)[number]

export type OperationNames<W> = {
  [P in keyof W]-?: NonNullable<W[P]> extends (...parameters: never[]) => unknown ? P : never
}[keyof W]

/** The names of an element's properties, without operations, handlers and the runtime's own members. */
export type PropertyNames<W> = Exclude<keyof W, OperationNames<W> | `on${string}` | RuntimeProperty | 'style'>

/** An element of any widget. Its children may have the names of its properties, which they hide. */
export type AnyElement = Omit<RemElem, PropertyNames<RemElem> | `on${string}` | 'clone'>

/** For code that only uses members whose names no child can have. */
export function asElement(element: AnyElement): RemElem {
  return element as RemElem
}

/** These properties aren't sent, nor are changes of them reported. Only the animations have a way of their own. */
const internalProperties: ReadonlySet<string> = new Set(INTERNAL)

/** These say what the element is. Only the application side may change them. */
const identity: ReadonlySet<string> = new Set(IDENTITY)

const SHOWN = [
  'visible',
  'disabled',
  'readOnly',
  'style',
  'className',
  'isOpen',
  'opt',
  'owner',
  'requirements',
] as const

/** No child may have one of these names, because it would hide something that the element or screen needs. */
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
