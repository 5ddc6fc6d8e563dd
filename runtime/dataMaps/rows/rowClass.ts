// Makes the class of a map's rows, once for each map. It has a property for each column.

import type { RowSet } from '../rowSet'
import { DataRow } from '../dataRow'
import type { RowClass } from '../dataRow'

export function createRowClass(map: RowSet): RowClass {
  class MapRow extends DataRow {}
  for (const column of map.schema?.columns.values() ?? []) column.defineClassProperty(MapRow)
  return MapRow
}
