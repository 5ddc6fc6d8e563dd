// The categories of goods.

import * as tables from '../../DBVyk/catalogueTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Categoria extends dataClass(tables.Categoria, { defaults: { Attivo: false } }) {}

export class CategoriaLingua extends dataClass(tables.CategoriaLingua) {}

export class VCategoria extends languageView('ZOVIR.VCategoria', tables.Categoria, {
  texts: tables.CategoriaLingua,
  by: 'IDCategoria',
  show: ['Descrizione'],
}) {}
