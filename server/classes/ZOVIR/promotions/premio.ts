// Rewards that customers get for their points.

import type { ValidationReason } from '../../../runtime'
import * as tables from '../../DBVyk/promotionTables'
import { translatorOf } from '../../library/translation'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'
import { richiedi } from '../obbligatori'

const PUNTI_MANCANTI = { t: 'Inserire i punti necessari per ritirare il premio' }

export class Premio extends dataClass(tables.Premio) {}

export class PremioLingua extends dataClass(tables.PremioLingua) {}

export class VPremio extends languageView('ZOVIR.VPremio', tables.Premio, {
  texts: tables.PremioLingua,
  by: 'IDPremio',
  show: ['Descrizione'],
}) {
  override onValidate(reason: ValidationReason): void {
    if (reason !== 'save' || this.deleted) return
    richiedi(this, ['Descrizione'], { t: 'Inserire una descrizione' })
    if (!this.Punti) this.setError(translatorOf(this.app)(PUNTI_MANCANTI), 'Punti')
    richiedi(this, ['DataDa'], { t: 'Inizio validità premio' })
    richiedi(this, ['DataA'], { t: 'Fine validità premio' })
  }
}
