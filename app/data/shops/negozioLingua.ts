// The texts of a shop in one language.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class NegozioLingua extends dataClass(tables.NegozioLingua) {}
