// A phone's database sorts texts by the codes of their letters: "Zeta" comes before "alfa", and "Èlite" last. The cloud's
// sorts them as a dictionary does. So that a list doesn't change its order when the network goes, the rows from a phone are
// sorted again here. That needs all of them: lists that load page by page, or only some rows, keep the database's order.

import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import type { Database } from '../../database/database'
import type { Row } from '../../database/driver'
import type { QueryObject } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { RowSet } from '../rowSet'
import { findKey } from './keyset'
import type { Key } from './keyset'
import type { LoadResult } from './loading'

/** The language of the cloud's database. */
const DICTIONARY = new Intl.Collator('it')

export function sortTexts(
  map: RowSet,
  query: QueryObject,
  result: LoadResult,
  store: Database | undefined,
): LoadResult {
  const isWhole = map.dataPagingMode === dataMapLists.dataPagingModes.none && !query.top && !query.offset
  if (!store?.compiler.dialect.sortsByCode || !isWhole || !('affectedRows' in result)) return result
  const keys = (query.order ?? []).map((token) => findKey(map, query, token))
  if (!keys.every((key) => key !== undefined) || !keys.some(isText)) return result
  const compare = (one: Row, other: Row): number => {
    for (const key of keys) {
      const order = compareIn(key, one[key.column.name], other[key.column.name])
      if (order !== 0) return key.isDescending ? -order : order
    }
    return 0
  }
  return { ...result, rows: [...result.rows].sort(compare) }
}

function compareIn(key: Key, one: unknown, other: unknown): number {
  // In ascending order, empty values come last.
  if (isNull(one) || isNull(other)) return Number(isNull(one)) - Number(isNull(other))
  const order = isText(key) ? DICTIONARY.compare(plainText(one), plainText(other)) : 0
  return order || (one === other ? 0 : (one as string) < (other as string) ? -1 : 1)
}

function isText({ column: { datatype } }: Key): boolean {
  return datatype !== undefined && datatype !== 'id' && DATA_TYPE_CLASSES[datatype] === 'text'
}
