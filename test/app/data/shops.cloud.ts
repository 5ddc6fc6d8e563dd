// Everybody reads the shops. Whoever is of their town renames them, and hears why a name can't be.

import { cloudPart } from '../../../runtime'
import type { CopiedShop } from './copies'
import { Shop } from './shops'

const SIGN_LENGTH = 12

export const shops = cloudPart(Shop, {
  load: 'everybody',
  update: { rows: { town: 'town' }, columns: ['title'] },
  async onValidate(shop, reason) {
    if (reason !== 'save') return
    if (shop.title?.trim()) await refuseNamesake(shop)
    else shop.setError('Un negozio ha bisogno di un nome', 'title')
  },
  onSave(shop, phase) {
    if (phase === 'beforeSave') shop.sign = shop.title!.toUpperCase().slice(0, SIGN_LENGTH).trimEnd()
  },
})

/** A town has no two shops of one name. */
export async function refuseNamesake(shop: Shop | CopiedShop): Promise<void> {
  const { app, id, title, town } = shop
  const namesakes = await Shop.loadCollection(app, { title, town })
  if ([...namesakes].some((other) => other.id !== id))
    shop.setError(`C’è già un negozio di nome ${title}`, 'title')
}
