// The categories of shops, each with an icon and its texts.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { ICON_FIELDS, withIcon } from '../tenants/icona'

/**
 * The icon's file name comes through the relation to the icon, so it isn't a column of the
 * category's own record. Texts belong to a category when their IDCategoriaNegozio equals its
 * Codice.
 */
export class CategoriaNegozio extends dataClass(tables.CategoriaNegozio, {
  derived: { nomeIcona: { type: 'vc', relation: 'Fk_CategoriaNegozio_Icona', column: 'Filename' } },
  collections: {
    CategoriaNegozioLinguaCollection: {
      of: 'ZOVIR.CategoriaNegozioLingua',
      keys: { IDCategoriaNegozio: 'Codice' },
    },
  },
}) {}

export class CategoriaNegozioLingua extends dataClass(tables.CategoriaNegozioLingua) {}

/**
 * Titolo and Descrizione come from the text record; the fields under `memory` are declared beside
 * the table's columns.
 */
export class VCategoriaNegozio extends languageView(
  'ZOVIR.VCategoriaNegozio',
  tables.CategoriaNegozio,
  {
    texts: tables.CategoriaNegozioLingua,
    by: 'IDCategoriaNegozio',
    show: ['Titolo', 'Descrizione'],
  },
  {
    memory: { ...ICON_FIELDS, Selezionato: { type: 'b' }, Latitudine: {}, Longitudine: {} },
    joins: withIcon,
  },
) {}
