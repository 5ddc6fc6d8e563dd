// One line of a cart.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class Carrello extends dataClass(tables.Carrello) {}
