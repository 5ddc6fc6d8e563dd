// Lists what a document and everything below it holds.

import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { DataRow } from '../../dataMaps/dataRow'
import { childCollections, childDocuments } from './childCollections'
import type { Document } from '../document'

/** The document, the documents in its properties, and its children. */
export function getAllDocuments(document: Document, childLevel: number): Document[] {
  const children = childLevel > 0 ? childDocuments(document) : []
  return [
    document,
    ...heldDocuments(document),
    ...children.flatMap((child) => child.getAllDocuments(childLevel - 1)),
  ]
}

/** The documents that stand in properties. */
export function heldDocuments(document: Document): Document[] {
  const held: Document[] = []
  for (const { name, objectType } of document.schema.properties) {
    const value = objectType && document.getColumn(name)
    if (value instanceof DataRow) held.push(value as Document)
  }
  return held
}

/** The errors of the document and its children. Each document that has some begins with a line that names it. */
export function getDocErrors(document: Document, childLevel: number): string {
  const own = document.schema.properties.map(({ name }) => document.getError(name))
  const children = childLevel > 0 ? childDocuments(document) : []
  const text =
    [...own, document.rowError]
      .filter((error) => error !== '')
      .map((error) => `${error}\n`)
      .join('') + children.map((child) => child.getDocErrors(childLevel - 1)).join('')
  return text && `*** ${document.getDNA()}\n${text}`
}

export async function getName(document: Document, type: unknown): Promise<string> {
  const text = document.schema.properties.find(({ datatype }) => datatype === 'vc')
  const value = text && document.getColumn(text.name)
  const options = { name: isNull(value) ? '' : plainText(value), type }
  await document.onGetName?.(options)
  return options.name
}

export interface PropertyTests {
  byName?: boolean
  /** Compares the names that web services use. */
  byTag?: boolean
  /** Compares the names of the table's columns. */
  byDMCode?: boolean
}

/** The name of the first property that fits, empty when none does. */
export function findPropByName(document: Document, wanted: string, tests: PropertyTests): string {
  const { byName = true, byTag = true, byDMCode = false } = tests
  const found = document.schema.properties.find(
    ({ name, tag, dmCode }) =>
      (byName && name === wanted) || (byTag && tag === wanted) || (byDMCode && dmCode === wanted),
  )
  return found?.name ?? ''
}

/** For the debug trace. */
export function getDebugInfo(document: Document, own: object, childLevel: number): object {
  const info: Record<string, unknown> = {
    ...own,
    _class: document.schema.className,
    loaded: document.loaded,
  }
  if (childLevel > 0) for (const { name } of document.schema.collections) info[name] = null
  if (childLevel > 0)
    for (const [collection, { name }] of childCollections(document))
      info[name] = collection.getDebugInfo(childLevel - 1)
  return info
}
