// Banners of a tenant's home screen.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'
import { testiDi } from '../testi'

export class Banner extends dataClass(tables.Banner, {
  defaults: { Attiva: false },
  collections: testiDi('ZOVIR.BannerLingua', tables.BannerLingua, 'IDBanner'),
}) {}

export class BannerLingua extends dataClass(tables.BannerLingua) {}

export class VBanner extends languageView('ZOVIR.VBanner', tables.Banner, {
  texts: tables.BannerLingua,
  by: 'IDBanner',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
