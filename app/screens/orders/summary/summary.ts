// The summary of an order. Customers see it after the checkout and from their history, and the shop uses it for its
// work.

import { Collection, screenOf, translatorOf } from '../../../../runtime'
import { formatData } from '../../../library/dates'
import { detailsOf } from '../../../mail/markup'
import { noteStep } from '../../../session/diary'
import { noteOrder } from '../../../session/newOrders'
import { isOrderNews } from '../../../session/orderNews'
import { vlStatoOrdine, vlTipoConsegna } from '../../../valueLists/app'
import { addressText } from '../../../data/accounts/indirizzo'
import { Utente } from '../../../data/accounts/utente'
import { Ordine } from '../../../data/orders/ordine'
import { OrdineDettaglio } from '../../../data/orders/ordineDettaglio'
import type { OrdineNegozio } from '../../../data/orders/ordineNegozio'
import { isOfReservation } from '../../../data/orders/orderState'
import { pointsText, pointsToCome } from '../../../data/promotions/premio'
import { Main } from '../../navigation/main'
import { Actions } from '../../shared/actions'
import { showLogo } from '../../shared/emptyState'
import { RICHIESTA_INVIATA } from '../checkout/lastOrder'
import { euro, showAmounts, showDetail, showState } from '../parts'
import type { DetailRow } from '../parts'
import { design } from './design'
import { Work } from './work'

/**
 * Shows one order to the customer or the shop and keeps it current while it is open. An order that
 * arrives whole is drawn at once; a mere list row first fills the texts it can, and then the whole
 * order is fetched by its key. Both ways end in showOrder, which writes the texts, the products,
 * the shop's work area and the reward, in this order. News about an order opened from the history,
 * and changes made in the work area, fetch it again through reload. A counter shared by all these
 * fetches drops answers that come too late.
 */
interface Options {
  /** The whole order, or its row in a list. */
  readonly objOrd: Ordine
  /** True when the customer has opened it from his history. */
  readonly bMyOrder?: boolean
}

/** What the summary tells of the shop's part. */
type Answer = Pick<OrdineNegozio, 'Stato' | 'Prenotazione' | 'MsgPrenotazioneRifiutata'>

/**
 * Has the same keys as the set for reservations, so that showTexts picks one of the two once and
 * the rest of the page needn't ask again.
 */
const DI_ORDINE = {
  title: { t: 'Ordine completato!!!' },
  sent: { t: 'Il tuo ordine è stato inviato correttamente!' },
  Nota: { t: 'Note per i fattorini' },
  NotaAltriProdotti: { t: 'Altri prodotti richiesti' },
}
const DI_PRENOTAZIONE = {
  title: { t: 'Richiesta inviata!!!' },
  sent: RICHIESTA_INVIATA,
  Nota: { t: 'Le tue preferenze' },
  NotaAltriProdotti: { t: 'Dubbi e informazioni' },
}
/** The title of the first note, as a shop reads it. */
const NOTE_DEL_CLIENTE = { t: 'Note del cliente' }
/**
 * The part after "@" is the name of the value passed to the translator: with n = 15 this reads
 * "Ordine #15".
 */
const ORDINE = { t: 'Ordine #@n' }
const SALDO = { t: 'Il tuo saldo punti attuale: @punti' }
const PARTITA_IVA = { t: 'Partita IVA: @n' }
const CODICE_SDI = { t: 'Codice SDI: @n' }

/**
 * One class serves three situations: right after the checkout, from the customer's history, and in
 * the shop's hands. The flag bMyOrder tells the first from the second, and a merchant in the
 * session marks the third.
 */
export class ThankYouPage extends screenOf('ThankYouPage', design) {
  private readonly actions = new Actions(this.app)
  private work!: Work
  private dettaglio!: Collection<OrdineDettaglio>
  /** True for a reservation of something that has no price yet. */
  private isWithoutPrice = false
  /** The key of the order, if somebody has opened it to see what has become of it. */
  private ordine: string | null = null
  /**
   * Counts the fetches begun so far. The number of the newest one decides whose answer may be
   * drawn.
   */
  private reloads = 0

  override onBuild(): void {
    const { app: session, actions } = this
    const { lavoro, lstProdotti, cntClose } = this.page.content
    const { hdrNegozio, tplProdotto } = lstProdotti
    // Grouped by shop, so the shop's name becomes a heading above its products.
    const dettaglio = this.addPart(new Collection<OrdineDettaglio>(this, { groupBy: 'IDNegozio' }))
    this.dettaglio = dettaglio
    dettaglio.setRowClass(OrdineDettaglio)
    dettaglio.onBind = () => {
      dettaglio.headerTemplate = hdrNegozio
      dettaglio.template = tplProdotto
      dettaglio.linkElementToColumn('NomeNegozio', hdrNegozio.text)
      dettaglio.linkElementToColumn('NomeProdotto', tplProdotto.label.txtNomeProdotto)
    }
    // Runs for each product row and reads isWithoutPrice, which must therefore be set before the
    // rows are.
    dettaglio.onRowComposition = (riga: OrdineDettaglio, element: typeof tplProdotto) => {
      const { Quantita, Prezzo } = riga
      // False for one piece or an unknown quantity, and the filter below then drops it: a single
      // piece shows only its price.
      const pieces = (Quantita ?? 0) > 1 && String(Quantita)
      element.label.txtLista.innerHTML = detailsOf(riga, translatorOf(this.app))
      // "2 × € 7,50"
      element.lblPrezzoProdotto.innerText = [pieces, !this.isWithoutPrice && euro(Prezzo)]
        .filter(Boolean)
        .join(' × ')
    }
    // The work area can't fetch an order itself. It gets this callback, so that its changes go
    // through the same counter as all other fetches.
    this.work = new Work(lavoro, { session, actions, reload: (ordine) => this.reload(ordine) })
    cntClose.btnClose.onClick = () => this.leave()
  }

  override async onLoad({ objOrd: ordine, bMyOrder = false }: Options): Promise<void> {
    const { header: top, content: shown } = this.page
    // Stays null after a checkout, and onMessage then ignores all news.
    if (bMyOrder) this.ordine = ordine.Codice
    if (this.app.esercente) noteOrder(this.app, ordine.Codice!, false)
    top.navbar.backButton = bMyOrder
    // Nothing lies below the summary of a new order.
    if (!bMyOrder) top.navbar.onBackButton = () => this.leave()
    shown.cntTop.visible = !bMyOrder
    shown.cntClose.visible = !bMyOrder
    shown.txtNumOrdine.visible = bMyOrder
    shown.txtNumOrdine.innerText = translatorOf(this.app)(ORDINE, { n: ordine.Numero })
    // A row from a list comes without the shops' parts, and an empty collection counts as missing
    // too.
    const isWhole = Boolean(ordine.getColl('collOrdNegozio', true)?.length)
    // Gives the reader something to look at during the fetch. The products and the work area have
    // to wait for it.
    if (!isWhole) this.showTexts(ordine, answerIn(ordine), bMyOrder)
    await this.actions.fill(shown, () =>
      isWhole ? this.showOrder(ordine, bMyOrder) : this.complete(ordine.Codice!),
    )
    noteStep(this.app, 'ThankYouPage() ', `Ordine completato - doOrdine ${JSON.stringify(ordine)}`)
  }

  /** Meanwhile the page shows what the list has told. */
  private async complete(ordine: string): Promise<void> {
    const { txtInArrivo } = this.page.content
    txtInArrivo.visible = true
    try {
      // The hint is taken away even if this fails; the error itself still reaches the caller.
      await this.reload(ordine)
    } finally {
      txtInArrivo.visible = false
    }
  }

  /**
   * Uses only the first shop's part, which may be undefined. In that case the state keeps its
   * place as it was and no work area is shown.
   */
  private async showOrder(ordine: Ordine, bMyOrder: boolean): Promise<void> {
    const [parte] = await ordine.collOrdNegozio.load()
    const righe = await ordine.collDettaglio.load()
    // Must come before the rows are set, as it decides whether they show prices.
    this.showTexts(ordine, parte, bMyOrder)
    this.dettaglio.collection = righe
    if (this.app.esercente && parte) this.work.show(ordine, parte)
    // The balance of points is only for a fresh order that is no reservation. Since reload passes
    // true for bMyOrder, no later fetch asks for it.
    await this.showReward(ordine, !bMyOrder && parte?.Prenotazione !== true)
  }

  /** Shows all that stands in the order itself. */
  private showTexts(ordine: Ordine, parte: Answer | undefined, bMyOrder: boolean): void {
    const { content: shown } = this.page
    const { appAttiva, esercente } = this.app
    const isToBook = parte?.Prenotazione === true
    const translate = translatorOf(this.app)
    const words = isToBook ? DI_PRENOTAZIONE : DI_ORDINE
    // A total of 0 counts as no price, just like null. Ordinary orders show their prices in any
    // case.
    this.isWithoutPrice = isToBook && !ordine.Totale
    shown.cntTop.lblTitle.innerText = translate(words.title)
    shown.cntTop.txtRow2.innerHTML = translate(words.sent)
    shown.cntTop.txtNomeApp.innerText = appAttiva?.Nome ?? ''
    showLogo(this.app, shown.cntTop.imgApp)
    // A customer sees a state only for reservations, and a shop for any order, as in the rows of
    // the list. Right after the checkout nobody does.
    if (parte) this.showAnswer(parte, bMyOrder && (isToBook || esercente !== null))
    this.showDelivery(ordine, isToBook)
    const isRefused = parte?.Stato === vlStatoOrdine.PrenotazioneRifiutata
    // Replaces only the caption of the first note; the other words stay those of an order or a
    // reservation.
    const captions = esercente ? { ...words, Nota: NOTE_DEL_CLIENTE } : words
    // The customer no longer gets his notes once a reservation is refused. The shop can still read
    // them.
    this.showNotes(ordine, captions, esercente !== null || !isRefused)
    this.showInvoice(ordine, isToBook)
    showAmounts(shown.Totale, ordine.Importo, ordine)
    shown.Totale.Subtotale.visible = !isToBook
    shown.Totale.CostoConsegna.visible = !isToBook
    // Hidden until showReward has decided, so that no reward of an earlier drawing remains.
    shown.Premio.visible = false
  }

  /** Shows the state of a reservation, and the reason for a refusal. */
  private showAnswer({ Stato, MsgPrenotazioneRifiutata }: Answer, isShown: boolean): void {
    const { cntStatoOrdine } = this.page.content
    const { cntMsgRifiutata } = cntStatoOrdine
    cntStatoOrdine.visible = isShown
    showState(cntStatoOrdine.txtStato, Stato ?? '')
    const isRefused = Stato === vlStatoOrdine.PrenotazioneRifiutata
    // The box needs both a refusal and a text. A list row brings no reason, so there it stays
    // hidden until the whole order has come.
    cntMsgRifiutata.visible = isRefused && Boolean(MsgPrenotazioneRifiutata)
    cntMsgRifiutata.txtMsgEsercente.innerText = MsgPrenotazioneRifiutata ?? ''
  }

  private showDelivery(ordine: Ordine, isToBook: boolean): void {
    const { Consegna, Altro } = this.page.content
    const { lstConsegna: rows } = Consegna
    const { DataConsegna, NomeDestinatario, CognomeDestinatario, Telefono } = ordine
    const isAtHome = ordine.TipoConsegna === vlTipoConsegna.Domicilio
    const recipient = [NomeDestinatario, CognomeDestinatario, Telefono].filter(Boolean).join(' ')
    Consegna.visible = !isToBook
    showRow(rows.TipoConsegna, ordine.DescTipoConsegna)
    // An order that isn't delivered to the customer's home passes null, which hides the row.
    showRow(rows.Indirizzo, isAtHome ? destinationOf(ordine) : null)
    showRow(rows.DataConsegna, DataConsegna && formatData(DataConsegna))
    showRow(rows.FasciaOraria, ordine.DescFasciaOraria)
    showRow(rows.MetodoPagamento, ordine.DescMetodoPagamento)
    // The recipient and the message matter here only for gifts; null counts as no gift.
    Altro.visible = ordine.Regalo === true && !isToBook
    showRow(Altro.Regalo, recipient)
    showRow(Altro.MessaggioRegalo, ordine.MessaggioRegalo)
  }

  private showNotes(ordine: Ordine, captions: typeof DI_ORDINE, areShown: boolean): void {
    const { content: shown } = this.page
    // The shop must not miss an allergy, so it reads them before the products.
    const holder = this.app.esercente ? shown.lavoro : shown
    // Both places have these two keys, so the same loop fills either of them.
    for (const name of ['Nota', 'NotaAltriProdotti'] as const) {
      const place = holder[name]
      place.visible = areShown && Boolean(ordine[name])
      place.caption.innerHTML = translatorOf(this.app)(captions[name])
      place.written.innerText = ordine[name] ?? ''
    }
  }

  private showInvoice(ordine: Ordine, isToBook: boolean): void {
    const { Fattura } = this.page.content
    const translate = translatorOf(this.app)
    const { IndirizzoFatt, CapFatt, CittaFatt, PvFatt } = ordine
    Fattura.visible = ordine.Fattura === true && !isToBook
    // Each entry becomes a line of its own. A missing company name leaves an empty first line,
    // while a missing part of the address leaves its commas and brackets standing.
    Fattura.dati.innerText = [
      ordine.RagSocialeFatt,
      translate(PARTITA_IVA, { n: ordine.PartitaIvaFatt }),
      translate(CODICE_SDI, { n: ordine.CodiceSDI }),
      `Pec: ${ordine.Pec ?? ''}`,
      `${IndirizzoFatt ?? ''}, ${CapFatt ?? ''}, ${CittaFatt ?? ''} (${PvFatt ?? ''})`,
    ].join('\n')
  }

  private async showReward({ IDPremio, DescPremio }: Ordine, isNew: boolean): Promise<void> {
    const { Premio } = this.page.content
    const hasBalance = isNew && this.app.appAttiva?.FidelityAttiva === true
    // Shown for either reason: the balance after a new order, or a reward chosen with it. With
    // only the balance, the row of the reward hides itself.
    Premio.visible = hasBalance || IDPremio !== null
    Premio.txtSaldoPunti.visible = hasBalance
    showRow(Premio.Scelto, IDPremio && DescPremio)
    // Spares the request for the points where nobody would see them.
    if (!hasBalance) return
    const saldo = await Utente.getSaldoPunti(this.app)
    const balance = translatorOf(this.app)(SALDO, { punti: pointsText(this.app, saldo) })
    Premio.txtSaldoPunti.innerText = `${balance}. ${pointsToCome(this.app)}`
  }

  /**
   * Reacts only to news about the order that is open here. If the fetch fails, the page keeps what
   * it shows and the error goes to the log, since the user hasn't asked for anything.
   */
  override async onMessage(message: unknown): Promise<void> {
    const { ordine, app: session } = this
    if (!ordine || !isOrderNews(message, ordine)) return
    try {
      await this.reload(ordine)
    } catch (error) {
      session.dttobj.addWarning('', `The order is not up to date: ${String(error)}`)
    }
  }

  /**
   * If fetch 1 is still under way when fetch 2 starts, the counter stands at 2. An answer to 1 is
   * then dropped, whether it comes before or after the other, so an older state can't overwrite a
   * newer one. When no order is returned, the page stays as it is.
   */
  private async reload(ordine: string): Promise<void> {
    const reload = ++this.reloads
    const changed = await Ordine.apri(this.app, ordine)
    // A later one knows more.
    if (changed && reload === this.reloads) await this.showOrder(changed, true)
  }

  private leave(): void {
    Main.openFirst(this.app)
  }
}

/** What a list tells of the shop's part. */
function answerIn({ StatoNegozio: Stato }: Ordine): Answer {
  // A row knows the state but not whether it is a reservation, so that is derived from the state.
  // The reason for a refusal is unknown here, hence null.
  return { Stato, Prenotazione: isOfReservation(Stato), MsgPrenotazioneRifiutata: null }
}

function showRow(row: DetailRow, value: string | null | undefined): void {
  // Without a value the whole row disappears, so the text for a missing value isn't seen in the
  // summary.
  row.visible = Boolean(value)
  showDetail(row, value)
}

function destinationOf(ordine: Ordine): string | null {
  // Renames the columns of the recipient to those that addressText expects. Without a street, the
  // address stored in IndirizzoGeo is used, and if that is null too, the row is hidden.
  const { IndirizzoDest: Indirizzo, CapDest: Cap, CittaDest: Citta, PVDestinatario: Provincia } = ordine
  return Indirizzo ? addressText({ Indirizzo, Cap, Citta, Provincia }) : ordine.IndirizzoGeo
}
