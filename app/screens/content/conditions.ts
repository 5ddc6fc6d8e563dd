// The screen with the town's delivery times and conditions.

import {
  box,
  button,
  buttons,
  content,
  header,
  image,
  item,
  label,
  list,
  navBar,
  page,
  screenOf,
  text,
  title,
} from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatData } from '../../library/dates'
import { formatHttpUrl } from '../../library/texts'
import { VFasceOrarie } from '../../data/shops/fasciaOraria'
import { AppTesto } from '../../data/tenants/appTesto'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { showLogo } from '../shared/emptyState'
import { CARICAMENTO, showMessage } from '../shared/messages'
import { listOn } from '../shared/rows'
import { BACK, closeButton, topBar } from '../shared/topBar'

/**
 * What a caller of PrivacyCondizioni may hand over. Both are optional: without texts the screen
 * loads them itself, and without modal it shows the button to go back.
 */
interface Options {
  /** The town's texts, if the caller has loaded them already. */
  readonly objAppTesto?: AppTesto
  /** True: the screen has a button to close it instead of one to go back. */
  readonly modal?: boolean
}

const ATTENZIONE = { t: 'Attenzione' }
const NON_INSERITA = { t: 'Privacy non inserita' }

/**
 * Lists the time ranges of the active app, under a logo and two fixed sentences. onBuild ties the
 * row template to a collection, and onLoad fills that collection, which draws the rows.
 */
export class OrariConsegna extends screenOf('OrariConsegna', {
  page: page({
    children: {
      header: topBar('Orari consegna'),
      content: content({
        children: {
          cntDesc: box({
            className: 'text-center p-3 quiet',
            children: {
              imgLogo: image({ className: 'big-logo', width: 200, visible: false }),
              txtDescPage: text({ type: 'p', text: "Queste sono le fasce orarie disponibili per l'app." }),
              txtNegozi: text({
                type: 'p',
                text: 'Ogni negozio può decidere autonomamente in quali di queste consegnare.',
              }),
            },
          }),
          lstFasce: list({
            children: {
              tplFascia: item({
                children: { txtDesc: label({}), txtOrario: text({ type: 'p', className: 'text-nowrap' }) },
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
   * Assigned in onBuild, hence the exclamation mark. onLoad relies on it being there.
   */
  private fasce!: Collection<VFasceOrarie>

  override onBuild(): void {
    this.fasce = listOn(this, VFasceOrarie, this.page.content.lstFasce.tplFascia, (fascia, row) => {
      row.txtDesc.innerText = fascia.Descrizione ?? ''
      // Start and end are formatted alike and then joined: 09:30 and 13:00 give "09:30 - 13:00".
      row.txtOrario.innerText = [fascia.Dalle, fascia.Alle]
        .map((time) => formatData(time!, 'HH:mm'))
        .join(' - ')
    })
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    showLogo(app, this.page.content.cntDesc.imgLogo)
    const load = async (): Promise<void> => {
      const IDApp = app.appAttiva?.Codice
      // Sorted by start and then by end, so of two ranges that start at 09:00 the one that ends
      // first stands first.
      this.fasce.collection = await VFasceOrarie.loadCollection(app, { IDApp }, { orderBy: 'Dalle, Alle' })
    }
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }
}

/**
 * One block of the conditions page: heading, text and a button for the address. It starts hidden,
 * so nothing but the bar shows until showTexts has decided what each block has to offer.
 */
const section = (name: string, invitation: string) =>
  box({
    className: 'pb-3',
    visible: false,
    children: {
      lblTitolo: text({ type: 'h6', text: name, className: 'font-weight-bold' }),
      txtTesto: text({ type: 'p', className: 'p-remove-background' }),
      lnkTesto: button({ label: invitation, clear: true, size: 'small' }),
    },
  })

/** The sections of the page. Each has a column with its text, and one with an address that can be shown instead. */
const SECTIONS = [
  ['cntPrivacy', 'Privacy', 'LinkPrivacy'],
  ['cntVendita', 'CondizioniVendita', 'LinkCondizioni'],
  ['cntRecesso', 'Recesso', 'LinkRecesso'],
] as const

/**
 * Shows the town's texts on privacy, sale and withdrawal. They come from the caller or from load,
 * and both ways end in showTexts. The keys of the content must match the first names in SECTIONS,
 * since the blocks are looked up by them.
 */
export class PrivacyCondizioni extends screenOf('PrivacyCondizioni', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            ...BACK,
            children: {
              title: title({ text: 'Privacy e Condizioni' }),
              buttons: buttons({
                visible: false,
                children: { btnClose: closeButton() },
              }),
            },
          }),
        },
      }),
      content: content({
        padding: 'padding',
        children: {
          cntPrivacy: section('Privacy', 'Leggi le informazioni riguardanti la privacy'),
          cntVendita: section('Condizioni di vendita', 'Leggi le condizioni di vendita'),
          cntRecesso: section('Condizioni di recesso', 'Leggi le condizioni di recesso'),
        },
      }),
    },
  }),
}) {
  /**
   * Set by showTexts and read by the link buttons when they are tapped. Undefined until then.
   */
  private texts: AppTesto | undefined

  override async onLoad({ objAppTesto, modal = false }: Options): Promise<void> {
    const { navbar } = this.page.header
    // The two ways out exclude each other: a modal screen has the close button and no back button,
    // any other screen the reverse.
    navbar.backButton = !modal
    navbar.buttons.visible = modal
    navbar.buttons.btnClose.onClick = () => Main.pop(this.app)
    // The handlers are set before the texts are known. This works because each one looks up
    // this.texts at the tap, not now. The middle name of the tuple, the column of the text, isn't
    // needed here.
    for (const [name, , link] of SECTIONS)
      this.page.content[name].lnkTesto.onClick = () =>
        this.app.open(formatHttpUrl(this.texts?.[link] ?? ''), '_system')
    if (objAppTesto) this.showTexts(objAppTesto)
    else await new Actions(this.app).fill(this.page.content, () => this.load(), CARICAMENTO)
  }

  private async load(): Promise<void> {
    const { app } = this
    const texts = await AppTesto.loadCollection(app, {
      IDApp: app.appAttiva?.Codice,
      IDLingua: app.utente?.IDLinguaApp,
    })
    // Only the first record counts. An empty result leaves text undefined and leads to the message
    // below.
    const [text] = texts
    if (text) return this.showTexts(text)
    // With no record there is nothing to read here, so the screen is closed first and the message
    // is then shown over what lay beneath.
    Main.pop(app)
    return showMessage(app, NON_INSERITA, ATTENZIONE)
  }

  /**
   * Decides for each section between text and address, and keeps the record for the link buttons.
   */
  private showTexts(texts: AppTesto): void {
    this.texts = texts
    for (const [name, text, link] of SECTIONS) {
      const section = this.page.content[name]
      const address = texts[link]
      // A section needs one of the two. With a text, the text shows and the button stays hidden,
      // even if there is an address too. With only an address, the button shows alone. With
      // neither, or with empty strings, the whole section stays hidden.
      section.visible = Boolean(texts[text] || address)
      section.txtTesto.visible = Boolean(texts[text])
      section.txtTesto.innerHTML = texts[text] ?? ''
      section.lnkTesto.visible = !texts[text] && Boolean(address)
    }
  }
}
