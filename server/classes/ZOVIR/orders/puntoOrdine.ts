// The ledger of a customer's points.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class PuntoOrdine extends dataClass(tables.PuntoOrdine) {}
