// The checkout. It shows the lines of the cart, and asks for place, time and payment. The cloud calculates all amounts.

import { sameKey } from '../../../../common/ids'
import { htmlEscape } from '../../../../common/texts'
import type { TranslatableText } from '../../../../common/texts'
import { Collection, inBackground, InterruptedError, screenOf, translatorOf } from '../../../../runtime'
import type { View } from '../../../../runtime'
import { formatData, inTown, ISO_DAY, startOfDay } from '../../../library/dates'
import type { Esito } from '../../../library/esitoFx'
import { formatNumToLocal } from '../../../library/numbers'
import { detailsOf } from '../../../mail/markup'
import { vlTipoConsegna } from '../../../valueLists/app'
import { VProdotto } from '../../../data/catalogue/vProdotto'
import { Carrello as Riga } from '../../../data/orders/cart/carrello'
import { addressOf, takeAddress } from '../../../data/accounts/indirizzo'
import type { ChosenAddress } from '../../../data/accounts/indirizzo'
import { deliveryDays, hasAddress, VUOTO } from '../../../data/orders/checkout/checkoutChecks'
import { Negozio } from '../../../data/shops/negozio'
import { isReservation, loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { noteStep } from '../../../session/diary'
import { Main } from '../../navigation/main'
import { Actions, openScreen } from '../../shared/actions'
import { ATTENDI, showConfirmMessage, showMessage } from '../../shared/messages'
import { SHORT, whileAsking, whileLoading, whileSaving } from '../../shared/waits'
import { euro, showAmounts, showDetail } from '../parts'
import { publishableKey } from '../card'
import type { NewCard } from '../card'
import { offerChoices, translateChoices } from './choices'
import { design } from './design'
import { Extras } from './extras'
import { CAMBIATO, Quantities } from './quantities'
import { sendOrder, sendWithCard } from './sending'

const ELIMINARE = { t: 'Eliminare dal carrello il prodotto <b>@nome</b>?' }
const SVUOTATO = { t: 'Hai svuotato il carrello' }
const ORDINE_MINIMO = {
  t: 'Attenzione! Per poter ordinare da questo negozio, è necessario effettuare un ordine di almeno @ordMin €.',
}
const INVIA = { t: 'Invia ordine' }
const DA_SCEGLIERE = { t: 'secondo la consegna' }

export class Carrello extends screenOf('Carrello', design) {
  declare righe: Collection<Riga>
  private readonly actions = new Actions(this.app)
  private readonly quantities = new Quantities(this, this.actions)
  extras!: Extras
  /** The customer has seen what was in the cart. */
  private wasFilled = false

  override onBuild(): void {
    const { lstProdotti, btnAggiungiProdotto } = this.page.content.Prodotti
    const { tplProdotto } = lstProdotti
    const righe = this.addPart(new Collection<Riga>(this, { name: 'dmCarrello' }))
    this.righe = righe
    righe.setRowClass(Riga)
    righe.onBind = () => {
      righe.template = tplProdotto
      righe.linkElementToColumn('NomeProdotto', tplProdotto.label.txtNomeProdotto)
      righe.linkElementToColumn('Quantita', tplProdotto.right.cntBtnQuantita.Qta)
    }
    righe.onRowComposition = (riga: Riga, element: typeof tplProdotto) => this.showLine(riga, element)
    // Whoever goes on shopping needn't wait for the cart.
    const shopping = new Actions(this.app)
    btnAggiungiProdotto.onClick = () => shopping.leave(() => this.goOnShopping())
    offerChoices(this, this.actions)
    this.extras = new Extras(this, this.actions)
    this.page.footer.container.btnInviaOrdine.onClick = () => this.change(() => sendOrder(this))
    this.page.stripeHandler.apiKey = publishableKey(this.app)
  }

  override async onLoad(): Promise<void> {
    noteStep(this.app, 'Carrello')
    this.righe.collection = this.app.carrello ?? undefined
    this.wasFilled = this.righe.length > 0
    await this.fill()
  }

  /** Shows what the phone knows, until the cloud answers. */
  private fill(): Promise<void> {
    this.prepare()
    this.showCheckout()
    return this.complete()
  }

  /** Brings what only the cloud knows, at the latest when the network is back. During an action this waits for its end. */
  complete(): Promise<void> {
    return this.actions.fill(this.page.content, () => this.showOrder())
  }

  /** For what changes the cart. When the network has lost the answer, the page shows later what has become of it. */
  change(action: () => Promise<void>): Promise<void> {
    return this.actions.run(async () => {
      try {
        await action()
      } catch (error) {
        if (error instanceof InterruptedError) await this.complete()
        throw error
      }
      // He may have gone back meanwhile and have opened the cart again, which shows it as it was before.
      const top = Main.of(this.app)?.stack.top
      if (top instanceof Carrello && top !== this) await top.complete()
    })
  }

  override async onBack(_sender: View, info: unknown): Promise<void> {
    noteStep(this.app, 'Carrello - onBack()', info)
    const { paymentMethodId, objIndirizzo } = info as Partial<NewCard & ChosenAddress>
    if (paymentMethodId) return this.actions.goOn(() => sendWithCard(this, paymentMethodId))
    if (objIndirizzo) takeAddress(this.app.doDatiOrdine!, objIndirizzo)
    await this.fill()
  }

  /** Shows what the cloud knows. The customer may have signed in meanwhile, and now has points for rewards. */
  showOrder(): Promise<void> {
    const { app, actions } = this
    const ask = (): Promise<unknown> => Promise.all([this.recalculate(), this.showRewards()])
    const load = async (): Promise<void> => {
      await ask()
      // Whoever is just being signed in gets the guest's cart last. Taps on another checkout may still be stored, too.
      if (!app.carrello?.length || app.userTurns.isFull) await app.userTurns.run(ask)
    }
    return actions.finish(async () => {
      await whileLoading(app, ATTENDI, load, { patience: SHORT, screen: this })
      if (!app.carrello?.length) await this.leaveEmpty()
    })
  }

  /** Rewards depend on the kind of delivery, so they are offered once that is chosen. */
  async showRewards(): Promise<void> {
    if (this.app.doDatiOrdine!.TipoConsegna) await this.extras.showRewards()
  }

  /** The same as `refresh`. If the cart has lost its coupon, for which it may be too small now, the customer reads why. */
  async recalculate(): Promise<void> {
    const { app } = this
    const { CodApplicato } = app.doDatiOrdine!
    const esito = await this.refresh()
    if (CodApplicato && app.carrello?.length && esito?.EsitoBool === false)
      inBackground(app, () => showMessage(app, esito.Testo))
  }

  /**
   * Loads the cart and its price from the cloud. Another phone of the customer may have changed them. Gives what has become
   * of his coupon.
   */
  async refresh(): Promise<Esito | undefined> {
    const { app } = this
    this.leavePastDay()
    const [shop, esito] = await Promise.all([
      this.loadShop(),
      app.doDatiOrdine!.setTotale(),
      loadCart(app),
      translateChoices(app),
    ])
    this.righe.collection = app.carrello ?? undefined
    if (!sameKey(shop?.Codice, this.shop)) await this.loadShop()
    this.showCheckout()
    return esito
  }

  /**
   * For a cart with nothing left in it. `reason`: missing when another phone of the customer has ordered what was there, or has
   * emptied it.
   */
  async leaveEmpty(reason: TranslatableText | string = this.wasFilled ? CAMBIATO : VUOTO): Promise<void> {
    newCheckout(this.app)
    await showMessage(this.app, reason)
    Main.leave(this.app, 'Carrello')
  }

  /** What the customer hasn't chosen or typed yet may be out of sight. The order is that of the messages about it. */
  leadToGap(): void {
    if (isReservation(this.app)) return
    const { IDNegozioTipoConsegna, Latitudine, IDFasciaOraria, IDMetodoPagamento } = this.app.doDatiOrdine!
    const { TipoConsegna, Indirizzo, FasciaOraria, MetodoPagamento } = this.page.content.Consegna.lstConsegna
    const rows = [
      ...this.extras.neededFor('Fattura'),
      { row: TipoConsegna, chosen: IDNegozioTipoConsegna },
      { row: Indirizzo, chosen: !Indirizzo.visible || Latitudine },
      { row: FasciaOraria, chosen: IDFasciaOraria },
      { row: MetodoPagamento, chosen: IDMetodoPagamento },
      ...this.extras.neededFor('Regalo'),
    ]
    rows.find(({ chosen }) => !chosen)?.row.focus()
  }

  private goOnShopping(): void {
    const obj = this.app.doDatiOrdine?.DoNegozio as Negozio | null
    if (obj && this.app.carrello?.length) Main.openShop(this.app, obj)
    else Main.push(this.app, 'CategorieNegozio')
  }

  private async loadShop(): Promise<Negozio | null> {
    const shop = this.shop ? await Negozio.loadByKey(this.app, { Codice: this.shop }) : null
    this.app.doDatiOrdine!.DoNegozio = shop
    return shop
  }

  /** A lost connection may have kept the shop back when the screen opened. */
  async findShop(): Promise<Negozio | null> {
    return (this.app.doDatiOrdine!.DoNegozio as Negozio | null) ?? this.loadShop()
  }

  /** Fills in the checkout. The customer's earlier choices stay. */
  private prepare(): void {
    const { app } = this
    const dati = app.doDatiOrdine!
    dati.Regalo ??= false
    if (isReservation(app)) dati.Carta = false
    const { cliente, appAttiva, objIndirizzoPindaro } = app
    // Around the customer's place he has chosen the shops.
    const place = appAttiva?.MdlAgenzia ? objIndirizzoPindaro : cliente && addressOf(app, cliente)
    if (place && !hasAddress(dati.scelte)) takeAddress(dati, place)
    this.extras.open()
  }

  /** Today takes the place of a day that has passed, even while the checkout is open. */
  leavePastDay(): void {
    const dati = this.app.doDatiOrdine!
    if (dati.DataConsegna && !inTown(dati.DataConsegna).isBefore(startOfDay())) return
    const DataConsegna = startOfDay().toDate()
    Object.assign(dati, { DataConsegna, IDFasciaOraria: null, DescFasciaOraria: null })
    this.showCheckout()
  }

  // --- Lines ---

  private showLine(
    riga: Riga,
    element: Carrello['page']['content']['Prodotti']['lstProdotti']['tplProdotto'],
  ): void {
    const { label, right } = element
    element.onClick = () => this.actions.run(() => this.openProduct(riga))
    label.txtLista.innerHTML = detailsOf(riga, translatorOf(this.app))
    right.price.lblPrezzoProdotto.innerText = euro(riga.Totale)
    const buttons = right.cntBtnQuantita
    const isToBook = isReservation(this.app)
    buttons.visible = !isToBook
    right.price.lblPrezzoProdotto.visible = !isToBook || (riga.Totale ?? 0) > 0
    buttons.btnAggiungi.onClick = () => this.quantities.change(riga, 1)
    buttons.btnSottrai.onClick = () =>
      riga.Quantita === 1 && !this.quantities.isChanging(riga)
        ? this.change(() => this.removeLine(riga))
        : this.quantities.change(riga, -1)
    right.price.btnEliminaProdotto.onClick = () => this.change(() => this.removeLine(riga))
  }

  private async openProduct({ IDProdotto }: Riga): Promise<void> {
    const objPro = await whileAsking(this.app, ATTENDI, () =>
      VProdotto.loadByKey(this.app, { Codice: IDProdotto }),
    )
    if (objPro) await openScreen(this.app, 'ProdottoDettaglio', { objPro })
  }

  private async removeLine(riga: Riga): Promise<void> {
    const question = translatorOf(this.app)(ELIMINARE, { nome: htmlEscape(riga.NomeProdotto) })
    if (!(await showConfirmMessage(this.app, question))) return
    riga.deleted = true
    const isStored = await whileSaving(this.app, ATTENDI, async () => {
      const answer = await riga.save()
      await this.recalculate()
      return answer
    })
    if (!this.app.carrello?.length) return this.leaveEmpty(SVUOTATO)
    if (!isStored) throw riga.saveError()
  }

  get shop(): string {
    const [first] = this.app.carrello ?? []
    return first?.IDNegozio ?? ''
  }

  // --- What the page shows ---

  showCheckout(): void {
    const translate = translatorOf(this.app)
    const dati = this.app.doDatiOrdine!
    const { Prodotti, Consegna, Totale } = this.page.content
    const shop = dati.DoNegozio as Negozio | null
    const rows = Consegna.lstConsegna
    // Its place stays, so that nothing moves when the name comes.
    Prodotti.negozio.text.innerText = shop?.Nome ?? '\u00a0'
    showDetail(rows.TipoConsegna, dati.DescNegozioTipoConsegna)
    // An address without its position can't be delivered to.
    showDetail(rows.Indirizzo, dati.Latitudine && dati.Longitudine ? dati.IndirizzoGeo : null)
    const [min, max] = deliveryDays()
    Object.assign(rows.DataConsegna.label.fldDateConsegna, {
      min,
      max,
      value: dati.DataConsegna && formatData(dati.DataConsegna, ISO_DAY),
    })
    showDetail(rows.FasciaOraria, dati.DescFasciaOraria)
    showDetail(rows.MetodoPagamento, dati.DescMetodoPagamento)
    rows.Indirizzo.visible = dati.TipoConsegna === vlTipoConsegna.Domicilio
    const isToBook = isReservation(this.app)
    Prodotti.btnAggiungiProdotto.visible = !isToBook
    Consegna.visible = !isToBook
    Totale.Subtotale.visible = !isToBook
    Totale.CostoConsegna.visible = !isToBook
    const ordMin = shop?.OrdineMinimo ?? 0
    const isBelow = !isToBook && (dati.SubTotale ?? 0) < ordMin
    Prodotti.ordineMinimo.visible = isBelow
    if (isBelow)
      Prodotti.ordineMinimo.innerText = translate(ORDINE_MINIMO, {
        ordMin: formatNumToLocal(ordMin, true),
      })
    this.extras.showCoupon()
    if (dati.SubTotale !== null) showAmounts(Totale, dati.SubTotale, dati)
    // Before a kind of delivery is chosen, nobody knows what the delivery costs.
    if (!dati.TipoConsegna) Totale.CostoConsegna.row.amount.innerText = translate(DA_SCEGLIERE)
    // The sums may be out of sight, and nobody should order without having seen the price.
    const isPriced = !isToBook && Boolean(dati.Totale) && Boolean(dati.TipoConsegna)
    // A narrow button may break before the sum, but not within it.
    const price = isPriced ? ` · ${euro(dati.Totale).replace(' ', '\u00a0')}` : ''
    this.page.footer.container.btnInviaOrdine.label = translate(INVIA) + price
  }
}
