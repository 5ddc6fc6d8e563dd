// Makes the documents of an order from the cart, the customer's choices and the calculated amounts.

import { generateUID36 } from '../../../../common/ids'
import type { Document, Session } from '../../../../runtime'
import { inTown } from '../../../library/dates'
import { toEuro } from '../../../library/money'
import { vlStatoOrdine, vlTipoConsegna, vlTipoPunto } from '../../../valueLists/app'
import type { Cliente } from '../../accounts/cliente'
import type { Carrello } from '../cart/carrello'
import { earnedPoints } from './amounts'
import type { Amounts } from './amounts'
import { Ordine } from '../ordine'
import { OrdineDettaglio } from '../ordineDettaglio'
import { OrdineNegozio } from '../ordineNegozio'
import { PuntoOrdine } from '../puntoOrdine'
import type { OrderChoices } from './orderRequest'

/**
 * `lines` must have at least one line, as the part takes its shop from the first. The amounts are
 * in cents here, and `composeOrder` turns them into euro.
 */
export interface OrderInput {
  readonly Codice: string
  readonly IDApp: string | null
  readonly IDUtente: string
  readonly cliente: Cliente
  readonly scelte: OrderChoices
  readonly lines: readonly Carrello[]
  readonly isReservation: boolean
  /** `vlTipoConsegna` */
  readonly TipoConsegna: number | null
  readonly IDCoupon: string | null
  readonly amounts: Amounts
  /** How many euro earn a point. Nothing when the town gives no points. */
  readonly euroForPoint?: number | null | undefined
  readonly premio?: { readonly Codice: string | null; readonly Punti: number | null } | undefined
  readonly VersioneApp: string
}

/** Stands for the number until the commit, which brings it. */
export const NUMBERED_LATER = '-'

/**
 * Builds the order with its part, lines and points in memory and stores nothing itself. The
 * order's own fields are filled first, because `composePart` and `composePoints` read the key,
 * state and amounts back from it.
 */
export function composeOrder(session: Session, input: OrderInput): Ordine {
  const { Codice, scelte, cliente, amounts, isReservation, TipoConsegna } = input
  // Empty choices become null through `||`. The name is the recipient's for a gift and the
  // customer's otherwise, and the phone number falls back to the one in the profile. Destination
  // fields are set only for a delivery at home.
  const ordine = fill(new Ordine(session), {
    Codice,
    Numero: NUMBERED_LATER,
    IDApp: input.IDApp,
    IDUtente: input.IDUtente,
    StatoAttuale: isReservation ? vlStatoOrdine.PrenotazioneAperta : vlStatoOrdine.Nuovo,
    DataConsegna: scelte.Giorno ? inTown(scelte.Giorno).toDate() : null,
    IDMetdotoPagamento: scelte.IDMetodoPagamento || null,
    IDFasciaOraria: scelte.IDFasciaOraria || null,
    IDNegozioTipoConsegna: scelte.IDNegozioTipoConsegna || null,
    NomeDestinatario: scelte.Regalo ? scelte.NomeRegalo : cliente.Nome,
    CognomeDestinatario: scelte.Regalo ? scelte.CognomeRegalo : cliente.Cognome,
    Telefono: scelte.Telefono || cliente.Telefono,
    ...(TipoConsegna === vlTipoConsegna.Domicilio ? destinationOf(scelte) : {}),
    IDCoupon: input.IDCoupon,
    ...(scelte.Fattura ? invoiceOf(scelte) : { Fattura: false }),
    Importo: toEuro(amounts.subTotal),
    ImportoCoupon: toEuro(amounts.discount),
    CostoConsegna: toEuro(amounts.delivery),
    Totale: toEuro(amounts.total),
    Regalo: scelte.Regalo,
    MessaggioRegalo: scelte.MessaggioRegalo || null,
    Nota: scelte.NotaOrdine || null,
    NotaAltriProdotti: scelte.NotaAltriProdotti || null,
    IDPremio: input.premio?.Codice ?? null,
    VersioneApp: input.VersioneApp,
  })
  ordine.getColl('collOrdNegozio').add(composePart(ordine, input))
  for (const punti of composePoints(ordine, input)) ordine.getColl('collPunti').add(punti)
  return ordine
}

/** Without the loads that follow when somebody changes a document: nobody reads what they would bring. */
function fill<D extends Document>(document: D, values: Partial<D>): D {
  document.inserted = true
  // Only the names present in `values` are assigned, so what a caller leaves out keeps the value
  // of the new document. A name that is present with undefined is assigned all the same.
  for (const [name, value] of Object.entries(values)) document.assignValue(name, value)
  return document
}

/**
 * Street and house number share one field, so 'Via Roma' and '12' become 'Via Roma 12'. For a
 * delivery at home, `missingInProfile` requires both.
 */
function destinationOf(scelte: OrderChoices): Partial<Ordine> {
  const { IndirizzoGeo, Latitudine, Longitudine, Indirizzo, Civico, Cap, Citta, PV } = scelte
  return {
    IndirizzoGeo,
    Latitudine,
    Longitudine,
    IndirizzoDest: `${Indirizzo} ${Civico}`,
    CapDest: Cap,
    CittaDest: Citta,
    PVDestinatario: PV,
  }
}

/**
 * The choices and the order use different names for some fields, as with `RagSoc` and
 * `RagSocialeFatt`. Without an invoice none of these is written and `Fattura` is false.
 */
function invoiceOf(scelte: OrderChoices): Partial<Ordine> {
  const { RagSoc, PIva, CodSDI, Pec, IndirizzoFatt, CittaFatt, CapFatt, PvFatt } = scelte
  return {
    Fattura: true,
    RagSocialeFatt: RagSoc,
    PartitaIvaFatt: PIva,
    CodiceSDI: CodSDI,
    Pec,
    IndirizzoFatt,
    CittaFatt,
    CapFatt,
    PvFatt,
  }
}

/** A cart only has products of one shop, so there is one part with all lines. */
function composePart(ordine: Ordine, { lines, isReservation }: OrderInput): OrdineNegozio {
  // The amounts are taken from the finished order, already in euro, so the part and the order
  // can't differ by a rounding.
  const { Codice: IDOrdine, IDCoupon, Importo, ImportoCoupon, CostoConsegna, Totale } = ordine
  const parte = fill(new OrdineNegozio(ordine.app), {
    IDOrdine,
    IDNegozio: lines[0]!.IDNegozio,
    Stato: ordine.StatoAttuale,
    Prenotazione: isReservation,
    IDCoupon,
    Importo,
    ImportoCoupon,
    CostoConsegna,
    Totale,
  })
  // The database gives rows back in any order.
  const keys = Array.from(lines, generateUID36).toSorted()
  // The keys are sorted, so the first line gets the smallest and the last line the greatest.
  // Sorting the stored lines by `Codice` brings back the order of the cart.
  for (const [at, line] of lines.entries())
    parte.getColl('collDettaglio').add(composeLine(ordine, line, keys[at]!))
  return parte
}

/**
 * These fields go over unchanged and under the same name, so each must exist in both classes. The
 * cart line's own `Codice` isn't among them, because the order's line gets a new key.
 */
const COPIED = [
  'IDNegozio',
  'IDProdotto',
  'Quantita',
  'Sconto',
  'Prezzo',
  'Totale',
  'NomeProdotto',
  'DescOpzioni',
  'DescBreveProdotto',
  'Assemblato',
  'TipoProdotto',
] as const

function composeLine(ordine: Ordine, line: Carrello, Codice: string): OrdineDettaglio {
  const copied = Object.fromEntries(COPIED.map((name) => [name, line[name]]))
  return fill(new OrdineDettaglio(ordine.app), { ...copied, Codice, IDOrdine: ordine.Codice })
}

/** The points that the order earns, and those that its reward costs. */
function composePoints(ordine: Ordine, { amounts, euroForPoint, premio }: OrderInput): PuntoOrdine[] {
  // Undefined and null differ here. Undefined makes no rows at all, not even for a reward, while
  // null still makes a row with 0 points.
  if (euroForPoint === undefined) return []
  // Points are counted on the goods before the coupon: 4790 cents at 10 euro a point give 4. A
  // reward that costs 50 points adds a second row with -50, so adding up the rows gives the change
  // in the customer's points.
  const rows = [
    { Tipo: vlTipoPunto.Punto, Punti: earnedPoints(amounts.subTotal, euroForPoint), IDPremio: null },
    ...(premio ? [{ Tipo: vlTipoPunto.Premio, Punti: -(premio.Punti ?? 0), IDPremio: premio.Codice }] : []),
  ]
  const { app: session, Codice: IDOrdine, DataOrdine, IDUtente } = ordine
  return rows.map((row) => fill(new PuntoOrdine(session), { ...row, IDOrdine, DataOrdine, IDUtente }))
}
