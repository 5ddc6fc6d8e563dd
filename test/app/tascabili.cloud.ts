// Who gets copies of what, and what he may change of it. The cloud decides that again when the changes arrive.

import { cloudPart } from '../../runtime'
import { refuseNamesake } from './bottega.cloud'
import { Genere, Insegna } from './tascabili'

export const insegna = cloudPart(Insegna, {
  load: 'everybody',
  update: { rows: { IDApp: 'app' }, columns: ['Nome'] },
  async onValidate(shop, reason) {
    if (reason === 'save' && shop.Nome) await refuseNamesake(shop)
  },
})

export const genere = cloudPart(Genere, { load: 'everybody' })
