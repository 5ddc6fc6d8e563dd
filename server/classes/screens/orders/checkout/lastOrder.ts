// The order that a phone has sent last. Its key outlives the app, so that a customer whose answer got lost hears what has
// become of it, at the latest when he starts the app again.

import { loadCart, newCheckout } from '../../../session/cart'
import { Ordine } from '../../../ZOVIR/orders/ordine'
import type { Session } from '../../../../runtime'
import { Main } from '../../navigation/main'
import { showMessage, whileWaiting } from '../../shared/messages'

export const IN_CORSO = { t: 'Gestione ordine in corso...' }
const INVIATO = { t: 'Il tuo ordine è stato inviato con successo.<br><br>Riceverai una mail di conferma.' }
const NON_PARTITO = { t: 'Il tuo ultimo ordine non è partito: lo trovi ancora nel carrello.' }

const COOKIE = 'vykOrdine'
const DAYS = 7
const TRIES = 6
const PAUSE = 3000

/** Until the customer has read what became of it. Each try has a note of its own, which ends the search for the last one. */
export function rememberSending(session: Session, key: string): void {
  session.setCookie(COOKIE, `${key} ${Date.now()}`, { exdays: DAYS })
}

export function forgetSending(session: Session): void {
  session.setCookie(COOKIE, '', { exdays: 0 })
}

/** The customer is still to hear what has become of his last order. */
export function awaitsOrder({ cookies, cliente }: Session): boolean {
  return Boolean(cookies[COOKIE] && cliente)
}

/** Of an order whose answer is still missing. Whoever sends it again meanwhile hears it there. */
export async function tellOfLastOrder(session: Session): Promise<void> {
  const note = session.cookies[COOKIE]
  if (!awaitsOrder(session) || typeof note !== 'string') return
  const [key = ''] = note.split(' ')
  const isPlaced = await untilKnown(session, key, note)
  if (isPlaced === undefined) return
  if (isPlaced) return showPlaced(session, key)
  forgetSending(session)
  // What the card service still holds for it goes on with the next try.
  session.doDatiOrdine!.CodiceOrdine ??= key
  if (session.carrello?.length) await showMessage(session, NON_PARTITO)
}

/** It is placed, whatever becomes of the connection now. */
export async function showPlaced(session: Session, key: string, words = INVIATO): Promise<void> {
  const objOrd = await whileWaiting(session, IN_CORSO, async () => {
    newCheckout(session)
    await untilAnswered(session, () => loadCart(session))
    return untilAnswered(session, () => Ordine.apri(session, key))
  })
  if (objOrd) Main.push(session, 'ThankYouPage', { objOrd, remove: true })
  else Main.openFirst(session)
  await showMessage(session, words)
  // Whoever loses the app before he has read it hears it again.
  forgetSending(session)
}

/** Nothing when the cloud stays silent for too long. */
export async function untilAnswered<T>(session: Session, ask: () => Promise<T>): Promise<T | undefined> {
  for (let tries = 0; tries < TRIES; tries++) {
    if (tries > 0) await session.sleep(PAUSE)
    try {
      return await ask()
    } catch (error) {
      session.dttobj.addWarning('', `The order has no answer yet: ${String(error)}`)
    }
  }
  return undefined
}

async function untilKnown(session: Session, key: string, note: string): Promise<boolean | undefined> {
  while (session.cookies[COOKIE] === note) {
    const isPlaced = await untilAnswered(session, () => Ordine.cercaInviato(session, key))
    if (isPlaced !== undefined && session.cookies[COOKIE] === note) return isPlaced
  }
  return undefined
}
