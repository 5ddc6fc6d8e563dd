// The app's frame with its side menu. Screens open each other through it: `Main.push(session, 'Negozio', { obj })`.

import {
  box,
  content,
  icon,
  image,
  inBackground,
  item,
  label,
  list,
  MainPage,
  menu,
  screenOf,
  splitPane,
  title,
  toolbar,
  translatorOf,
} from '../../../runtime'
import type {
  Design,
  ElementOf,
  IonNavController,
  OpenScreen,
  ScreenMessage,
  Session,
} from '../../../runtime'
import { sameKey } from '../../../common/ids'
import type { Negozio } from '../../data/shops/negozio'
import { resMap } from '../../resMap'
import { pictureOf } from '../shared/pictures'
import { retePresente } from '../shared/messages'
import { MENU_ENTRIES } from './menuEntries'
import type { MenuEntry } from './menuEntries'
import { TownStack } from './navigationStack'
import type { OptionsOf, ScreenName } from './screens'

const VERSIONE = { t: 'Ver. @n' }
const ENTRIES = Object.entries<MenuEntry>(MENU_ENTRIES)

function entryRow(name: string, text: string) {
  return item({
    type: 'button',
    detail: 'none',
    children: { icon: icon({ icon: name }), label: label({ text, className: 'font-weight-semibold' }) },
  })
}

const rows: Readonly<Record<string, Design<EntryRow>>> = Object.fromEntries(
  ENTRIES.map(([name, entry]) => [name, entryRow(entry.icon, entry.text)]),
)
type EntryRow = ElementOf<typeof entryRow>

export class Main extends screenOf(
  'Main',
  {
    split: splitPane({
      children: {
        menu: menu({
          children: {
            menubar: toolbar({
              className: 'bg-transparent',
              children: {
                menutitle: title({ visible: false }),
                cntLogo: box({
                  className: 'menu-logo',
                  children: { image: image({ src: resMap.get('logo-white')! }) },
                }),
              },
            }),
            menucontent: content({
              children: {
                menuList: list({ noLines: true, children: rows }),
                version: item({
                  detail: 'none',
                  className: 'quiet font-13 mt-5',
                  children: { icon: icon({ icon: 'vyk-codice' }), label: label() },
                }),
              },
            }),
          },
        }),
      },
    }),
  },
  MainPage,
) {
  private isKnown = false

  static push<Name extends ScreenName>(session: Session, name: Name, ...options: OptionsOf<Name>): void {
    // Somebody who has begun something shouldn't be interrupted by an offer.
    session.bOffertaLetta = true
    pushOn(session, name, ...options)
  }

  /** Opens the page of a shop. That of a town's only shop lies below all others, unless an order has just closed them. */
  static openShop(session: Session, obj: Negozio): void {
    if (sameKey(obj.Codice, session.negozioAttivo?.Codice)) Main.backToFirst(session)
    else Main.push(session, 'Negozio', { obj })
  }

  /** Opens a screen again as it was before the page was loaded again. */
  static reopen(session: Session, { name, options }: OpenScreen): void {
    // The cart is empty because the order was sent, or because its shop has closed.
    if (name === 'Carrello' && !session.carrello?.length) return
    Main.of(session)?.stack.push(name, { ...options, animate: false })
  }

  /** Goes one step back, or back to the lowest screen with this name. `info` is passed to the screen that appears. */
  static pop(session: Session, name?: ScreenName, info?: unknown): void {
    Main.of(session)?.stack.pop(name, info)
  }

  /** The same from a screen that has done its work, unless its user has left it meanwhile. */
  static leave(session: Session, screen: ScreenName, ...where: [name?: ScreenName, info?: unknown]): void {
    if (Main.of(session)?.stack.top?.className === screen) Main.pop(session, ...where)
  }

  /** For somebody who has gone back while he was signed in. He stays where he is, unless that is where people sign in. */
  static showSignedIn(session: Session): void {
    const top = Main.of(session)?.stack.top
    if (top?.className === 'Login') Main.pop(session)
    // The page may show whose it is, and his language.
    else inBackground(session, () => top?.onBack?.(top, {}))
  }

  static showMenu(session: Session): void {
    Main.of(session)?.showMenu()
  }

  /** Opens the home screen, or the shop of a town that has only one. All other screens close. */
  static openFirst(session: Session, options: { readonly animate?: boolean } = {}): void {
    const { negozioAttivo: obj } = session
    if (obj) pushOn(session, 'Negozio', { ...options, obj, remove: true })
    else pushOn(session, 'Home', { ...options, remove: true })
  }

  /** Shows the first screen as it is. It only loads what has changed for its user. */
  static backToFirst(session: Session): void {
    const name = session.negozioAttivo ? 'Negozio' : 'Home'
    // An order has closed it.
    if (Main.of(session)?.stack.indexOf(name) === -1) Main.openFirst(session)
    else Main.pop(session, name)
  }

  /** Opens the user's menu. A guest is asked to sign in. */
  static openAccount(session: Session): void {
    const isMerchant = session.esercente !== null
    Main.of(session)?.open(isMerchant ? MENU_ENTRIES.AreaRiservata : MENU_ENTRIES.Profilo)
  }

  /** Must be called after somebody has signed in or out. */
  static hideItems(session: Session): void {
    Main.of(session)?.hideItems()
  }

  static postMessage(session: Session, message: ScreenMessage): void {
    Main.of(session)?.postMessage(message)
  }

  protected override createStack(pages: IonNavController): TownStack {
    return new TownStack(this.app, pages)
  }

  protected override isHeld(): boolean {
    return this.app.isSending
  }

  override onLoad(): void {
    const { appAttiva, norbexParameters } = this.app
    const { menubar, menucontent } = this.split.menu
    const logo = pictureOf(this.app, 'Appl', appAttiva?.Logo2)
    if (logo) menubar.cntLogo.image.src = logo
    menucontent.version.label.innerText = translatorOf(this.app)(VERSIONE, { n: norbexParameters?.Version })
    for (const [name, entry] of ENTRIES) this.row(name).onClick = () => this.open(entry)
    this.hideItems()
  }

  override onMessage(): void {
    this.hideItems()
  }

  /** Shows the entries that are for this user. */
  hideItems(): void {
    const { appAttiva: app, utente } = this.app
    const ruolo = utente?.Codice ? utente.Ruolo : null
    this.isKnown ||= ruolo !== null
    const { isKnown } = this
    for (const [name, { isFor }] of ENTRIES)
      this.row(name).visible = app !== null && (isFor?.({ ruolo, isKnown, app }) ?? true)
  }

  open(entry: MenuEntry): void {
    if (entry.online && !retePresente(this.app)) return
    const [name, options] = entry.opens(this.app)
    // The menu closes at once, so that a second tap can't open another screen.
    this.hideMenu()
    this.app.bOffertaLetta = true
    this.stack.push(name, options ?? {})
  }

  private row(name: string): EntryRow {
    return (this.split.menu.menucontent.menuList as unknown as Readonly<Record<string, EntryRow>>)[name]!
  }
}

function pushOn<Name extends ScreenName>(session: Session, name: Name, ...[options]: OptionsOf<Name>): void {
  Main.of(session)?.stack.push(name, options ?? {})
}
