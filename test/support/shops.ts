// A table of shops in a real database, and a session whose maps read and write it.

import { openSession } from './session'
import type { TestSession } from './session'
import { stores } from './databases'
import type { Database } from '../../runtime/database/database'
import { field, table } from '../../runtime/database/query'
import type { DataModelSchema, FieldDefinition } from '../../runtime/database/schema/definition'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import type { DataMapDefinition } from '../../runtime/dataMaps/dataMap'

/**
 * The table and the maps are both made from this list, so a column added here reaches both. Each
 * column has a different datatype.
 */
const fields: readonly FieldDefinition[] = [
  { id: 'f1', name: 'Codice', datatype: 'ai', pk: true },
  { id: 'f2', name: 'Nome', datatype: 'vc', maxlen: 100 },
  { id: 'f3', name: 'Voto', datatype: 'f' },
  { id: 'f4', name: 'Aperto', datatype: 'dt' },
  { id: 'f5', name: 'Giorno', datatype: 'da' },
  { id: 'f6', name: 'Attivo', datatype: 'b' },
  { id: 'f7', name: 'Logo', datatype: 'bl' },
]

/**
 * The name must stay equal to the one under which `openShops` sets the database, and to `dm` in
 * the maps' queries.
 */
const model: DataModelSchema = {
  id: 'm1',
  name: 'Town',
  type: '',
  cs: true,
  tables: [{ id: 't1', name: 'Negozio', fields }],
}

/**
 * Has all that a session without a page has, and the database beside it.
 */
export interface ShopStore extends TestSession {
  database: Database
  /** Makes a map of shops. `names`: its columns; without them it has all. */
  shops: (definition?: DataMapDefinition, names?: readonly string[]) => DataMap
  /** Adds shops directly by SQL, as another program would. */
  insert: (...shops: Record<string, unknown>[]) => Promise<void>
  sql: (text: string) => Promise<Record<string, unknown>[]>
  close(): Promise<void>
}

/**
 * The order counts: the database gets its place in the session and its schema is updated before
 * the caller can make a map or insert a shop.
 */
export async function openShops(kind: keyof typeof stores = 'PostgreSQL'): Promise<ShopStore> {
  const store = await stores[kind]()
  const opened = openSession()
  // Drops what the application would log.
  opened.application.logWriter = () => undefined
  const database = store.open(model)
  database.app?.application.classes.register('DataMap', DataMap)
  opened.session.defaultInstance.set('Town', database)
  await database.updateSchema()
  // Only a text that begins with "select", in capitals or not, is passed on as a query. One that
  // begins with a space or "with" isn't.
  const sql = async (text: string) => [...(await database.executeSQL(text, /^select/i.test(text))).rows]
  return {
    ...opened,
    database,
    sql,
    // The definition comes after the name, so a name in it wins over 'shops'.
    shops: (definition, names) =>
      defineShops(new DataMap(opened.session, { name: 'shops', ...definition }), names),
    // Adds the shops one after the other. Each statement names just the columns that its shop has,
    // so the database decides about the others.
    async insert(...shops) {
      for (const shop of shops) {
        const names = Object.keys(shop).map((name) => database.quote(name))
        // MySQL's points in time have no zone.
        const values = Object.values(shop).map((value) =>
          database.toSql(kind === 'MySQL' && typeof value === 'string' ? value.replace(/Z$/, '') : value),
        )
        await sql(`insert into ${database.quote('Negozio')} (${names.join()}) values (${values.join()})`)
      }
    },
    close: () => store.close(),
  }
}

/**
 * Changes the given map and returns it. Its columns come in the order of `fields`, not of `names`.
 * Unknown names are passed over, and an empty list leaves no column at all.
 */
export function defineShops(map: DataMap, names?: readonly string[]): DataMap {
  const columns = fields.filter(({ name }) => !names || names.includes(name))
  map.schema = {
    p: columns.map(({ name, datatype, maxlen, pk = false }) => ({
      name,
      datatype,
      maxlength: maxlen,
      pk,
      unbound: false,
    })),
  }
  // Selects the same columns as the schema above, in the same order.
  map.query = {
    type: 's',
    dm: 'Town',
    select: columns.map(({ name }) => field(name)),
    from: [table('Negozio')],
  }
  return map
}
