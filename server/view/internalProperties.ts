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

/** Never sent to the renderer, and no change of them is reported. */
const internalProperties: ReadonlySet<string> = new Set(INTERNAL)

/** Say what the element is; only the application side decides that. */
const identity: ReadonlySet<string> = new Set(IDENTITY)

/** Names that would hide something of an element or a screen if one of its children had them. */
const reserved: ReadonlySet<string> = new Set([
  ...internalProperties,
  ...identity,
  'visible',
  'style',
  'className',
  'isOpen',
  'opt',
  'owner',
  'requirements',
])

export function isReserved(holder: object, name: string): boolean {
  return (
    reserved.has(name) || typeof Reflect.get(Object.getPrototypeOf(holder) as object, name) === 'function'
  )
}

export function isInternal(name: string): boolean {
  return internalProperties.has(name)
}
