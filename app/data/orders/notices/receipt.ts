// The text for a shop's receipt printer, about its part of an order. It has lines of 30 characters and the printer's
// own commands.

import { formatData } from '../../../library/dates'
import { toCents } from '../../../library/money'
import { unescaped } from '../../../mail/markup'
import { vlTipoConsegna } from '../../../valueLists/app'
import type { Negozio } from '../../shops/negozio'
import type { Appl } from '../../tenants/appl'
import type { Ordine } from '../ordine'
import type { OrdineDettaglio } from '../ordineDettaglio'
import type { OrdineNegozio } from '../ordineNegozio'

export interface Receipt {
  /** The order with its texts for readers. */
  readonly ordine: Ordine
  /**
   * The amounts on the receipt come from here and not from the order, which may have parts of
   * several shops.
   */
  readonly parte: OrdineNegozio
  readonly lines: readonly OrdineDettaglio[]
  readonly negozio: Negozio
  readonly app: Appl
}

type Text = string | null | undefined

/**
 * An escape in JavaScript takes exactly two digits after the x, so this is the ESC character
 * followed by the letters a and 0. The same goes for the next two.
 */
const LEFT = '\x1ba0'
const CENTRE = '\x1ba1'
const RIGHT = '\x1ba2'
const BOLD = '\x1b!\x08'
/** Ordinary text is printed in bold. */
const BASE = `\x1b!\x00${BOLD}`
/**
 * The value contains the bit of BOLD, and so does that of LARGEST. Each use of either is followed
 * by BASE, which brings back the ordinary size.
 */
const LARGE = '\x1b!\x18'
const LARGEST = '\x1b!\x38'

/**
 * The heading with DESCRIZIONE and TOTALE is typed out in receiptText, so it must be changed by
 * hand when these widths change.
 */
const [LEFT_COLUMNS, RIGHT_COLUMNS] = [20, 10]
const LINE = `${'-'.repeat(LEFT_COLUMNS + RIGHT_COLUMNS)}\n`
/**
 * It leaves the printer centred. Text that follows has to set LEFT again, unless it fills the
 * whole line as the totals do.
 */
const RULE = CENTRE + LINE

export function receiptText({ ordine, parte, lines, negozio, app }: Receipt): string {
  // The coupon line is there only when the order has a coupon. The minus sign is added here, so
  // the stored discount is expected to be positive.
  const totali = [
    formatDetScontrino('Totale prodotti', amount(parte.Importo)),
    ...(ordine.IDCoupon ? [formatDetScontrino('Coupon', `-${amount(parte.ImportoCoupon)}`)] : []),
    formatDetScontrino('Costo consegna', amount(parte.CostoConsegna)),
  ]
  // The pieces are joined with nothing between them, so each one brings its own line breaks and
  // printer commands.
  return [
    `${CENTRE}${BOLD}${BASE}${BASE}${LINE}`,
    `${CENTRE}${BOLD}DOCUMENTO COMMERCIALE\n${plain(negozio.Nome).toUpperCase()}\n`,
    `${BASE}${LARGE}#${plain(ordine.Numero)}\n`,
    `${BASE}${CENTRE}${BOLD}Data Emissione: ${day(ordine.DataOrdine, 'DD/MM/YYYY')}\n`,
    `${BASE}${RULE}`,
    `${BASE}${LEFT}${BOLD}DESCRIZIONE             TOTALE\n${BASE}`,
    ...lines.map(productLines),
    RULE,
    ...totali.map((line) => `${line}\n`),
    `${RULE}${RULE}${BASE}`,
    `${RIGHT}${LARGEST}TOTALE: ${amount(parte.Totale)}\n`,
    `${BASE}${RULE}`,
    parte.Prenotazione ? '' : delivery(ordine),
    `${CENTRE}Transazione elaborata da\n${BOLD}${plain(app.Nome)}\n`,
    `${BASE}\n\n\n\n`,
  ].join('')
}

/** Puts two texts into one line. Only the left one may be cut. */
export function formatDetScontrino(left: string, right: string): string {
  // `Totale prodotti` is filled up to 20 characters and `15.00` to 10. A right text of more than
  // 10 characters makes the line longer, because an amount must not lose digits.
  return left.slice(0, LEFT_COLUMNS).padEnd(LEFT_COLUMNS) + right.padStart(RIGHT_COLUMNS)
}

function productLines({
  Quantita,
  NomeProdotto,
  Prezzo,
  DescOpzioni,
  DescBreveProdotto,
}: OrdineDettaglio): string {
  // Multiplies whole cents, so that no fractions of binary numbers add up: 5 pieces at 3.00 are 5
  // × 300 / 100 = 15. A missing quantity counts as 0.
  const totale = ((Quantita ?? 0) * toCents(Prezzo)) / 100
  const row = formatDetScontrino(`${Quantita ?? 0}x ${plain(NomeProdotto)}`, amount(totale))
  // `plain` comes first: line breaks in the stored text turn into spaces, and only those made from
  // `<br>` below remain.
  const markup = plain(DescOpzioni || DescBreveProdotto)
    .replaceAll('€', '')
    .replaceAll('<br>', '\n')
  const description = unescaped(markup)
  // A description that is just a dot stands for none and gets no line.
  return `${LEFT}${row}\n${description === '.' ? '' : `${LEFT}${description}\n`}`
}

/**
 * The texts for time, payment and delivery must already be in the order. LEFT is set once and
 * holds until RULE, which also brings the last line break.
 */
function delivery(ordine: Ordine): string {
  const { IndirizzoDest, CittaDest, PVDestinatario, CapDest, NotaAltriProdotti } = ordine
  const indirizzo = `${plain(IndirizzoDest)}, ${plain(CittaDest)} (${plain(PVDestinatario)}) ${plain(CapDest)}`
  return [
    `${LEFT}Cliente: ${plain(ordine.CognomeDestinatario)} ${plain(ordine.NomeDestinatario)}`,
    ...(ordine.TipoConsegna === vlTipoConsegna.Domicilio ? [`Indirizzo: ${indirizzo}`] : []),
    `Data: ${day(ordine.DataConsegna, 'DD/MM/YY')}`,
    `${LARGE}Orario: ${plain(ordine.DescFasciaOraria)}${BASE}`,
    `Pagamento: ${plain(ordine.DescMetodoPagamento)}`,
    `Consegna: ${plain(ordine.DescTipoConsegna)}`,
    ...(NotaAltriProdotti ? [`Altri prodotti: ${plain(NotaAltriProdotti)}`] : []),
    RULE,
  ].join('\n')
}

/** Removes control characters. What people have typed must not command the printer. */
function plain(text: Text): string {
  // A run of such characters becomes one space, so words stay apart: ESC followed by `i` is
  // printed as ` i`. Null gives an empty text.
  return (text ?? '').replace(/\p{Cc}+/gu, ' ')
}

function amount(euro: number | null): string {
  return (toCents(euro) / 100).toFixed(2)
}

function day(date: Date | null, mask: string): string {
  return date ? formatData(date, mask) : ''
}
