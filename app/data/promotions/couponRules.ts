// Whether a coupon can be used for an order, and how much cheaper it makes the goods.

import { sameKey } from '../../../common/ids'
import { formatData, isBetWeen } from '../../library/dates'
import type { DateValue } from '../../library/dates'
import type { Esito } from '../../library/esitoFx'
import { shareOf, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { inItalian } from '../../library/translation'
import { vlTipoCoupon } from '../../valueLists/app'

export interface CouponData {
  readonly Usato: boolean | null
  readonly ValiditaDal: Date | null
  readonly ValiditaAl: Date | null
  /** The customer who may use it. Empty: everybody. */
  readonly IDUtente: string | null
  /** Euro. `Valore` is in euro, too, or in percent. */
  readonly SpesaMinima: number | null
  /** `vlTipoCoupon` */
  readonly Tipo: number | null
  readonly Valore: number | null
}

/** `subTotal`: the price of the goods in cents. */
export interface CouponUse {
  readonly code: string
  readonly user: string | undefined
  readonly subTotal: number
  readonly now?: DateValue
}

const COUPON = { id: 'TywhNyn9wV3SWpYDFNnC1A==', t: 'Coupon ' }
const NON_VALIDO = { id: '/Oj2PdO4gRbQyazD8U3gLQ==', t: ' non valido' }
const IL_COUPON_USATO = { id: 'xCE0BalF1aQ+qY0+Yud3Kw==', t: 'Il coupon ' }
const USATO = { id: 'Wr0UkJeNiJ66RKxTXpz74g==', t: ' è già stato utilizzato' }
const IL_COUPON_SCADUTO = { id: 'CGQn7mfzG1s8f2wr/gBuDw==', t: 'Il coupon ' }
const SCADUTO = { id: 'Z/u5u22DLuY47RLBzcr6QQ==', t: ' risulta essere scaduto: ' }
const IL_COUPON_ALTRUI = { id: 'osC7CUAejiFyj0SRwgpW0Q==', t: 'Il Coupon ' }
const ALTRUI = { id: 'vkkPITNwhqsxf2oS4C5nyQ==', t: ' è valido per un altro utente' }
const SPESA_MINIMA = {
  id: '1XHdMlP2c+kGI59YDVbDtg==',
  t: 'Il coupon non può essere applicato.<BR>Spesa minima: ',
}

export function checkCoupon(coupon: CouponData | undefined, use: CouponUse, translate = inItalian): Esito {
  const Testo = refusalFor(coupon, use, translate)
  return { EsitoBool: Testo === '', Testo }
}

/** Why the coupon can't be used. Empty when it can. */
function refusalFor(
  coupon: CouponData | undefined,
  { code, user, subTotal, now = Date.now() }: CouponUse,
  translate: typeof inItalian,
): string {
  if (!coupon) return translate(COUPON) + code + translate(NON_VALIDO)
  const { Usato, ValiditaDal, ValiditaAl, IDUtente, SpesaMinima } = coupon
  if (Usato) return translate(IL_COUPON_USATO) + code + translate(USATO)
  if (!ValiditaDal || !ValiditaAl || !isBetWeen(now, ValiditaDal, ValiditaAl)) {
    const period = [ValiditaDal, ValiditaAl].map((day) => (day ? formatData(day) : '')).join(' - ')
    return translate(IL_COUPON_SCADUTO) + code + translate(SCADUTO) + period
  }
  if (IDUtente && !sameKey(IDUtente, user)) return translate(IL_COUPON_ALTRUI) + code + translate(ALTRUI)
  if (toCents(SpesaMinima) > subTotal)
    return `${translate(SPESA_MINIMA)}${formatNumToLocal(SpesaMinima, true)}€`
  return ''
}

/** The value in cents. It can be higher than the price of the goods. */
export function couponValue({ Tipo, Valore }: CouponData, subTotal: number): number {
  return Tipo === vlTipoCoupon.Percentuale ? shareOf(subTotal, Valore ?? 0) : toCents(Valore)
}
