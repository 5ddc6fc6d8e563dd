// A period in which a shop is closed.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class ChiusuraNegozio extends dataClass(tables.ChiusuraNegozio) {}
