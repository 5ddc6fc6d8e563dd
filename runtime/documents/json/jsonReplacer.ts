// Lets a caller rename, change, drop and add the attributes of documents on their way to or from JSON.

import type { Collection } from '../collection'
import type { Document } from '../document'

export interface JsonAttribute {
  /** Another name renames the attribute, an empty one drops it. */
  name: string
  value?: unknown
  /** For a list: where another one has that name already, both become one. */
  joins?: boolean
  /** How many attributes the replacer may add after the others. It adds none unless it gives a name. */
  other?: number
}

export type JsonReplacer = (object: Document | Collection, attribute: JsonAttribute) => void

/** A new record with the attributes as the replacer leaves them. */
export function replaceAttributes(
  object: Document | Collection,
  json: Readonly<Record<string, unknown>>,
  replacer: JsonReplacer | undefined,
): Record<string, unknown> {
  if (!replacer) return json
  const replaced: [string, unknown][] = []
  const take = (attribute: JsonAttribute): boolean => {
    replacer(object, attribute)
    const { name, value, joins } = attribute
    const known = joins && replaced.find(([other, held]) => other === name && Array.isArray(held))
    if (known) known[1] = [known[1], value].flat()
    else if (name !== '') replaced.push([name, value])
    return name !== ''
  }
  for (const [name, value] of Object.entries(json)) take({ name, value })
  let other = 0
  while (take({ name: '', other })) other++
  return Object.fromEntries(replaced)
}
