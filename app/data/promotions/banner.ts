// Banners of a tenant's home screen.

import * as tables from '../../tables/promotionTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { inUserLanguage, textsOf } from '../base/texts'

/**
 * A new banner starts with `Attiva` false until somebody sets it. Its texts are separate rows,
 * tied to it by `IDBanner`.
 */
export class Banner extends dataClass(tables.Banner, {
  defaults: { Attiva: false },
  collections: textsOf('ZOVIR.BannerLingua', tables.BannerLingua, 'IDBanner'),
}) {}

export class BannerLingua extends inUserLanguage(dataClass(tables.BannerLingua)) {}

/**
 * Joins a banner to its texts by the same `IDBanner`, and takes the three shown columns from them.
 */
export class VBanner extends languageView('ZOVIR.VBanner', tables.Banner, {
  texts: tables.BannerLingua,
  by: 'IDBanner',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
