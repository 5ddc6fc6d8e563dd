// A period in which a shop is closed.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class ChiusuraNegozio extends dataClass(tables.ChiusuraNegozio) {}
