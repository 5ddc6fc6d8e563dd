// Checks whether the checkout has everything that an order needs. The screen does so before it sends the order, and the
// cloud before it stores it.

import { ISO_DAY, startOfDay } from '../../../library/dates'
import { refusal } from '../../../library/esitoFx'
import type { Esito } from '../../../library/esitoFx'
import { toCents } from '../../../library/money'
import { formatNumToLocal } from '../../../library/numbers'
import { isBlank } from '../../../library/texts'
import { inItalian } from '../../../library/translation'
import { vlTipoConsegna } from '../../../valueLists/app'
import { DATI_FATTURAZIONE } from './orderRequest'
import type { OrderChoices } from './orderRequest'

export interface CheckoutState {
  readonly scelte: OrderChoices
  /** The price of the goods in cents. */
  readonly subTotal: number
  readonly lineCount: number
  /** True when the cart is a request for a reservation. */
  readonly isReservation: boolean
  readonly OrdineMinimo: number | null
  /** `vlTipoConsegna` */
  readonly TipoConsegna: number | null
}

export const ALTRA_CARTA = { t: "<br>Prova con un'altra carta o scegli un altro metodo di pagamento" }
export const VUOTO = { t: 'Il carrello è vuoto' }
export const TOTALE_CAMBIATO = { t: "Il totale è cambiato: controlla l'ordine e invialo di nuovo." }
const ORDINE_MINIMO = {
  t: "Impossibile completare l'ordine, in quanto il totale dei prodotti è inferiore all'ordine minimo di €@ordMin impostato dal negozio.",
}
const DATI_FATTURA = { t: 'Completare tutti i dati di fatturazione' }
const DETTAGLIO_CONSEGNA = { t: 'È necessario inserire tutti i dati del dettaglio consegna' }
const DESTINATARIO = { t: 'È necessario inserire il nome e cognome del destinatario del regalo' }
const INDIRIZZO = { t: 'Indirizzo non corretto, si prega di inserirlo nuovamente' }

const TELEFONO = { t: 'Telefono obbligatorio' }
const CAMPI_INDIRIZZO = { t: "Campi mancanti per l'indirizzo<br>È necessario inserirlo nuovamente" }

/** The first and the last day for which one can order now. */
export function deliveryDays(): readonly [first: string, last: string] {
  return [startOfDay().format(ISO_DAY), startOfDay().add(1, 'year').format(ISO_DAY)]
}

/** Gives the first thing that is missing. */
export function verificaDati(checkout: CheckoutState, translate = inItalian): Esito {
  const { scelte, subTotal, lineCount, isReservation, OrdineMinimo, TipoConsegna } = checkout
  if (!isReservation && subTotal < toCents(OrdineMinimo))
    return refusal(translate(ORDINE_MINIMO, { ordMin: formatNumToLocal(OrdineMinimo, true) }))
  if (scelte.Fattura && DATI_FATTURAZIONE.some((name) => !scelte[name]))
    return refusal(translate(DATI_FATTURA))
  if (lineCount === 0) return refusal(translate(VUOTO))
  if (!isReservation && !hasDeliveryDetails(scelte, TipoConsegna))
    return refusal(translate(DETTAGLIO_CONSEGNA))
  if (!hasRecipient(scelte)) return refusal(translate(DESTINATARIO))
  if (TipoConsegna === vlTipoConsegna.Domicilio && !(scelte.Latitudine && scelte.Longitudine))
    return refusal(translate(INDIRIZZO))
  return { EsitoBool: true, Testo: '' }
}

function hasDeliveryDetails(scelte: OrderChoices, TipoConsegna: number | null): boolean {
  const { Giorno, IDNegozioTipoConsegna, IDFasciaOraria, IDMetodoPagamento, IndirizzoGeo } = scelte
  return (
    [Giorno, IDNegozioTipoConsegna, IDFasciaOraria, IDMetodoPagamento].every(Boolean) &&
    (TipoConsegna !== vlTipoConsegna.Domicilio || IndirizzoGeo !== '')
  )
}

/** Whether a gift has a recipient. */
function hasRecipient({ Regalo, NomeRegalo, CognomeRegalo }: OrderChoices): boolean {
  return !Regalo || (NomeRegalo !== '' && CognomeRegalo !== '')
}

/** What the customer must first add to his profile. Empty when it is complete. */
export function missingInProfile(
  { scelte, TipoConsegna }: Pick<CheckoutState, 'scelte' | 'TipoConsegna'>,
  cliente: { readonly Telefono: string | null } | null,
  translate = inItalian,
): string {
  if (TipoConsegna === vlTipoConsegna.Domicilio && !hasAddress(scelte)) return translate(CAMPI_INDIRIZZO)
  return isBlank(cliente?.Telefono ?? '') ? translate(TELEFONO) : ''
}

/** Whether the address is complete. A delivery at home needs all of it. */
export function hasAddress({ Indirizzo, Civico, Citta, PV, Cap }: OrderChoices): boolean {
  return [Indirizzo, Civico, Citta, PV, Cap].every(Boolean)
}
