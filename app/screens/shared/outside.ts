// Opens things outside the app: directions, calls, and chats about a product.

import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { Negozio } from '../../data/shops/negozio'
import { ATTENDI } from './messages'
import { whileLoading } from './waits'

const MESSAGES = 'https://api.whatsapp.com/send'
/** On iPhones the chat only gets these signs of a product's name. */
const NOT_PLAIN = /[^A-Za-z0-9 ]/g
const SALVE = { t: 'Salve, sono interessato al prodotto "@nome"' }

export async function openDirections(session: Session, address: string | null): Promise<void> {
  if (address) await session.open(directionsTo(session, address), '_system')
}

export function directionsTo(session: Session, address: string): string {
  return `${session.getParameter('directionsUrl')}?daddr=${encodeURIComponent(address)}`
}

/** On some phones, a blank would end the number. */
export async function callNumber(session: Session, number: string): Promise<void> {
  await session.open(`tel:${number.replaceAll(' ', '')}`)
}

/** Opens a chat with the shop. If the shop has no number, the chat is with the app's office. */
export async function askShop(session: Session, { IDNegozio, Nome }: VProdotto): Promise<void> {
  const shop = await whileLoading(session, ATTENDI, () => Negozio.loadByKey(session, { Codice: IDNegozio }))
  const phone = shop?.NumeroWhatsapp || session.appAttiva?.NumeroWhatsapp || ''
  const isPlain = session.device.operatingSystem === 'ios'
  const nome = isPlain ? (Nome ?? '').replace(NOT_PLAIN, '') : (Nome ?? '')
  const message = translatorOf(session)(SALVE, { nome })
  const query = [`phone=${encodeURIComponent(phone)}`, `text=${encodeURIComponent(message)}`]
  await session.open(`${MESSAGES}?${query.join('&')}`, '_system')
}
