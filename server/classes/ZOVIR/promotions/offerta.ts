// Offers that are shown over the home screen.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'
import { testiDi } from '../testi'

export class Offerta extends dataClass(tables.Offerta, {
  defaults: { Attiva: false },
  collections: testiDi('ZOVIR.OffertaLingua', tables.OffertaLingua, 'IDOfferta'),
}) {}

export class OffertaLingua extends dataClass(tables.OffertaLingua) {}

export class VOfferta extends languageView('ZOVIR.VOfferta', tables.Offerta, {
  texts: tables.OffertaLingua,
  by: 'IDOfferta',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
