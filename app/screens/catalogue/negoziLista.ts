// Shops as cards: all shops, those of one kind, or those that a search has found.

import { box, content, page, screenOf, text } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { surroundings } from '../../session/place'
import { vlTipoConsegna } from '../../valueLists/app'
import type { Page } from '../../data/base/queries'
import type { VCategoriaNegozio } from '../../data/shops/categoriaNegozio'
import { Negozio } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'
import type { ShopFilter } from '../../data/tenants/appl'
import { typed } from '../../mail/markup'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { openCarrello, showCart } from '../shared/cartButton'
import { deliveryKinds, showDeliveryKinds } from '../shared/deliveryKinds'
import { showPicture } from '../shared/pictures'
import { listOn, Pages } from '../shared/rows'
import { searchField } from '../shared/searchField'
import { cartBar } from '../shared/topBar'
import { nothingHere } from './nothingHere'

/** When both are given, the kind counts and the search doesn't. */
interface Options {
  readonly objCat?: VCategoriaNegozio
  readonly strSearch?: string
}

/**
 * Serves twice: as the message while the screen first loads, and as the words below the field when
 * a typed search is slow.
 */
const CARICAMENTO = { t: 'Caricamento negozi in corso..' }
/** Milliseconds after which somebody who types sees that the search takes its time. */
const PATIENCE = 400

/**
 * A list that loads page by page. onLoad fixes the filter, the field adds the typed name, and
 * loadShops joins both for each request. The first load and each input run through searches.fill
 * and end in search, which starts the pages anew. Opening a shop or the cart goes through the
 * separate actions.
 */
export class NegoziLista extends screenOf('NegoziLista', {
  page: page({
    className: 'in-columns',
    children: {
      header: cartBar('Negozi'),
      content: content({
        children: {
          txtDescrizioneCat: text({ type: 'p', className: 'px-3 m-0 quiet', visible: false }),
          cntSearchbar: searchField('Cerca azienda o negozio'),
          mainContent: box({
            className: 'columns',
            children: {
              tplNegozio: box({
                className: 'px-3 pb-2',
                children: {
                  cntImage: box({
                    className: 'picture box-with-gradient shop-card',
                    children: {
                      lblNomeNegozio: text({ type: 'h3' }),
                      lblCittaNegozio: text({ type: 'span', className: 'shop-state' }),
                      bdgConsGratis: text({
                        type: 'span',
                        text: 'Consegna GRATIS',
                        className: 'free-delivery',
                        visible: false,
                      }),
                    },
                  }),
                  cntInfoConsegna: deliveryKinds(),
                },
              }),
            },
          }),
          cntRicerca: nothingHere({ text: CARICAMENTO.t }),
          cntNoData: nothingHere({ text: 'Attualmente non sono presenti negozi per questa categoria' }),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /** Taps count while these run. */
  private readonly searches = new Actions(this.app)
  private negozi!: Collection<Negozio>
  /**
   * Holds what stays the same while the screen is open. The typed name isn't kept here, because
   * loadShops reads it from the field.
   */
  private filter: ShopFilter = {}
  private pages!: Pages<Negozio>

  override onBuild(): void {
    const { header: top, content: shown } = this.page
    top.navbar.buttons.cart.btnCarrello.onClick = () => openCarrello(this.app, this.actions)
    // Typing passes no message to fill, as searchTyped shows its own words.
    shown.cntSearchbar.field.onInput = () => this.searches.fill(shown, () => this.searchTyped())
    this.negozi = listOn(this, Negozio, shown.mainContent.tplNegozio, (shop, card) =>
      this.showShop(shop, card),
    )
    this.pages = new Pages(this.negozi, (page) => this.loadShops(page))
  }

  override async onLoad({ objCat, strSearch }: Options): Promise<void> {
    const { txtDescrizioneCat } = this.page.content
    if (objCat) this.page.header.navbar.title.innerText = objCat.Titolo ?? ''
    txtDescrizioneCat.visible = Boolean(objCat?.Descrizione)
    txtDescrizioneCat.innerText = objCat?.Descrizione ?? ''
    this.onBack()
    // Must be set before the search below, which reads it through loadShops. A kind gives its
    // IDCategoria alone, a search for 'pane' gives { testo: 'pane' }, and no options give an empty
    // testo. For an agency the surroundings are added; otherwise the spread adds nothing.
    this.filter = {
      ...(objCat ? { IDCategoria: objCat.Codice } : { testo: strSearch ?? '' }),
      ...(this.app.appAttiva?.MdlAgenzia && { cerchio: surroundings(this.app) }),
    }
    await this.searches.fill(this.page.content, () => this.search(), CARICAMENTO)
  }

  override onBack(): void {
    showCart(this.app, this.page.header.navbar.buttons.cart)
  }

  private showShop(shop: Negozio, card: NegoziLista['page']['content']['mainContent']['tplNegozio']): void {
    const { cntImage, cntInfoConsegna } = card
    // Such a card stays usable and is only drawn at half opacity: the town has MdlOrarioPreordina
    // and the shop no delivery today.
    const isLater = this.app.appAttiva?.MdlOrarioPreordina && !shop.ConsegnaOggi
    cntImage.lblNomeNegozio.innerText = shop.Nome ?? ''
    cntImage.lblCittaNegozio.innerHTML = shop.MsgApertura || typed(shop.Citta)
    // One free kind is enough, but it must be home delivery. A shop without loaded kinds shows no
    // badge.
    cntImage.bdgConsGratis.visible =
      shop.TipiConsegna?.some(
        ({ TipoConsegna, ConsegnaGratuita }) => TipoConsegna === vlTipoConsegna.Domicilio && ConsegnaGratuita,
      ) ?? false
    showPicture(cntImage, this.app, 'Negozio', shop.Immagine1)
    card.style = { opacity: isLater ? '0.5' : '1' }
    showDeliveryKinds(cntInfoConsegna, shop.TipiConsegna)
    cntImage.onClick = () => this.actions.leave(() => Main.openShop(this.app, shop))
  }

  /** Shows only shops whose names contain the typed text. */
  private async search(): Promise<void> {
    const { cntNoData } = this.page.content
    // Remembered at the start, so that the check given to begin can tell whether this search is
    // still the wanted one. If begin doesn't confirm it, the note about missing shops is left
    // alone.
    const nome = this.typedText()
    try {
      // The user may type on meanwhile. Then the next search follows.
      if (await this.pages.begin(() => nome === this.typedText()))
        cntNoData.visible = this.negozi.length === 0
    } catch (error) {
      // The error goes on to fill after the list is emptied, so that the screen can offer another
      // try.
      this.hideShops()
      throw error
    }
  }

  /** The field isn't covered meanwhile. */
  private async searchTyped(): Promise<void> {
    const { cntRicerca } = this.page.content
    const nome = this.typedText()
    // Started but not awaited yet, so that the clock of 400 milliseconds runs beside it.
    const search = this.search()
    const isLate = this.app.sleep(PATIENCE).then(() => true)
    try {
      // An answer after 150 milliseconds wins the race with false, and the old cards stay until
      // then. If it takes 900, the cards give way to the words at 400. A failure before that
      // leaves through the finally block.
      if (await Promise.race([search.then(() => false), isLate])) {
        this.hideShops()
        cntRicerca.visible = true
      }
      // The race may have ended on the clock. Waiting here keeps the words until the search is
      // done and passes its error on.
      await search
    } finally {
      // Otherwise the next search follows. The words would come and go with each letter.
      if (nome === this.typedText()) cntRicerca.visible = false
    }
  }

  /** Those from before would seem to be what he looks for, and hide what the page says below them. */
  private hideShops(): void {
    // Both go together: a note from an earlier search would otherwise stand beside the waiting
    // words or an error.
    this.negozi.collection = undefined
    this.page.content.cntNoData.visible = false
  }

  private loadShops({ maxRows, offset }: Page): Promise<Collection<Negozio>> {
    // Read anew for each page, so a repeated request after a lost network uses the text that is in
    // the field by then.
    const nome = this.typedText()
    return Appl.elencoNegozi(this.app, { ...this.filter, nome, maxResults: maxRows, numOffset: offset })
  }

  private typedText(): string {
    // An unset field counts as '', and ' bar ' as 'bar'. Adding a space at the end therefore
    // doesn't make a running search outdated.
    return String(this.page.content.cntSearchbar.field.value ?? '').trim()
  }
}
