// Documents in the JSON that programs read and write.

import { isNull, isRecord } from '../../../common/values'
import { sameKey } from '../../../common/ids'
import type { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { DocumentProperty } from '../../documents/documentProperty'
import type { Session } from '../../session/session'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { nameOf, valueOf } from '../memberNames'
import { readDate, readId } from './literals'
import type { OpenClass } from './openClasses'
import { serviceError } from './serviceErrors'

export type Body = Record<string, unknown>

export interface BodyForm {
  /** The properties that are asked for. Without it all are. */
  select?: ReadonlySet<string> | undefined
  /** The lists of children that are asked for. Without it those that are loaded come. */
  expand?: ReadonlySet<string> | undefined
  omitNulls?: boolean
  /** Further members of a document, in front of its properties. */
  annotate?: (document: Document, open: OpenClass) => Body
}

export function writeDocument(document: Document, open: OpenClass, form: BodyForm = {}): Body {
  const { select, expand, omitNulls = false, annotate } = form
  const body: Body = { ...annotate?.(document, open) }
  for (const [name, property] of open.properties) {
    if (select && !select.has(name)) continue
    const value = writeValue(document.getColumn(name), property, document.app)
    if (value !== null || !omitNulls) body[name] = value
  }
  for (const [name, child] of open.children) {
    const collection = document.getColl(name, true)
    if (!collection?.loaded || expand?.has(name) === false) continue
    // What was selected is said of the first level alone.
    body[name] = Array.from(collection, (row) => writeDocument(row, child, { omitNulls, annotate }))
  }
  return body
}

export function writeValue(value: unknown, property: DocumentProperty, session: Session): unknown {
  if (isNull(value)) return null
  const { datatype, valueList } = property
  if (valueList) return nameOf(property, value)
  const kind = datatype && DATA_TYPE_CLASSES[datatype]
  return kind === 'dateTime' || kind === 'bytes' ? property.valueToString(value, session) : value
}

/**
 * Gives the document the values of the body. `isWhole`: what the body lacks is emptied, except the key, which stands in the
 * address or is new. Children that it lacks go with all that is below them, up to `levels`. Annotations are ignored, because
 * programs send back what they got.
 */
export async function readDocument(
  document: Document,
  body: Body,
  open: OpenClass,
  isWhole = false,
  levels = 0,
): Promise<void> {
  const { inserted, app } = document
  for (const [name, property] of open.properties) {
    const isSaid = Object.hasOwn(body, name)
    const isEmptied = isWhole && !isSaid && !property.pk && open.mayWrite(property, 'update')
    if (isEmptied || (isSaid && (inserted || !property.pk)))
      document.setValue(name, readValue(body[name], property, app))
  }
  for (const [name, value] of Object.entries(body)) {
    const child = open.children.get(name)
    if (child) await readChildren(document.getColl(name), value, child, isWhole, levels - 1)
    else if (!name.includes('@')) open.find(name)
  }
}

/** Children that the body names by their keys are changed, others are new. */
async function readChildren(
  list: Collection,
  value: unknown,
  open: OpenClass,
  isWhole: boolean,
  levels: number,
): Promise<void> {
  if (!Array.isArray(value) || !value.every(isRecord)) throw serviceError('malformedRequest')
  await list.load()
  const missing = new Set(list)
  for (const body of value) {
    // The key of the parent needn't be repeated.
    const keys = open.keys
      .filter(({ name }) => Object.hasOwn(body, name))
      .map((key) => [key.name, readValue(body[key.name], key, list.app)] as const)
    const isKnown = (child: Document): boolean =>
      keys.length > 0 && keys.every(([name, key]) => sameKey(child.getColumn(name), key))
    const known = [...missing].find(isKnown)
    if (known) missing.delete(known)
    const form = known ? open : open.classOf(body)
    await readDocument(known ?? list.insert(new form.documentClass(list.app)), body, form, isWhole, levels)
  }
  if (!isWhole) return
  for (const child of missing) {
    await child.loadChildren(levels - 1)
    child.setDeleted(true, levels)
  }
}

/** The value in the property's type. A value of another type is refused, so that none is lost in silence. */
export function readValue(
  value: unknown,
  property: DocumentProperty,
  session: Session,
  error: 'badValueProperty' | 'badValueParameter' = 'badValueProperty',
): unknown {
  if (isNull(value)) return null
  const read = readPlain(value, property, session)
  if (isNull(read)) throw serviceError(error, property.name, JSON.stringify(value))
  return read
}

function readPlain(value: unknown, property: DocumentProperty, session: Session): unknown {
  const { datatype, valueList } = property
  if (typeof value === 'string' && value.includes('\0')) return null
  if (valueList) return valueOf(property, String(value))
  if (datatype === 'id') return typeof value === 'string' ? readId(value, property) : null
  switch (datatype && DATA_TYPE_CLASSES[datatype]) {
    case 'dateTime': {
      const text = typeof value === 'string' ? readDate(value, datatype, session) : null
      return text && property.stringToValue(text, session)
    }
    case 'number':
      return typeof value === 'number' || typeof value === 'string'
        ? property.stringToValue(value, session)
        : null
    case 'boolean':
      return typeof value === 'boolean' ? value : null
    case 'text':
      return typeof value === 'string' || typeof value === 'number' ? String(value) : null
    default:
      return property.stringToValue(value, session)
  }
}
