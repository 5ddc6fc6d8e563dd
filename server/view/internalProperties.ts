// Which properties of an element belong to the runtime.

import type { RemElem } from './remElem'
import { TreeNode } from './treeNode'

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

/**
 * Whether a renderer may set the property. Anybody can send what a renderer sends, so handlers, operations, child
 * elements and the runtime's own fields are out of its reach.
 */
export function isOpenToClients(element: object, name: unknown): name is string {
  if (typeof name !== 'string' || name === '' || /^on/i.test(name)) return false
  if (isInternal(name) || identity.has(name)) return false
  const present: unknown = Reflect.get(element, name)
  return typeof present !== 'function' && !(present instanceof TreeNode) && !(name in Object.prototype)
}
