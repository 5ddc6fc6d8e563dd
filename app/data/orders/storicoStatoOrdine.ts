// The history of a shop's part of an order: each state, and the time when it began.

import * as tables from '../../tables/orderTables'
import { dataClass } from '../base/dataClass'

export class StoricoStatoOrdine extends dataClass(tables.StoricoStatoOrdine, {
  defaults: { DataOra: 'now' },
}) {}
