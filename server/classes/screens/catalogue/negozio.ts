// A shop with all that it sells.

import {
  box,
  button,
  buttons,
  content,
  header,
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
import { addToCarrello, refusalOf } from '../../session/cart'
import type { Aggiunta } from '../../session/cart'
import { VCategoriaOpzioni } from '../../ZOVIR/catalogue/opzione'
import { etichettaOpzione } from '../../ZOVIR/catalogue/prezzoProdotto'
import { VProdotto } from '../../ZOVIR/catalogue/vProdotto'
import { Negozio as Shop } from '../../ZOVIR/shops/negozio'
import { euro } from '../orders/parts'
import { Actions } from '../shared/actions'
import { cartButton, showCart } from '../shared/cartButton'
import { choose } from '../shared/choice'
import { showMessage, showToast, whileWaiting } from '../shared/messages'
import { backgroundOf, pictureOf } from '../shared/pictures'

/**
 * Required, and the whole record: onLoad reads its name, picture and key without loading the shop
 * again.
 */
interface Options {
  readonly obj: Shop
}

declare module '../navigation/screens' {
  interface Screens {
    Negozio: Options
  }
}

const CARICAMENTO = { t: 'Caricamento dati...' }
const AGGIUNTO = { t: 'Prodotto aggiunto al carrello' }
const ERRORE = { t: 'ATTENZIONE! Si è verificato un errore' }
const NESSUNA_OPZIONE = { t: 'Nessuna opzione disponibile' }

/**
 * The screen has the same name as the record's class, which is therefore imported as Shop. In this
 * module `Negozio` is the screen.
 */
export class Negozio extends screenOf('Negozio', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            backButton: true,
            backButtonText: '<',
            noBorderBottom: true,
            children: { title: title({}), buttons: buttons({ children: { cart: cartButton() } }) },
          }),
        },
      }),
      content: content({
        children: {
          picture: box({ style: { height: '140px', backgroundSize: 'cover', backgroundPosition: 'center' } }),
          apertura: text({ type: 'p', className: 'px-3 py-2 m-0' }),
          prodotti: list({
            children: {
              tplProdotto: item({
                detail: 'none',
                wrapText: true,
                children: {
                  label: label({
                    children: {
                      nome: text({ className: 'd-block font-weight-semibold' }),
                      descrizione: text({ className: 'd-block font-13 g-color-gray-dark-v5' }),
                      prezzo: text({ textColor: 'primary' }),
                    },
                  }),
                  add: button({ icon: 'add', round: true, size: 'small', title: 'Aggiungi al carrello' }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Assigned by hand in onBuild, since the collection's own name is another, 'dmProdotti'. With
   * `declare` no field is emitted that could reset it to undefined.
   */
  declare prodotti: Collection<VProdotto>
  /**
   * One for the whole screen: loading and the add buttons of all rows run through the same object.
   */
  private readonly actions = new Actions(this.app)

  override onBuild(): void {
    const { tplProdotto } = this.page.content.prodotti
    const prodotti = this.addPart(new Collection<VProdotto>(this, { name: 'dmProdotti' }))
    this.prodotti = prodotti
    prodotti.setRowClass(VProdotto)
    prodotti.onBind = () => {
      prodotti.template = tplProdotto
      prodotti.linkElementToColumn('Nome', tplProdotto.label.nome)
      prodotti.linkElementToColumn('DescrizioneSintetica', tplProdotto.label.descrizione)
    }
    // Name and description come from linked columns. Price and button need code, since the price
    // is formatted and the button must know its product.
    prodotti.onRowComposition = (prodotto: VProdotto, element: typeof tplProdotto) => {
      // A price of 0 is treated like a missing one and leaves the text empty, so no zero amount
      // appears, for instance where options alone make the price.
      element.label.prezzo.innerText = prodotto.Prezzo ? euro(prodotto.Prezzo) : ''
      element.add.onClick = () => this.actions.run(() => this.add(prodotto))
    }
  }

  /**
   * What the passed record already holds is shown first: name, picture and cart. Only then are the
   * products and the opening state requested, so the customer sees the shop's heading while he
   * waits.
   */
  override async onLoad(options: unknown): Promise<void> {
    const { obj: shop } = options as Options
    const { header: top, content: shown } = this.page
    top.navbar.title.innerText = shop.Nome ?? ''
    // Assigning replaces the whole style, so the box's height, size and position are copied first.
    // The background comes last and wins where both name the same property.
    shown.picture.style = {
      ...shown.picture.style,
      ...backgroundOf(pictureOf(this.app, 'Negozio', shop.Immagine1)),
    }
    showCart(this.app, top.navbar.buttons.cart)
    await this.actions.run(async () => {
      // The state is asked for a list of shops, here of one, so its first element is the one
      // wanted. An empty answer makes `state` undefined, and the opening text below becomes ''.
      const [products, [state]] = await whileWaiting(this.app, CARICAMENTO, () =>
        Promise.all([
          VProdotto.loadCollection(this.app, { IDNegozio: shop.Codice, Attivo: true }),
          Shop.statoNegozi(this.app, [shop.Codice!]),
        ]),
      )
      shown.apertura.innerHTML = state?.MsgApertura ?? ''
      this.prodotti.collection = products
    })
  }

  /**
   * The cart may have changed on the screen that was open above this one, so its button is brought
   * up to date.
   */
  override onBack(): void {
    showCart(this.app, this.page.header.navbar.buttons.cart)
  }

  /**
   * The order matters: refusal, options, cart. A product that can't be added is refused before the
   * customer is troubled with choices, and nothing reaches the cart until all choices are made.
   */
  private async add(prodotto: VProdotto): Promise<void> {
    const refusal = await refusalOf(this.app, prodotto)
    if (refusal) return showMessage(this.app, refusal)
    // An empty list and undefined differ here. A product that isn't assembled gives [], which is
    // truthy and goes on; undefined means that the customer gave up, and the method ends without a
    // message.
    const opzioni = prodotto.Assemblato ? await this.chooseOptions(prodotto) : []
    if (!opzioni) return
    const isAdded = await addToCarrello(this.app, prodotto, { Quantita: 1, opzioni })
    // Done before the result is looked at, so the button shows the cart's real state after a
    // failure as well.
    showCart(this.app, this.page.header.navbar.buttons.cart)
    if (isAdded) showToast(this.app, AGGIUNTO)
    else await showMessage(this.app, ERRORE)
  }

  /** One of each group. Nothing when the customer leaves a group that he must choose from. */
  private async chooseOptions(prodotto: VProdotto): Promise<Aggiunta['opzioni'] | undefined> {
    // A product without groups skips the loop and yields [], so it is added without options.
    const groups = await VCategoriaOpzioni.loadCollection(this.app, { IDProdotto: prodotto.Codice })
    const chosen: Aggiunta['opzioni'][number][] = []
    // One group after another, because each may open a dialog and the next must wait for its
    // answer.
    for (const group of groups) {
      const options = [...(await group.collOpzioni.load())]
      // A fixed option is taken without asking, and the first one if there are several. The dialog
      // opens only for a group that has none.
      const option =
        options.find(({ Fisso }) => Fisso) ??
        (await choose(this.app, {
          title: { t: group.Nome ?? '' },
          rows: options,
          label: (row) => etichettaOpzione(row, prodotto),
          empty: NESSUNA_OPZIONE,
        }))
      // Leaving an optional group just skips it; leaving an obligatory one drops earlier choices
      // too. With bread obligatory and sauce optional, dismissing sauce returns one option, while
      // dismissing bread returns undefined and nothing is added.
      if (!option && group.Obbligatorio) return undefined
      if (option)
        chosen.push({
          Codice: option.Codice,
          Nome: option.Nome,
          Prezzo: option.Prezzo,
          Quantita: 1,
          DescCategoria: group.Nome,
        })
    }
    return chosen
  }
}
