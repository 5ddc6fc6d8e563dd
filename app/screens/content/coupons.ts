// The coupons that the visitor can use today. A tap copies the code and opens the shop.

import { box, button, content, page, screenOf, text, translatorOf } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatData } from '../../library/dates'
import { formatNumToLocal } from '../../library/numbers'
import { vlDestinatarioCoupon, vlTipoCoupon } from '../../valueLists/app'
import { VCoupon } from '../../data/promotions/coupon'
import { Negozio } from '../../data/shops/negozio'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { emptyState, fillList } from '../shared/emptyState'
import { ATTENDI, showToast } from '../shared/messages'
import { listOn } from '../shared/rows'
import { topBar } from '../shared/topBar'
import { whileLoading } from '../shared/waits'

const CARICAMENTO = { t: 'Caricamento coupon in corso..' }
const COPIATO = { t: "Codice coupon copiato negli appunti. Incollalo nell'apposito spazio nel carrello" }

/**
 * The names after @ are the keys that the translator fills in: from and to here must match those
 * passed in onBuild.
 */
const PERIODO = { t: 'Dal @from al @to' }
const PER_TUTTI = { t: 'Per tutti' }
const PER_TE = { t: 'Solo per te!!' }
const GIA_USATO = { t: 'GIÀ USATO' }

/**
 * A caption with its value beside it. Only the value is written for each coupon; the caption stays
 * as designed.
 */
const line = (caption: string) =>
  box({
    className: 'd-flex',
    children: {
      caption: text({ type: 'span', text: caption, className: 'pr-1' }),
      value: text({ type: 'span' }),
    },
  })

/**
 * Takes HTML instead of plain text, because the steps of the guide mark words in bold.
 */
const step = (words: string) => text({ type: 'p', innerHTML: words })

/**
 * A short guide, then one card for each coupon, or the empty state. onBuild says how a coupon
 * fills its card, onLoad fetches the coupons, and use handles the tap on a card's button.
 */
export class CouponLista extends screenOf('CouponLista', {
  page: page({
    className: 'in-columns',
    children: {
      header: topBar('Coupon'),
      content: content({
        padding: 'padding',
        className: 'cards',
        children: {
          cntInfoCoupon: box({
            className: 'coupon-guide',
            children: {
              lblInfoCoupon: text({ type: 'h6', text: 'Come utilizzare un coupon?' }),
              txtInfoCoupon1: step(
                '1. Clicca su <b>"usa ora"</b> per copiare il codice ed andare al negozio',
              ),
              txtInfoCoupon2: step('2. Inserisci i prodotti che ami nel carrello'),
              txtInfoCoupon3: step(
                '3. Incolla il codice nel campo "Coupon" del carrello, clicca su <b>"Applica"</b> e invia l\'ordine',
              ),
            },
          }),
          tplCoupon: box({
            className: 'coupon',
            children: {
              cntTesti: box({
                children: {
                  txtNegozio: text({ type: 'p' }),
                  txtDescrizione: text({ type: 'h6', className: 'font-weight-bold' }),
                  txtDate: text({ type: 'span', className: 'd-block' }),
                  cntDestinatario: line('Disponibilità:'),
                  cntSpesaMinima: line('Spesa minima:'),
                },
              }),
              cntValore: box({
                className: 'coupon-value',
                children: {
                  txtCodice: text({ type: 'span', className: 'font-weight-bold' }),
                  btnUsaCoupon: button({ label: 'USA ORA', clear: true, size: 'small' }),
                  txtValore: text({ type: 'h4' }),
                },
              }),
            },
          }),
          cntNoCoupon: emptyState("In questa pagina potrai visualizzare i coupon disponibili dell'app."),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Created in onBuild, which therefore has to run before onLoad hands it to fillList as the rows.
   */
  private coupon!: Collection<VCoupon>

  override onBuild(): void {
    this.coupon = listOn(this, VCoupon, this.page.content.tplCoupon, (coupon, { cntTesti, cntValore }) => {
      // Both ends of the validity go through the same format, and then into the one sentence of
      // PERIODO.
      const [from, to] = [coupon.ValiditaDal, coupon.ValiditaAl].map((day) => formatData(day!))
      const translate = translatorOf(this.app)
      // Any other recipient than Tutti, a missing one included, reads as a coupon just for this
      // user.
      const isForAll = coupon.Destinatario === vlDestinatarioCoupon.Tutti
      cntTesti.txtNegozio.innerText = coupon.NomeNegozio ?? ''
      cntTesti.txtDescrizione.innerText = coupon.Descrizione ?? ''
      cntTesti.txtDate.innerText = translate(PERIODO, { from, to })
      cntTesti.cntDestinatario.value.innerText = translate(isForAll ? PER_TUTTI : PER_TE)
      // The line shows only for a minimum above zero: 15 shows it, while 0 and null hide it. Its
      // value is written in either case, which does no harm on a hidden line.
      cntTesti.cntSpesaMinima.visible = (coupon.SpesaMinima ?? 0) > 0
      cntTesti.cntSpesaMinima.value.innerText = `${formatNumToLocal(coupon.SpesaMinima, true)}€`
      cntValore.txtCodice.innerText = coupon.CodeCoupon ?? ''
      // The minus sign is put on here, so discountOf returns the bare amount: "5,00€" becomes
      // "-5,00€" and "10%" becomes "-10%".
      cntValore.txtValore.innerText = `-${discountOf(coupon)}`
      cntValore.btnUsaCoupon.onClick = () => this.use(coupon)
      // Comes after the design's label has been set and replaces it. A used coupon stays in the
      // list, but its button is disabled, so the handler set above can't be reached by a tap.
      if (coupon.Usato) Object.assign(cntValore.btnUsaCoupon, { label: translate(GIA_USATO), disabled: true })
    })
  }

  override async onLoad(): Promise<void> {
    // The rows and the element for an empty list travel together, so that fillList can deal with
    // both. It supplies maxRows and offset, which go on to the query unchanged.
    const list = { rows: this.coupon, empty: this.page.content.cntNoCoupon }
    const load = (): Promise<void> =>
      fillList(this.app, list, ({ maxRows, offset }) => VCoupon.getMyCoupon(this.app, maxRows, offset))
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }

  /**
   * Copies the code, says so, and only then loads the shop of the coupon. Waiting for the shop
   * before copying would put the copy outside the tap.
   */
  private async use({ CodeCoupon, IDNegozio }: VCoupon): Promise<void> {
    const { app } = this
    // This comes first, because browsers allow copying only during the tap. It needs no network.
    app.device.keyboard.copy(CodeCoupon)
    // Not awaited, so the shop starts loading while the toast is up.
    showToast(app, COPIATO, { style: 'toast-coupon' })
    await this.actions.leave(async () => {
      // Loaded by the key that the coupon carries, behind a waiting message. If no shop is found
      // the user stays on this screen, with the code already copied.
      const shop = await whileLoading(app, ATTENDI, () => Negozio.loadByKey(app, { Codice: IDNegozio }))
      if (shop) Main.openShop(app, shop)
    })
  }
}

/** "5,00€" or "10%" */
function discountOf({ Tipo, Valore }: VCoupon): string {
  // Only Importo is an amount of money; every other type is taken as a percentage. A percentage
  // without a value gives "0%", and the number is printed as it is, without local formatting.
  return Tipo === vlTipoCoupon.Importo ? `${formatNumToLocal(Valore, true)}€` : `${Valore ?? 0}%`
}
