// The texts of a shop in one language.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class NegozioLingua extends dataClass(tables.NegozioLingua) {}
