// Which properties of an element belong to the runtime.

import { TreeNode } from './treeNode'

/** Never sent to the renderer, and no change of them is reported. */
const internalProperties: ReadonlySet<string> = new Set([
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
])

/** Say what the element is; only the application side decides that. */
const identity: ReadonlySet<string> = new Set(['id', 'pid', 'name', 'class'])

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
