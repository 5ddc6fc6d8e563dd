// What the app opens outside itself: directions, calls, and questions about a product.

import type { Session } from '../../../runtime'
import { translatorOf } from '../../library/translation'
import type { VProdotto } from '../../ZOVIR/catalogue/vProdotto'
import { Negozio } from '../../ZOVIR/shops/negozio'

const DIRECTIONS = 'https://www.google.com/maps'
const MESSAGES = 'https://api.whatsapp.com/send'
const SALVE = { t: 'Salve, sono interessato al prodotto "@nome"' }

export async function openDirections(session: Session, address: string | null): Promise<void> {
  if (address) await session.open(`${DIRECTIONS}?daddr=${encodeURIComponent(address)}`, '_system')
}

/** A blank in the number would end it for some phones. */
export async function callNumber(session: Session, number: string): Promise<void> {
  await session.open(`tel:${number.replaceAll(' ', '')}`)
}

/** The shop answers, or the app where the shop has no number. */
export async function chiediInformazioni(session: Session, { IDNegozio, Nome }: VProdotto): Promise<void> {
  const shop = await Negozio.loadByKey(session, { Codice: IDNegozio })
  const phone = shop?.NumeroWhatsapp || session.appAttiva?.NumeroWhatsapp || ''
  const message = translatorOf(session)(SALVE, { nome: Nome ?? '' })
  const query = [`phone=${encodeURIComponent(phone)}`, `text=${encodeURIComponent(message)}`]
  await session.open(`${MESSAGES}?${query.join('&')}`, '_system')
}
