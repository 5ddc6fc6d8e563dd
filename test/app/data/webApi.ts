// What people have sold. Their programs read and change it at `/odata/Sale`.

import { columnsOf, defineSchema, documentClass, onCloud, valueList } from '../../../runtime'
import { rowsOf, sale, saleLine } from './tables'

export const state = valueList({ New: { v: 'N' }, Done: { v: 'D' } })

export class Sale extends documentClass(
  defineSchema({
    ...rowsOf(sale),
    name: 'Bottega.Sale',
    properties: columnsOf(sale, { state: state.New, placed: 'now' }, { state }),
    collections: { lines: { of: 'Bottega.SaleLine', keys: { sale: 'id' } } },
  }),
  {
    /** How many of them are new. */
    waiting: onCloud<[], number>(),
  },
) {}

export class SaleLine extends documentClass(
  defineSchema({ name: 'Bottega.SaleLine', ...rowsOf(saleLine) }),
) {}
