// An order of a customer, with a part for each shop.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class Ordine extends dataClass(tables.Ordine) {}
