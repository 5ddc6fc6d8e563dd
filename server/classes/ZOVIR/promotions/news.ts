// News of a tenant's app.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class News extends dataClass(tables.News) {}

export class NewsLingua extends dataClass(tables.NewsLingua) {}

export class VNews extends languageView('ZOVIR.VNews', tables.News, {
  texts: tables.NewsLingua,
  by: 'IDNews',
  show: ['Titolo', 'Sottotitolo', 'Descrizione', 'Immagine1', 'Immagine2'],
}) {}
