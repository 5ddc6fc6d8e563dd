// The menus that customers and merchants have for their accounts.

import { box, button, content, icon, item, label, list, page, screenOf, text, toggle } from '../../../runtime'
import type { Session } from '../../../runtime'
import { signOut } from '../../session/identity'
import { receivedOrders } from '../../session/newOrders'
import { isOrderNews } from '../../session/orderNews'
import { vlAppID, vlTipoLogin } from '../../valueLists/app'
import { Negozio } from '../../data/shops/negozio'
import { NegozioLingua } from '../../data/shops/negozioLingua'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { openCarrello } from '../shared/cartButton'
import { ATTENDI, showConfirmMessage } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import { showPicture } from '../shared/pictures'
import { topBar } from '../shared/topBar'

const USCIRE = { t: 'Sei sicuro di voler effettuare il logout?' }

/**
 * Makes an entry of a menu. The colour goes to both icon and label, and null leaves them in their
 * usual one.
 */
const entry = (iconName: string, name: string, color: 'danger' | null = null) =>
  item({
    type: 'button',
    detail: 'none',
    children: {
      icon: icon({ icon: iconName, color }),
      label: label({ text: name, className: 'font-weight-semibold', color }),
    },
  })

/**
 * The icon is empty here because `switchesDarkMode` chooses it. Being a function, it gives each of
 * the two menus an item of its own.
 */
const darkMode = () =>
  item({
    children: {
      icon: icon({}),
      label: label({ text: 'Dark mode', className: 'font-weight-semibold' }),
      tglDarkTheme: toggle(),
    },
  })

/**
 * The customer's menu. Which entries are visible is decided once, in `onLoad`, from the session's
 * cart, edition and user.
 */
export class MenuAccountUtente extends screenOf('MenuAccountUtente', {
  page: page({
    children: {
      header: topBar('Account'),
      content: content({
        children: {
          list: list({
            noLines: true,
            children: {
              itmInfo: entry('vyk-user', 'I miei dati'),
              itmOrdini: entry('vyk-bag', 'I miei ordini'),
              itmCarrello: entry('vyk-carrello', 'Carrello'),
              itmFidelity: entry('vyk-portafoglio', 'Fidelity Card'),
              itmCambiaPassword: entry('vyk-chiave', 'Modifica password'),
              itmDarkMode: darkMode(),
              itmLogout: entry('vyk-logout', 'Logout', 'danger'),
            },
          }),
        },
      }),
    },
  }),
}) {
  override onLoad(): void {
    const { itmInfo, itmOrdini, itmCarrello, itmFidelity, itmCambiaPassword, itmDarkMode, itmLogout } =
      this.page.content.list
    const actions = new Actions(this.app)
    // A session without a cart counts as one with an empty cart, and the entry is hidden in both
    // cases.
    itmCarrello.visible = (this.app.carrello?.length ?? 0) > 0
    // Compared with `true`, so the entry is also hidden when there is no edition or the value is
    // null.
    itmFidelity.visible = this.app.appAttiva?.FidelityAttiva === true
    itmFidelity.onClick = () => actions.open('FidelityCard')
    switchesDarkMode(this.app, itmDarkMode)
    itmInfo.onClick = () => actions.open('MieiDatiCli')
    itmOrdini.onClick = () => actions.open('MieiOrdini')
    // Whoever signs in through Facebook gets no entry for changing a password.
    itmCambiaPassword.visible = this.app.utente?.TipoLogin !== vlTipoLogin.Facebook
    itmCarrello.onClick = () => openCarrello(this.app, actions)
    itmCambiaPassword.onClick = () => actions.open('CambiaPassword')
    itmLogout.onClick = () => actions.run(() => logout(this.app))
  }
}

/**
 * An entry with a fixed caption and a second text that stays empty until `loadShop` fills it.
 * `pre-line` keeps the line breaks of that text, which HTML would otherwise show as spaces.
 */
const hours = (iconName: string, caption: string) =>
  item({
    wrapText: true,
    children: {
      icon: icon({ icon: iconName }),
      label: label({
        children: {
          caption: text({ type: 'span', className: 'd-block font-weight-semibold', text: caption }),
          hours: text({ className: 'd-block', style: { whiteSpace: 'pre-line' } }),
        },
      }),
    },
  })

/**
 * The merchant's menu. `onLoad` first makes the entries usable and only then loads the shop, which
 * fills the picture, the name and the hours. The number of received orders is independent of that:
 * it is renewed on loading, on coming back and on news of orders.
 */
export class MenuAccountEsercente extends screenOf('MenuAccountEsercente', {
  page: page({
    children: {
      header: topBar('Area esercente'),
      content: content({
        children: {
          boxAttivita: box({
            className: 'picture box-with-gradient shop-hero merchant-shop',
            children: {
              lblNomeAttivita: text({ type: 'h2' }),
              txtUsername: text({ type: 'p' }),
              btnInfo: button({
                label: 'Informazioni',
                className: 'button-highlight',
                size: 'small',
                visible: false,
              }),
            },
          }),
          cntInfo: list({
            noLines: true,
            visible: false,
            children: {
              OrariApertura: hours('vyk-orologio2', 'Orari di apertura'),
              OrariConsegna: hours('vyk-consegnacibo', 'Orari di consegna'),
            },
          }),
          list: list({
            noLines: true,
            children: {
              itmMieiDati: entry('vyk-user', 'I miei dati'),
              itmOrdini: entry('vyk-bag', ''),
              itmCambiaPassword: entry('vyk-chiave', 'Modifica password'),
              itmDarkMode: darkMode(),
              itmLogout: entry('vyk-logout', 'Logout'),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Undefined until `loadShop` has found the shop. Whoever reads it has to allow for that, as the
   * handler of `btnInfo` does.
   */
  private shop: Negozio | undefined
  /** The shop's texts in the merchant's language. Null when there are none. */
  private texts: NegozioLingua | null = null

  override async onLoad(): Promise<void> {
    const { boxAttivita, list: entries } = this.page.content
    const actions = new Actions(this.app)
    boxAttivita.txtUsername.innerText = this.app.utente?.Username ?? ''
    entries.itmMieiDati.onClick = () => actions.open('MieiDatiEse')
    entries.itmOrdini.onClick = () => actions.open('MieiOrdini')
    entries.itmCambiaPassword.onClick = () => actions.open('CambiaPassword')
    entries.itmLogout.onClick = () => actions.run(() => logout(this.app))
    switchesDarkMode(this.app, entries.itmDarkMode)
    // Comes before the wait for the shop, so the entry for orders has its text at once. Its label
    // is made without one.
    this.countNew()
    // Shop and texts are read at the tap, not now, when they aren't loaded yet.
    boxAttivita.btnInfo.onClick = () =>
      this.shop && actions.open('NegozioInfo', { objNeg: this.shop, objLin: this.texts })
    // His taps count meanwhile.
    await new Actions(this.app).fill(this.page.content, () => this.loadShop())
  }

  /**
   * The merchant may come back from his orders, where the number can have changed.
   */
  override onBack(): void {
    this.countNew()
  }

  /**
   * Other kinds of messages also arrive here and are left alone.
   */
  override onMessage(message: unknown): void {
    if (isOrderNews(message)) this.countNew()
  }

  /** The message about a new order is gone when the merchant looks at his phone again. */
  private countNew(): void {
    const { icon, label } = this.page.content.list.itmOrdini
    label.innerText = receivedOrders(this.app)
    // With 2 new orders icon and label are highlighted. With none the colour goes back to null,
    // which also removes an earlier highlight.
    icon.color = label.color = this.app.newOrders.size > 0 ? 'primary' : null
  }

  /**
   * Fills what `onLoad` left open. All elements are set after both answers have arrived, so the
   * screen never shows the shop with only half of its data.
   */
  private async loadShop(): Promise<void> {
    const { app } = this
    const { boxAttivita, cntInfo } = this.page.content
    const Codice = app.esercente?.IDNegozio
    // Neither question needs the other's answer, so they run at the same time. Only the first shop
    // is taken from its collection.
    const [[shop], texts] = await Promise.all([
      Negozio.loadCollection(app, { Codice }),
      NegozioLingua.loadCollection(app, { IDNegozio: Codice }),
    ])
    // Without a shop the information button and the hours stay invisible, as they were made. The
    // other entries work all the same.
    if (!shop) return
    // The texts in the user's language come first, then the first ones loaded, then none. A
    // merchant whose language has no texts thus sees those of another language and not an empty
    // screen.
    const inLanguage = [...texts].find(({ IDLingua }) => IDLingua === app.utente?.IDLinguaApp)
    const shown = inLanguage ?? [...texts][0] ?? null
    this.shop = shop
    this.texts = shown
    showPicture(boxAttivita, app, 'Negozio', shop.Immagine1)
    boxAttivita.lblNomeAttivita.innerText = shop.Nome ?? ''
    boxAttivita.btnInfo.visible = true
    // Each of the two entries is shown only if it has a text. The names are the same in the texts
    // and on the screen, so one loop serves both.
    for (const name of ['OrariApertura', 'OrariConsegna'] as const) {
      cntInfo[name].visible = Boolean(shown?.[name])
      cntInfo[name].label.hours.innerText = shown?.[name] ?? ''
    }
    // The list is visible as soon as one entry is. With only delivery hours it appears with that
    // single entry, and with neither it doesn't leave an empty block.
    cntInfo.visible = Boolean(shown?.OrariApertura || shown?.OrariConsegna)
  }
}

/** Only the edition for tests also has a light look. */
function switchesDarkMode(
  session: Session,
  entry: MenuAccountUtente['page']['content']['list']['itmDarkMode'],
): void {
  const { icon, tglDarkTheme } = entry
  // Switch and icon change only here, so they can't disagree.
  const show = (isDark: boolean): void => {
    tglDarkTheme.checked = isDark
    icon.icon = isDark ? 'vyk-sole' : 'vyk-luna'
  }
  entry.visible = session.appAttiva?.Codice === vlAppID.Test
  // The switch has changed already when this runs, so its state is the new choice.
  tglDarkTheme.onChange = () => {
    const isDark = tglDarkTheme.checked === true
    // The theme keeps the choice as a text, `true` or `false`. It has to be compared as a text,
    // too, because the text `false` would count as true in a condition.
    session.updateTheme({ darkMode: String(isDark) })
    show(isDark)
  }
  // Shows the stored choice when the menu opens. A missing value counts as not dark.
  show(session.theme.darkMode === 'true')
}

/**
 * Both menus sign out through this. Nothing happens unless the user confirms. The first screen is
 * opened only after `signOut` has ended, so it is built for a session without the user.
 */
async function logout(session: Session): Promise<void> {
  if (!(await showConfirmMessage(session, USCIRE))) return
  await whileSaving(session, ATTENDI, () => signOut(session))
  Main.hideItems(session)
  Main.openFirst(session)
}
