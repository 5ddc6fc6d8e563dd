// Orders with lines and parts of two shops. Their hook works like the app's: each change of a part's state adds a row
// of history. Tests can make hooks slow and let them fail.

import type { Application } from '../../runtime/application/application'
import type { DataModelSchema, TableDefinition } from '../../runtime/database/schema/definition'
import { cloudPart } from '../../runtime/documents/cloudPart'
import { documentClass, registerDocuments } from '../../runtime/documents/documentClass'
import type { SavePhase } from '../../runtime/documents/saving/documentSaving'
import { columnsOf, defineSchema } from '../../runtime/documents/documentSchema'

/**
 * Spread into the first field of each table, which adds only its own id and name. `as const` keeps
 * the literal values in the types.
 */
const key = { datatype: 'id', maxlen: 36, pk: true, notn: true } as const
/**
 * The same kind of column without `pk`: it holds the `Code` of the row above, so many rows may
 * share one value.
 */
const parentKey = { datatype: 'id', maxlen: 36, notn: true } as const

const orderTable = {
  id: 'o',
  name: 'Order',
  fields: [
    { id: 'o1', name: 'Code', ...key },
    { id: 'o2', name: 'Note', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

const partTable = {
  id: 'p',
  name: 'Part',
  fields: [
    { id: 'p1', name: 'Code', ...key },
    { id: 'p2', name: 'Order', ...parentKey },
    { id: 'p3', name: 'State', datatype: 'i', notn: true },
  ],
} as const satisfies TableDefinition

const lineTable = {
  id: 'l',
  name: 'Line',
  fields: [
    { id: 'l1', name: 'Code', ...key },
    { id: 'l2', name: 'Part', ...parentKey },
    { id: 'l3', name: 'Quantity', datatype: 'i', notn: true },
  ],
} as const satisfies TableDefinition

const historyTable = {
  id: 'h',
  name: 'History',
  fields: [
    { id: 'h1', name: 'Code', ...key },
    { id: 'h2', name: 'Part', ...parentKey },
    { id: 'h3', name: 'State', datatype: 'i', notn: true },
  ],
} as const satisfies TableDefinition

export const ordersModel: DataModelSchema = {
  id: 'orders',
  name: 'Orders',
  type: '',
  cs: true,
  tables: [orderTable, partTable, lineTable, historyTable],
}

/**
 * Common to all four schemas. The model's name has to agree with that of `ordersModel`.
 */
const stored = { model: 'Orders', remoteMethods: {} } as const

export class Line extends documentClass(
  defineSchema({ name: 'Orders.Line', table: 'Line', properties: columnsOf(lineTable), ...stored }),
) {}

export class History extends documentClass(
  defineSchema({ name: 'Orders.History', table: 'History', properties: columnsOf(historyTable), ...stored }),
) {}

/** What hooks on the cloud do besides their normal work. Tests set it. */
export const hookWork: { run: (phase: SavePhase) => unknown } = { run: () => undefined }

/**
 * Both collections find their rows by the same rule: the column `Part` of the child equals the
 * `Code` of this part. Together with the `parts` of an order, this makes a tree of three levels.
 */
export class Part extends documentClass(
  defineSchema({
    name: 'Orders.Part',
    table: 'Part',
    properties: columnsOf(partTable),
    collections: {
      lines: { of: 'Orders.Line', keys: { Part: 'Code' } },
      history: { of: 'Orders.History', keys: { Part: 'Code' } },
    },
    ...stored,
  }),
) {
  /**
   * Where the app runs locally, neither the history nor `hookWork` takes part. On the cloud,
   * `hookWork` runs before and after the save, but for a deleted part only after it.
   */
  override async onSave(phase: SavePhase): Promise<void> {
    if (this.app.runsLocally()) return
    if (phase === 'beforeSave' && !this.deleted) {
      // A new part has no earlier state. Null differs from every number, so its first state gives
      // a row of history, too. Inserted with state 1, a part gets a row with 1; changed to 2
      // later, it gets a row with 2; saved again with 2, it gets none.
      const before = this.inserted ? null : this.getOriginalValue('State')
      // This is awaited before the comparison, so a state that a test sets in here still counts as
      // a change. If it throws, no row of history is added and the hook fails.
      await hookWork.run(phase)
      if (this.State !== before) this.history.insert({ State: this.State })
    }
    // An error in here also makes the hook fail, but the row of history has been added by then.
    if (phase === 'afterSave') await hookWork.run(phase)
  }
}

export class Order extends documentClass(
  defineSchema({
    name: 'Orders.Order',
    table: 'Order',
    properties: columnsOf(orderTable),
    collections: { parts: { of: 'Orders.Part', keys: { Order: 'Code' } } },
    ...stored,
  }),
) {}

/**
 * This exists for the type checker only: it ties the names used in `of` to their classes. The
 * names must be the same as in the schemas. At run time, `registerOrders` makes the classes known.
 */
declare module '../../runtime/documents/documentSchema' {
  interface DocumentClasses {
    'Orders.Order': Order
    'Orders.Part': Part
    'Orders.Line': Line
    'Orders.History': History
  }
}

/**
 * The collections refer to other classes by name, so all four are registered together.
 */
export function registerOrders(application: Application): void {
  registerDocuments(application, [Order, Part, Line, History])
}

const everything = { rows: 'everybody', columns: 'all' } as const
/**
 * All four classes share these rights, so no test on orders is held up by a missing permission.
 */
const rights = { load: 'everybody', insert: everything, update: everything, delete: 'everybody' } as const

export const ordersOfEverybody = [
  cloudPart(Order, rights),
  cloudPart(Part, rights),
  cloudPart(Line, rights),
  cloudPart(History, rights),
]
