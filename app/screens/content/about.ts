// Information about the app and its makers, the town's contacts, and buttons to share the app.

import {
  box,
  button,
  content,
  footer,
  icon,
  image,
  item,
  label,
  list,
  page,
  screenOf,
  text,
  translatorOf,
} from '../../../runtime'
import type { Session } from '../../../runtime'
import { formatHttpUrl } from '../../library/texts'
import { resMap } from '../../resMap'
import { Actions } from '../shared/actions'
import { CARICAMENTO } from '../shared/messages'
import { callNumber, openDirections } from '../shared/outside'
import { pictureOf } from '../shared/pictures'
import { topBar } from '../shared/topBar'

/**
 * Holds three independent screens that take their data from the active town, app.appAttiva. Info
 * and Condividi also need texts that are loaded, so each connects its buttons first and then fills
 * in the rest through Actions. Contatti uses only columns of the town's record and is complete at
 * once. What is missing is either hidden or shown as a dash.
 */
const CONDIVIDI = { t: "Condividi l'app" }
const VISITA = { t: 'Per info visita @site' }
const NIENTE = '-'

/**
 * Starts hidden, because the text arrives later and may be empty. Info shows it once there are
 * words for it.
 */
const paragraph = () => text({ type: 'p', className: 'p-remove-background pt-2', visible: false })

const card = 'content-card p-3 text-center'

/**
 * The pre-line style turns the \n in lines into visible line breaks, which HTML would otherwise
 * collapse into spaces. The button for the site stays hidden until showSite finds an address.
 */
const presentation = (name: string, lines: string, logo: string) =>
  box({
    className: card,
    children: {
      txtNome: text({ type: 'h6', text: name, className: 'font-weight-bold' }),
      txtDesc: text({ type: 'p', text: lines, style: { whiteSpace: 'pre-line' } }),
      btnSito: button({ clear: true, size: 'small', visible: false }),
      logo: image({ className: 'logo-on-white', src: resMap.get(logo)!, alt: name }),
    },
  })

/**
 * Everything about the phone comes from the town's record and is shown at once, so calling is
 * possible while the texts are still loading. The two cards about the makers have fixed words, and
 * only their links depend on parameters of the session.
 */
export class Info extends screenOf('Info', {
  page: page({
    children: {
      header: topBar('Info'),
      content: content({
        padding: 'padding',
        children: {
          cntInfoLogo: box({
            className: 'text-center info-icon',
            children: { icoInfo: icon({ icon: 'vyk-info2', color: 'primary' }) },
          }),
          btnCall: button({
            label: 'Chiama ora',
            className: 'button-highlight',
            block: true,
            round: true,
            visible: false,
          }),
          txtTitolo1: text({ type: 'h5', textColor: 'primary' }),
          cntInfo: box({
            className: card,
            children: {
              cntPhone: box({
                visible: false,
                children: {
                  lblInfo: text({ type: 'p', text: 'Per info e prenotazioni' }),
                  imgPhone: icon({ icon: 'vyk-telefono', className: 'mr-2' }),
                  lblPhone: text({ type: 'span', className: 'font-weight-bold' }),
                },
              }),
              txtParagrafo1: paragraph(),
            },
          }),
          txtTitolo2: text({ type: 'h5', textColor: 'primary' }),
          cntParagrafo: box({
            className: card,
            visible: false,
            children: { txtParagrafo2: paragraph(), txtParagrafo3: paragraph() },
          }),
          cntVerdil: presentation(
            'LUNAVERDE',
            'Network Delivery e Mobile\nCommerce in franchising Lunaverde',
            'verdil-logo',
          ),
          cntZentaro: presentation(
            'BUSINESS PARTNER ZENTARO INTERNATIONAL',
            'App realizzata da Zentaro International srl',
            'zentaro-logo',
          ),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)

  override async onLoad(): Promise<void> {
    const { app } = this
    const shown = this.page.content
    const phone = app.appAttiva?.Telefono
    shown.btnCall.visible = Boolean(phone)
    // The number is certain to exist here, because the button is visible only with one.
    shown.btnCall.onClick = () => callNumber(app, phone!)
    shown.cntInfo.cntPhone.visible = Boolean(phone)
    shown.cntInfo.cntPhone.lblPhone.innerText = phone ?? ''
    showSite(app, shown.cntVerdil.btnSito, 'productSite')
    showSite(app, shown.cntZentaro.btnSito, 'makerSite')
    const load = async (): Promise<void> => {
      const texts = await app.appAttiva!.getAppTesto()
      shown.txtTitolo1.innerText = texts.Titolo1 ?? ''
      shown.txtTitolo2.innerText = texts.Titolo2 ?? ''
      const { cntInfo, cntParagrafo } = shown
      const paragraphs = [
        [cntInfo.txtParagrafo1, texts.Paragrafo1],
        [cntParagrafo.txtParagrafo2, texts.Paragrafo2],
        [cntParagrafo.txtParagrafo3, texts.Paragrafo3],
      ] as const
      // Each paragraph is judged by itself, so an empty one leaves no gap between the others.
      for (const [place, words] of paragraphs) {
        place.visible = Boolean(words)
        place.innerHTML = words ?? ''
      }
      // The card stays if either part has something to show. A town with a phone but no first
      // paragraph keeps it for the number alone; with neither, the empty frame disappears.
      cntInfo.visible = Boolean(phone || texts.Paragrafo1)
      cntParagrafo.visible = Boolean(texts.Paragrafo2 || texts.Paragrafo3)
    }
    await this.actions.fill(shown.cntInfo, load, CARICAMENTO)
  }
}

/**
 * Makes a row without text or action. Contatti adds both, depending on whether the town has a
 * value.
 */
const contact = (iconName: string) =>
  item({
    type: 'button',
    detail: 'none',
    wrapText: true,
    children: { icon: icon({ icon: iconName }), label: label({}) },
  })

/**
 * Rows without a value stay in their place, so the list has the same three lines in every town.
 */
export class Contatti extends screenOf('Contatti', {
  page: page({
    children: {
      header: topBar('Contatti'),
      content: content({
        children: {
          txtTitle1: text({ type: 'h5', text: 'I nostri recapiti', textColor: 'primary', className: 'px-3' }),
          lstContatti: list({
            noLines: true,
            children: {
              itmEmail: contact('vyk-email'),
              itmTelefono: contact('vyk-telefono'),
              itmIndirizzo: contact('vyk-pin-mappa'),
            },
          }),
        },
      }),
    },
  }),
}) {
  override onLoad(): void {
    const { app } = this
    const { Email, Telefono, IndirizzoGeo } = app.appAttiva!
    const { itmEmail, itmTelefono, itmIndirizzo } = this.page.content.lstContatti
    // Each entry joins a row, its value and what a tap does, so that one loop can treat them
    // alike. The actions are only functions here, and nothing opens while the list is being built.
    const rows = [
      [itmEmail, Email, () => app.open(`mailto:${Email ?? ''}`, '_system')],
      [itmTelefono, Telefono, () => callNumber(app, Telefono!)],
      [itmIndirizzo, IndirizzoGeo, () => openDirections(app, IndirizzoGeo)],
    ] as const
    for (const [row, value, open] of rows) {
      row.label.innerText = value || NIENTE
      // A row that shows the dash gets no handler, so the number that callNumber receives is never
      // missing.
      if (value) row.onClick = open
    }
  }
}

/**
 * The message is put together only when the button is tapped, from the loaded text and the links
 * in the town's record. The picture and text on the page are defaults, and only the picture can be
 * replaced by the town's own.
 */
export class Condividi extends screenOf('Condividi', {
  page: page({
    children: {
      header: topBar('Condividi'),
      footer: footer({
        children: {
          cntButton: box({
            className: 'px-3 pb-2',
            children: {
              btnCondividi: button({
                label: 'Condividi',
                className: 'button-highlight',
                block: true,
                round: true,
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          imgCondividi: image({ className: 'w-100', src: resMap.get('shareImgDefault')! }),
          txtCondividi: text({ type: 'h5', text: "Condividi l'app", className: 'text-center p-3' }),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Empty until the texts have arrived, and also when the town has none. The invitation then
   * consists of the store links alone.
   */
  private testo = ''

  override async onLoad(): Promise<void> {
    const { app } = this
    this.page.footer.cntButton.btnCondividi.onClick = () => this.actions.run(() => this.share())
    const load = async (): Promise<void> => {
      const texts = await app.appAttiva!.getAppTesto()
      const picture = pictureOf(app, 'Appl', texts.ImgCondividi)
      // Without a picture of the town's own, the default from the layout remains.
      if (picture) this.page.content.imgCondividi.src = picture
      this.testo = texts.Condividi ?? ''
    }
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }

  private async share(): Promise<void> {
    const { app } = this
    const message = invitation(this.testo, app.appAttiva!)
    await app.device.socialSharing.shareWithOptions({ message, chooserTitle: translatorOf(app)(CONDIVIDI) })
  }
}

/**
 * The part of the town's record that an invitation needs, so invitation() can be called with any
 * object that has these two links.
 */
interface Stores {
  readonly LinkPlayStore: string | null
  /** Empty when the app isn't in this store. */
  readonly LinkAppleStore: string | null
}

/**
 * Joins the parts with blank lines. For the text Ciao, no Play link and an empty Apple link, the
 * result is Ciao, a blank line, then Android: with a dash below it, and no part about Apple.
 */
export function invitation(testo: string, { LinkPlayStore, LinkAppleStore }: Stores): string {
  const stores = [`Android:\n${LinkPlayStore || NIENTE}`]
  // Empty and null differ here: an empty link leaves the store out, while null keeps its heading
  // with a dash below. For the Play link both give the dash.
  if (LinkAppleStore !== '') stores.push(`Apple:\n${LinkAppleStore ?? NIENTE}`)
  return [testo, ...stores].join('\n\n')
}

/**
 * Shows the button only if the session has the parameter. The label gives the site as it is
 * written there, and formatHttpUrl is applied only to the address that is opened.
 */
function showSite(
  session: Session,
  place: Info['page']['content']['cntVerdil']['btnSito'],
  parameter: 'productSite' | 'makerSite',
): void {
  const site = session.getParameter(parameter)
  place.visible = Boolean(site)
  place.label = translatorOf(session)(VISITA, { site })
  place.onClick = () => session.open(formatHttpUrl(site ?? ''), '_blank')
}
