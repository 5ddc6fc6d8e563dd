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
import type { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import type { Negozio as Shop } from '../../data/shops/negozio'
import type { NegozioLingua } from '../../data/shops/negozioLingua'
import { keepLanguage, keepRole } from '../../session/firstLookCookies'
import { showOffer } from '../content/cards'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { cartButton, openCarrello, showCart } from '../shared/cartButton'
import { deliveryKinds, showDeliveryKinds } from '../shared/deliveryKinds'
import { openDirections } from '../shared/outside'
import { CARICAMENTO } from '../shared/messages'
import { showPicture } from '../shared/pictures'
import { BACK } from '../shared/topBar'
import { nothingHere } from './nothingHere'
import { categoriesOn, shopCategories } from './shopCategories'
import { loadShopRows } from './shopRows'

/**
 * Shows one shop and lets the customer go on to its categories, its information, directions or the
 * cart. The handlers are wired while the page is built and read the shop and its texts only when
 * tapped, so they see what the loading has stored since. Loading first shows what the passed shop
 * already holds, then fetches the rest and replaces texts, categories, hours and delivery kinds
 * together. Where the app has a single shop, the page has a menu instead of a way back, and an
 * offer may follow the first fill. On return, the cart and the user are shown anew, but the rows
 * are fetched again only if the language differs.
 */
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
                children: { icon: icon({ icon: 'vyk-pin-mappa' }), label: label({}) },
              }),
              info: item({
                type: 'button',
                detail: 'none',
                children: { icon: icon({ icon: 'vyk-info1' }), label: label({ text: 'Info e costi' }) },
              }),
              orari: item({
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
  /**
   * Null until the rows have come, and afterwards whenever the shop has no texts. The information
   * page accepts null.
   */
  private texts: NegozioLingua | null = null
  private categorie!: Collection<VCategoriaProdotto>
  /** The language of the texts that the page shows. Undefined before there are any. */
  private language: string | null | undefined

  override onBuild(): void {
    const { navbar } = this.page.header
    const { attivita, lstCategorie } = this.page.content
    const { isOnlyShop } = this
    // One of the two buttons is on, never both: a first screen has nothing to go back to.
    navbar.backButton = !isOnlyShop
    navbar.menuButton = isOnlyShop
    navbar.onMenuButton = () => Main.showMenu(this.app)
    navbar.buttons.btnUtente.visible = isOnlyShop
    navbar.buttons.btnUtente.onClick = () => Main.openAccount(this.app)
    navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    attivita.address.onClick = () => openDirections(this.app, this.shop.IndirizzoGeo)
    attivita.info.onClick = () => this.actions.open('NegozioInfo', { objNeg: this.shop, objLin: this.texts })
    // The returned collection is tied to the list here while still empty. loadShop later gives it
    // the rows.
    this.categorie = categoriesOn(this, lstCategorie, (objCat) =>
      this.actions.open('ProdottiList', { objNeg: this.shop, objCat }),
    )
  }

  override async onLoad({ obj: shop }: Options): Promise<void> {
    this.shop = shop
    const { picture, address } = this.page.content.attivita
    picture.lblNomeAttivita.innerText = shop.Nome ?? ''
    showPicture(picture, this.app, 'Negozio', shop.Immagine1)
    address.visible = Boolean(shop.Indirizzo)
    address.label.innerText = shop.Indirizzo ?? ''
    this.showUser()
    // The offer below has to wait for this, since it depends on the language that the fill stores.
    await this.fill()
    if (!this.isOnlyShop) return
    // Somebody who has begun something shouldn't be interrupted by an offer.
    if (await this.app.endFirstLook()) this.app.bOffertaLetta = true
    // The language is still undefined if loadShop never got its rows, so a page that couldn't be
    // filled brings no offer.
    if (this.language !== undefined) await this.actions.unasked(() => showOffer(this.app))
  }

  override async onBack(): Promise<void> {
    this.showUser()
    // With 'ITA' on the page and 'ENG' now chosen, everything is fetched again. With 'ITA' still
    // chosen, nothing is. A first load that failed left undefined here, so coming back tries again
    // for a user with a language.
    if (this.language !== this.app.utente?.IDLinguaApp) await this.fill()
  }

  /** Then this is the first screen. */
  private get isOnlyShop(): boolean {
    // Only a plain true counts. No active app, or a null in the column, gives an ordinary shop
    // page.
    return this.app.appAttiva?.MonoNegozio === true
  }

  private showUser(): void {
    const { cart, btnUtente } = this.page.header.navbar.buttons
    showCart(this.app, cart)
    btnUtente.color = this.app.utente?.Codice ? 'primary' : null
    keepRole(this.app)
  }

  private fill(): Promise<void> {
    // While the device still shows the first look, no waiting message is passed along.
    const waiting = this.app.device.showsFirstLook ? undefined : CARICAMENTO
    return this.actions.fill(this.page.content, () => this.loadShop(), waiting)
  }

  private async loadShop(): Promise<void> {
    const { app } = this
    // Read before the wait: if the user changes language while the rows are coming, the stored
    // value differs from the new one and onBack fills again.
    const language = app.utente?.IDLinguaApp
    const { texts, categorie, stato, orari, apertura, vuoto } = await loadShopRows(app, this.shop)
    const { attivita, cntNoData } = this.page.content
    // Stored only once the rows are here, so a failed load doesn't pass for a page in the new
    // language.
    this.language = language
    keepLanguage(app, language)
    this.texts = texts
    this.categorie.collection = categorie
    cntNoData.visible = Boolean(vuoto)
    cntNoData.innerHTML = vuoto
    attivita.orari.visible = Boolean(orari)
    attivita.orari.label.innerText = orari
    attivita.apertura.visible = Boolean(apertura)
    attivita.apertura.text.innerHTML = apertura
    // The whole class name is replaced, so the base class is repeated. A closed shop gets
    // 'shop-opening is-closed', and a later fill that finds it open drops the second part.
    attivita.apertura.className = `shop-opening${stato.Chiuso ? ' is-closed' : ''}`
    showDeliveryKinds(attivita.consegna, stato.TipiConsegna)
  }
}
