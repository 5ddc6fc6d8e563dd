// Remembers the key of the last order that the phone has sent. If the answer got lost, the customer learns the outcome
// later, at the latest when he starts the app again.

import type { TranslatableText } from '../../../../common/texts'
import { loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { untilAnswered } from '../../../session/untilDone'
import { Ordine } from '../../../data/orders/ordine'
import { isOfReservation } from '../../../data/orders/orderState'
import { vlStatoOrdine } from '../../../valueLists/app'
import type { Session } from '../../../../runtime'
import { Main } from '../../navigation/main'
import { showMessage, whileWaiting } from '../../shared/messages'

export const IN_CORSO = { t: 'Gestione ordine in corso...' }
const INVIATO = { t: 'Il tuo ordine è stato inviato con successo.' }
const INVIATO_CON_MAIL = {
  t: 'Il tuo ordine è stato inviato con successo.<br><br>Riceverai una mail di conferma.',
}
export const RICHIESTA_INVIATA = {
  t: "La tua richiesta di prenotazione è stata inviata correttamente!<br>Attendi la risposta dell'esercente!",
}
export const NON_PARTITO = { t: 'Il tuo ultimo ordine non è partito: lo trovi ancora nel carrello.' }

const COOKIE = 'vykOrdine'
const DAYS = 7
const PAUSE = 3000

/**
 * The key is kept until the customer has read the outcome. Each try to send has its own note, which ends the search for
 * an earlier one.
 */
export function rememberSending(session: Session, key: string): void {
  session.setCookie(COOKIE, `${key} ${Date.now()} ${session.utente?.Codice}`, { exdays: DAYS })
}

export function forgetSending(session: Session): void {
  session.setCookie(COOKIE, '', { exdays: 0 })
}

/** The customer is still to hear what has become of his last order. */
export function awaitsOrder(session: Session): boolean {
  return noteOf(session) !== undefined
}

/** Nothing when the note is that of somebody else, who has used the browser before. */
function noteOf({ cookies, utente }: Session): string | undefined {
  const note = cookies[COOKIE]
  return typeof note === 'string' && utente?.Codice && note.endsWith(utente.Codice) ? note : undefined
}

/** Tells the customer the outcome of an order without an answer. If he sends it again meanwhile, he learns it there. */
export async function tellOfLastOrder(session: Session): Promise<void> {
  const note = noteOf(session)
  if (!note) return
  const [key = ''] = note.split(' ')
  let isPlaced: boolean | undefined
  while (isPlaced === undefined && noteOf(session) === note)
    isPlaced = await untilAnswered(session, () => Ordine.cercaInviato(session, key))
  // He may be about to send it again. Then he learns the outcome there.
  while (session.isSending) await session.sleep(PAUSE)
  if (isPlaced === undefined || noteOf(session) !== note) return
  if (isPlaced) return showPlaced(session, key)
  forgetSending(session)
  if (session.carrello?.length) await showMessage(session, NON_PARTITO)
}

/** Shows the order. It is placed, even if the connection breaks now. */
export async function showPlaced(session: Session, key: string, words?: TranslatableText): Promise<void> {
  const objOrd = await whileWaiting(session, IN_CORSO, async () => {
    newCheckout(session)
    const [ordine] = await Promise.all([
      untilAnswered(session, () => Ordine.apri(session, key)),
      untilAnswered(session, () => loadCart(session)),
    ])
    return ordine
  })
  const stato = objOrd?.StatoAttuale ?? null
  const isRequest = isOfReservation(stato)
  if (objOrd && isRequest && stato !== vlStatoOrdine.PrenotazioneAperta) {
    // He comes back late, and reads the shop's answer there.
    Main.push(session, 'ThankYouPage', { objOrd, bMyOrder: true })
    return forgetSending(session)
  }
  if (objOrd) Main.push(session, 'ThankYouPage', { objOrd, remove: true })
  else Main.openFirst(session)
  // The mail that comes now doesn't confirm a reservation: that is up to the shop.
  const sent = words ?? (objOrd?.ConMail ? INVIATO_CON_MAIL : INVIATO)
  await showMessage(session, isRequest ? RICHIESTA_INVIATA : sent)
  // The key is only forgotten now. Somebody who loses the app before he has read this is told again.
  forgetSending(session)
}
