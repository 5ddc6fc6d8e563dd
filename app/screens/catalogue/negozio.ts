// The page of a shop: where it is, when it delivers, and the categories of what it sells.

import {
  box,
  button,
  buttons,
  content,
  header,
  icon,
  item,
  label,
  navBar,
  page,
  screenOf,
  text,
  title,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatData } from '../../library/dates'
import { translatorOf } from '../../library/translation'
import type { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import { currentClosure } from '../../data/shops/opening'
import { Negozio as Shop } from '../../data/shops/negozio'
import { NegozioLingua } from '../../data/shops/negozioLingua'
import { showOffer } from '../content/cards'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { cartButton, openCarrello, showCart } from '../shared/cartButton'
import { deliveryKinds, showDeliveryKinds } from '../shared/deliveryKinds'
import { openDirections } from '../shared/outside'
import { CARICAMENTO, whileWaiting } from '../shared/messages'
import { showPicture } from '../shared/pictures'
import { BACK } from '../shared/topBar'
import { nothingHere } from './nothingHere'
import { categoriesOn, loadCategories, shopCategories } from './shopCategories'

const FINO_AL = { t: 'fino al @data' }
const VEDI_INFO = { t: 'Clicca su <b>info e costi</b>' }

interface Options {
  readonly obj: Shop
}

export class Negozio extends screenOf('Negozio', {
  page: page({
    className: 'in-columns',
    children: {
      header: header({
        children: {
          navbar: navBar({
            ...BACK,
            children: {
              // Keeps the buttons at the end of the bar.
              title: title({}),
              buttons: buttons({
                children: { btnUtente: button({ icon: 'vyk-user', title: 'Account' }), cart: cartButton() },
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          attivita: box({
            className: 'pb-2 beside',
            children: {
              picture: box({
                className: 'picture box-with-gradient shop-hero',
                children: { lblNomeAttivita: text({ type: 'h2' }) },
              }),
              address: item({
                type: 'button',
                detail: 'none',
                wrapText: true,
                children: { icon: icon({ icon: 'vyk-pin-mappa' }), label: label({}) },
              }),
              info: item({
                type: 'button',
                detail: 'none',
                children: { icon: icon({ icon: 'vyk-info1' }), label: label({ text: 'Info e costi' }) },
              }),
              orari: item({
                wrapText: true,
                visible: false,
                children: { icon: icon({ icon: 'vyk-orologio2' }), label: label({}) },
              }),
              apertura: box({
                className: 'shop-opening',
                visible: false,
                children: { icon: icon({ icon: 'vyk-orologio2' }), text: text({ type: 'span' }) },
              }),
              consegna: deliveryKinds(),
            },
          }),
          lstCategorie: shopCategories('columns'),
          cntNoData: nothingHere(),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  private shop!: Shop
  private texts: NegozioLingua | null = null
  private categorie!: Collection<VCategoriaProdotto>

  override onBuild(): void {
    const { navbar } = this.page.header
    const { attivita, lstCategorie } = this.page.content
    const isOnlyShop = this.app.appAttiva?.MonoNegozio === true
    navbar.backButton = !isOnlyShop
    navbar.menuButton = isOnlyShop
    navbar.onMenuButton = () => Main.showMenu(this.app)
    navbar.buttons.btnUtente.visible = isOnlyShop
    navbar.buttons.btnUtente.onClick = () => Main.openAccount(this.app)
    navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    attivita.address.onClick = () => openDirections(this.app, this.shop.IndirizzoGeo)
    attivita.info.onClick = () => this.actions.open('NegozioInfo', { objNeg: this.shop, objLin: this.texts })
    this.categorie = categoriesOn(this, lstCategorie, (objCat) =>
      this.actions.open('ProdottiList', { objNeg: this.shop, objCat }),
    )
  }

  override async onLoad({ obj: shop }: Options): Promise<void> {
    this.shop = shop
    const { picture, address } = this.page.content.attivita
    picture.lblNomeAttivita.innerText = shop.Nome ?? ''
    showPicture(picture, this.app, 'Negozio', shop.Immagine1)
    address.label.innerText = shop.Indirizzo ?? ''
    this.onBack()
    await this.actions.fill(this.page.content, async () => {
      await whileWaiting(this.app, CARICAMENTO, () => this.loadShop())
      if (this.app.appAttiva?.MonoNegozio) await showOffer(this.app)
    })
  }

  override onBack(): void {
    const { cart, btnUtente } = this.page.header.navbar.buttons
    showCart(this.app, cart)
    btnUtente.color = this.app.utente?.Codice ? 'primary' : null
  }

  private async loadShop(): Promise<void> {
    const { app, shop } = this
    const { Codice: IDNegozio } = shop
    const IDLingua = app.utente?.IDLinguaApp ?? ''
    const { MdlOrarioPreordina } = app.appAttiva!
    const [texts, categorie, stato] = await Promise.all([
      NegozioLingua.loadByKey(app, { IDNegozio, IDLingua }),
      loadCategories(app, shop),
      Shop.stato(app, IDNegozio!),
    ])
    const { attivita, cntNoData } = this.page.content
    const { apertura, consegna, orari } = attivita
    this.texts = texts
    this.categorie.collection = categorie
    cntNoData.visible = categorie.length === 0
    if (cntNoData.visible) cntNoData.innerHTML = translatorOf(app)(VEDI_INFO)
    orari.visible = !MdlOrarioPreordina && Boolean(texts?.OrariApertura)
    orari.label.innerText = texts?.OrariApertura ?? ''
    apertura.visible = Boolean(MdlOrarioPreordina && stato.MsgApertura)
    apertura.text.innerHTML = `${stato.MsgApertura ?? ''} ${stato.Chiuso ? await this.untilWhen() : ''}`
    apertura.className = `shop-opening${stato.Chiuso ? ' is-closed' : ''}`
    showDeliveryKinds(consegna, stato.TipiConsegna)
  }

  /** Who reads the opening hours would otherwise expect it to open again today. */
  private async untilWhen(): Promise<string> {
    const { app, shop } = this
    const closure = currentClosure([...(await shop.collChiusureAttive.load())])
    if (!closure) return ''
    return translatorOf(app)(FINO_AL, { data: formatData(closure.DataAl!, 'D MMMM', app.langCode) })
  }
}
