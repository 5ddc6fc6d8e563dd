// The town's news, and the page of a single one with its link.

import { box, button, content, page, screenOf, text } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { loadCurrent } from '../../data/promotions/current'
import { VNews } from '../../data/promotions/news'
import { Actions } from '../shared/actions'
import { emptyState, fillList } from '../shared/emptyState'
import { followLink, leadsSomewhere } from '../shared/followLink'
import { showPicture } from '../shared/pictures'
import { listOn } from '../shared/rows'
import { topBar } from '../shared/topBar'

/**
 * The row that the list hands over. It must be given: OptionsOf derives the arguments for opening
 * the page from its onLoad, so a push without news doesn't compile.
 */
interface Options {
  readonly news: VNews
}

const CARICAMENTO = { t: 'Caricamento news in corso..' }

export class NewsLista extends screenOf('NewsLista', {
  page: page({
    className: 'in-columns',
    children: {
      header: topBar('News'),
      content: content({
        padding: 'padding',
        className: 'cards',
        children: {
          tplNews: box({
            className: 'content-card cursor-pointer',
            children: {
              image: box({ className: 'picture' }),
              cntTesti: box({
                children: {
                  txtTitolo: text({ type: 'h6', className: 'font-weight-bold' }),
                  txtDesc: text({ type: 'p' }),
                },
              }),
            },
          }),
          cntNoNews: emptyState("In questa pagina potrai visualizzare le news dell'app."),
        },
      }),
    },
  }),
}) {
  /**
   * One Actions object serves the whole list. The taps on cards and the loading both go through
   * it.
   */
  private readonly actions = new Actions(this.app)
  /**
   * Set by onBuild and read by onLoad, so the screen must be built before it loads.
   */
  private news!: Collection<VNews>

  override onBuild(): void {
    // The function fills one card from one row. Titolo and Sottotitolo may be missing, and then
    // their texts become empty.
    this.news = listOn(this, VNews, this.page.content.tplNews, (news, card) => {
      showPicture(card.image, this.app, 'News', news.Immagine1)
      // Null and an empty name both give false here, so a news without a picture shows no blank
      // frame.
      card.image.visible = Boolean(news.Immagine1)
      card.cntTesti.txtTitolo.innerText = news.Titolo ?? ''
      card.cntTesti.txtDesc.innerText = news.Sottotitolo ?? ''
      // The whole row goes along as the option, so the page of the news needs no request of its
      // own.
      card.onClick = () => this.actions.open('NewsDettaglio', { news })
    })
  }

  override async onLoad(): Promise<void> {
    const list = { rows: this.news, empty: this.page.content.cntNoNews }
    // Only a function is made here. It runs when actions.fill calls it, and fillList then asks
    // loadCurrent for the pages.
    const load = (): Promise<void> =>
      fillList(this.app, list, (page) => loadCurrent(this.app, VNews, {}, page))
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }
}

export class NewsDettaglio extends screenOf('NewsDettaglio', {
  page: page({
    children: {
      header: topBar('News'),
      content: content({
        children: {
          picture: box({ className: 'picture news-picture' }),
          InfoProdotto: box({
            className: 'p-3',
            children: {
              txtNome: text({ type: 'h1', className: 'font-weight-bold' }),
              txtSottotitolo: text({ type: 'h5' }),
              txtDescrizione: text({ type: 'p', style: { whiteSpace: 'pre-line' } }),
              btnLink: button({
                label: 'Vai al collegamento',
                className: 'button-highlight',
                block: true,
                round: true,
              }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Everything comes from the row that was passed, so nothing is awaited and the page is filled at
   * once.
   */
  override onLoad({ news }: Options): void {
    const { picture, InfoProdotto } = this.page.content
    const actions = new Actions(this.app)
    showPicture(picture, this.app, 'News', news.Immagine1)
    picture.visible = Boolean(news.Immagine1)
    InfoProdotto.txtNome.innerText = news.Titolo ?? ''
    InfoProdotto.txtSottotitolo.innerText = news.Sottotitolo ?? ''
    // The text has the style pre-line, so line breaks in Descrizione stay visible without any
    // markup.
    InfoProdotto.txtDescrizione.innerText = news.Descrizione ?? ''
    // Without a target the button is hidden, so its handler below can be set in either case.
    InfoProdotto.btnLink.visible = leadsSomewhere(news)
    // The link is followed inside actions.leave and only on a tap, not while the page loads.
    InfoProdotto.btnLink.onClick = () => actions.leave(() => followLink(this.app, news))
  }
}
