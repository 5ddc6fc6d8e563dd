// The tables of the sample app. The cloud makes a database for them, and keeps them up to date. Each phone has them, too, for
// its copies and for rows that stay there.

import { columnsOf } from '../../../runtime'
import type { DataModelSchema, TableDefinition } from '../../../runtime'

/** `password`: only its hash. */
export const person = {
  id: 'person',
  name: 'person',
  fields: [
    { id: 'login', name: 'login', datatype: 'vc', maxlen: 50, pk: true, notn: true },
    { id: 'password', name: 'password', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'town', name: 'town', datatype: 'vc', maxlen: 50, notn: true },
  ],
} as const satisfies TableDefinition

/** `sign`: what stands over the door. */
export const shop = {
  id: 'shop',
  name: 'shop',
  fields: [
    { id: 'id', name: 'id', datatype: 'id', pk: true, notn: true },
    { id: 'title', name: 'title', datatype: 'vc', maxlen: 50 },
    { id: 'sign', name: 'sign', datatype: 'vc', maxlen: 12 },
    { id: 'kind', name: 'kind', datatype: 'vc', maxlen: 20 },
    { id: 'town', name: 'town', datatype: 'vc', maxlen: 50, notn: true },
  ],
} as const satisfies TableDefinition

export const kind = {
  id: 'kind',
  name: 'kind',
  fields: [
    { id: 'id', name: 'id', datatype: 'vc', maxlen: 20, pk: true, notn: true },
    { id: 'title', name: 'title', datatype: 'vc', maxlen: 50, notn: true },
  ],
} as const satisfies TableDefinition

/** What somebody has sold. */
export const sale = {
  id: 'sale',
  name: 'sale',
  fields: [
    { id: 'id', name: 'id', datatype: 'id', pk: true, notn: true },
    { id: 'seller', name: 'seller', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'customer', name: 'customer', datatype: 'vc', maxlen: 100 },
    { id: 'total', name: 'total', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 'state', name: 'state', datatype: 'vc', maxlen: 1, notn: true },
    { id: 'placed', name: 'placed', datatype: 'dt', notn: true },
  ],
} as const satisfies TableDefinition

export const saleLine = {
  id: 'saleLine',
  name: 'saleLine',
  fields: [
    { id: 'id', name: 'id', datatype: 'id', pk: true, notn: true },
    { id: 'sale', name: 'sale', datatype: 'id', notn: true },
    { id: 'article', name: 'article', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'pieces', name: 'pieces', datatype: 'i', notn: true },
  ],
  fks: [{ id: 'of', name: 'saleLineOfSale', t: 'sale', dr: 'c', refs: { sale: 'id' } }],
} as const satisfies TableDefinition

/** Only phones fill it. */
export const prize = {
  id: 'prize',
  name: 'prize',
  fields: [
    { id: 'id', name: 'id', datatype: 'id', pk: true, notn: true },
    { id: 'title', name: 'title', datatype: 'vc', maxlen: 50 },
    { id: 'points', name: 'points', datatype: 'i' },
  ],
} as const satisfies TableDefinition

export const bottega: DataModelSchema = {
  id: 'bottega',
  name: 'Bottega',
  type: 'Bottega',
  cs: true,
  tables: [person, shop, kind, sale, saleLine, prize],
}

/** For the schema of a class whose documents are the table's rows. Phones may do with them what the class's cloud part says. */
export const rowsOf = <const T extends TableDefinition>(table: T) => ({
  model: bottega.name,
  table: table.name,
  properties: columnsOf(table),
  remoteMethods: {},
})
