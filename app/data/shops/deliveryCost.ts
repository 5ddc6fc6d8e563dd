// What a delivery costs. The cost has a part for the value of the order, a part for the distance, and a fixed part.
// Phone and cloud use the same functions. Amounts of orders are in whole cents, and those of tariffs in euro, as in
// their columns.

import type { Esito } from '../../library/esitoFx'
import { formatCents, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { inItalian } from '../../library/translation'

type Amount = number | null

export interface AmountTier {
  readonly DaEuro: Amount
  readonly AEuro: Amount
  readonly Costo: Amount
}

export interface DistanceTier {
  readonly DaMetri: Amount
  readonly AMetri: Amount
  readonly Costo: Amount
}

/** The costs of one kind of delivery. Tiers may overlap, and there may be gaps between them. */
export interface Tariff {
  /** Null when the kind of delivery no longer exists. */
  readonly kind: { readonly CostoFisso: Amount } | null
  readonly amountTiers: readonly AmountTier[]
  readonly distanceTiers: readonly DistanceTier[]
}

/** `price`: the price of the goods after the coupon. `metres`: NaN when the distance isn't known. */
export interface Delivery {
  readonly price: number
  readonly metres: number
}

/**
 * The cost in cents. When several tiers fit the amount, the cheapest counts; when several fit the distance, the dearest
 * does. The same choice is made among all tiers when none fits.
 */
export function deliveryCost(
  { price, metres }: Delivery,
  { kind, amountTiers, distanceTiers }: Tariff,
): number {
  const forAmount = costs(
    amountTiers,
    ({ DaEuro, AEuro }) => toCents(DaEuro) <= price && price <= toCents(AEuro),
  )
  const forDistance = costs(
    distanceTiers,
    ({ DaMetri, AMetri }) => (DaMetri ?? 0) <= metres && metres <= (AMetri ?? 0),
  )
  return (forAmount.at(0) ?? 0) + (forDistance.at(-1) ?? 0) + toCents(kind?.CostoFisso)
}

/** The costs of all tiers that fit, or of all tiers when none does. The cheapest comes first. */
function costs<Tier extends { readonly Costo: Amount }>(
  tiers: readonly Tier[],
  holds: (tier: Tier) => boolean = () => true,
): number[] {
  const holding = tiers.filter(holds)
  return (holding.length > 0 ? holding : tiers).map(({ Costo }) => toCents(Costo)).toSorted((a, b) => a - b)
}

/** Two columns that lists of shops show: the lowest cost of a delivery, and whether none costs anything. */
export function lowestCost({ kind, amountTiers, distanceTiers }: Tariff): {
  TxtCostoMinimo: string
  ConsegnaGratuita: boolean
} {
  const tiers = [amountTiers, distanceTiers].map((each) => costs<AmountTier | DistanceTier>(each))
  const fixed = toCents(kind?.CostoFisso)
  const cents = tiers.reduce((sum, [least = 0]) => sum + least, fixed)
  const varies = amountTiers.length > 0 || tiers.some((costs) => costs[0] !== costs.at(-1))
  const prefix = varies ? 'da € ' : '€ '
  return {
    TxtCostoMinimo: prefix + formatCents(cents),
    ConsegnaGratuita: [fixed, ...tiers.flat()].every((cost) => cost === 0),
  }
}

const GRATUITA = { id: 'TpMImzdV+knJyQzJSFYT/w==', t: 'Consegna gratuita ' }
const DA_IMPORTO = { id: 'M5yF5pzmMelY9nmlPuJj8Q==', t: 'per ordini da € <b>@sogliaEuro</b>' }
const E_ANCHE = { id: '99a74Sgbkm07j0v9pVEurQ==', t: ' e ' }
const ENTRO_DISTANZA = { id: 'SGhlB4b56B4X7Hx5c16sVQ==', t: 'distanza inferiore a <b>@sogliaKm</b> km' }

/** Whether a delivery at home can be free, and from which amount or up to which distance. */
export function freeDelivery({ kind, amountTiers, distanceTiers }: Tariff, translate = inItalian): Esito {
  const esito: Esito = { EsitoBool: kind !== null && toCents(kind.CostoFisso) === 0, Testo: '' }
  if (!esito.EsitoBool) return esito
  const isFree = ({ Costo }: { readonly Costo: Amount }): boolean => toCents(Costo) === 0
  if (amountTiers.length > 0) {
    const free = amountTiers.find(isFree)
    esito.EsitoBool = free !== undefined
    if (free)
      esito.Testo =
        translate(GRATUITA) + translate(DA_IMPORTO, { sogliaEuro: formatNumToLocal(free.DaEuro, true) })
  }
  if (distanceTiers.length > 0) {
    const free = distanceTiers.find(isFree)
    esito.EsitoBool = free !== undefined
    if (free) {
      esito.Testo += esito.Testo ? translate(E_ANCHE) : 'Consegna gratuita con '
      esito.Testo += translate(ENTRO_DISTANZA, {
        sogliaKm: formatNumToLocal((free.AMetri ?? 0) / 1000, true),
      })
    }
  }
  return esito
}

/** Whether a tier may have these bounds. */
export function checkValori(from: Amount, to: Amount): boolean {
  return Boolean(from && to && from < to)
}
