// A period in which a shop is closed.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'

export class ChiusuraNegozio extends dataClass(tables.ChiusuraNegozio, { memory: MARK }) {}
