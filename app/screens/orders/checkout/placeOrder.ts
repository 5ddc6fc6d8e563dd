// Sends an order to the cloud until its outcome is known. Answers may get lost on the way, and the customer's bank may ask him.

import { generateUID36, sameKey } from '../../../../common/ids'
import { translatorOf } from '../../../../runtime'
import type { Session, StripeHandler } from '../../../../runtime'
import { untilAnswered } from '../../../session/untilDone'
import { ALTRA_CARTA } from '../../../data/orders/checkout/checkoutChecks'
import type { OrderAnswer, OrderRequest } from '../../../data/orders/checkout/orderRequest'
import { Ordine } from '../../../data/orders/ordine'
import { refusal } from '../../../library/esitoFx'
import { whileWaiting } from '../../shared/messages'
import { forgetSending, IN_CORSO, rememberSending } from './lastOrder'

/** The card service's own sentence gives advice, too, which would stand there twice. */
const UNCONFIRMED = 'payment_intent_authentication_failure'
const NON_CONFERMATO = { t: 'La tua banca non ha confermato il pagamento.' }
/** The card service can't be reached from the phone. */
const UNHEARD = 'api_connection_error'
/** So often the bank may ask while the network loses its answers. */
const MOST_QUESTIONS = 5
/** Milliseconds until the cloud is asked what the bank knows. */
const PAUSE = 500

/** What the customer has agreed to. `carta`: empty when he doesn't pay by card. */
type Payment = Required<Pick<OrderRequest, 'Totale' | 'carta'>>
type Purchase = Omit<OrderRequest, keyof Payment>

/** Nothing when the cloud doesn't answer in time. */
export async function placeOrder(
  session: Session,
  handler: StripeHandler,
  payment: Payment,
): Promise<OrderAnswer | undefined> {
  const translate = translatorOf(session)
  // A change of the cart that was on its way may have brought another total since.
  const request = { ...beginSending(session), ...payment }
  const send = (): Promise<OrderAnswer | undefined> =>
    whileWaiting(session, IN_CORSO, () => untilAnswered(session, () => Ordine.inviaOrdine(session, request)))
  let answer = await send()
  // When the order can't be stored at once, its money is let go. Then the bank asks anew.
  for (let questions = 1; answer?.clientSecret; questions++) {
    const { clientSecret } = answer
    const { error } = await whileWaiting(session, IN_CORSO, () => handler.handleCardPayment(clientSecret))
    // The customer may have agreed, and the network has lost that. The cloud finds out.
    const isUnheard = error?.type === UNHEARD && questions < MOST_QUESTIONS
    if (isUnheard) await session.sleep(PAUSE)
    const reason = error?.code === UNCONFIRMED ? translate(NON_CONFERMATO) : error?.message
    answer = error && !isUnheard ? refusal(reason + translate(ALTRA_CARTA)) : await send()
  }
  if (answer && !answer.EsitoBool) forgetSending(session)
  return answer
}

/** From now on the customer hears what becomes of his order, also when the page is loaded again. */
export function beginSending(session: Session): Purchase {
  const request = requestOf(session)
  rememberSending(session, request.Codice)
  return request
}

/**
 * The key stays the same until the order is placed, even if the customer changes the order meanwhile. Then the next try
 * uses the money that is already reserved. Another tab may have placed the order: its lines are gone from the cart, and
 * what is there now is the next order.
 */
function requestOf({ doDatiOrdine, carrello, norbexParameters }: Session): Purchase {
  const dati = doDatiOrdine!
  const righe = Array.from(carrello!, ({ Codice, Quantita }) => ({ Codice: Codice!, Quantita: Quantita! }))
  if (!righe.some(({ Codice }) => sameKey(Codice, dati.RigaOrdine)))
    Object.assign(dati, { CodiceOrdine: generateUID36(), RigaOrdine: righe[0]?.Codice })
  return {
    Codice: dati.CodiceOrdine!,
    scelte: dati.scelte,
    righe,
    VersioneApp: norbexParameters?.Version ?? '',
  }
}
