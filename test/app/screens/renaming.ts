// What the lists of shops have in common: somebody renames the shop that he has chosen.

import { box, plainButton, plainInput } from '../../../runtime'
import type { CopiedShop } from '../data/copies'
import type { Shop } from '../data/shops'

export const chosenShop = () =>
  box({
    className: 'line',
    children: {
      title: plainInput({ type: 'text', title: 'Nome del negozio scelto' }),
      save: plainButton({ className: 'main', text: 'Salva' }),
    },
  })

export async function saveShop(
  shop: Shop | CopiedShop,
  answer: { innerText?: string | null },
): Promise<boolean> {
  answer.innerText = 'Un momento…'
  const isSaved = await shop.save()
  answer.innerText = isSaved ? `Salvato: ${shop.title}` : shop.getError('title') || shop.rowError || ''
  return isSaved
}
