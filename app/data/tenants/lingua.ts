// Languages, and the languages that a tenant's app offers.

import * as tables from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'

/**
 * Defines the languages and the link between an app and each language it offers, which also shows
 * the language's description and picture.
 */
export class Lingua extends dataClass(tables.Lingua, { memory: MARK }) {}

export class AppLingua extends dataClass(tables.AppLingua, {
  derived: {
    DescLingua: { type: 'vc', relation: 'Fk_AppLingua_Lingua', column: 'Descrizione' },
    ImgLingua: { type: 'vc', relation: 'Fk_AppLingua_Lingua', column: 'Immagine' },
  },
}) {
  override onInserting(): void {
    // A new link starts active, whatever `Attivo` held before this step.
    if (this.inserted) this.Attivo = true
  }
}
