// Who gets copies of what, and what he may change of it. The cloud decides that again when the changes arrive.

import { cloudPart } from '../../runtime'
import { Genere, Insegna } from './tascabili'

export const insegna = cloudPart(Insegna, {
  load: 'everybody',
  update: { rows: { IDApp: 'app' }, columns: ['Nome'] },
  async onValidate(shop, reason) {
    const { Nome, IDApp, Codice } = shop
    if (reason !== 'save' || !Nome) return
    const namesakes = await Insegna.loadCollection(shop.app, { Nome, IDApp }, { useQBE: false })
    if ([...namesakes].some((other) => other.Codice !== Codice && other.Nome === Nome))
      shop.setError(`C’è già un negozio di nome ${Nome}`, 'Nome')
  },
})

export const genere = cloudPart(Genere, { load: 'everybody' })
