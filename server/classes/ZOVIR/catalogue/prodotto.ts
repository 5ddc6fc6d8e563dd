// What a shop sells.

import * as tables from '../../DBVyk/catalogueTables'
import { dataClass } from '../dataClass'

export class Prodotto extends dataClass(tables.Prodotto) {}

export class ProdottoLingua extends dataClass(tables.ProdottoLingua) {}

export class ProdottoTag extends dataClass(tables.ProdottoTag) {}
