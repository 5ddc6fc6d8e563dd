// What customers and merchants find under their account.

import { content, header, icon, item, label, list, navBar, page, screenOf, title } from '../../../runtime'
import type { Session } from '../../../runtime'
import { signedOut } from '../../session/identity'
import { Utente } from '../../ZOVIR/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { showConfirmMessage } from '../shared/messages'

/**
 * Declaration merging: the two names join the interface that all screens share. Both screens take
 * no particular options, hence `object`.
 */
declare module '../navigation/screens' {
  interface Screens {
    MenuAccountUtente: object
    MenuAccountEsercente: object
  }
}

const USCIRE = { t: 'Sei sicuro di voler effettuare il logout?' }

/**
 * Gives a row without a handler. Each onLoad attaches one, finding the row by the key under which
 * it stands in the list's children.
 */
const entry = (iconName: string, text: string) =>
  item({
    type: 'button',
    detail: 'none',
    children: { icon: icon({ icon: iconName }), label: label({ text, className: 'font-weight-semibold' }) },
  })

const top = (text: string) =>
  header({
    children: {
      navbar: navBar({
        backButton: true,
        backButtonText: '<',
        noBorderBottom: true,
        children: { title: title({ text }) },
      }),
    },
  })

export class MenuAccountUtente extends screenOf('MenuAccountUtente', {
  page: page({
    children: {
      header: top('Account'),
      content: content({
        children: {
          list: list({
            noLines: true,
            children: {
              itmOrdini: entry('vyk-bag', 'I miei ordini'),
              itmCarrello: entry('vyk-carrello', 'Carrello'),
              itmLogout: entry('vyk-logout', 'Logout'),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * The page's tree is reached by its keys, so renaming a row above means renaming it here too.
   */
  override onLoad(): void {
    const { itmOrdini, itmCarrello, itmLogout } = this.page.content.list
    const actions = new Actions(this.app)
    // A session without a cart counts as one with 0 rows, so the entry shows from the first
    // product on. This is decided once, while the screen loads.
    itmCarrello.visible = (this.app.carrello?.length ?? 0) > 0
    itmOrdini.onClick = () => Main.push(this.app, 'MieiOrdini')
    itmCarrello.onClick = () => Main.push(this.app, 'Carrello')
    itmLogout.onClick = () => actions.run(() => logout(this.app))
  }
}

export class MenuAccountEsercente extends screenOf('MenuAccountEsercente', {
  page: page({
    children: {
      header: top('Area esercente'),
      content: content({
        children: {
          list: list({
            noLines: true,
            children: {
              itmOrdini: entry('vyk-bag', 'Ordini ricevuti'),
              itmLogout: entry('vyk-logout', 'Logout'),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Merchants go to the same 'MieiOrdini' screen as customers, under another label, and have no
   * cart entry.
   */
  override onLoad(): void {
    const { itmOrdini, itmLogout } = this.page.content.list
    const actions = new Actions(this.app)
    itmOrdini.onClick = () => Main.push(this.app, 'MieiOrdini')
    itmLogout.onClick = () => actions.run(() => logout(this.app))
  }
}

/**
 * Nothing changes until the user confirms. The steps run in order: Utente.esci gets the device's
 * identifier, or '' where the device has none, and only when it has succeeded does signedOut run.
 * If either rejects, the menu items and the screen stay as they are.
 */
async function logout(session: Session): Promise<void> {
  if (!(await showConfirmMessage(session, USCIRE))) return
  await Utente.esci(session, session.device.uuid ?? '')
  await signedOut(session)
  Main.hideItems(session)
  Main.push(session, 'Home', { remove: true })
}
