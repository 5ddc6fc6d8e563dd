// Reserves the money for an order before it is stored, and releases it when it can't be.

import { translatorOf } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { Cliente as ClienteTable } from '../../../tables/accountTables'
import { cardRefusal, dependsOnCard } from '../../../library/cardRefusal.cloud'
import { refusal as refuse } from '../../../library/esitoFx'
import { Utente } from '../../accounts/utente'
import { writeColumns } from '../../base/writeColumns.cloud'
import type { CheckedOrder } from '../checkout/checkOrder.cloud'
import { ALTRA_CARTA } from '../checkout/checkoutChecks'
import type { OrderAnswer, OrderRequest } from '../checkout/orderRequest'
import type { PreparedOrder } from '../checkout/prepareOrder.cloud'
import { percentFor, shareOfShop } from './fees'
import { openCardService, openPayments, reserve } from './payments.cloud'
import type { Charge } from './payments.cloud'
import { tryCard } from './triedCards.cloud'

/**
 * Nothing when the money is reserved. Otherwise the answer says why it isn't, or has the bank's question. `isHeld`: whether
 * this process still has the customer's lock.
 */
export async function reserveMoney(
  session: Session,
  { carta, Codice }: OrderRequest,
  { amounts, tipo }: PreparedOrder,
  { app, cliente, negozio, TipoConsegna }: CheckedOrder,
  isHeld: () => boolean,
): Promise<OrderAnswer | undefined> {
  const translate = translatorOf(session)
  const stripe = openCardService(session, app)
  const user = await Utente.loadByKey(session, { Codice: session.visitor.user })
  const customer = cliente.StripeCustomerID
  if (!customer || !carta) return refuse(translate(ALTRA_CARTA).slice('<br>'.length))
  const isConnected = app.MdlStripeConnect && negozio.ConnectID
  const percent = percentFor(app, negozio, TipoConsegna, tipo)
  const shop = isConnected ? ` - ${negozio.Nome}` : ''
  const charge: Charge = {
    ordine: Codice,
    utente: session.visitor.user!,
    amount: amounts.total,
    customer,
    card: carta,
    description: `Ordine #${user?.Username ?? ''}${shop}`,
    share: isConnected
      ? { destination: negozio.ConnectID!, amount: shareOfShop(amounts.total, percent) }
      : undefined,
  }
  const { intent, clientSecret, refusal } = await tryCard(
    session,
    () => reserve(stripe, charge, isHeld),
    (answer) => answer.refusal,
  )
  if (intent) return undefined
  if (clientSecret) return { EsitoBool: false, Testo: '', clientSecret }
  // The customer won't be asked whether he wants to use this card again.
  if (refusal?.type === 'card_error')
    await writeColumns(session, ClienteTable, cliente.Codice, { StripeCardID: null })
  const reason = refusal ? cardRefusal(refusal, session.langCode) : ''
  return refuse(reason + (dependsOnCard(refusal) ? translate(ALTRA_CARTA) : ''))
}

/** Milliseconds for which a customer waits to read why his order was refused, when the card service is silent. */
const PATIENCE = 5000

/** Releases the reserved money. If that fails, or the lock is lost, the sweep does it later. */
export async function releaseMoney(
  session: Session,
  customer: string,
  ordine: string,
  isHeld: () => boolean,
): Promise<void> {
  const { appAttiva: app } = session
  const asked = openCardService(session, app, AbortSignal.timeout(PATIENCE))
  // Once it has begun to cancel, the next try must wait for that.
  const stripe = openCardService(session, app)
  try {
    for (const { id } of await openPayments(asked, customer, ordine))
      if (isHeld()) await stripe.cancelPaymentIntent(id)
  } catch (error) {
    session.application.log(
      'WARN',
      `The money for the order ${ordine} stays reserved: ${String(error)}`,
      'orders',
    )
  }
}
