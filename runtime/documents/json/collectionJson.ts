// Collections as JSON: the list of their documents, with an empty place where one isn't loaded yet.

import { isRecord } from '../../../common/values'
import type { Collection } from '../collection'
import type { Document } from '../document'
import { fromJSON, parsed } from './documentJson'
import type { CollectionJson, DocumentJson, JsonOptions, JsonReadOptions } from './documentJson'
import { replaceAttributes } from './jsonReplacer'
import { bringTo } from '../tree/broughtDocuments'

export interface CollectionJsonOptions extends JsonOptions {
  /** Only the documents of that page. Each has `dataPageSize` of them. */
  page?: number
  /**
   * From 0 on, the list is written as { rows }, to which the replacer may add. The number says how many levels of
   * children are written so, too.
   */
  asObject?: number
}

export function intoJSON(collection: Collection, given: CollectionJsonOptions = {}): CollectionJson {
  const { page, ...options } = given
  const { asObject = -1 } = options
  const form = { skipType: 'base', ...options, asObject: asObject - 1 } as const
  const { dataPageSize: size } = collection
  const shown = page === undefined ? collection.rows : collection.rows.slice(page * size, (page + 1) * size)
  const rows = Array.from(shown, (document) => document?.intoJSON(form) ?? null)
  return asObject < 0 ? rows : replaceAttributes(collection, { rows }, options.replacer)
}

/** Documents that the collection already has stay the same objects. */
export function loadFromJSON(collection: Collection, read: unknown, options: JsonReadOptions = {}): void {
  const json = parsed(read, options)
  const { rows } = isRecord(json) ? replaceAttributes(collection, json, options.replacer) : { rows: json }
  if (Array.isArray(rows)) {
    const documents = rows
      .filter((row) => row !== null)
      .map((row: DocumentJson): Document => fromJSON(collection.rowClass, collection.app, row, options))
    bringTo(collection, documents, { childLevel: options.childLevel, fickle: true })
  }
  collection.loaded = true
}
