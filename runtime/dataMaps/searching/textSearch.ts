// Loads the rows that fit a text which somebody types: first those that are described by exactly this text, at last those
// that contain it anywhere. The first attempt that finds rows ends the search. Query and filters of the map stay as they
// were, so that the next load brings all rows again.

import type { QueryObject } from '../../database/query'
import { toError } from '../../errors/exceptions'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataColumn } from '../dataColumn'
import type { DataMap } from '../dataMap'
import { copyForMap } from '../loading/copyQuery'
import type { RowSet } from '../rowSet'
import type { Filter } from './filters'

export interface SearchHookOptions {
  /** The hook sets it when it has found the rows itself. */
  skip: boolean
}

/** What a search has asked for. */
export interface Searched {
  /** The filters that it has added, by their columns. */
  filters?: ReadonlyMap<string, Filter | undefined>
  /** The query, as the app's hook has left it. */
  query?: QueryObject | undefined
}

type Attempt = Map<DataColumn, string>

/** The searches of one map. They run one after another, and only the last text counts. */
export class TextSearches {
  private asked = 0
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly map: DataMap) {}

  run(text: unknown): Promise<void> {
    const number = ++this.asked
    const own = this.runAfter(this.last, text, () => number !== this.asked)
    this.last = own.catch(() => undefined)
    return own
  }

  private async runAfter(last: Promise<unknown>, text: unknown, isOvertaken: () => boolean): Promise<void> {
    await last
    if (isOvertaken()) return
    // Elements that show all rows get them once, from the last search.
    this.map.holdElementsData(true)
    try {
      await search(this.map, text, isOvertaken)
    } finally {
      if (!isOvertaken()) this.map.holdElementsData(false)
    }
  }
}

async function search(map: DataMap, text: unknown, isOvertaken: () => boolean): Promise<void> {
  const { query } = map
  if (!query) return
  endSearch(map)
  const own = map.replaceQuery(copyForMap(query))
  try {
    if (typeof text !== 'string') await map.reload()
    else if (!(await askApp(map, text))) {
      dropParentConditions(map)
      await tryAll(map, text, isOvertaken)
    }
  } finally {
    map.searched = { ...map.searched, query: map.replaceQuery(own) }
  }
}

/** The next load brings all rows again. */
export function endSearch(map: RowSet): void {
  for (const [name, filter] of map.searched?.filters ?? []) {
    const data = map.columnsData.get(name)
    if (data) data.filters = data.filters.filter((known) => known !== filter)
  }
  map.searched = undefined
}

/** Whether the app has found the rows. */
async function askApp(map: DataMap, text: string): Promise<boolean> {
  const options = { skip: false }
  try {
    await map.fireOnSearch(text, options)
  } catch (thrown) {
    map.fireOnError(toError(thrown), { source: 'load' })
    throw thrown
  }
  return options.skip
}

/** A list inside the rows of another one is searched as a whole, not only the part that belongs to its row. */
function dropParentConditions(map: DataMap): void {
  const { query, parentElement, parent, clientRefs } = map
  if (!query?.where || !parentElement || parentElement === map.view) return
  const parents = new Set<object | undefined>([parentElement, parent])
  const where = query.where.filter((condition) => !clientRefs.refersTo(condition, parents))
  const { where: _where, ...others } = query
  map.replaceQuery(where.length > 0 ? { ...others, where } : others)
}

async function tryAll(map: DataMap, text: string, isOvertaken: () => boolean): Promise<void> {
  for (const attempt of attemptsFor(map, text)) {
    await load(map, attempt)
    if (hasFound(map) || isOvertaken()) return
  }
}

/** The filters stay for further pages and for news of what was found, until all rows are loaded anew. */
async function load(map: DataMap, attempt: Attempt): Promise<void> {
  endSearch(map)
  const filters = [...attempt].map(([{ name }, criterion]) => {
    return [name, map.addFilter(name, criterion, true, true)] as const
  })
  map.searched = { filters: new Map(filters) }
  try {
    await map.reload({ isSearch: true })
  } catch (thrown) {
    endSearch(map)
    throw thrown
  }
}

/** Rows that the app has added meanwhile don't count, nor those that a hook has taken out. Those that it has found do. */
function hasFound({ pages, length }: DataMap): boolean {
  return length > 0 && pages.get(0)?.brought !== 0
}

/** From the strictest to the widest. The texts may contain the signs of any filter: ">5", "a;b", "a*c". */
function attemptsFor(map: DataMap, text: string): Attempt[] {
  if (text === '') return [new Map()]
  const searched = (map.schema?.getColumns() ?? []).filter((column) => isSearched(map, column))
  // The first column usually holds the key.
  const describing = searched.find(({ index }) => index > 0) ?? searched[0]
  if (!describing) return []
  const anywhere = text.includes('*') ? text : `*${text}*`
  const others = searched.filter((column) => column !== describing)
  return [
    ...(text.includes('*') ? [] : [new Map([[describing, `=${text}`]]), new Map([[describing, `${text}*`]])]),
    new Map([[describing, anywhere]]),
    ...(others.length > 0 ? [new Map(others.map((column) => [column, anywhere]))] : []),
  ]
}

/** Keys mean nothing to somebody who types. */
function isSearched(map: DataMap, { name, datatype, fk }: DataColumn): boolean {
  const isText = datatype !== undefined && datatype !== 'id' && DATA_TYPE_CLASSES[datatype] === 'text'
  return isText && !fk && map.getSelectToken(name) !== null
}
