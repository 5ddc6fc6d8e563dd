// The time bands that a shop serves on each weekday.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class OrarioConsegnaNegozio extends dataClass(tables.OrarioConsegnaNegozio) {}
