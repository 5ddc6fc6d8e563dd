// When a shop's part of an order came into which state.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class StoricoStatoOrdine extends dataClass(tables.StoricoStatoOrdine, {
  defaults: { DataOra: 'now' },
}) {}
