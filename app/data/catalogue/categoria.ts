// The categories of goods.

import * as tables from '../../tables/catalogueTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { MARK } from '../base/mark'

/**
 * A new category starts inactive until Attivo is set.
 */
export class Categoria extends dataClass(tables.Categoria, { defaults: { Attivo: false } }) {}

export class CategoriaLingua extends dataClass(tables.CategoriaLingua) {}

/**
 * Descrizione comes from the CategoriaLingua rows whose IDCategoria is this category's; MARK adds
 * fields kept in memory.
 */
export class VCategoria extends languageView(
  'ZOVIR.VCategoria',
  tables.Categoria,
  { texts: tables.CategoriaLingua, by: 'IDCategoria', show: ['Descrizione'] },
  { memory: MARK },
) {}
