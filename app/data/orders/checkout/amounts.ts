// The amounts of an order. All of them are in cents.

import { deliveryCost } from '../../shops/deliveryCost'
import type { Tariff } from '../../shops/deliveryCost'
import { couponValue } from '../../promotions/couponRules'
import type { CouponData } from '../../promotions/couponRules'

export interface Amounts {
  readonly subTotal: number
  readonly discount: number
  readonly delivery: number
  readonly total: number
}

interface Ordered {
  readonly lines: readonly number[]
  /** A coupon that may be used. */
  readonly coupon?: CouponData | undefined
  /** Nothing until a kind of delivery is chosen. */
  readonly tariff?: Tariff | undefined
  readonly metres: number
}

/** A coupon only makes the goods cheaper. The delivery is priced by what the goods then cost. */
export function calculateAmounts({ lines, coupon, tariff, metres }: Ordered): Amounts {
  const subTotal = lines.reduce((sum, total) => sum + total, 0)
  const discount = coupon ? couponValue(coupon, subTotal) : 0
  const price = Math.max(0, subTotal - discount)
  const delivery = tariff ? deliveryCost({ price, metres }, tariff) : 0
  return { subTotal, discount, delivery, total: price + delivery }
}

/** The points for goods of this price, without coupon and delivery. None when `euroForPoint` is missing or 0. */
export function earnedPoints(subTotal: number, euroForPoint: number | null): number {
  return euroForPoint && euroForPoint > 0 ? Math.floor(subTotal / (euroForPoint * 100)) : 0
}
