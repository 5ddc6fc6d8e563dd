// Fills the templates of the mails about an order. Texts that people have typed are made safe for HTML.

import { sameKey } from '../../../../common/ids'
import { htmlEscape } from '../../../../common/texts'
import { formatData } from '../../../library/dates'
import { formatNumToLocal } from '../../../library/numbers'
import { cell, described, NUMBER, row, typed } from '../../../mail/markup'
import { vlDateFormat } from '../../../valueLists/makerLibrary'
import type { Cliente } from '../../accounts/cliente'
import type { VProdotto } from '../../catalogue/vProdotto'
import type { Ordine } from '../ordine'
import type { OrdineDettaglio } from '../ordineDettaglio'
import { isPagamentoFallito } from '../statoOrdine'
import type { Fascicolo, Parte } from './fascicolo.cloud'
import type { Modello } from './modelli'

type Text = string | null | undefined

export interface Corpo extends Fascicolo {
  readonly template: Modello['template']
  /** The shop that gets the mail. Nothing when the customer gets it. */
  readonly lettore?: Parte | undefined
}

/** The value for each place of the templates. The greeting, the logo and the town's own texts are added elsewhere. */
export function riempimento(corpo: Corpo): Record<string, string> {
  const { ordine, app, cliente, parti, lettore, template } = corpo
  // The mail speaks for the shop when the shop reads it, and for the town when the customer does.
  const mittente = lettore ? lettore.negozio : app
  const isOrdine = template === 'emailOrdine'
  // Plain text only: every value here goes through typed below, so markup would show up as text.
  // Values that contain markup are added after that step.
  const testi: Record<string, Text> = {
    numOrdine: ordine.Numero,
    dataOrdine: ordine.DataOrdine && formatData(ordine.DataOrdine, vlDateFormat.DataOra),
    ragSocNegozio: mittente?.Nome,
    emailNegozio: mittente?.Email,
    telNegozio: mittente?.Telefono,
    indNegozio: lettore?.negozio && indirizzo(lettore.negozio),
    ragSocDest: nomeCompleto(cliente?.Cognome, cliente?.Nome),
    indDest: cliente && residenza(cliente),
    emailDest: cliente?.Email,
    telDest: cliente?.Telefono,
    ragSocSped: nomeCompleto(ordine.CognomeDestinatario, ordine.NomeDestinatario),
    indSped: destinazione(ordine),
    telSped: ordine.Telefono,
    notaSped: ordine.Nota && `Note: ${ordine.Nota}`,
    dataConsegna: ordine.DataConsegna ? formatData(ordine.DataConsegna) : '-',
    fasciaOraria: ordine.DescFasciaOraria || '-',
    tipoConsegna: ordine.DescTipoConsegna || '-',
  }
  // A shop sees only its own part, and righeDi has already put the totals under it, so ftrTotali
  // stays empty. The customer sees all parts, with the totals of the whole order once at the end.
  return {
    ...Object.fromEntries(Object.entries(testi).map(([place, text]) => [place, typed(text)])),
    note: voce('Data richiesta:', ordine.Nota),
    noteProd: voce(
      template === 'emailOrdinePrenotazione' ? 'Altre informazioni:' : 'Altri prodotti:',
      ordine.NotaAltriProdotti,
    ),
    msgRegalo: voce('Messaggio regalo:', ordine.MessaggioRegalo),
    premio: ordine.IDPremio ? voce('Premio selezionato:', ordine.DescPremio || '-') : '',
    modalitaPagamento: pagamento(corpo),
    tplOrdineDettaglio: (lettore ? [lettore] : parti).map((parte) => righeDi(corpo, parte)).join(''),
    ftrTotali: lettore ? '' : totali(ordine, ordine.DescCoupon),
    divFattura: isOrdine && ordine.Fattura ? fattura(ordine) : '',
  }
}

/** A label with a text below it. Nothing when there is no text. */
export function voce(etichetta: string, text: Text): string {
  // The label goes in as markup, unchanged, so it must be a fixed text of the program. Only the
  // text below it passes through typed.
  return text ? `<b>${etichetta}</b><br>${typed(text)}` : ''
}

/**
 * Missing or empty parts are dropped, so no stray space remains: 'Rossi' and null give 'Rossi',
 * and two missing names give an empty text.
 */
export function nomeCompleto(cognome: Text, nome: Text): string {
  return [cognome, nome].filter(Boolean).join(' ')
}

interface Indirizzo {
  readonly Indirizzo: Text
  readonly Cap: Text
  readonly Citta: Text
  readonly PV: Text
}

/**
 * Gives plain text on two lines, which the caller still has to pass through typed. 'Via Roma 1',
 * '20100', 'Milano' and 'MI' become 'Via Roma 1' and, below it, '20100, Milano (MI)'.
 */
function indirizzo({ Indirizzo, Cap, Citta, PV }: Indirizzo): string {
  const luogo = (Cap ? `${Cap}, ` : '') + (Citta ?? '') + (PV ? ` (${PV})` : '')
  return [Indirizzo, luogo].filter(Boolean).join('\n')
}

/**
 * Without a street, the other address fields are ignored and IndirizzoGeo stands for the whole
 * address.
 */
function residenza({ Indirizzo, Civico, Cap, Citta, PV, IndirizzoGeo }: Cliente): Text {
  if (!Indirizzo) return IndirizzoGeo
  return indirizzo({ Indirizzo: [Indirizzo, Civico].filter(Boolean).join(' '), Cap, Citta, PV })
}

function destinazione({ IndirizzoDest, CapDest, CittaDest, PVDestinatario, IndirizzoGeo }: Ordine): Text {
  if (!IndirizzoDest) return IndirizzoGeo
  return indirizzo({ Indirizzo: IndirizzoDest, Cap: CapDest, Citta: CittaDest, PV: PVDestinatario })
}

/**
 * Returns markup, so riempimento keeps it apart from the plain texts. The error appears only if
 * the order is paid by card and that payment failed.
 */
function pagamento({ ordine, isCarta }: Corpo): string {
  const isRefused = isCarta && isPagamentoFallito(ordine)
  return typed(ordine.DescMetodoPagamento || '-') + (isRefused ? '<br><b>Errore nel pagamento</b>' : '')
}

/**
 * In each row of this table the first arguments of cell add up to five: 4 and 1 here, 2 and three
 * times 1 for a product, 1 and 4 for the totals. A new column must change all three.
 */
function righeDi({ ordine, prodotti, lettore }: Corpo, { parte, negozio, righe }: Parte): string {
  const prodottiDi = righe
    .map((riga) => [riga, prodotti.find(({ Codice }) => sameKey(Codice, riga.IDProdotto))] as const)
    .map(([riga, prodotto]) => rigaProdotto(riga, prodotto))
    .join('')
  // A part has no coupon text of its own, so the order's is borrowed, but only when the coupon
  // counts for this part.
  if (lettore) return prodottiDi + totali(parte, parte.IDCoupon && ordine.DescCoupon)
  return row(cell(4, `<b>${htmlEscape(negozio?.Nome)}</b>`), cell(1, '')) + prodottiDi
}

function rigaProdotto(
  { NomeProdotto, DescOpzioni, DescBreveProdotto, Prezzo, Quantita, Totale }: OrdineDettaglio,
  prodotto: VProdotto | undefined,
): string {
  // The product may have been deleted. The order still knows its name.
  const nome = typed(prodotto?.Nome || NomeProdotto || '-')
  // The chosen options come first. Without them, an existing product gives its present
  // description, even if that is empty, and the text kept in the order serves only when the
  // product is gone.
  const dettaglio =
    described(DescOpzioni) || typed(prodotto ? prodotto.DescrizioneSintetica : DescBreveProdotto)
  const sotto = dettaglio ? `<br><span style="font-size: 13px">${dettaglio}</span>` : ''
  return row(
    cell(2, nome + sotto),
    ...[importo(Prezzo), String(Quantita ?? ''), importo(Totale)].map((text) => cell(1, text, NUMBER)),
  )
}

/**
 * Both a whole order and a shop's part fit this shape, so totali serves either.
 */
interface Importi {
  readonly Importo: number | null
  readonly IDCoupon: string | null
  readonly ImportoCoupon: number | null
  readonly CostoConsegna: number | null
  readonly Totale: number | null
}

/**
 * Prints the stored amounts and calculates nothing. The minus sign is part of the text, so
 * ImportoCoupon is expected as a positive number: 5 is shown as a deduction of 5. Without IDCoupon
 * the line is left out, and a coupon without a description is called 'Sconto'.
 */
function totali(importi: Importi, coupon: Text): string {
  const { Importo, IDCoupon, ImportoCoupon, CostoConsegna, Totale } = importi
  const righe = [
    `Tot.prodotti: ${importo(Importo)}`,
    ...(IDCoupon ? [`<b>${typed(coupon || 'Sconto')}: -${importo(ImportoCoupon)}</b>`] : []),
    `Costo consegna: ${importo(CostoConsegna)}`,
    `<b>Totale:</b> ${importo(Totale)}`,
  ]
  return row(cell(1, ''), cell(4, righe.join('<br>'), NUMBER))
}

function importo(euro: number | null): string {
  return formatNumToLocal(euro, true)
}

function fattura(ordine: Ordine): string {
  const { IndirizzoFatt, CittaFatt, PvFatt, CapFatt } = ordine
  // The labels go into the table as they are, while each value passes through typed in the rows
  // below.
  const dati: [string, Text][] = [
    ['Ragione Sociale:', ordine.RagSocialeFatt],
    ['Partita IVA:', ordine.PartitaIvaFatt],
    ['Pec:', ordine.Pec],
    ['Codice SDI:', ordine.CodiceSDI],
    ['Indirizzo:', `${IndirizzoFatt ?? ''}, ${CittaFatt ?? ''} (${PvFatt ?? ''}), ${CapFatt ?? ''}`],
  ]
  const righe = dati.map(([etichetta, text]) =>
    row(`<td style="width: 200px">${etichetta}</td>`, `<td>${typed(text)}</td>`),
  )
  return `<b>È stata richiesta la fattura</b><table style="width: 100%">${righe.join('')}</table>`
}
