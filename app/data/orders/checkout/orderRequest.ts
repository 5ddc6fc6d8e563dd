// The customer's choices at the checkout, and the cloud's answers. The phone sends choices, and the cloud calculates
// all amounts.

import { asRecord, isRecord } from '../../../../common/values'
import type { Esito } from '../../../library/esitoFx'
import { readNewKey, readNumber, readText } from '../../../library/sent'

export const DATI_FATTURAZIONE = [
  'RagSoc',
  'PIva',
  'CodSDI',
  'Pec',
  'IndirizzoFatt',
  'CittaFatt',
  'CapFatt',
  'PvFatt',
] as const
/** The names of the checkout's columns. */
const TEXTS = [
  /** A day in the town, such as "2026-12-31". */
  'Giorno',
  'IDNegozioTipoConsegna',
  'IDFasciaOraria',
  'IDMetodoPagamento',
  'IndirizzoGeo',
  'Indirizzo',
  'Civico',
  'Cap',
  'Citta',
  'PV',
  'NomeRegalo',
  'CognomeRegalo',
  'Telefono',
  'MessaggioRegalo',
  'NotaOrdine',
  'NotaAltriProdotti',
  'IDPremio',
  'CodCoupon',
  ...DATI_FATTURAZIONE,
] as const
const SWITCHES = ['Regalo', 'Fattura'] as const
const NUMBERS = ['Latitudine', 'Longitudine'] as const

export type OrderChoices = Readonly<
  Record<(typeof TEXTS)[number], string> &
    Record<(typeof SWITCHES)[number], boolean> &
    Record<(typeof NUMBERS)[number], number | null>
>

/** The amounts in euro, as the checkout shows them. */
export interface OrderTotals {
  readonly SubTotale: number
  readonly ImportoCoupon: number
  readonly CostoConsegna: number
  readonly Totale: number
  /** The coupon that is used. Empty without one. */
  readonly IDCoupon: string
  readonly CodCoupon: string
  readonly DescCoupon: string
  /** Why the code can't be used. */
  readonly esitoCoupon: Esito
}

/** A line of the cart as the customer sees it. */
export interface ShownLine {
  readonly Codice: string
  readonly Quantita: number
}

export interface OrderRequest {
  /**
   * The order's key. The phone makes it for the first try. With the same key it stays the same order, however often it
   * is sent.
   */
  readonly Codice: string
  readonly scelte: OrderChoices
  readonly righe: readonly ShownLine[]
  /** Euro, as the customer has seen it. He never pays another sum. */
  readonly Totale: number
  /** The card service's id of the card. */
  readonly carta?: string
  readonly VersioneApp?: string
}

/** What may no longer be there when the order is sent. */
export type Scelta = 'IDNegozioTipoConsegna' | 'IDFasciaOraria' | 'IDMetodoPagamento'

/**
 * The answer has the order's key once the order is stored. It has `clientSecret` when the bank has a question for the
 * customer, `scelta` when he has to choose something else, and `vuoto` when there is nothing left in his cart.
 */
export interface OrderAnswer extends Esito {
  readonly scelta?: Scelta
  readonly vuoto?: true
  readonly Codice?: string
  readonly Numero?: string
  readonly clientSecret?: string
}

export function readOrderChoices(sent: unknown): OrderChoices {
  const values = asRecord(sent)
  const entries = [
    ...TEXTS.map((name) => [name, readText(values[name])]),
    ...SWITCHES.map((name) => [name, values[name] === true]),
    ...NUMBERS.map((name) => [name, readNumber(values[name])]),
  ]
  return Object.fromEntries(entries) as OrderChoices
}

/** A shop answers a reservation before anybody pays or delivers. So these are all the choices that it has. */
export function choicesOfReservation({ Giorno, NotaOrdine, NotaAltriProdotti }: OrderChoices): OrderChoices {
  return readOrderChoices({ Giorno, NotaOrdine, NotaAltriProdotti })
}

export function readOrderRequest(sent: unknown): OrderRequest {
  const values = asRecord(sent)
  const lines = Array.isArray(values.righe) ? values.righe.filter(isRecord) : []
  return {
    Codice: readNewKey(values.Codice) ?? '',
    scelte: readOrderChoices(values.scelte),
    righe: lines.map(({ Codice, Quantita }) => ({
      Codice: readText(Codice),
      Quantita: readNumber(Quantita) ?? 0,
    })),
    Totale: readNumber(values.Totale) ?? Number.NaN,
    carta: readText(values.carta),
    VersioneApp: readText(values.VersioneApp).slice(0, 50),
  }
}
