// The orders of a customer, or those that a merchant's shop has received.

import { box, content, icon, item, label, list, page, screenOf, text } from '../../../runtime'
import { Collection } from '../../../do/collection'
import { formatData } from '../../library/dates'
import { vlStatoOrdine } from '../../valueLists/app'
import { Ordine } from '../../ZOVIR/orders/ordine'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { whileWaiting } from '../shared/messages'
import { topBar } from '../shared/topBar'
import { euro } from './parts'

declare module '../navigation/screens' {
  interface Screens {
    MieiOrdini: object
  }
}

const CARICAMENTO = { t: 'Caricamento ordini in corso..' }
const PAGE = 30
const { PrenotazioneAperta, PrenotazioneAccettata, PrenotazioneRifiutata } = vlStatoOrdine
/**
 * The element type includes null so that an order without a state can be looked up as it is. Null
 * isn't in the set, so such an order counts as an ordinary one.
 */
const RESERVATIONS: ReadonlySet<string | null> = new Set<string>([
  PrenotazioneAperta,
  PrenotazioneAccettata,
  PrenotazioneRifiutata,
])

export class MieiOrdini extends screenOf('MieiOrdini', {
  page: page({
    children: {
      header: topBar('I miei ordini'),
      content: content({
        children: {
          lstOrdini: list({
            children: {
              tplOrdine: item({
                type: 'button',
                children: {
                  icon: icon({ icon: 'vyk-cartellinoeuro' }),
                  label: label({
                    children: {
                      txtNumOrdine: text({ textColor: 'primary', className: 'd-block font-weight-semibold' }),
                      txtDataOrdine: text({ className: 'd-block font-13 g-color-gray-dark-v5' }),
                    },
                  }),
                  right: box({
                    className: 'text-right',
                    children: {
                      txtTotale: text({ className: 'd-block' }),
                      txtStato: text({ className: 'd-block font-13 font-weight-semibold' }),
                    },
                  }),
                },
              }),
            },
          }),
          txtNoOrdini: text({
            type: 'h5',
            className: 'text-center p-5',
            text: 'In questa pagina potrai visualizzare tutti i tuoi ordini.',
            visible: false,
          }),
        },
      }),
    },
  }),
}) {
  /**
   * `declare` creates no field, only the type. The value comes from onBuild and can't be read
   * before that.
   */
  declare ordini: Collection<Ordine>
  /**
   * Field initialisers run right after the base constructor, so `app` has to be set by then.
   * Loading the list and opening an order share this one instance.
   */
  private readonly actions = new Actions(this.app)

  /**
   * Only prepares how a row looks and reacts. The orders themselves come in onLoad, which assigns
   * them to the collection.
   */
  override onBuild(): void {
    const { tplOrdine } = this.page.content.lstOrdini
    const ordini = this.addPart(new Collection<Ordine>(this, { name: 'dmOrdini' }))
    this.ordini = ordini
    ordini.setRowClass(Ordine)
    ordini.onBind = () => {
      ordini.template = tplOrdine
    }
    ordini.onRowComposition = (ordine: Ordine, element: typeof tplOrdine) => {
      // StatoNegozio decides whether the row is a reservation, while the words shown further down
      // come from StatoAttuale. Ordinary orders show no state at all.
      const isReservation = RESERVATIONS.has(ordine.StatoNegozio)
      element.label.txtNumOrdine.innerText = `#${ordine.Numero}`
      element.label.txtDataOrdine.innerText = formatData(ordine.DataOrdine!, 'DD/MM/YYYY HH:mm')
      // A reservation may have no amount: with a Totale of 0 or null its field stays empty, with
      // 25 it shows euro(25). An ordinary order shows its total even when that is 0.
      element.right.txtTotale.innerText = isReservation && !ordine.Totale ? '' : euro(ordine.Totale)
      element.right.txtStato.innerText = isReservation ? vlStatoOrdine.getText(ordine.StatoAttuale) : ''
      element.onClick = () => this.actions.run(() => this.open(ordine))
    }
  }

  /**
   * The merchant's title is set before the loading starts, so it is right while the list is still
   * on its way.
   */
  override async onLoad(): Promise<void> {
    if (this.app.esercente) this.page.header.navbar.title.innerText = 'Ordini ricevuti'
    await this.actions.run(async () => {
      const found = await whileWaiting(this.app, CARICAMENTO, () =>
        Ordine.getOrdiniWhere(this.app, null, '', PAGE, 0, false),
      )
      this.ordini.collection = found
      // The hint starts out hidden and is decided only after the answer. An empty list is
      // therefore not announced while the orders are still loading, or when loading fails.
      this.page.content.txtNoOrdini.visible = found.length === 0
    })
  }

  /**
   * The order is loaded again by its key instead of handing over the row. If none comes back, the
   * list simply stays. `bMyOrder` gives the summary its way back and takes away its closing
   * button.
   */
  private async open({ Codice }: Ordine): Promise<void> {
    const ordine = await Ordine.apri(this.app, Codice!)
    if (ordine) Main.push(this.app, 'ThankYouPage', { objOrd: ordine, bMyOrder: true })
  }
}
