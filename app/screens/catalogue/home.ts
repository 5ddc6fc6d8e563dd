// The first screen. It shows the town's kinds of shops, some featured shops, and banners.

import {
  badge,
  box,
  button,
  buttons,
  col,
  content,
  footer,
  grid,
  header,
  icon,
  image,
  navBar,
  page,
  row,
  screenOf,
  slider,
  text,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { resMap } from '../../resMap'
import { keepLanguage, keepRole } from '../../session/firstLookCookies'
import { keepPlace } from '../../session/place'
import { Indirizzo } from '../../data/accounts/indirizzo'
import type { ChosenAddress } from '../../data/accounts/indirizzo'
import { VBanner } from '../../data/promotions/banner'
import { VCategoriaNegozio } from '../../data/shops/categoriaNegozio'
import { Negozio } from '../../data/shops/negozio'
import { showOffer } from '../content/cards'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { followLink, leadsSomewhere } from '../shared/followLink'
import { CARICAMENTO } from '../shared/messages'
import { showPicture } from '../shared/pictures'
import { listOn } from '../shared/rows'
import { searchField } from '../shared/searchField'
import { loadBanner, loadHomeRows } from './homeRows'

/** Milliseconds until the next banner comes. */
const BANNER_TIME = 4000

/**
 * The live home screen. onBuild wires the elements once, and afterwards loadAll and showBanner
 * change what is seen by setting the collections of three lists. The boxes whose names begin with
 * tpl are the patterns that listOn repeats for the rows. Class names, sizes and nesting have a
 * twin in the markup of homeLook.ts, which stands on the page before this screen does, so a change
 * to the look of one needs the same change in the other. The address box and the footer start
 * hidden until the code below shows them.
 */
export class Home extends screenOf('Home', {
  page: page({
    className: 'in-columns',
    children: {
      header: header({
        className: 'with-search',
        children: {
          navbar: navBar({
            menuButton: true,
            noBorderBottom: true,
            className: 'bg-transparent custom-nav',
            children: {
              logo: box({ className: 'town-logo' }),
              buttons: buttons({
                children: { btnUtente: button({ icon: 'vyk-user', title: 'Account' }) },
              }),
            },
          }),
          cntIndirizzo: box({
            className: 'agency-place cursor-pointer',
            visible: false,
            children: {
              icoIndirizzo: icon({ icon: 'pin', color: 'primary' }),
              txtIndirizzo: text({ type: 'span', className: 'text-truncate' }),
            },
          }),
          cntSearchbar: searchField('Cerca prodotti', true),
        },
      }),
      footer: footer({
        visible: false,
        children: {
          swiper: slider({
            spaceBetween: 16,
            loop: true,
            // As many as the style sheet gives room to.
            slidesPerView: 0,
            children: {
              tplBanner: box({
                className: 'picture box-with-darkoverlay banner',
                children: {
                  // The cross stands beside it: screen readers don't tell of a button inside another one.
                  link: box({
                    className: 'banner-link',
                    children: { titolo: text({ type: 'h3' }), descrizione: text({ type: 'span' }) },
                  }),
                  btnCloseBanner: button({ icon: 'close', clear: true, title: 'Chiudi' }),
                },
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
                className: 'box-categoria cursor-pointer',
                children: {
                  circle: box({ className: 'category-circle', children: { icon: image({ width: 34 }) } }),
                  text: text({ type: 'p', className: 'line-clamp-2 font-weight-bold font-13 mt-2' }),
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
                  btnVediTutti: button({
                    label: 'Vedi tutto',
                    size: 'small',
                    clear: true,
                    className: 'mr-n3',
                  }),
                },
              }),
              grid: grid({
                className: 'shop-tiles',
                children: {
                  row: row({
                    children: {
                      tplNegozio: col({
                        xs: '6',
                        md: '4',
                        lg: '3',
                        children: {
                          boxNegozio: box({
                            className: 'picture box-with-gradient shop-tile',
                            children: {
                              text: text({ type: 'h5' }),
                              bdgEvidenza: badge({
                                color: 'primary',
                                text: 'In evidenza',
                                className: 'ml-auto align-self-start',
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
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * onBuild sets these three lists, so nothing may load before it has run. Each is filled by
   * setting its collection.
   */
  private categorie!: Collection<VCategoriaNegozio>
  private negozi!: Collection<Negozio>
  private banner!: Collection<VBanner>
  /** The language of the texts that the screen shows. Undefined before there are any. */
  private language: string | null | undefined

  override onBuild(): void {
    const { app, actions } = this
    const { navbar, cntIndirizzo, cntSearchbar } = this.page.header
    const { Categorie, Attivita } = this.page.content
    showPicture(navbar.logo, app, 'Appl', app.appAttiva?.Logo)
    navbar.onMenuButton = () => Main.showMenu(app)
    navbar.buttons.btnUtente.onClick = () => actions.leave(() => Main.openAccount(app))
    cntSearchbar.field.onChange = () => this.search()
    // Only a strict true counts as an agency. A missing town or an unset value leaves the address
    // box hidden and the tiles at half width.
    const isAgency = app.appAttiva?.MdlAgenzia === true
    cntIndirizzo.visible = isAgency
    cntIndirizzo.onClick = () => {
      // Without a kept address the map screen gets a new one to start from. What the user chooses
      // there comes back through the info of onBack.
      const objIndirizzo = app.objIndirizzoPindaro ?? new Indirizzo(app)
      return actions.open('GoogleMaps', { objIndirizzo })
    }
    // NegoziLista gets no options here, so it narrows its shops neither by a kind nor by a
    // searched text.
    Attivita.title.btnVediTutti.onClick = () => actions.open(isAgency ? 'CategorieNegozio' : 'NegoziLista')
    this.categorie = listOn(this, VCategoriaNegozio, Categorie.tplCategorie, (categoria, element) => {
      element.text.innerText = categoria.Titolo ?? ''
      element.circle.icon.src = resMap.get(categoria.Filename ?? '') ?? ''
      element.onClick = () => actions.open('NegoziLista', { objCat: categoria })
    })
    // On narrow screens a tile of an agency takes all 12 grid columns, one shop to a row.
    // Otherwise it takes 6, two shops to a row. The md and lg widths of the template stay as they
    // are.
    this.negozi = listOn(this, Negozio, Attivita.grid.row.tplNegozio, (shop, tile) => {
      const { boxNegozio } = tile
      // Around the customer all shops are shown, not only the featured ones.
      tile.xs = isAgency ? '12' : '6'
      // Outside an agency loadStorefront asks for featured shops alone, so the badge would stand
      // on each tile and tell nothing.
      boxNegozio.bdgEvidenza.visible = isAgency && shop.Evidenza === true
      boxNegozio.text.innerText = shop.NomeBreve ?? shop.Nome ?? ''
      showPicture(boxNegozio, app, 'Negozio', shop.Immagine1)
      boxNegozio.onClick = () => actions.open('Negozio', { obj: shop })
    })
    this.banner = listOn(this, VBanner, this.page.footer.swiper.tplBanner, (banner, element) => {
      const { link } = element
      link.titolo.innerText = banner.Titolo ?? ''
      link.descrizione.innerText = banner.Descrizione ?? ''
      link.descrizione.visible = Boolean(banner.Descrizione)
      showPicture(element, app, 'Banner', banner.Immagine)
      element.btnCloseBanner.onClick = () => this.closeBanners()
      // A banner that leads nowhere gets no handler. The first look draws the same difference from
      // its apre value.
      if (leadsSomewhere(banner)) link.onClick = () => actions.leave(() => followLink(app, banner))
    })
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    this.showUser()
    await this.caricaHome()
    // The first rows don't wait for this promise. The user may be another one once it has settled,
    // so the account button and the kept role are brought up to date again.
    if (app.greeted) {
      await app.greeted
      this.showUser()
      // Rows are loaded a second time only if their texts are wrong now. With rows shown in 'it'
      // and a user who now has 'en', everything loads again; with 'it' both times, nothing does.
      if (this.isInOtherLanguage()) await this.caricaHome()
    }
    // Somebody who has begun something shouldn't be interrupted by an offer.
    if (await this.app.endFirstLook()) this.app.bOffertaLetta = true
    // loadAll sets the language as its last step but one. While it is still undefined, no load has
    // brought texts in a known language, and no offer is laid over the screen.
    if (this.language !== undefined) await this.actions.unasked(() => showOffer(this.app))
  }

  override async onBack(_left: unknown, info: unknown): Promise<void> {
    this.showUser()
    // The info must be an object, even if it holds no address: taking a field out of null or
    // undefined would throw.
    const { objIndirizzo } = info as Partial<ChosenAddress>
    // The address has to be kept before the rows load, because loadHomeRows gets only the session
    // and finds the surroundings there.
    if (objIndirizzo) keepPlace(this.app, objIndirizzo)
    // A new address changes the shops and a new language changes the texts, so both need all rows.
    // In other cases the banners alone are asked for again.
    if (objIndirizzo || this.isInOtherLanguage()) await this.caricaHome()
    else this.showBanner(await loadBanner(this.app))
  }

  private showUser(): void {
    const { app } = this
    this.page.header.navbar.buttons.btnUtente.color = app.utente?.Codice ? 'primary' : null
    keepRole(app)
  }

  private caricaHome(): Promise<void> {
    // While the first look is on the page, it already fills the wait, so no loading message is
    // passed on.
    const waiting = this.app.device.showsFirstLook ? undefined : CARICAMENTO
    return this.actions.fill(this.page.content, () => this.loadAll(), waiting)
  }

  private async loadAll(): Promise<void> {
    const { app } = this
    // The language is read before anything is awaited. If the user changes it during the load, the
    // old value is stored below, and isInOtherLanguage notices the difference.
    const language = app.utente?.IDLinguaApp
    this.page.header.cntIndirizzo.txtIndirizzo.innerText = app.objIndirizzoPindaro?.Completo ?? ''
    const { homeRows } = app
    // Rows that were handed over in advance serve for one load. Emptying the field makes the next
    // load, for example after a new address, ask for current ones.
    app.homeRows = null
    const { categorie, negozi, banner } = homeRows ?? (await loadHomeRows(app))
    this.showBanner(banner)
    this.categorie.collection = categorie
    this.negozi.collection = negozi
    // This comes after the rows are in place. A load that fails leaves the former value, which
    // still belongs to the texts on the screen.
    this.language = language
    keepLanguage(app, language)
  }

  private isInOtherLanguage(): boolean {
    return this.language !== this.app.utente?.IDLinguaApp
  }

  private showBanner(all: Collection<VBanner> | undefined): void {
    // Undefined means that the town shows no banners or the user has closed them, and the footer
    // stays as it is. An empty collection is different: it hides the footer.
    if (!all) return
    this.banner.collection = all
    this.page.footer.visible = all.length > 0
    // A single banner has no next one to turn to. With 3 banners the slider moves on every 4000
    // milliseconds.
    if (all.length > 1) this.page.footer.swiper.autoPlayDelay = BANNER_TIME
  }

  private closeBanners(): void {
    const { footer: foot } = this.page
    // The flag belongs to the session, not to this screen. loadBanner reads it and then returns
    // undefined, so coming back here doesn't open the footer again.
    this.app.closeBanner = true
    foot.swiper.stopAutoplay()
    foot.visible = false
  }

  private async search(): Promise<void> {
    const { field } = this.page.header.cntSearchbar
    const strSearch = String(field.value ?? '').trim()
    // Blank input opens nothing, and the text goes on without its outer spaces: '  pane ' becomes
    // 'pane'.
    if (!strSearch) return
    // Emptied before the list opens, so that the old words aren't in the field when the user
    // returns.
    field.value = ''
    await this.actions.open('NegoziLista', { strSearch })
  }
}
