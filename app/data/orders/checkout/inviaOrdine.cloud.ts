// Places an order. A phone may send the same order as often as it likes, to any process and host. There is always only
// one order with its key, or a refusal that leaves nothing behind. First the money is reserved. Then the whole order is
// stored at once. Only then the money is taken and everybody is told. If a process is lost on the way, the sweep does
// the rest.

import { sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { desc, fn, inBackground, op, set, source, tableOf, value } from '../../../../runtime'
import type { QueryObject, Session, Visitor } from '../../../../runtime'
import { mayUse } from '../../../../runtime/cloud'
import { Cliente as ClienteTable } from '../../../tables/accountTables'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { Coupon as couponTable } from '../../../tables/promotionTables'
import { cardRefusal, dependsOnCard } from '../../../library/cardRefusal.cloud'
import { TROPPI_TENTATIVI } from '../../../library/limits.cloud'
import { translatorOf } from '../../../library/translation'
import { vlTipoUtilizzo } from '../../../valueLists/app'
import { Cliente } from '../../accounts/cliente'
import { Utente } from '../../accounts/utente'
import type { VCoupon } from '../../promotions/coupon'
import { checkCoupon } from '../../promotions/couponRules'
import { writeColumns } from '../../base/writeColumns.cloud'
import { announceOrder } from '../../../session/orderNews.cloud'
import { scriviLogApp } from '../../tenants/scriviLog.cloud'
import type { Carrello } from '../cart/carrello'
import { percentFor, shareOfShop } from '../payment/fees'
import { ALTRA_CARTA, TOTALE_CAMBIATO } from './checkoutChecks'
import { composeOrder } from './composeOrder'
import { numbering } from './orderNumber.cloud'
import type { Ordine } from '../ordine'
import { openCardService, paymentLock, openPayments, reserve } from '../payment/payments.cloud'
import { prepareOrder } from './prepareOrder.cloud'
import type { PreparedOrder } from './prepareOrder.cloud'
import { Refusal } from './refusal'
import { readOrderRequest } from './orderRequest'
import type { OrderRequest, OrderAnswer } from './orderRequest'
import { startFollowUp } from './followUp.cloud'
import { checkOrder, checkLengths } from './checkOrder.cloud'
import type { CheckedOrder } from './checkOrder.cloud'

const GIA_INVIATO = {
  t: "L'ordine è già partito da un altro dispositivo: lo trovi nei tuoi ordini con il numero @n.",
}
/** Ten minutes. */
const JUST_NOW = 600_000
/** Orders of a customer in an hour. Each costs mails and messages, and shops have to answer it. */
const MOST_ORDERS = 99
const POCHI_PUNTI = { t: 'I punti non bastano per il premio scelto' }

export async function inviaOrdine(session: Session, sent: unknown): Promise<OrderAnswer> {
  const { visitor } = session
  const { user } = visitor
  const request = readOrderRequest(sent)
  if (!user || !request.Codice) throw new Error('An order needs a customer and a key')
  let isNew = false
  const outcome = await dbVyk(session).exclusively(paymentLock(user), async (isHeld) => {
    try {
      const placed = await findPlaced(session, request.Codice)
      const answer = placed ?? (await placeOrStored(session, visitor, request, isHeld))
      isNew = !placed && answer.EsitoBool
      noteAnswer(session, request, answer)
      return answer
    } catch (error) {
      const isRefused = error instanceof Refusal
      noteAnswer(session, request, {
        EsitoBool: false,
        Testo: isRefused ? error.message : `ex: ${String(error)}`,
      })
      if (isRefused) return { EsitoBool: false, Testo: error.message }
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

async function findPlaced(session: Session, Codice: string): Promise<OrderAnswer | undefined> {
  const ordine = await findOrder(session, Codice)
  if (!ordine) return undefined
  if (!sameKey(ordine.IDUtente, session.visitor.user)) throw new Error('That order is another customer’s')
  return { EsitoBool: true, Testo: '', Codice: plainText(ordine.Codice), Numero: plainText(ordine.Numero) }
}

/** Most orders are sent only once, so this reads no more than it must. */
async function findOrder(session: Session, key: string) {
  const ordine = source(tables.Ordine)
  const { Codice, IDUtente, Numero } = ordine
  const [found] = await dbVyk(session).rows({
    select: [Codice, IDUtente, Numero],
    from: [tableOf(ordine)],
    where: [op('=', Codice, value(key))],
  })
  return found
}

/**
 * The answer to the commit may get lost. And when the lock is lost with its connection, another process may place the order
 * at the same time. Then the order is stored all the same.
 */
async function placeOrStored(
  session: Session,
  visitor: Visitor,
  request: OrderRequest,
  isHeld: () => boolean,
): Promise<OrderAnswer> {
  try {
    return await placeOrder(session, visitor, request, isHeld)
  } catch (error) {
    const stored = await findPlaced(session, request.Codice)
    if (stored) return stored
    throw error
  }
}

async function placeOrder(
  session: Session,
  visitor: Visitor,
  request: OrderRequest,
  isHeld: () => boolean,
): Promise<OrderAnswer> {
  const IDUtente = visitor.user!
  const [prepared, cliente, mayOrder] = await Promise.all([
    prepareOrder(session, request.scelte),
    Cliente.loadByKey(session, { Codice: visitor.customer }),
    mayUse(session, dbVyk(session), [{ id: `orders of ${IDUtente}`, most: MOST_ORDERS, share: 5 }]),
  ])
  if (!mayOrder) throw new Refusal(TROPPI_TENTATIVI)
  if (!cliente) throw new Error('The customer has no profile')
  if (prepared.lines.length === 0) await mustBeUnsent(session, IDUtente)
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
    const { clientSecret } = await reserveMoney(session, request, prepared, checked)
    if (clientSecret) return { EsitoBool: false, Testo: '', clientSecret }
    // This changes when the money is taken.
    ordine.EsitoPagBool = false
    // The phone may have sent the order again. Then another process works with the same reservation, and may give it up.
    if (!isHeld()) throw new Error('The connection to the database was lost during the payment')
  }
  return storeOrder(session, visitor, ordine, prepared, isCharged ? cliente.StripeCustomerID : null)
}

/** Another phone of the customer may just have ordered the cart that this one still shows. */
async function mustBeUnsent(session: Session, IDUtente: string): Promise<void> {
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
  if (last) throw new Refusal(translatorOf(session)(GIA_INVIATO, { n: plainText(last.Numero) }))
}

async function reserveMoney(
  session: Session,
  { carta, Codice }: OrderRequest,
  { amounts, tipo }: PreparedOrder,
  { app, cliente, negozio, TipoConsegna }: CheckedOrder,
): Promise<{ clientSecret?: string | undefined }> {
  const translate = translatorOf(session)
  const stripe = openCardService(session, app)
  const user = await Utente.loadByKey(session, { Codice: session.visitor.user })
  const customer = cliente.StripeCustomerID
  if (!customer || !carta) throw new Refusal(translate(ALTRA_CARTA).slice('<br>'.length))
  const isConnected = app.MdlStripeConnect && negozio.ConnectID
  const percent = percentFor(app, negozio, TipoConsegna, tipo)
  const shop = isConnected ? ` - ${negozio.Nome}` : ''
  const { intent, clientSecret, refusal } = await reserve(stripe, {
    ordine: Codice,
    utente: session.visitor.user!,
    amount: amounts.total,
    customer,
    card: carta,
    description: `Ordine #${user?.Username ?? ''}${shop}`,
    share: isConnected
      ? { destination: negozio.ConnectID!, amount: shareOfShop(amounts.total, percent) }
      : undefined,
  })
  if (!intent && !clientSecret) {
    // The customer won't be asked whether he wants to use this card again.
    if (refusal?.type === 'card_error')
      await writeColumns(session, ClienteTable, cliente.Codice, { StripeCardID: null })
    const reason = refusal ? cardRefusal(refusal, session.langCode) : ''
    throw new Refusal(reason + (dependsOnCard(refusal) ? translate(ALTRA_CARTA) : ''))
  }
  return { clientSecret }
}

/** Stores the order and everything that belongs to it, or nothing. */
async function storeOrder(
  session: Session,
  visitor: Visitor,
  ordine: Ordine,
  { lines, coupon }: PreparedOrder,
  /** The customer's id at the card service, if money was reserved there. */
  customer: string | null,
): Promise<OrderAnswer> {
  const database = dbVyk(session)
  const { Codice } = ordine
  try {
    await database.transaction(async () => {
      await takeFromCart(session, lines)
      if (ordine.IDPremio) await checkPoints(session, ordine)
      if (coupon) await useCoupon(session, coupon)
      // An error here undoes the whole transaction.
      if (!(await ordine.save({ skipResetState: true })))
        throw new Error(`The order can't be stored: ${ordine.getDocErrors()}`)
      // Some of what was read would be his: the cart, or the points for the reward.
      if (session.visitor !== visitor) throw new Error('Somebody else has signed in')
    }, numbering(ordine))
  } catch (error) {
    // An order that is stored all the same needs its money.
    if (customer && !(await findOrder(session, Codice ?? '')))
      await releaseMoney(session, customer, Codice ?? '')
    throw error
  }
  return (await findPlaced(session, Codice ?? ''))!
}

/** Releases the reserved money. If that fails, the sweep does it later. */
async function releaseMoney(session: Session, customer: string, ordine: string): Promise<void> {
  const stripe = openCardService(session, session.appAttiva)
  try {
    for (const { id } of await openPayments(stripe, customer, ordine)) await stripe.cancelPaymentIntent(id)
  } catch (error) {
    session.application.log(
      'WARN',
      `The money for the order ${ordine} stays reserved: ${String(error)}`,
      'orders',
    )
  }
}

function onShopData(query: QueryObject): { qry: QueryObject } {
  return { qry: { dm: 'DBVyk', ...query } }
}

/** Removes only the lines that were ordered, as they were priced. */
async function takeFromCart(session: Session, lines: readonly Carrello[]): Promise<void> {
  const { Codice, Quantita } = source(tables.Carrello)
  const priced = lines.map((line) =>
    op('and', op('=', Codice, value(line.Codice)), op('=', Quantita, value(line.Quantita))),
  )
  const removed = await dbVyk(session).execute(
    onShopData({
      type: 'd',
      table: tables.Carrello.name,
      where: [priced.length > 1 ? op('or', ...priced) : priced[0]!],
    }),
  )
  if (removed !== lines.length) throw new Refusal(translatorOf(session)(TOTALE_CAMBIATO))
}

async function useCoupon(session: Session, coupon: VCoupon): Promise<void> {
  if (coupon.TipoUtilizzo !== vlTipoUtilizzo.SolaVolta) return
  const { Codice, Usato } = source(couponTable)
  const used = await dbVyk(session).execute(
    onShopData({
      type: 'u',
      table: couponTable.name,
      select: [set('Usato', value(true))],
      where: [
        op('=', Codice, value(coupon.Codice)),
        op('=', fn('coalesce', Usato, value(false)), value(false)),
      ],
    }),
  )
  if (used === 1) return
  const use = { code: coupon.CodeCoupon ?? '', user: undefined, subTotal: 0 }
  throw new Refusal(checkCoupon({ ...couponData(coupon), Usato: true }, use, translatorOf(session)).Testo)
}

function couponData({ ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }: VCoupon) {
  return { ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }
}

async function checkPoints(session: Session, ordine: Ordine): Promise<void> {
  await dbVyk(session).lock(`punti di ${ordine.IDUtente}`)
  const cost = [...ordine.getColl('collPunti')].reduce(
    (sum, row) => sum + Math.max(0, -Number(row.getColumn('Punti'))),
    0,
  )
  if ((await Utente.getSaldoPunti(session)) < cost) throw new Refusal(translatorOf(session)(POCHI_PUNTI))
}
