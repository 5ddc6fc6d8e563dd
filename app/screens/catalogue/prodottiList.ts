// The products of one category of a shop.

import {
  box,
  button,
  content,
  EndedError,
  icon,
  inBackground,
  item,
  label,
  list,
  page,
  screenOf,
  text,
  translatorOf,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { sameKey } from '../../../common/ids'
import type { Page } from '../../data/base/queries'
import type { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import { isPricedByOptions } from '../../data/catalogue/productPrice'
import { VProdotto } from '../../data/catalogue/vProdotto'
import { Negozio } from '../../data/shops/negozio'
import { NegozioLingua } from '../../data/shops/negozioLingua'
import { Appl } from '../../data/tenants/appl'
import { Main } from '../navigation/main'
import { euro } from '../orders/parts'
import { Actions } from '../shared/actions'
import { putIntoCart } from '../shared/addToCart'
import { openCarrello, showCart } from '../shared/cartButton'
import { DA, deliveryKinds, showDeliveryKinds } from '../shared/deliveryKinds'
import { ATTENDI, CARICAMENTO } from '../shared/messages'
import { askShop } from '../shared/outside'
import { showPicture } from '../shared/pictures'
import { listOn, Pages } from '../shared/rows'
import { searchField } from '../shared/searchField'
import { cartBar } from '../shared/topBar'
import { whileLoading } from '../shared/waits'
import { nothingHere } from './nothingHere'
import { categoriesOn, loadCategories, shopCategories } from './shopCategories'

/**
 * Lists the products of one category, with a search field and, where the layout has room, the
 * shop's other categories. Loading stores the shop and the category first, because the later
 * queries and row handlers read them from the page. The categories are then fetched in the
 * background while the products come page by page through one Pages object. A new search starts
 * that paging again and also renews the delivery kinds and the message for an empty list. Each row
 * decides by its product whether a tap on its button fills the cart or opens the details.
 */
interface Options {
  readonly objNeg: Negozio
  readonly objCat: VCategoriaProdotto
}

const NESSUNO = { t: 'Nessun prodotto trovato' }
/**
 * Holds markup, which is why showEmpty sets the message as innerHTML.
 */
const VEDI_INFO = { t: 'Clicca su <b>info e costi di consegna</b>' }

export class ProdottiList extends screenOf('ProdottiList', {
  page: page({
    className: 'in-columns',
    children: {
      header: cartBar(),
      content: content({
        children: {
          boxCatAttivita: box({
            className: 'px-3 pb-2 beside',
            children: {
              picture: box({
                className: 'picture box-with-gradient shop-card',
                children: { lblNomeNegozio: text({ type: 'h3' }) },
              }),
              consegna: deliveryKinds(),
              lstCategorie: shopCategories('only-beside'),
            },
          }),
          cntSearchbar: searchField('Cerca prodotto'),
          lstProdotti: list({
            noLines: true,
            className: 'columns',
            children: {
              tplProdotto: item({
                detail: 'none',
                wrapText: true,
                children: {
                  cntImgProdotto: box({ className: 'picture product-picture' }),
                  label: label({
                    children: {
                      lblNomeProdotto: text({
                        type: 'span',
                        className: 'd-block font-weight-semibold line-clamp-2',
                      }),
                      lblDescProdotto: text({
                        className: 'd-block font-13 quiet line-clamp-2',
                      }),
                      lblPrezzoProdotto: text({ type: 'span', textColor: 'primary', className: 'font-14' }),
                    },
                  }),
                  icoBundle: icon({ icon: 'book', color: 'danger', visible: false }),
                  btnAggiungi: button({
                    icon: 'add',
                    round: true,
                    size: 'small',
                    title: 'Aggiungi al carrello',
                  }),
                  btnWhatsapp: button({
                    icon: 'logo-whatsapp',
                    color: 'secondary',
                    round: true,
                    size: 'small',
                    title: 'Richiedi informazioni',
                  }),
                },
              }),
            },
          }),
          cntNoData: nothingHere(),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  private negozio!: Negozio
  /**
   * Set before the categories are loaded, since the function that picks out the current row
   * compares against it.
   */
  private categoria!: VCategoriaProdotto
  private categorie!: Collection<VCategoriaProdotto>
  private prodotti!: Collection<VProdotto>
  private pages!: Pages<VProdotto>

  override onBuild(): void {
    const { header: top, content: shown } = this.page
    top.navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    // The new text isn't passed on: loadProdotti reads the field itself each time a page of rows
    // is asked for.
    shown.cntSearchbar.field.onChange = () => this.fill()
    // The message can be tapped whichever of its two wordings it shows, and leads to the shop's
    // information.
    shown.cntNoData.onClick = () => this.actions.leave(() => this.openInfo())
    // The handler reads the shop when tapped, because it isn't known yet while the page is built.
    // The last function tells which row is the category on show.
    this.categorie = categoriesOn(
      this,
      shown.boxCatAttivita.lstCategorie,
      (objCat) =>
        this.actions.open('ProdottiList', { objNeg: this.negozio, objCat, remove: 1, animate: false }),
      ({ Codice }) => sameKey(Codice, this.categoria.Codice),
    )
    this.prodotti = listOn(this, VProdotto, shown.lstProdotti.tplProdotto, (prodotto, element) =>
      this.showProduct(prodotto, element),
    )
    // Pages decides when more rows are needed and calls back with the limit and offset to load.
    // The rows end up in the prodotti collection, which draws them.
    this.pages = new Pages(this.prodotti, (page) => this.loadProdotti(page), { size: 100, rows: 20 })
  }

  /**
   * What the passed objects already hold is shown before anything is fetched, so the title and the
   * shop's name don't wait for the products.
   */
  override async onLoad({ objNeg, objCat }: Options): Promise<void> {
    this.negozio = objNeg
    this.categoria = objCat
    this.page.header.navbar.title.innerText = objCat.Descrizione ?? ''
    const { picture } = this.page.content.boxCatAttivita
    picture.lblNomeNegozio.innerText = objNeg.Nome ?? ''
    showPicture(picture, this.app, 'Negozio', objNeg.Immagine1)
    this.onBack()
    // Not awaited, so slow or failing categories don't hold up the products.
    inBackground(this.app, () => this.showCategories())
    await this.fill()
  }

  override onBack(): void {
    showCart(this.app, this.page.header.navbar.buttons.cart)
  }

  /** The shop's other categories stand beside the products where the style sheet has room for them. */
  private async showCategories(): Promise<void> {
    const { app, negozio } = this
    try {
      // Where the style sheet hides the list its width is 0, and the query is saved. The width is
      // measured once per load, so widening the window later doesn't fetch the categories.
      const { width } = await this.page.content.boxCatAttivita.lstCategorie.getBoundingClientRect()
      // A failure here ends as a warning, and an EndedError is dropped without one.
      if (width > 0) this.categorie.collection = await loadCategories(app, negozio)
    } catch (error) {
      // The products can be bought without them.
      if (!(error instanceof EndedError))
        app.dttobj.addWarning('', `The categories can't be shown: ${String(error)}`)
    }
  }

  /**
   * Used for the first load and for each search, so both show the same waiting message and handle
   * the page's content alike.
   */
  private fill(): Promise<void> {
    return this.actions.fill(this.page.content, () => this.load(), CARICAMENTO)
  }

  private async load(): Promise<void> {
    const { app, negozio } = this
    // The two requests run side by side, but nothing below happens until both are done. If either
    // fails, the delivery kinds and the message stay as they were.
    const [{ TipiConsegna }] = await Promise.all([Negozio.stato(app, negozio.Codice!), this.pages.begin()])
    showDeliveryKinds(this.page.content.boxCatAttivita.consegna, TipiConsegna)
    // Read only after begin has finished, because the collection's length says nothing about this
    // search before that.
    this.showEmpty(this.prodotti.length === 0)
  }

  /** Where a shop offers nothing, its page of information says what it does. */
  private showEmpty(isEmpty: boolean): void {
    const { cntNoData, cntSearchbar } = this.page.content
    cntNoData.visible = isEmpty
    // With something in the search field, the message says that no product was found. With an
    // empty field, the category itself has none, and the message points to the shop's information
    // instead.
    cntNoData.innerHTML = translatorOf(this.app)(cntSearchbar.field.value ? NESSUNO : VEDI_INFO)
  }

  private async openInfo(): Promise<void> {
    const { app, negozio: objNeg } = this
    const IDLingua = app.utente?.IDLinguaApp ?? ''
    // The information page expects the texts when it is opened, so they are fetched first, under a
    // waiting message. A shop without texts in this language leads to a page with its contacts and
    // costs only.
    const objLin = await whileLoading(app, ATTENDI, () =>
      NegozioLingua.loadByKey(app, { IDNegozio: objNeg.Codice, IDLingua }),
    )
    Main.push(app, 'NegozioInfo', { objNeg, objLin })
  }

  private loadProdotti({ maxRows, offset }: Page): Promise<Collection<VProdotto>> {
    const { utente, appAttiva } = this.app
    // The field may hold no value yet, which becomes an empty text. Spaces around the words are
    // dropped, so ' pizza ' searches for 'pizza'.
    const text = String(this.page.content.cntSearchbar.field.value ?? '').trim()
    const language = utente?.IDLinguaApp ?? ''
    const category = this.categoria.Codice!
    // The arguments go by position, so their order has to follow getCollProdotti. A blank search
    // is passed as null.
    return Appl.getCollProdotti(
      this.app,
      category,
      language,
      maxRows,
      offset,
      text || null,
      true,
      appAttiva?.MdlPrenotazione,
    )
  }

  /**
   * Runs for each product that listOn draws, and sets every part both ways, visible or not, so
   * nothing depends on what the element showed before.
   */
  private showProduct(
    prodotto: VProdotto,
    element: ProdottiList['page']['content']['lstProdotti']['tplProdotto'],
  ): void {
    const { cntImgProdotto, label: texts, icoBundle, btnAggiungi, btnWhatsapp } = element
    const isCustomer = !this.app.esercente
    // Only a product that is neither Assemblato nor has a FilePdf can go straight into the cart.
    // The others need the details page first.
    const isSimple = !prodotto.Assemblato && !prodotto.FilePdf
    showPicture(cntImgProdotto, this.app, 'Prodotto', prodotto.Immagine1)
    texts.lblNomeProdotto.innerText = prodotto.Nome ?? ''
    texts.lblDescProdotto.innerText = prodotto.Sottotitolo ?? ''
    const from = isPricedByOptions(prodotto) ? translatorOf(this.app)(DA) : ''
    // With MostraPrezzo on, an Assemblato product priced 0 or null shows no price, the same
    // product priced 8 does, and one that isn't Assemblato shows its price even when it is 0.
    texts.lblPrezzoProdotto.innerText = `${from}${euro(prodotto.Prezzo)}`
    // What gets its price from an option doesn't cost nothing.
    texts.lblPrezzoProdotto.visible =
      prodotto.MostraPrezzo === true && !(prodotto.Assemblato && !prodotto.Prezzo)
    icoBundle.visible = Boolean(prodotto.FilePdf)
    // A customer sees one of the two buttons, depending on Whatsapp, where null counts as no. With
    // an esercente in the app, neither is shown.
    btnAggiungi.visible = isCustomer && !prodotto.Whatsapp
    btnWhatsapp.visible = isCustomer && prodotto.Whatsapp === true
    element.onClick = () => this.actions.open('ProdottoDettaglio', { objPro: prodotto })
    btnWhatsapp.onClick = () => this.actions.run(() => askShop(this.app, prodotto))
    // The plus looks the same on every row, but opens the details, as a tap on the row does, when
    // the product isn't simple.
    btnAggiungi.onClick = () =>
      isSimple
        ? this.actions.run(() => this.add(prodotto))
        : this.actions.open('ProdottoDettaglio', { objPro: prodotto })
  }

  private async add(prodotto: VProdotto): Promise<void> {
    await putIntoCart(this.app, prodotto, { Quantita: 1, options: [] })
    // Called for its effect on the cart button, which has to show the new content. It is reached
    // only if putIntoCart didn't fail.
    this.onBack()
  }
}
