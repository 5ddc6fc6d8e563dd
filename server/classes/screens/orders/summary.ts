// One order as it was placed: after the checkout, and from the customer's history.

import {
  box,
  button,
  content,
  header,
  image,
  item,
  label,
  list,
  navBar,
  page,
  screenOf,
  text,
  title,
} from '../../../runtime'
import { Collection } from '../../../do/collection'
import { formatData } from '../../library/dates'
import { resMap } from '../../resMap'
import { vlStatoOrdine, vlTipoConsegna } from '../../valueLists/app'
import type { Ordine } from '../../ZOVIR/orders/ordine'
import { OrdineDettaglio } from '../../ZOVIR/orders/ordineDettaglio'
import { Main } from '../navigation/main'
import { pictureOf } from '../shared/pictures'
import { amounts, band, detailRow, euro, showAmounts, showDetail } from './parts'

/**
 * Since `objOrd` is required, OptionsOf takes its last branch, and a typed push of this screen
 * without an order doesn't compile.
 */
interface Options {
  readonly objOrd: Ordine
  /** From the history. */
  readonly bMyOrder?: boolean
}

declare module '../navigation/screens' {
  interface Screens {
    ThankYouPage: Options
  }
}

const INVIATO = 'Il tuo ordine è stato inviato correttamente!'
const RICHIESTA =
  "La tua richiesta di prenotazione è stata inviata correttamente!<br>Attendi la risposta dell'esercente!"

/**
 * One layout serves both uses. onBuild wires the product rows and the button, then onLoad fills
 * everything from the order and hides what doesn't fit the case: the thanks in the history, the
 * delivery for a reservation. What starts out invisible here is switched on there.
 */
export class ThankYouPage extends screenOf('ThankYouPage', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({ backButtonText: '<', noBorderBottom: true, children: { title: title({}) } }),
        },
      }),
      content: content({
        children: {
          cntTop: box({
            className: 'text-center p-3',
            children: {
              lblTitle: text({ type: 'h1', textColor: 'primary' }),
              imgApp: image({ src: resMap.get('logo')!, width: 120, alt: '' }),
              thanks: text({ className: 'd-block', text: 'Grazie per aver ordinato da ' }),
              txtNomeApp: text({ type: 'h4' }),
              txtRow2: text({ type: 'p' }),
            },
          }),
          txtNumOrdine: text({ type: 'h4', className: 'text-center' }),
          stato: text({ className: 'd-block text-center font-weight-semibold', visible: false }),
          messaggio: text({ className: 'd-block p-3', visible: false }),
          negozio: band(''),
          lstProdotti: list({
            children: {
              tplProdotto: item({
                detail: 'none',
                wrapText: true,
                children: {
                  label: label({
                    children: {
                      txtNomeProdotto: text({ className: 'font-weight-semibold' }),
                      txtQuantita: text({ className: 'pl-2' }),
                      txtLista: text({ className: 'd-block font-13 g-color-gray-dark-v5' }),
                    },
                  }),
                  lblPrezzoProdotto: text({}),
                },
              }),
            },
          }),
          Consegna: box({
            children: {
              heading: band('Dettaglio consegna'),
              lstConsegna: list({
                children: {
                  TipoConsegna: detailRow('vyk-camion', 'Tipo consegna'),
                  Indirizzo: detailRow('vyk-pin-mappa', 'Indirizzo'),
                  DataConsegna: detailRow('vyk-calendario-foglio', 'Data'),
                  FasciaOraria: detailRow('vyk-orologio1', 'Fascia oraria'),
                  MetodoPagamento: detailRow('vyk-portafoglio', 'Metodo pagamento'),
                  Nota: detailRow('vyk-info2', 'Nota'),
                  NotaAltriProdotti: detailRow('vyk-info2', 'Altri prodotti'),
                  Premio: detailRow('vyk-regalo', 'Premio'),
                },
              }),
            },
          }),
          Totale: amounts(),
          btnClose: button({ label: 'Ok', className: 'button-highlight', block: true, round: true }),
        },
      }),
    },
  }),
}) {
  /**
   * Type only, without a field of its own; onBuild assigns it, and onLoad needs it to show the
   * products.
   */
  declare dettaglio: Collection<OrdineDettaglio>

  override onBuild(): void {
    const { lstProdotti, btnClose } = this.page.content
    const { tplProdotto } = lstProdotti
    const dettaglio = this.addPart(new Collection<OrdineDettaglio>(this, { name: 'dmDettaglio' }))
    this.dettaglio = dettaglio
    dettaglio.setRowClass(OrdineDettaglio)
    // The product's name is bound straight to its column. The other texts of a row have to be
    // worked out and are set in onRowComposition.
    dettaglio.onBind = () => {
      dettaglio.template = tplProdotto
      dettaglio.linkElementToColumn('NomeProdotto', tplProdotto.label.txtNomeProdotto)
    }
    dettaglio.onRowComposition = (riga: OrdineDettaglio, element: typeof tplProdotto) => {
      // The quantity is shown only from two up: 3 gives "x 3", while 1, 0 and null leave the field
      // empty.
      element.label.txtQuantita.innerText = (riga.Quantita ?? 0) > 1 ? `x ${riga.Quantita}` : ''
      // The chosen options go before the general description. `||` rather than `??` lets an empty
      // text fall through to the next one as well.
      element.label.txtLista.innerHTML = riga.DescOpzioni || riga.DescBreveProdotto || ''
      element.lblPrezzoProdotto.innerText = euro(riga.Prezzo)
    }
    // `remove: true` takes away all screens below Home, so that no way leads back into the
    // finished checkout.
    btnClose.onClick = () => Main.push(this.app, 'Home', { remove: true })
  }

  /**
   * The cast checks nothing at run time: whoever opens the screen has to hand over `objOrd`.
   * Without `bMyOrder` the screen behaves as it does after the checkout.
   */
  override async onLoad(options: unknown): Promise<void> {
    const { objOrd: ordine, bMyOrder = false } = options as Options
    const { header: top, content: shown } = this.page
    // Only the first part of the order is looked at for the shop's name, the state and the
    // message. If there is none, `parte` is undefined and the order is shown as an ordinary one,
    // with an empty shop name.
    const [parte] = await ordine.collOrdNegozio.load()
    const isReservation = parte?.Prenotazione === true
    // The two ways out exclude each other: from the history there is the back button, after the
    // checkout only the Ok button, which leads to Home.
    top.navbar.backButton = bMyOrder
    shown.cntTop.visible = !bMyOrder
    shown.btnClose.visible = !bMyOrder
    shown.cntTop.lblTitle.innerText = isReservation ? 'Richiesta inviata!!!' : 'Ordine completato!!!'
    // innerHTML is needed because RICHIESTA contains a line break as markup.
    shown.cntTop.txtRow2.innerHTML = isReservation ? RICHIESTA : INVIATO
    shown.cntTop.txtNomeApp.innerText = this.app.appAttiva?.Nome ?? ''
    const logo = pictureOf(this.app, 'Appl', this.app.appAttiva?.Logo2)
    // Without a picture of the town's own, the logo from the layout stays.
    if (logo) shown.cntTop.imgApp.src = logo
    shown.txtNumOrdine.innerText = `Ordine #${ordine.Numero}`
    shown.negozio.text.innerText = parte?.NomeNegozio ?? ''
    shown.Consegna.visible = !isReservation
    // After the checkout the title already says that the request was sent, so the state appears
    // only in the history, and only for reservations.
    shown.stato.visible = bMyOrder && isReservation
    shown.stato.innerText = vlStatoOrdine.getText(parte?.Stato ?? '')
    // The text alone decides, not the state: whenever there is a message it is shown, also for an
    // order that isn't a reservation.
    shown.messaggio.visible = Boolean(parte?.MsgPrenotazioneRifiutata)
    shown.messaggio.innerText = `Messaggio dell'esercente: ${parte?.MsgPrenotazioneRifiutata ?? ''}`
    this.showDelivery(ordine)
    showAmounts(shown.Totale, { ...sumsOf(ordine) })
    // Comes last because it waits for the products; the rest of the page is already filled by
    // then.
    this.dettaglio.collection = await ordine.collDettaglio.load()
  }

  private showDelivery(ordine: Ordine): void {
    const rows = this.page.content.Consegna.lstConsegna
    // The keys have to be the names of the rows in `lstConsegna`, since the loop finds each row by
    // its key. A new detail needs an entry in both places.
    const values = {
      TipoConsegna: ordine.DescTipoConsegna,
      Indirizzo: ordine.TipoConsegna === vlTipoConsegna.Domicilio ? addressOf(ordine) : null,
      DataConsegna: ordine.DataConsegna && formatData(ordine.DataConsegna),
      FasciaOraria: ordine.DescFasciaOraria,
      MetodoPagamento: ordine.DescMetodoPagamento,
      Nota: ordine.Nota,
      NotaAltriProdotti: ordine.NotaAltriProdotti,
      Premio: ordine.DescPremio,
    }
    for (const [name, value] of Object.entries(values)) {
      const row = rows[name as keyof typeof values]
      // Null, undefined and an empty text all hide the row, so an order without a note shows no
      // empty "Nota".
      row.visible = Boolean(value)
      showDetail(row, value)
    }
  }
}

function sumsOf(ordine: Ordine) {
  // The order calls the sum of its goods `Importo`; it leaves here as `SubTotale`, while the other
  // fields keep their names.
  const { Importo: SubTotale, ImportoCoupon, IDCoupon, DescCoupon, CostoConsegna, Totale } = ordine
  return { SubTotale, ImportoCoupon, IDCoupon, DescCoupon, CostoConsegna, Totale }
}

/** "Via Roma 1, 20100, Milano (MI)" */
function addressOf({ IndirizzoDest, CapDest, CittaDest, PVDestinatario, IndirizzoGeo }: Ordine): string {
  // Without a street the postcode and town are left out as well, and the text of IndirizzoGeo
  // stands for the whole address.
  if (!IndirizzoDest) return IndirizzoGeo ?? ''
  const province = PVDestinatario ? ` (${PVDestinatario})` : ''
  // Missing parts drop out together with their comma: without a postcode the example becomes "Via
  // Roma 1, Milano (MI)". The province is added after joining, so no comma comes before it.
  return [IndirizzoDest, CapDest, CittaDest].filter(Boolean).join(', ') + province
}
