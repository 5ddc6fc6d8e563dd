// What the cloud does with the sample's shops, and what phones may do with them.

import { cloudPart } from '../../server/runtime'
import { Bottega } from './bottega'

const SIGN_LENGTH = 12

export const bottega = cloudPart(Bottega, {
  load: 'everybody',
  save: { IDApp: 'app' },
  call: {
    town: { by: 'everybody', run: ({ visitor }) => (visitor.get('app') as string | undefined) ?? null },
  },
  async onValidate(shop, reason) {
    if (reason !== 'save') return
    const { Nome, IDApp, Codice } = shop
    if (!Nome?.trim()) {
      shop.setError('Un negozio ha bisogno di un nome', 'Nome')
      return
    }
    const namesakes = await Bottega.loadCollection(shop.app, { Nome, IDApp }, { useQBE: false })
    if ([...namesakes].some((other) => other.Codice !== Codice && other.Nome === Nome))
      shop.setError(`C’è già un negozio di nome ${Nome}`, 'Nome')
  },
  /** The sign over the door. */
  onSave(shop, phase) {
    if (phase === 'beforeSave')
      shop.NomeBreve = (shop.Nome ?? '').toUpperCase().slice(0, SIGN_LENGTH).trimEnd()
  },
})
