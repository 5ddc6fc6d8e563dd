// Fills the templates of the mails about an order. Texts that people have typed are made safe for HTML.

import { sameKey } from '../../../../common/ids'
import { htmlEscape } from '../../../../common/texts'
import { formatData } from '../../../library/dates'
import { formatNumToLocal } from '../../../library/numbers'
import { cell, described, NUMBER, row, typed } from '../../../mail/markup'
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

export interface MailBody extends Dossier {
  readonly template: OrderMail['template']
  /** The shop that gets the mail. Nothing when the customer gets it. */
  readonly reader?: ShopPart | undefined
}

/** The value for each place of the templates. The greeting, the logo and the town's own texts are added elsewhere. */
export function valuesOf(body: MailBody): Record<string, string> {
  const { ordine, app, cliente, parts, reader, template } = body
  const mittente = reader ? reader.negozio : app
  const isOrdine = template === 'emailOrdine'
  const testi: Record<string, Text> = {
    numOrdine: ordine.Numero,
    dataOrdine: ordine.DataOrdine && formatData(ordine.DataOrdine, vlDateFormat.DataOra),
    ragSocNegozio: mittente?.Nome,
    emailNegozio: mittente?.Email,
    telNegozio: mittente?.Telefono,
    indNegozio: reader?.negozio && addressOf(reader.negozio),
    ragSocDest: fullName(cliente?.Cognome, cliente?.Nome),
    indDest: cliente && homeOf(cliente),
    emailDest: cliente?.Email,
    telDest: cliente?.Telefono,
    ragSocSped: fullName(ordine.CognomeDestinatario, ordine.NomeDestinatario),
    indSped: destinationOf(ordine),
    telSped: ordine.Telefono,
    notaSped: ordine.Nota && `Note: ${ordine.Nota}`,
    dataConsegna: ordine.DataConsegna ? formatData(ordine.DataConsegna) : '-',
    fasciaOraria: ordine.DescFasciaOraria || '-',
    tipoConsegna: (reader ? vlTipoConsegna.getText(ordine.TipoConsegna) : ordine.DescTipoConsegna) || '-',
  }
  return {
    ...Object.fromEntries(Object.entries(testi).map(([place, text]) => [place, typed(text)])),
    note: labelled('Data richiesta:', ordine.Nota),
    noteProd: labelled(
      template === 'emailOrdinePrenotazione' ? 'Altre informazioni:' : 'Altri prodotti:',
      ordine.NotaAltriProdotti,
    ),
    msgRegalo: labelled('Messaggio regalo:', ordine.MessaggioRegalo),
    premio: ordine.IDPremio ? labelled('Premio selezionato:', ordine.DescPremio || '-') : '',
    modalitaPagamento: paymentOf(body),
    tplOrdineDettaglio: (reader ? [reader] : parts).map((parte) => linesOf(body, parte)).join(''),
    ftrTotali: reader ? '' : totalRows(ordine, ordine.DescCoupon),
    divFattura: isOrdine && ordine.Fattura ? invoice(ordine) : '',
  }
}

/** A label with a text below it. Nothing when there is no text. */
export function labelled(etichetta: string, text: Text): string {
  return text ? `<b>${etichetta}</b><br>${typed(text)}` : ''
}

export function fullName(cognome: Text, nome: Text): string {
  return [cognome, nome].filter(Boolean).join(' ')
}

interface PostalAddress {
  readonly Indirizzo: Text
  readonly Cap: Text
  readonly Citta: Text
  readonly PV: Text
}

function addressOf({ Indirizzo, Cap, Citta, PV }: PostalAddress): string {
  const place = (Cap ? `${Cap}, ` : '') + (Citta ?? '') + (PV ? ` (${PV})` : '')
  return [Indirizzo, place].filter(Boolean).join('\n')
}

function homeOf({ Indirizzo, Civico, Cap, Citta, PV, IndirizzoGeo }: Cliente): Text {
  if (!Indirizzo) return IndirizzoGeo
  return addressOf({ Indirizzo: [Indirizzo, Civico].filter(Boolean).join(' '), Cap, Citta, PV })
}

function destinationOf({ IndirizzoDest, CapDest, CittaDest, PVDestinatario, IndirizzoGeo }: Ordine): Text {
  if (!IndirizzoDest) return IndirizzoGeo
  return addressOf({ Indirizzo: IndirizzoDest, Cap: CapDest, Citta: CittaDest, PV: PVDestinatario })
}

function paymentOf({ ordine, isCard }: MailBody): string {
  const isRefused = isCard && isPaymentFailed(ordine)
  return typed(ordine.DescMetodoPagamento || '-') + (isRefused ? '<br><b>Errore nel pagamento</b>' : '')
}

function linesOf({ ordine, prodotti, reader }: MailBody, { parte, negozio, lines }: ShopPart): string {
  const rows = lines
    .map((line) => [line, prodotti.find(({ Codice }) => sameKey(Codice, line.IDProdotto))] as const)
    .map(([line, prodotto]) => productRow(line, prodotto))
    .join('')
  if (reader) return rows + totalRows(parte, parte.IDCoupon && ordine.DescCoupon)
  return row(cell(4, `<b>${htmlEscape(negozio?.Nome)}</b>`), cell(1, '')) + rows
}

function productRow(
  { NomeProdotto, DescOpzioni, DescBreveProdotto, Prezzo, Quantita, Totale }: OrdineDettaglio,
  prodotto: VProdotto | undefined,
): string {
  // The product may have been deleted. The order still knows its name.
  const nome = typed(prodotto?.Nome || NomeProdotto || '-')
  const dettaglio =
    described(DescOpzioni) || typed(prodotto ? prodotto.DescrizioneSintetica : DescBreveProdotto)
  const sotto = dettaglio ? `<br><span style="font-size: 13px">${dettaglio}</span>` : ''
  return row(
    cell(2, nome + sotto),
    ...[amount(Prezzo), String(Quantita ?? ''), amount(Totale)].map((text) => cell(1, text, NUMBER)),
  )
}

interface PartAmounts {
  readonly Importo: number | null
  readonly IDCoupon: string | null
  readonly ImportoCoupon: number | null
  readonly CostoConsegna: number | null
  readonly Totale: number | null
}

function totalRows(importi: PartAmounts, coupon: Text): string {
  const { Importo, IDCoupon, ImportoCoupon, CostoConsegna, Totale } = importi
  const lines = [
    `Tot.prodotti: ${amount(Importo)}`,
    ...(IDCoupon ? [`<b>${typed(coupon || 'Sconto')}: -${amount(ImportoCoupon)}</b>`] : []),
    `Costo consegna: ${amount(CostoConsegna)}`,
    `<b>Totale:</b> ${amount(Totale)}`,
  ]
  return row(cell(1, ''), cell(4, lines.join('<br>'), NUMBER))
}

function amount(euro: number | null): string {
  return formatNumToLocal(euro, true)
}

function invoice(ordine: Ordine): string {
  const { IndirizzoFatt, CittaFatt, PvFatt, CapFatt } = ordine
  const dati: [string, Text][] = [
    ['Ragione Sociale:', ordine.RagSocialeFatt],
    ['Partita IVA:', ordine.PartitaIvaFatt],
    ['Pec:', ordine.Pec],
    ['Codice SDI:', ordine.CodiceSDI],
    ['Indirizzo:', `${IndirizzoFatt ?? ''}, ${CittaFatt ?? ''} (${PvFatt ?? ''}), ${CapFatt ?? ''}`],
  ]
  const lines = dati.map(([etichetta, text]) =>
    row(`<td style="width: 200px">${etichetta}</td>`, `<td>${typed(text)}</td>`),
  )
  return `<b>È stata richiesta la fattura</b><table style="width: 100%">${lines.join('')}</table>`
}
