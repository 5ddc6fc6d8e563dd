// Sends the order, as often as it takes to know what became of it.

import { generateUID36 } from '../../../../../common/ids'
import type { Session } from '../../../../runtime'
import { loadCart, newCheckout } from '../../../session/cart'
import { Utente } from '../../../ZOVIR/accounts/utente'
import { isPrenotabile } from '../../../ZOVIR/orders/righeCarrello'
import { Ordine } from '../../../ZOVIR/orders/ordine'
import type { RichiestaOrdine, RispostaOrdine } from '../../../ZOVIR/orders/scelteOrdine'
import type { StripeHandler } from '../../../../view/widgets/stripe'
import { Main } from '../../navigation/main'
import { showConfirmMessage, showMessage, whileWaiting } from '../../shared/messages'

const CONFERMI_ORDINE = { t: "Confermi l'invio dell'ordine?" }
const CONFERMI_PRENOTAZIONE = { t: 'Confermi la richiesta di prenotazione?' }
const IN_CORSO = { t: 'Gestione ordine in corso...' }
const INVIATO = { t: 'Il tuo ordine è stato inviato con successo.<br><br>Riceverai una mail di conferma.' }
const SENZA_RISPOSTA = {
  t: "Nessuna risposta dal server: l'ordine potrebbe essere partito. Controlla nei tuoi ordini.",
}
const TRIES = 6
const PAUSE = 3000

const CARTA_USATA = (last4: string): string =>
  `Vuoi pagare con la carta di credito (****-${last4}) che hai usato per il tuo ultimo ordine?`
const CARTA_NUOVA = { t: 'No, inserisci nuova' }
const CONFERMA = { t: 'Conferma' }
const ALTRA_CARTA = "<br>Prova con un'altra carta o scegli un altro metodo di pagamento"

/** `carta`: a new one, which the customer has just entered for this order. */
export async function sendOrder(session: Session, handler: StripeHandler, carta?: string): Promise<void> {
  if (!session.utente?.Codice) {
    Main.push(session, 'Login', { fromCarrello: true })
    return
  }
  const isReservation = [...(session.carrello ?? [])].some(isPrenotabile)
  const question = isReservation ? CONFERMI_PRENOTAZIONE : CONFERMI_ORDINE
  if (!carta && !(await showConfirmMessage(session, question))) return
  const { Carta, Totale } = session.doDatiOrdine!
  const card = Carta && Totale ? (carta ?? (await cardInUse(session))) : ''
  if (card === undefined) {
    Main.push(session, 'CartaDiCredito')
    return
  }
  const send = () =>
    whileWaiting(session, IN_CORSO, () => untilAnswered(session, { ...requestOf(session), carta: card }))
  let answer = await send()
  if (answer?.clientSecret) {
    const { error } = await handler.handleCardPayment(answer.clientSecret)
    if (error) return showMessage(session, error.message + ALTRA_CARTA)
    answer = await send()
  }
  if (!answer) return showMessage(session, SENZA_RISPOSTA)
  if (!answer.EsitoBool) return showMessage(session, answer.Testo)
  const order = await Ordine.apri(session, answer.Codice!)
  newCheckout(session)
  await loadCart(session)
  Main.push(session, 'ThankYouPage', { objOrd: order!, remove: true })
  await showMessage(session, INVIATO)
}

/** The customer's last one, if he wants to pay with it again. */
async function cardInUse(session: Session): Promise<string | undefined> {
  const cards = await Utente.carteSalvate(session)
  const known = cards.find(({ inUso }) => inUso)
  if (!known) return undefined
  const isWanted = await showConfirmMessage(session, CARTA_USATA(known.card.last4), [CARTA_NUOVA, CONFERMA])
  return isWanted ? known.id : undefined
}

/** With the same key until the order is placed, also when the customer changes it meanwhile. */
function requestOf({ doDatiOrdine, carrello, norbexParameters }: Session): RichiestaOrdine {
  const dati = doDatiOrdine!
  dati.CodiceOrdine ??= generateUID36()
  return {
    Codice: dati.CodiceOrdine,
    scelte: dati.scelte,
    righe: Array.from(carrello!, ({ Codice, Quantita }) => ({ Codice: Codice!, Quantita: Quantita! })),
    Totale: dati.Totale ?? 0,
    VersioneApp: norbexParameters?.Version ?? '',
  }
}

/** Nothing when the cloud stays silent for too long. */
async function untilAnswered(
  session: Session,
  request: RichiestaOrdine,
): Promise<RispostaOrdine | undefined> {
  for (let tries = 0; tries < TRIES; tries++) {
    if (tries > 0) await session.sleep(PAUSE)
    try {
      return await Ordine.inviaOrdine(session, request)
    } catch (error) {
      session.dttobj.addWarning('', `The order has no answer yet: ${String(error)}`)
    }
  }
  return undefined
}
