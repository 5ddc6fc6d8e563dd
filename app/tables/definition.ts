// The whole definition of the app's data: every table that these files export.

import type { DataModelSchema, TableDefinition } from '../../runtime'
import * as account from './accountTables'
import * as catalogue from './catalogueTables'
import { withIndexes } from './indexes'
import * as order from './orderTables'
import * as promotion from './promotionTables'
import * as shop from './shopTables'
import * as tenant from './tenantTables'

/**
 * `satisfies` checks the shape yet keeps the literal names that the types below are derived from.
 * Every export of these modules counts as a table, so they can export nothing else at run time.
 */
const areas = [tenant, shop, account, catalogue, promotion, order] as const satisfies readonly Readonly<
  Record<string, TableDefinition>
>[]

export const definition: DataModelSchema = {
  id: 'dbHupBptKZpRp736cxXmVw==',
  name: 'DBVyk',
  type: 'DBVyk',
  cs: true,
  tables: areas.flatMap((area): TableDefinition[] => Object.values(area)).map(withIndexes),
}

/**
 * The condition is always true; it makes the type distribute over the modules. Without it, `keyof`
 * would see only names common to all.
 */
type TablesOf<Area> = Area extends unknown ? Area[keyof Area] : never

type Tables = TablesOf<(typeof areas)[number]>

export type TableName = Tables['name']

export type ColumnName<Table extends TableName> = Extract<Tables, { name: Table }>['fields'][number]['name']
