// Prepares an order: it looks at the visitor's cart and choices and calculates the price. The checkout shows this
// calculation. The order is stored and paid with the same one.

import { fn, op, translatorOf, value } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { forNetwork, giveBack, mayUse } from '../../../../runtime/cloud'
import { refusal, TROPPI_TENTATIVI } from '../../../library/esitoFx'
import type { Esito } from '../../../library/esitoFx'
import { toCents, toEuro } from '../../../library/money'
import { dbVyk } from '../../../tables/dbVyk'
import { loadSelected, narrowed } from '../../base/queries'
import { VCoupon } from '../../promotions/coupon'
import { checkCoupon } from '../../promotions/couponRules'
import type { CouponUse } from '../../promotions/couponRules'
import { Negozio } from '../../shops/negozio'
import type { NegozioTipoConsegna } from '../../shops/negozioTipoConsegna'
import { loadTariff } from '../../shops/tariff.cloud'
import { distanceBetween } from '../../shops/zones'
import type { Carrello } from '../cart/carrello'
import { cartLines } from '../cart/carrello.cloud'
import { calculateAmounts } from './amounts'
import type { Amounts } from './amounts'
import { isToReserve } from '../cart/cartLines'
import { choicesOfReservation } from './orderRequest'
import type { OrderChoices, OrderTotals } from './orderRequest'

export interface PreparedOrder {
  readonly lines: readonly Carrello[]
  readonly isReservation: boolean
  /** The choices that are possible for this cart. */
  readonly scelte: OrderChoices
  /** The shop of the first line. */
  readonly negozio: Negozio | null
  /** The chosen kind of delivery, if the shop offers it. */
  readonly tipo: NegozioTipoConsegna | null
  /** A coupon that may be used. */
  readonly coupon: VCoupon | undefined
  readonly esitoCoupon: Esito
  readonly amounts: Amounts
}

/** `lines`: the visitor's cart. */
export async function prepareOrder(
  session: Session,
  sent: OrderChoices,
  lines: readonly Carrello[],
): Promise<PreparedOrder> {
  const isReservation = lines.some(isToReserve)
  const scelte = isReservation ? choicesOfReservation(sent) : sent
  const IDNegozio = lines[0]?.IDNegozio ?? null
  const cents = lines.map(({ Totale }) => toCents(Totale))
  const subTotal = cents.reduce((sum, total) => sum + total, 0)
  const [negozio, tariff, { coupon, ...esitoCoupon }] = await Promise.all([
    Negozio.loadByKey(session, { Codice: IDNegozio }),
    loadTariff(session, IDNegozio, scelte.IDNegozioTipoConsegna),
    tryCoupon(session, IDNegozio, scelte.CodCoupon, subTotal),
  ])
  const metres = negozio && hasPosition(scelte) ? distanceBetween(negozio, scelte) : Number.NaN
  return {
    lines,
    isReservation,
    scelte,
    negozio,
    tipo: tariff?.kind ?? null,
    coupon,
    esitoCoupon,
    amounts: calculateAmounts({ lines: cents, coupon, tariff, metres }),
  }
}

export async function calcolaTotali(session: Session, scelte: OrderChoices): Promise<OrderTotals> {
  const { amounts, coupon, esitoCoupon } = await prepareOrder(session, scelte, await cartLines(session))
  return {
    SubTotale: toEuro(amounts.subTotal),
    ImportoCoupon: toEuro(amounts.discount),
    CostoConsegna: toEuro(amounts.delivery),
    Totale: toEuro(amounts.total),
    IDCoupon: coupon?.Codice ?? '',
    CodCoupon: coupon?.CodeCoupon ?? '',
    DescCoupon: coupon?.Descrizione ?? '',
    esitoCoupon,
  }
}

function hasPosition({ Latitudine, Longitudine }: OrderChoices): boolean {
  return Latitudine !== null && Longitudine !== null
}

interface TriedCoupon extends Esito {
  readonly coupon?: VCoupon | undefined
}

/** Unknown codes from one network in an hour. Codes can be words, which a stranger could try out. */
const MOST_UNKNOWN = 200

/** Gives only a coupon that may be used. */
async function tryCoupon(
  session: Session,
  IDNegozio: string | null,
  code: string,
  subTotal: number,
): Promise<TriedCoupon> {
  if (!code) return refusal('')
  const use = { code, user: session.visitor.user, subTotal }
  // A checkout that was open before still has the field for it.
  if (!session.appAttiva?.MdlCoupon) return checkCoupon(undefined, use, translatorOf(session))
  const [database, limits] = [dbVyk(session), forNetwork(session, 'coupons', MOST_UNKNOWN)]
  // It is counted before the outcome is known. Otherwise any number of tries could run at once.
  if (!(await mayUse(session, database, limits))) return refusal(TROPPI_TENTATIVI)
  const coupon = await findCoupon(session, IDNegozio, use)
  if (coupon) await giveBack(session, database, limits)
  const esito = checkCoupon(coupon, use, translatorOf(session))
  return esito.EsitoBool ? { ...esito, coupon } : esito
}

/**
 * The coupon with this code. A shop may use the code of an earlier coupon again, so the one counts that can be used, or else
 * the one that could be with more in the cart. Nothing when there are several, because nobody could say which one is meant.
 */
async function findCoupon(
  session: Session,
  IDNegozio: string | null,
  use: CouponUse,
): Promise<VCoupon | undefined> {
  if (!IDNegozio) return undefined
  const code = use.code.toUpperCase()
  const usable = (coupons: readonly VCoupon[], subTotal = use.subTotal): readonly VCoupon[] =>
    coupons.filter((coupon) => checkCoupon(coupon, { ...use, subTotal }).EsitoBool)
  const exact = [...(await VCoupon.loadCollection(session, { CodeCoupon: code, IDNegozio }))]
  const found = usable(exact).length > 0 ? exact : await findInAnyWriting(session, IDNegozio, code)
  const [coupon, another] = [usable(found), usable(found, Infinity)].find(({ length }) => length > 0) ?? []
  if (coupon) return another ? undefined : coupon
  // None can be used any more. The latest one tells why.
  const [latest] = (exact.length > 0 ? exact : found).toSorted(
    (one, other) => Number(other.ValiditaAl) - Number(one.ValiditaAl),
  )
  return latest
}

/** A shop may have written "Venerdi" or "VENERDI" for what a phone writes as "VENERDÌ". */
async function findInAnyWriting(session: Session, IDNegozio: string, code: string): Promise<VCoupon[]> {
  const { master, query } = VCoupon.viewQuery()
  const written = [code, code.normalize('NFD').replace(/\p{M}/gu, '')]
  const where = [
    op('=', master.IDNegozio, value(IDNegozio)),
    op('in', fn('upper', master.CodeCoupon), value(written)),
  ]
  return [...(await loadSelected(session, VCoupon, narrowed(query, { where })))]
}
