// Loads documents of a phone from the cloud.

import { isRecord } from '../../../common/values'
import type { RowValues } from '../../dataMaps/dataRow'
import { writeDates } from '../../dataMaps/searching/criteria'
import { Collection } from '../../documents/collection'
import type { CollectionLoadOptions } from '../../documents/collection'
import type { DocumentClass } from '../../documents/documentClass'
import { getCurrentFilters } from '../../documents/loading/documentFilters'
import { dataMapLists, documentLists } from '../../values/runtime'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { EXACT_KEYS } from '../types'

const { none, offset, keyset } = dataMapLists.dataPagingModes
const { loadTypes } = documentLists
const SENT_ALONE = { childLevel: 0 }

/** For each collection, the last row of each page as the cloud has described it. */
const pageEnds = new WeakMap<Collection, Map<number, RowValues>>()

export async function remoteLoad(
  plugin: SyncDO,
  collection: Collection,
  options: CollectionLoadOptions,
): Promise<Collection> {
  const answer = await plugin.sendCommand(loadCommand(collection, options), { onlyReads: true })
  if (answer instanceof Collection) {
    notePageEnd(collection, options.page, answer.pages.get(0)?.lastKeys)
    return answer
  }
  if (!isRecord(answer) || !Array.isArray(answer.coll)) throw new Error('The cloud sent no documents')
  // The first page also brings the number of all rows.
  options.pagingCount = Number(answer.length)
  notePageEnd(collection, options.page, answer.lastKeys)
  return Collection.fromJSON(collection.app, answer.coll)
}

function loadCommand(
  collection: Collection,
  { dataStore: _store, after, range, where: criteria, ...options }: CollectionLoadOptions,
): Command {
  const where = criteria && writeDates(collection, criteria)
  const { loadType = loadTypes.loadCollection, page = 0, useQBE } = options
  const { orderBy = collection.orderBy, groupBy = collection.groupBy } = options
  const { maxRows, dataPagingMode } = collection
  const { from, to, isAnew } = range ?? collection.pages.range(page)
  const command: Command = {
    id: 'remoteLoad',
    opts: plain({ ...options, where, loadType, maxRows, orderBy, groupBy, ...(isAnew && { page: 0 }) }),
  }
  if (dataPagingMode !== none) {
    command.pageMode = dataPagingMode
    command.preCount = collection.dataPagingPreCount
    command.pageSize = to - from
    // The cloud doesn't know the pages that the phone has.
    if (dataPagingMode === offset && page > 0) command.recordsBefore = from
    if (dataPagingMode === keyset)
      command.lastRow = page > 0 && !isAnew ? lastRowBefore(collection, page) : after
  }
  if (loadType !== loadTypes.load) {
    command.filters = getCurrentFilters(collection)
    command.searchOptions = collection.searchOptions
  }
  if (loadType === loadTypes.loadChildCollection) {
    const [place, ...above] = placesOf(collection)
    return { ...command, ...place, ...(above.length > 0 && { above }) }
  }
  command.doc = collection.getDocTemplate(useQBE).intoJSON(SENT_ALONE)
  return command
}

/**
 * The parent of these children and their list, and the same of the parent itself, up to the top. Some documents may only be
 * loaded through those that hold them.
 */
function placesOf({ parent, index }: Collection): { doc: object; collName: string }[] {
  const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
  if (!parent || !definition) return []
  const place = { doc: parent.intoJSON(SENT_ALONE), collName: definition.name }
  return parent.collection ? [place, ...placesOf(parent.collection)] : [place]
}

/** The end of the page before. Rows inserted meanwhile have moved the places, but not this end. */
export function lastRowBefore(collection: Collection, page: number): string | undefined {
  const last = collection.pages.get(page - 1)?.lastKeys
  if (!last) return undefined
  const row = new (collection.rowClass as DocumentClass)(collection.app, last)
  const exact = pageEnds.get(collection)?.get(page - 1)
  return JSON.stringify({ ...row.intoJSON(SENT_ALONE), [EXACT_KEYS]: exact })
}

function notePageEnd(collection: Collection, page = 0, keys: unknown): void {
  const ends = (page > 0 && pageEnds.get(collection)) || new Map<number, RowValues>()
  if (isRecord(keys)) ends.set(page, keys)
  pageEnds.set(collection, ends)
}

function plain(options: object): unknown {
  return JSON.parse(JSON.stringify(options)) as unknown
}
