// Shops with their tags and owners in a real database, and a session for their documents.

import { openSession } from './session'
import type { TestSession } from './session'
import { stores } from './databases'
import { separateCallChains } from '../../runtime/database/postgres/callChainScope'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import type { Database } from '../../runtime/database/database'
import type { DataModelSchema, TableDefinition } from '../../runtime/database/schema/definition'
import { documentClass, registerDocuments } from '../../runtime/documents/documentClass'
import { columnsOf, defineSchema } from '../../runtime/documents/documentSchema'

/**
 * The literal types survive through as const, while satisfies still checks the shape. Owner's
 * properties and its table both come from this one constant.
 */
const ownerTable = {
  id: 't1',
  name: 'Owner',
  fields: [
    { id: 'o1', name: 'Code', datatype: 'vc', pk: true, notn: true },
    { id: 'o2', name: 'Name', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

const shopTable = {
  id: 't2',
  name: 'Shop',
  fields: [
    { id: 's1', name: 'Code', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 's2', name: 'Name', datatype: 'vc', notn: true },
    { id: 's3', name: 'Owner', datatype: 'vc', maxlen: 2000 },
    { id: 's4', name: 'Rating', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 's5', name: 'Opened', datatype: 'dt' },
    { id: 's6', name: 'Logo', datatype: 'bl' },
  ],
} as const satisfies TableDefinition

/**
 * No foreign key is declared here. Only the tags collection of the document class matches this
 * Shop column with Shop.Code.
 */
const tagTable = {
  id: 't3',
  name: 'Tag',
  fields: [
    { id: 'g1', name: 'Number', datatype: 'ai', pk: true },
    { id: 'g2', name: 'Shop', datatype: 'id', maxlen: 36, notn: true },
    { id: 'g3', name: 'Text', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition

/**
 * The primary key is also the foreign key, so a shop has at most one row here. refs leads from
 * this table's column id to the other table's column name: m1, which is ShopCode, to Code.
 */
const marketTable = {
  id: 't4',
  name: 'Market',
  fields: [
    { id: 'm1', name: 'ShopCode', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'm2', name: 'Stalls', datatype: 'i' },
  ],
  fks: [{ id: 'm3', name: 'Fk_Market_Shop', t: 'Shop', ur: 'c', dr: 'c', refs: { m1: 'Code' } }],
} as const satisfies TableDefinition

/**
 * The name must stay equal to the model that the classes give and to the name under which openTown
 * sets the database.
 */
export const townModel: DataModelSchema = {
  id: 'town',
  name: 'Town',
  type: '',
  cs: true,
  tables: [ownerTable, shopTable, tagTable, marketTable],
}

export class Owner extends documentClass(
  defineSchema({ name: 'Town.Owner', model: 'Town', table: 'Owner', properties: columnsOf(ownerTable) }),
) {}

export class Tag extends documentClass(
  defineSchema({
    name: 'Town.Tag',
    model: 'Town',
    table: 'Tag',
    properties: columnsOf(tagTable),
    remoteMethods: {},
  }),
) {}

/**
 * OwnerName comes over the relation: Shop.Owner is matched with Owner.Code, and that row's Name is
 * the value. tags holds the Tag rows whose Shop equals this Code. Distance has no column in
 * shopTable.
 */
const shop = defineSchema({
  name: 'Town.Shop',
  model: 'Town',
  table: 'Shop',
  properties: columnsOf(shopTable),
  derived: { OwnerName: { type: 'vc', relation: 'Fk_Shop_Owner', column: 'Name' } },
  memory: { Distance: { type: 'i' } },
  collections: { tags: { of: 'Town.Tag', keys: { Shop: 'Code' }, orderBy: 'Text' } },
  relations: [{ name: 'Fk_Shop_Owner', class: 'Town.Owner', keys: { Owner: 'Code' } }],
  remoteMethods: {},
})

export class Shop extends documentClass(shop) {}

/** A shop with further properties, which are in a second table. */
export class Market extends documentClass(
  defineSchema({
    name: 'Town.Market',
    model: 'Town',
    table: 'Market',
    base: { class: Shop, keys: { Code: 'ShopCode' } },
    properties: { Stalls: { type: 'i' } },
  }),
) {}

/**
 * Only the type checker sees this. Each key must be spelt like the name in defineSchema.
 */
declare module '../../runtime/documents/documentSchema' {
  interface DocumentClasses {
    'Town.Market': Market
    'Town.Owner': Owner
    'Town.Shop': Shop
    'Town.Tag': Tag
  }
}

export interface Town extends TestSession {
  database: Database
  sql(text: string): Promise<Record<string, unknown>[]>
  /** The SQL statements since the last call, with names in double quotes. */
  statements(): string[]
  close(): Promise<void>
}

/** With SQLite the session is that of a phone, otherwise one of the cloud. */
export async function openTown(kind: keyof typeof stores = 'PostgreSQL'): Promise<Town> {
  const store = await stores[kind]()
  const opened = openSession({
    offline: kind === 'SQLite',
    register(application) {
      if (kind !== 'SQLite') separateCallChains(application)
      application.classes.register('DataMap', DataMap)
      registerDocuments(application, [Market, Owner, Shop, Tag])
    },
  })
  opened.application.logWriter = () => undefined
  const database = store.open(townModel)
  // Comes before executeSQL is replaced, so statements() leaves out what the schema update runs.
  await database.updateSchema()
  opened.session.defaultInstance.set('Town', database)
  const run: string[] = []
  // Bound, because it is called without its object. sql() uses it too, so a test's own queries
  // don't show up in statements().
  const execute = database.executeSQL.bind(database)
  database.executeSQL = (text, ...rest) => {
    // Noted before it runs, so a statement that fails is listed too. Line breaks with indentation
    // shrink to one blank in the note, but the database gets the text unchanged.
    run.push(text.replaceAll(/\s+/g, ' ').replaceAll('`', '"'))
    return execute(text, ...rest)
  }
  return {
    ...opened,
    database,
    // Only a text that begins with select, in upper or lower case, is run as a query for rows. A
    // leading blank is enough to miss that.
    sql: async (text) => [...(await execute(text, /^select/i.test(text))).rows],
    statements: () => run.splice(0),
    async close() {
      await database.closeConnection()
      await store.close()
    },
  }
}
