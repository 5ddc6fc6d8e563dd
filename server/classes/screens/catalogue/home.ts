// The first screen: the town's kinds of shops, and the shops that it features.

import {
  box,
  button,
  buttons,
  col,
  content,
  grid,
  header,
  image,
  navBar,
  page,
  row,
  screenOf,
  text,
} from '../../../runtime'
import { Collection } from '../../../do/collection'
import { resMap } from '../../resMap'
import { VCategoriaNegozio } from '../../ZOVIR/shops/categoriaNegozio'
import { Negozio } from '../../ZOVIR/shops/negozio'
import { Main } from '../navigation/main'
import { whileWaiting } from '../shared/messages'
import { backgroundOf, pictureOf } from '../shared/pictures'

/**
 * `object` because the home screen needs nothing from whoever opens it; what it shows depends on
 * the session's active app.
 */
declare module '../navigation/screens' {
  interface Screens {
    Home: object
  }
}

const CARICAMENTO = { t: 'Caricamento dati...' }

export class Home extends screenOf('Home', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            menuButton: true,
            noBorderBottom: true,
            className: 'bg-transparent custom-nav',
            children: {
              logo: image({
                src: resMap.get('logo-white')!,
                alt: 'Logo',
                style: { maxWidth: '200px', maxHeight: '50px' },
              }),
              buttons: buttons({
                children: { btnUtente: button({ icon: 'vyk-user', title: 'Account' }) },
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          Categorie: box({
            className: 'slider-categorie',
            children: {
              tplCategorie: box({
                className: 'box-categoria',
                children: {
                  circle: box({ className: 'circle', children: { icon: image({ width: 40 }) } }),
                  text: text({ type: 'p', className: 'text-truncate font-weight-bold' }),
                },
              }),
            },
          }),
          Attivita: box({
            children: {
              title: box({
                className: 'd-flex justify-content-between align-items-center px-3',
                children: {
                  lblAttivitaEvidenza: text({ type: 'h6', text: 'Attività in evidenza' }),
                  btnVediTutti: button({ label: 'Vedi tutto', size: 'small', clear: true }),
                },
              }),
              grid: grid({
                children: {
                  row: row({
                    children: {
                      tplNegozio: col({
                        xs: '6',
                        children: {
                          boxNegozio: box({
                            className: 'box-with-gradient d-flex align-items-end p-2',
                            style: { height: '100px' },
                            children: { text: text({ type: 'h5' }) },
                          }),
                        },
                      }),
                    },
                  }),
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
   * Nothing in this class assigns these two. They are read under the names that onBuild gives its
   * collections, so the names must agree. `declare` emits no field, which could otherwise hide a
   * value already set under that name with undefined.
   */
  declare dmCatNegozio: Collection<VCategoriaNegozio>
  declare dmNegozio: Collection<Negozio>

  /**
   * Only wiring happens here: handlers, and for each collection its row class, its template and
   * the columns that fill it. The rows themselves come in onLoad.
   */
  override onBuild(): void {
    const { navbar } = this.page.header
    const { Categorie, Attivita } = this.page.content
    const { tplNegozio } = Attivita.grid.row
    navbar.onMenuButton = () => Main.showMenu(this.app)
    navbar.buttons.btnUtente.onClick = () => Main.openAccount(this.app)
    // The categories need no more than their template and one linked column. Their rows get no
    // click handler, unlike those of the shops below.
    const categories = this.addPart(new Collection<VCategoriaNegozio>(this, { name: 'dmCatNegozio' }))
    categories.setRowClass(VCategoriaNegozio)
    categories.onBind = () => {
      categories.template = Categorie.tplCategorie
      categories.linkElementToColumn('Titolo', Categorie.tplCategorie.text)
    }
    // The template is the whole column of the grid, while the name goes into the text inside its
    // box. NomeBreve is used here, not the full name.
    const shops = this.addPart(new Collection<Negozio>(this, { name: 'dmNegozio' }))
    shops.setRowClass(Negozio)
    shops.onBind = () => {
      shops.template = tplNegozio
      shops.linkElementToColumn('NomeBreve', tplNegozio.boxNegozio.text)
    }
    // Runs for a single shop with the element made for it. What a linked column can't express is
    // set here: the click, which must know its shop, and the picture, whose address has to be
    // worked out.
    shops.onRowComposition = (shop: Negozio, element: typeof tplNegozio) => {
      // The record itself is handed over, not its key. The shop's screen takes name and picture
      // from it at once and loads only the products and the opening state.
      element.boxNegozio.onClick = () => Main.push(this.app, 'Negozio', { obj: shop })
      element.boxNegozio.style = backgroundOf(pictureOf(this.app, 'Negozio', shop.Immagine1))
    }
  }

  /**
   * Needs an active app in the session: the `!` below only silences the compiler, and without one
   * the destructuring throws.
   */
  override async onLoad(): Promise<void> {
    await whileWaiting(this.app, CARICAMENTO, async () => {
      const { Codice: IDApp } = this.app.appAttiva!
      // Both requests run side by side, so the wait is that of the slower one. If one fails,
      // Promise.all rejects and neither list is replaced. Shops must be both active and featured:
      // one with Attivo true and Evidenza false is not among them.
      const [categories, shops] = await Promise.all([
        VCategoriaNegozio.loadCollection(this.app, { IDApp }),
        Negozio.loadCollection(this.app, { IDApp, Attivo: true, Evidenza: true }),
      ])
      // Assigned only once both answers are there, and still under the waiting message, so the two
      // lists appear together.
      this.dmCatNegozio.collection = categories
      this.dmNegozio.collection = shops
    })
  }
}
