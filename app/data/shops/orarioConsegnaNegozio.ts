// The time bands in which a shop delivers on each weekday.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class OrarioConsegnaNegozio extends dataClass(tables.OrarioConsegnaNegozio) {}
