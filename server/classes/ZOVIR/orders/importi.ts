// What an order costs. All amounts are cents.

import { costoConsegna } from '../shops/costoConsegna'
import type { Tariffa } from '../shops/costoConsegna'
import { valoreCoupon } from '../promotions/regoleCoupon'
import type { DatiCoupon } from '../promotions/regoleCoupon'

export interface Importi {
  readonly subTotale: number
  readonly sconto: number
  readonly consegna: number
  readonly totale: number
}

interface Ordinato {
  readonly righe: readonly number[]
  /** One that counts. */
  readonly coupon?: DatiCoupon | undefined
  /** Nothing while no kind of delivery is chosen. */
  readonly tariffa?: Tariffa | undefined
  readonly metri: number
}

/** The coupon takes off from the goods alone, and the delivery is priced by what is left of them. */
export function calcolaImporti({ righe, coupon, tariffa, metri }: Ordinato): Importi {
  const subTotale = righe.reduce((sum, totale) => sum + totale, 0)
  const sconto = coupon ? valoreCoupon(coupon, subTotale) : 0
  const importo = Math.max(0, subTotale - sconto)
  const consegna = tariffa ? costoConsegna({ importo, metri }, tariffa) : 0
  return { subTotale, sconto, consegna, totale: importo + consegna }
}

/** Of the goods, before coupon and delivery. A threshold of nothing earns nothing. */
export function puntiGuadagnati(subTotale: number, soglia: number | null): number {
  return soglia && soglia > 0 ? Math.floor(subTotale / (soglia * 100)) : 0
}
