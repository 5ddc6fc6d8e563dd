// One line of an order.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class OrdineDettaglio extends dataClass(tables.OrdineDettaglio) {}
