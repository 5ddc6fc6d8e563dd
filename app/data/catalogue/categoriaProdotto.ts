// The categories of a shop's products.

import * as tables from '../../tables/catalogueTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { ICON_FIELDS, withIcon } from '../tenants/icona'

/**
 * New categories start inactive, and productsOnSale requires an active category, so their products
 * can't be ordered until it is switched on. nomeIcona follows the relation to the icon and takes
 * its Filename.
 */
export class CategoriaProdotto extends dataClass(tables.CategoriaProdotto, {
  defaults: { Attivo: false },
  derived: { nomeIcona: { type: 'vc', relation: 'Fk_CategoriaProdotto_Icona', column: 'Filename' } },
  collections: {
    CategorieProdottoLingueCollection: {
      of: 'ZOVIR.CategorieProdottoLingue',
      keys: { IDCategoriaProdotto: 'Codice' },
    },
  },
}) {}

export class CategorieProdottoLingue extends dataClass(tables.CategorieProdottoLingue) {}

/**
 * Unlike the stored class, this view defaults Attivo to true. DescSelect and Selezionato are kept
 * in memory.
 */
export class VCategoriaProdotto extends languageView(
  'ZOVIR.VCategoriaProdotto',
  tables.CategoriaProdotto,
  {
    texts: tables.CategorieProdottoLingue,
    by: 'IDCategoriaProdotto',
    show: ['Descrizione'],
  },
  {
    defaults: { Attivo: true },
    memory: { ...ICON_FIELDS, DescSelect: { type: 'vc' }, Selezionato: { type: 'b' } },
    joins: withIcon,
  },
) {}
