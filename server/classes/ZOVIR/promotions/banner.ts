// Banners of a tenant's home screen.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Banner extends dataClass(tables.Banner) {}

export class BannerLingua extends dataClass(tables.BannerLingua) {}

export class VBanner extends languageView('ZOVIR.VBanner', tables.Banner, {
  texts: tables.BannerLingua,
  by: 'IDBanner',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
