// Lets a caller rename, change, drop and add the attributes of documents on their way to or from JSON.

import type { Collection } from '../collection'
import type { Document } from '../document'

export interface JsonAttribute {
  /** Another name renames the attribute, an empty one drops it. */
  name: string
  value?: unknown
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
    if (attribute.name !== '') replaced.push([attribute.name, attribute.value])
    return attribute.name !== ''
  }
  for (const [name, value] of Object.entries(json)) take({ name, value })
  let other = 0
  while (take({ name: '', other })) other++
  return Object.fromEntries(replaced)
}
