// The history of a shop's part of an order: each state, and the time when it began.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class StoricoStatoOrdine extends dataClass(tables.StoricoStatoOrdine, {
  defaults: { DataOra: 'now' },
}) {}
