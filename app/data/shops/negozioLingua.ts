// The texts of a shop in one language.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { inUserLanguage } from '../base/texts'

export class NegozioLingua extends inUserLanguage(dataClass(tables.NegozioLingua)) {}
