// The amounts of an order. All of them are in cents.

import { deliveryCost } from '../../shops/deliveryCost'
import type { Tariff } from '../../shops/deliveryCost'
import { couponValue } from '../../promotions/couponRules'
import type { CouponData } from '../../promotions/couponRules'

export interface Amounts {
  readonly subTotale: number
  readonly sconto: number
  readonly consegna: number
  readonly totale: number
}

interface Ordered {
  readonly lines: readonly number[]
  /** A coupon that may be used. */
  readonly coupon?: CouponData | undefined
  /** Nothing until a kind of delivery is chosen. */
  readonly tariffa?: Tariff | undefined
  readonly metri: number
}

/** A coupon only makes the goods cheaper. The delivery is priced by what the goods then cost. */
export function calculateAmounts({ lines, coupon, tariffa, metri }: Ordered): Amounts {
  const subTotale = lines.reduce((sum, totale) => sum + totale, 0)
  const sconto = coupon ? couponValue(coupon, subTotale) : 0
  const importo = Math.max(0, subTotale - sconto)
  const consegna = tariffa ? deliveryCost({ importo, metri }, tariffa) : 0
  return { subTotale, sconto, consegna, totale: importo + consegna }
}

/** The points for goods of this price, without coupon and delivery. None when `soglia` is missing or 0. */
export function earnedPoints(subTotale: number, soglia: number | null): number {
  return soglia && soglia > 0 ? Math.floor(subTotale / (soglia * 100)) : 0
}
