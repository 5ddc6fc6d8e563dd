// The time bands in which a shop delivers on each weekday.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class OrarioConsegnaNegozio extends dataClass(tables.OrarioConsegnaNegozio) {}
