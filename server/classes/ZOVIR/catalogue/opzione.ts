// What customers choose of a product: groups of options, and the options in them.

import * as tables from '../../DBVyk/catalogueTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class CategoriaOpzione extends dataClass(tables.CategoriaOpzione) {}

export class CategoriaOpzioniLingua extends dataClass(tables.CategoriaOpzioniLingua) {}

export class Opzione extends dataClass(tables.Opzione) {}

export class OpzioneLingua extends dataClass(tables.OpzioneLingua) {}

export class VCategoriaOpzioni extends languageView('ZOVIR.VCategoriaOpzioni', tables.CategoriaOpzione, {
  texts: tables.CategoriaOpzioniLingua,
  by: 'IDCategoriaOpzioni',
  show: ['Nome', 'Descrizione'],
}) {}

export class VOpzione extends languageView('ZOVIR.VOpzione', tables.Opzione, {
  texts: tables.OpzioneLingua,
  by: 'IDOpzione',
  show: ['Nome'],
}) {}
