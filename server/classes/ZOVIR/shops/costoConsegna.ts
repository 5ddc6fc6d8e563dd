// What a delivery costs: a part for the value of the order, one for the way to the customer, and a fixed one. Phone and
// cloud ask the same functions; amounts of orders are whole cents, those of tariffs are euro, as their columns are.

import type { Esito } from '../../library/esitoFx'
import { formatCents, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { inItalian } from '../../library/translation'

type Amount = number | null

export interface Scaglione {
  readonly DaEuro: Amount
  readonly AEuro: Amount
  readonly Costo: Amount
}

export interface ScaglioneDistanza {
  readonly DaMetri: Amount
  readonly AMetri: Amount
  readonly Costo: Amount
}

/** What a shop asks for one kind of delivery. Tiers may overlap, and leave gaps. */
export interface Tariffa {
  /** Null when the kind of delivery is gone. */
  readonly tipo: { readonly CostoFisso: Amount } | null
  readonly scaglioni: readonly Scaglione[]
  readonly scaglioniDistanza: readonly ScaglioneDistanza[]
}

/** `importo`: of the goods, less the coupon. `metri`: NaN when nobody knows the way. */
export interface Consegna {
  readonly importo: number
  readonly metri: number
}

/**
 * In cents. Of several tiers the one that is cheaper for its amount counts, and the one that is dearer for its distance;
 * outside all tiers likewise.
 */
export function costoConsegna(
  { importo, metri }: Consegna,
  { tipo, scaglioni, scaglioniDistanza }: Tariffa,
): number {
  const forAmount = costs(
    scaglioni,
    ({ DaEuro, AEuro }) => toCents(DaEuro) <= importo && importo <= toCents(AEuro),
  )
  const forDistance = costs(
    scaglioniDistanza,
    ({ DaMetri, AMetri }) => (DaMetri ?? 0) <= metri && metri <= (AMetri ?? 0),
  )
  return (forAmount.at(0) ?? 0) + (forDistance.at(-1) ?? 0) + toCents(tipo?.CostoFisso)
}

/** The costs of the tiers that hold, or of all when none does; cheapest first. */
function costs<Tier extends { readonly Costo: Amount }>(
  tiers: readonly Tier[],
  holds: (tier: Tier) => boolean = () => true,
): number[] {
  const holding = tiers.filter(holds)
  return (holding.length > 0 ? holding : tiers).map(({ Costo }) => toCents(Costo)).toSorted((a, b) => a - b)
}

/** The two columns by which lists of shops tell what a delivery costs at least. */
export function costoMinimo({ tipo, scaglioni, scaglioniDistanza }: Tariffa): {
  TxtCostoMinimo: string
  ConsegnaGratuita: boolean
} {
  const least = [scaglioni, scaglioniDistanza].map(
    (tiers) => costs<Scaglione | ScaglioneDistanza>(tiers)[0] ?? 0,
  )
  const cents = least.reduce((sum, cost) => sum + cost, toCents(tipo?.CostoFisso))
  const prefix = scaglioni.length > 0 ? 'da € ' : '€ '
  return { TxtCostoMinimo: prefix + formatCents(cents), ConsegnaGratuita: cents === 0 }
}

const GRATUITA = { id: 'TpMImzdV+knJyQzJSFYT/w==', t: 'Consegna gratuita ' }
const DA_IMPORTO = { id: 'M5yF5pzmMelY9nmlPuJj8Q==', t: 'per ordini da € <b>@sogliaEuro</b>' }
const E_ANCHE = { id: '99a74Sgbkm07j0v9pVEurQ==', t: ' e ' }
const ENTRO_DISTANZA = { id: 'SGhlB4b56B4X7Hx5c16sVQ==', t: 'distanza inferiore a <b>@sogliaKm</b> km' }

/** Whether a home delivery can be free, and from which amount on or up to which distance. */
export function consegnaGratuita(
  { tipo, scaglioni, scaglioniDistanza }: Tariffa,
  translate = inItalian,
): Esito {
  const esito: Esito = { EsitoBool: tipo !== null && toCents(tipo.CostoFisso) === 0, Testo: '' }
  if (!esito.EsitoBool) return esito
  const isFree = ({ Costo }: { readonly Costo: Amount }): boolean => toCents(Costo) === 0
  if (scaglioni.length > 0) {
    const free = scaglioni.find(isFree)
    esito.EsitoBool = free !== undefined
    if (free)
      esito.Testo =
        translate(GRATUITA) + translate(DA_IMPORTO, { sogliaEuro: formatNumToLocal(free.DaEuro, true) })
  }
  if (scaglioniDistanza.length > 0) {
    const free = scaglioniDistanza.find(isFree)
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

/** Whether the bounds of a tier of either kind are acceptable. */
export function checkValori(from: Amount, to: Amount): boolean {
  return Boolean(from && to && from < to)
}
