// Offers that are shown over the home screen.

import * as tables from '../../tables/promotionTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { inUserLanguage, textsOf } from '../base/texts'

/**
 * A new offer is switched off until somebody activates it, so a search with `Attiva: true` leaves
 * it out.
 */
export class Offerta extends dataClass(tables.Offerta, {
  defaults: { Attiva: false },
  collections: textsOf('ZOVIR.OffertaLingua', tables.OffertaLingua, 'IDOfferta'),
}) {}

export class OffertaLingua extends inUserLanguage(dataClass(tables.OffertaLingua)) {}

/**
 * Adds title, description and picture from the offer's text, found by `IDOfferta`, to the columns
 * of the offer.
 */
export class VOfferta extends languageView('ZOVIR.VOfferta', tables.Offerta, {
  texts: tables.OffertaLingua,
  by: 'IDOfferta',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
