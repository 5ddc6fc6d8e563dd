// Places an order. A phone may send the same order as often as it likes, to any process and host. There is always only
// one order with its key, or a refusal that leaves nothing behind. First the money is reserved. Then the whole order is
// stored at once. Only then the money is taken and everybody is told. If a process is lost on the way, the sweep does
// the rest.

import { sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { desc, inBackground, op, source, tableOf, translatorOf, value } from '../../../../runtime'
import type { Session, Visitor } from '../../../../runtime'
import { mayUse } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { refusal } from '../../../library/esitoFx'
import { Cliente } from '../../accounts/cliente'
import { announceOrder } from '../../../session/orderNews.cloud'
import { scriviLogApp } from '../../tenants/scriviLog.cloud'
import type { Carrello } from '../cart/carrello'
import { cartLines } from '../cart/carrello.cloud'
import { VUOTO } from './checkoutChecks'
import { composeOrder } from './composeOrder'
import { releaseMoney, reserveMoney } from '../payment/orderMoney.cloud'
import { paymentLock } from '../payment/payments.cloud'
import { findOrder, findPlaced } from './placedOrder.cloud'
import { prepareOrder } from './prepareOrder.cloud'
import { Refusal } from './refusal'
import { storeOrder } from './storeOrder.cloud'
import { readOrderRequest } from './orderRequest'
import type { OrderRequest, OrderAnswer } from './orderRequest'
import { startFollowUp } from './followUp.cloud'
import { checkOrder, checkLengths } from './checkOrder.cloud'
import { TROPPI_TENTATIVI } from '../../../library/esitoFx'

const GIA_INVIATO = {
  t: "L'ordine è già partito da un altro dispositivo: lo trovi nei tuoi ordini con il numero @n.",
}
/** Ten minutes. */
const JUST_NOW = 600_000
/** Orders of a customer in an hour. Each costs mails and messages, and shops have to answer it. */
const MOST_ORDERS = 99

/** Who orders, and what he has in his cart. */
interface Buyer {
  readonly visitor: Visitor
  readonly cliente: Cliente | null
  readonly cart: readonly Carrello[]
}

export async function inviaOrdine(session: Session, sent: unknown): Promise<OrderAnswer> {
  const { visitor } = session
  const { user } = visitor
  const request = readOrderRequest(sent)
  if (!user || !request.Codice) throw new Error('An order needs a customer and a key')
  let isNew = false
  const outcome = await dbVyk(session).exclusively(paymentLock(user), async (isHeld) => {
    try {
      // Most orders are new, so what they need is asked for at once.
      const [placed, cliente, cart] = await Promise.all([
        findPlaced(session, request.Codice),
        Cliente.loadByKey(session, { Codice: visitor.customer }),
        cartLines(session),
      ])
      const answer = placed ?? (await placeOrStored(session, { visitor, cliente, cart }, request, isHeld))
      isNew = !placed && answer.EsitoBool
      noteAnswer(session, request, answer)
      return answer
    } catch (error) {
      const isRefused = error instanceof Refusal
      const answer = refusal(isRefused ? error.message : `ex: ${String(error)}`)
      noteAnswer(session, request, answer)
      if (isRefused) return { ...answer, ...error.consequence }
      throw error
    }
  })
  if (isNew) startFollowUp(session.application, request.Codice)
  else if (outcome.EsitoBool) await tellOfOrder(session, request.Codice)
  return outcome
}

/** The phone may ask again because the process is lost that has stored the order. Then nobody has told the shop. */
async function tellOfOrder(session: Session, Codice: string): Promise<void> {
  const { IDNegozio, IDOrdine, EsitoMail } = source(tables.OrdineNegozio)
  const untold = await dbVyk(session).rows({
    select: [IDNegozio],
    from: [tableOf(source(tables.OrdineNegozio))],
    where: [op('=', IDOrdine, value(Codice)), op('is null', EsitoMail)],
  })
  if (untold.length === 0) return
  for (const parte of untold)
    announceOrder(session, { ordine: Codice, shop: plainText(parte.IDNegozio), isNew: true })
  startFollowUp(session.application, Codice)
}

/** Notes the request and its answer in the diary. The secret for the bank's question to the customer is left out. */
function noteAnswer(session: Session, request: OrderRequest, answer: OrderAnswer): void {
  const { clientSecret, ...esito } = answer
  const stato = clientSecret ? { stato: 'requires_action' } : {}
  if (esito.Numero) session.dttobj.log(`Ordine #${esito.Numero}`)
  inBackground(session, () =>
    scriviLogApp(session, 'inviaOrdine()', JSON.stringify({ ...esito, ...stato, richiesta: request })),
  )
}

/** Whether an order exists whose answer got lost. Waits while the order is still being placed. */
export async function cercaInviato(session: Session, Codice: string): Promise<boolean> {
  const { user } = session.visitor
  if (!user) return false
  return dbVyk(session).exclusively(paymentLock(user), async () => {
    const ordine = await findOrder(session, Codice)
    return sameKey(ordine?.IDUtente, user)
  })
}

/**
 * The answer to the commit may get lost. And when the lock is lost with its connection, another process may place the order
 * at the same time. Then the order is stored all the same. If it isn't, nobody needs its money, which may be reserved since an
 * earlier try.
 */
async function placeOrStored(
  session: Session,
  buyer: Buyer,
  request: OrderRequest,
  isHeld: () => boolean,
): Promise<OrderAnswer> {
  try {
    return await placeOrder(session, buyer, request, isHeld)
  } catch (error) {
    const stored = await findPlaced(session, request.Codice)
    if (stored) return stored
    const customer = buyer.cliente?.StripeCustomerID
    if (request.carta && customer) await releaseMoney(session, customer, request.Codice, isHeld)
    throw error
  }
}

async function placeOrder(
  session: Session,
  { visitor, cliente, cart }: Buyer,
  request: OrderRequest,
  isHeld: () => boolean,
): Promise<OrderAnswer> {
  const IDUtente = visitor.user!
  const [prepared, mayOrder] = await Promise.all([
    prepareOrder(session, request.scelte, cart),
    mayUse(session, dbVyk(session), [{ id: `orders of ${IDUtente}`, most: MOST_ORDERS, share: 5 }]),
  ])
  if (!mayOrder) throw new Refusal(TROPPI_TENTATIVI)
  if (!cliente) throw new Error('The customer has no profile')
  if (prepared.lines.length === 0) throw await refusalOfNothing(session, IDUtente)
  const checked = await checkOrder(session, cliente, request, prepared)
  const { app, TipoConsegna, premio } = checked
  const { scelte, lines, isReservation, amounts } = prepared
  const ordine = composeOrder(session, {
    Codice: request.Codice,
    IDApp: app.Codice,
    IDUtente,
    cliente,
    scelte,
    lines,
    isReservation,
    TipoConsegna,
    IDCoupon: prepared.coupon?.Codice ?? null,
    amounts,
    euroForPoint: app.FidelityAttiva ? app.FidelitySoglia : undefined,
    premio,
    VersioneApp: request.VersioneApp ?? '',
  })
  checkLengths(session, ordine.getAllDocuments())
  const isCharged = checked.carta && amounts.total > 0
  if (isCharged) {
    const answer = await reserveMoney(session, request, prepared, checked, isHeld)
    // The phone may have sent the order again. Then another process works with the same reservation, and may give it up.
    if (!isHeld()) throw new Error('The connection to the database was lost during the payment')
    if (answer) return answer
    // This changes when the money is taken.
    ordine.EsitoPagBool = false
  }
  return storeOrder(session, visitor, ordine, prepared)
}

/** Another phone of the customer has emptied the cart that this one still shows, or has just ordered it. */
async function refusalOfNothing(session: Session, IDUtente: string): Promise<Refusal> {
  const ordine = source(tables.Ordine)
  const [last] = await dbVyk(session).rows({
    select: [ordine.Numero],
    from: [tableOf(ordine)],
    where: [
      op('=', ordine.IDUtente, value(IDUtente)),
      op('>', ordine.DataOrdine, value(new Date(Date.now() - JUST_NOW))),
    ],
    order: [desc(ordine.DataOrdine)],
  })
  const translate = translatorOf(session)
  const reason = last ? translate(GIA_INVIATO, { n: plainText(last.Numero) }) : translate(VUOTO)
  return new Refusal(reason, { vuoto: true })
}
