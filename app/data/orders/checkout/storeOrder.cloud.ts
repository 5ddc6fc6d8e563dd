// Stores a checked order together with all that changes by it: the cart, the coupon and the points.

import { fn, op, set, source, translatorOf, value } from '../../../../runtime'
import type { Session, Visitor } from '../../../../runtime'
import { allDone } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import * as tables from '../../../tables/orderTables'
import { Coupon as couponTable } from '../../../tables/promotionTables'
import { vlTipoUtilizzo } from '../../../valueLists/app'
import { Utente } from '../../accounts/utente'
import type { VCoupon } from '../../promotions/coupon'
import { checkCoupon } from '../../promotions/couponRules'
import type { Carrello } from '../cart/carrello'
import type { Ordine } from '../ordine'
import { TOTALE_CAMBIATO } from './checkoutChecks'
import { numbering } from './orderNumber.cloud'
import type { OrderAnswer } from './orderRequest'
import { findPlaced, placed } from './placedOrder.cloud'
import type { PreparedOrder } from './prepareOrder.cloud'
import { Refusal } from './refusal'

const POCHI_PUNTI = {
  t: "I punti non bastano per il premio scelto: scegline un altro, oppure invia l'ordine senza premio.",
}

/** Stores the whole order, or nothing. */
export async function storeOrder(
  session: Session,
  visitor: Visitor,
  ordine: Ordine,
  { lines, coupon }: PreparedOrder,
): Promise<OrderAnswer> {
  // Stays undefined until `noteNumber` has been called with the stored row, and is read only after
  // the transaction has ended.
  let answer: OrderAnswer | undefined
  // The default `{}` keeps an empty list of rows from throwing here.
  const noteNumber = ([{ Codice, Numero } = {}]: readonly Record<string, unknown>[]): void => {
    answer = placed({ Codice, Numero })
  }
  await dbVyk(session).transaction(
    async () => {
      // Comes before anything is written. An order without a reward spends no points and needs no
      // lock.
      if (ordine.IDPremio) await checkPoints(session, ordine)
      // They leave together, in this order. An error in one of them undoes the whole transaction.
      const steps = [
        () => takeFromCart(session, lines),
        () => useCoupon(session, coupon),
        () => saveOrder(ordine),
      ]
      // The visitor is compared only after these steps, because somebody can sign in during any
      // wait before. The throw then undoes all three.
      await allDone(steps, (step) => step())
      // Some of what was read would be his: the cart, or the points for the reward.
      if (session.visitor !== visitor) throw new Error('Somebody else has signed in')
    },
    numbering(ordine, noteNumber),
  )
  // The order may be stored although the commit had no answer.
  return answer ?? (await findPlaced(session, ordine.Codice ?? ''))!
}

/**
 * `save` can report a failure by returning false. Without the throw the transaction would go on,
 * and the cart would be emptied for an order that doesn't exist.
 */
async function saveOrder(ordine: Ordine): Promise<void> {
  if (!(await ordine.save({ skipResetState: true })))
    throw new Error(`The order can't be stored: ${ordine.getDocErrors()}`)
}

/** Removes only the lines that were ordered, as they were priced. */
async function takeFromCart(session: Session, lines: readonly Carrello[]): Promise<void> {
  const { Codice, Quantita } = source(tables.Carrello)
  // A line matches only with its key and the quantity that was priced. If it had 2 pieces then and
  // has 3 now, it stays.
  const priced = lines.map((line) =>
    op('and', op('=', Codice, value(line.Codice)), op('=', Quantita, value(line.Quantita))),
  )
  // Needs at least one line. A single condition is used as it is, without an `or` around it.
  const { affectedRows: removed } = await dbVyk(session).write({
    type: 'd',
    table: tables.Carrello.name,
    where: [priced.length > 1 ? op('or', ...priced) : priced[0]!],
  })
  // With three lines priced and two removed, the cart has changed meanwhile. The refusal brings
  // the two back.
  if (removed !== lines.length) throw new Refusal(translatorOf(session)(TOTALE_CAMBIATO))
}

async function useCoupon(session: Session, coupon: VCoupon | undefined): Promise<void> {
  // Other kinds of coupon, and orders without one, leave nothing to mark.
  if (coupon?.TipoUtilizzo !== vlTipoUtilizzo.SolaVolta) return
  const { Codice, Usato } = source(couponTable)
  // Test and change are one statement, so of two orders at once only one changes the row. The
  // other finds it used and gets 0. A null in `Usato` counts as unused.
  const { affectedRows: used } = await dbVyk(session).write({
    type: 'u',
    table: couponTable.name,
    select: [set('Usato', value(true))],
    where: [
      op('=', Codice, value(coupon.Codice)),
      op('=', fn('coalesce', Usato, value(false)), value(false)),
    ],
  })
  if (used === 1) return
  const use = { code: coupon.CodeCoupon ?? '', user: undefined, subTotal: 0 }
  // This coupon was read before the other order used it, so `Usato` is set here by hand.
  // `checkCoupon` then words the refusal.
  throw new Refusal(checkCoupon({ ...couponData(coupon), Usato: true }, use, translatorOf(session)).Testo)
}

/**
 * Reads each field by name. A spread of the document itself would leave out getters of its class.
 */
function couponData({ ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }: VCoupon) {
  return { ValiditaDal, ValiditaAl, IDUtente, SpesaMinima, Tipo, Valore }
}

async function checkPoints(session: Session, ordine: Ordine): Promise<void> {
  // Must come before the balance is read. Otherwise two orders of one customer could both count
  // the same points.
  await dbVyk(session).lock(`punti di ${ordine.IDUtente}`)
  // Adds up only what is spent: a row of -20 counts 20, a row of +3 counts 0. Points that the
  // order brings can't help to pay for its reward.
  const cost = [...ordine.getColl('collPunti')].reduce(
    (sum, row) => sum + Math.max(0, -Number(row.getColumn('Punti'))),
    0,
  )
  // A balance equal to the cost is enough. It belongs to the session's visitor, while the lock
  // uses the order's customer, so `storeOrder` compares the visitors afterwards.
  if ((await Utente.getSaldoPunti(session)) < cost) throw new Refusal(translatorOf(session)(POCHI_PUNTI))
}
