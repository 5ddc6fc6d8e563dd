// A shop's part of an order: what its kitchen and its rider work by.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class OrdineNegozio extends dataClass(tables.OrdineNegozio) {}
