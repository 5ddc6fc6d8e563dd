// Fills the templates of the mails about an order. Texts that people have typed are made safe for HTML.

import type { Translate } from '../../../../runtime'
import { sameKey } from '../../../../common/ids'
import { htmlEscape } from '../../../../common/texts'
import type { TranslatableText } from '../../../../common/texts'
import { formatData } from '../../../library/dates'
import { formatNumToLocal } from '../../../library/numbers'
import { cell, detailsOf, NUMBER, row, typed, withoutLinks } from '../../../mail/markup'
import { vlTipoConsegna } from '../../../valueLists/app'
import { vlDateFormat } from '../../../valueLists/makerLibrary'
import type { Cliente } from '../../accounts/cliente'
import type { VProdotto } from '../../catalogue/vProdotto'
import type { Ordine } from '../ordine'
import type { OrdineDettaglio } from '../ordineDettaglio'
import { isPaymentFailed } from '../orderState'
import type { Dossier, ShopPart } from './dossier.cloud'
import type { OrderMail } from './orderMails'

type Text = string | null | undefined

/**
 * For a shop, `ordine` may be the copy in the town's language: `composeLetter` swaps it in before
 * calling `valuesOf`. The lines aren't swapped there, so `linesOf` has to choose between the two
 * sets itself.
 */
export interface MailBody extends Dossier {
  /**
   * Decides two things besides the layout: only 'emailOrdine' can show the invoice data, and
   * 'emailOrdinePrenotazione' gets another label above `NotaAltriProdotti`.
   */
  readonly template: OrderMail['template']
  /** The shop that gets the mail. Nothing when the customer gets it. */
  readonly reader?: ShopPart | undefined
  /** Gives labels in the language of whoever gets the mail. */
  readonly translate: Translate
}

/** The value for each place of the templates. The greeting, the logo and the town's own texts are added elsewhere. */
export function valuesOf(body: MailBody): Record<string, string> {
  const { ordine, app, cliente, parts, reader, template, translate } = body
  // A shop finds its own name and contacts in these places, the customer those of the town.
  const mittente = reader ? reader.negozio : app
  const isOrdine = template === 'emailOrdine'
  const said = (text: Text): Text => saidTo(reader, text)
  // Only plain text belongs here, because every entry goes through `typed` below. Values that
  // already contain tags are built in the returned object instead, where each one treats its own
  // typed parts.
  const testi: Record<string, Text> = {
    numOrdine: ordine.Numero,
    dataOrdine: ordine.DataOrdine && formatData(ordine.DataOrdine, vlDateFormat.DataOra),
    ragSocNegozio: mittente?.Nome,
    emailNegozio: mittente?.Email,
    telNegozio: mittente?.Telefono,
    indNegozio: reader?.negozio && addressOf(reader.negozio),
    ragSocDest: said(fullName(cliente?.Cognome, cliente?.Nome)),
    indDest: said(cliente && homeOf(cliente)),
    emailDest: cliente?.Email,
    telDest: said(cliente?.Telefono),
    ragSocSped: said(fullName(ordine.CognomeDestinatario, ordine.NomeDestinatario)),
    indSped: said(destinationOf(ordine)),
    telSped: said(ordine.Telefono),
    notaSped: ordine.Nota && `${translate({ t: 'Note:' })} ${said(ordine.Nota)}`,
    dataConsegna: ordine.DataConsegna ? formatData(ordine.DataConsegna) : '-',
    fasciaOraria: ordine.DescFasciaOraria || '-',
    tipoConsegna: (reader ? vlTipoConsegna.getText(ordine.TipoConsegna) : ordine.DescTipoConsegna) || '-',
  }
  // A shop gets only its own part, and `linesOf` puts that part's totals right under its rows, so
  // `ftrTotali` stays empty. The customer gets the rows of all shops and one block of totals for
  // the whole order.
  return {
    ...Object.fromEntries(Object.entries(testi).map(([place, text]) => [place, typed(text)])),
    note: labelled(translate({ t: 'Data richiesta:' }), said(ordine.Nota)),
    noteProd: labelled(
      translate({ t: template === 'emailOrdinePrenotazione' ? 'Altre informazioni:' : 'Altri prodotti:' }),
      said(ordine.NotaAltriProdotti),
    ),
    msgRegalo: labelled(translate({ t: 'Messaggio regalo:' }), said(ordine.MessaggioRegalo)),
    premio: ordine.IDPremio
      ? labelled(translate({ t: 'Premio selezionato:' }), ordine.DescPremio || '-')
      : '',
    modalitaPagamento: paymentOf(body),
    tplOrdineDettaglio: (reader ? [reader] : parts).map((parte) => linesOf(body, parte)).join(''),
    ftrTotali: reader ? '' : totalRows(ordine, ordine.DescCoupon, translate),
    divFattura: isOrdine && ordine.Fattura ? invoice(ordine, said, translate) : '',
  }
}

/** What the customer has typed. Shops read it as it stands. */
export function saidTo(reader: ShopPart | undefined, text: Text): Text {
  return reader ? text : withoutLinks(text)
}

/** A label with a text below it. Nothing when there is no text. */
export function labelled(etichetta: string, text: Text): string {
  // The label goes in as it is, so it must never hold anything that a person has typed. Only the
  // text passes through `typed`.
  return text ? `<b>${etichetta}</b><br>${typed(text)}` : ''
}

export function fullName(cognome: Text, nome: Text): string {
  // Missing names leave no stray space: 'Rossi' and null give 'Rossi', and two empty ones give an
  // empty text.
  return [cognome, nome].filter(Boolean).join(' ')
}

/**
 * The shape shared by shops, customers and orders. A shop fits as it is, while the other two are
 * first mapped to these names.
 */
interface PostalAddress {
  readonly Indirizzo: Text
  readonly Cap: Text
  readonly Citta: Text
  readonly PV: Text
}

function addressOf({ Indirizzo, Cap, Citta, PV }: PostalAddress): string {
  // '37100', 'Verona' and 'VR' give '37100, Verona (VR)'. Without the postcode it is 'Verona
  // (VR)', and with nothing known it is empty, so that the next line drops it.
  const place = (Cap ? `${Cap}, ` : '') + (Citta ?? '') + (PV ? ` (${PV})` : '')
  // A plain line break instead of a tag, since the address still has to go through `typed`.
  return [Indirizzo, place].filter(Boolean).join('\n')
}

function homeOf({ Indirizzo, Civico, Cap, Citta, PV, IndirizzoGeo }: Cliente): Text {
  // Without a street, the postcode and town are ignored too, and `IndirizzoGeo` stands for the
  // whole address.
  if (!Indirizzo) return IndirizzoGeo
  return addressOf({ Indirizzo: [Indirizzo, Civico].filter(Boolean).join(' '), Cap, Citta, PV })
}

function destinationOf({ IndirizzoDest, CapDest, CittaDest, PVDestinatario, IndirizzoGeo }: Ordine): Text {
  // Reads the order's own fields, not the customer's profile, so a delivery to somebody else shows
  // the right place.
  if (!IndirizzoDest) return IndirizzoGeo
  return addressOf({ Indirizzo: IndirizzoDest, Cap: CapDest, Citta: CittaDest, PV: PVDestinatario })
}

function paymentOf({ ordine, isCard, translate }: MailBody): string {
  // A failed payment is mentioned only for orders paid by card. The refusal has tags, so it is
  // appended after `typed` has treated the description.
  const isRefused = isCard && isPaymentFailed(ordine)
  const refusal = isRefused ? `<br><b>${translate({ t: 'Errore nel pagamento' })}</b>` : ''
  return typed(ordine.DescMetodoPagamento || '-') + refusal
}

function linesOf(
  { ordine, prodotti, reader, translate }: MailBody,
  { parte, negozio, lines, ownLines }: ShopPart,
): string {
  // The catalogue was read in the customer's language.
  const [named, catalogue] = reader && ownLines ? [ownLines, []] : [lines, prodotti]
  // With the shop's own lines the catalogue is empty, so no product is found and `productRow`
  // takes the names stored in the line. Otherwise the catalogue's present name comes first.
  const rows = named
    .map((line) => [line, catalogue.find(({ Codice }) => sameKey(Codice, line.IDProdotto))] as const)
    .map(([line, prodotto]) => productRow(line, prodotto, reader, translate))
    .join('')
  // The part knows only the coupon's key, so the description comes from the order, and only if
  // this part has a coupon.
  if (reader) return rows + totalRows(parte, parte.IDCoupon && ordine.DescCoupon, translate)
  return row(cell(4, `<b>${htmlEscape(negozio?.Nome)}</b>`), cell(1, '')) + rows
}

function productRow(
  { NomeProdotto, DescOpzioni, DescBreveProdotto, Prezzo, Quantita, Totale }: OrdineDettaglio,
  prodotto: VProdotto | undefined,
  reader: ShopPart | undefined,
  translate: Translate,
): string {
  // The product may have been deleted. The order still knows its name.
  const nome = typed(prodotto?.Nome || NomeProdotto || '-')
  // While the product exists, its present short description is used even when that is empty. The
  // one stored in the order serves only for deleted products.
  const described = {
    // Of some products the customer has written what he wants.
    DescOpzioni: saidTo(reader, DescOpzioni) ?? null,
    DescBreveProdotto: prodotto ? prodotto.DescrizioneSintetica : DescBreveProdotto,
  }
  const dettaglio = detailsOf(described, translate)
  const sotto = dettaglio ? `<br><span style="font-size: 13px">${dettaglio}</span>` : ''
  // The first arguments of the cells add up to five in each row: 2+1+1+1 here, 4+1 for a shop's
  // name and 1+4 for the totals. A changed row must keep that sum.
  return row(
    cell(2, nome + sotto),
    ...[amount(Prezzo), String(Quantita ?? ''), amount(Totale)].map((text) => cell(1, text, NUMBER)),
  )
}

/**
 * Both an order and a shop's part of it fit this, so `totalRows` serves the two.
 */
interface PartAmounts {
  readonly Importo: number | null
  readonly IDCoupon: string | null
  readonly ImportoCoupon: number | null
  readonly CostoConsegna: number | null
  readonly Totale: number | null
}

function totalRows(importi: PartAmounts, coupon: Text, translate: Translate): string {
  const { Importo, IDCoupon, ImportoCoupon, CostoConsegna, Totale } = importi
  // Nothing is summed here; the stored amounts are shown. The minus sign is part of the text, so a
  // discount of 5 is expected as 5, not as -5.
  const lines = [
    `${translate({ t: 'Tot.prodotti:' })} ${amount(Importo)}`,
    ...(IDCoupon ? [`<b>${typed(coupon || translate({ t: 'Sconto' }))}: -${amount(ImportoCoupon)}</b>`] : []),
    `${translate({ t: 'Costo consegna:' })} ${amount(CostoConsegna)}`,
    `<b>${translate({ t: 'Totale:' })}</b> ${amount(Totale)}`,
  ]
  return row(cell(1, ''), cell(4, lines.join('<br>'), NUMBER))
}

function amount(euro: number | null): string {
  return formatNumToLocal(euro, true)
}

function invoice(ordine: Ordine, said: (text: Text) => Text, translate: Translate): string {
  const { IndirizzoFatt, CittaFatt, PvFatt, CapFatt } = ordine
  const dati: [TranslatableText, Text][] = [
    [{ t: 'Ragione Sociale:' }, ordine.RagSocialeFatt],
    [{ t: 'Partita IVA:' }, ordine.PartitaIvaFatt],
    [{ t: 'Pec:' }, ordine.Pec],
    [{ t: 'Codice SDI:' }, ordine.CodiceSDI],
    [{ t: 'Indirizzo:' }, `${IndirizzoFatt ?? ''}, ${CittaFatt ?? ''} (${PvFatt ?? ''}), ${CapFatt ?? ''}`],
  ]
  // Links are taken out of the raw text first, for the customer only, and `typed` comes last. The
  // labels are the program's own and go in directly.
  const lines = dati.map(([etichetta, text]) =>
    row(`<td style="width: 200px">${translate(etichetta)}</td>`, `<td>${typed(said(text))}</td>`),
  )
  const title = translate({ t: 'È stata richiesta la fattura' })
  return `<b>${title}</b><table style="width: 100%">${lines.join('')}</table>`
}
