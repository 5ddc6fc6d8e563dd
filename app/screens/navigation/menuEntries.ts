// The entries of the side menu. Each opens a screen.

import type { Session } from '../../../runtime'
import { vlRuolo } from '../../valueLists/app'
import type { Appl } from '../../data/tenants/appl'
import type { OptionsOf, ScreenName } from './screens'

type Target = { [Name in ScreenName]: readonly [Name, ...OptionsOf<Name>] }[ScreenName]

interface MenuUser {
  /** Null for a guest. */
  readonly ruolo: number | null
  /** Somebody has been signed in since the app has started. */
  readonly isKnown: boolean
  readonly app: Appl
}

export interface MenuEntry {
  readonly text: string
  readonly icon: string
  /** The screen needs the cloud. */
  readonly online?: boolean
  /** Whether this user sees the entry. Without this function everybody does. */
  readonly isFor?: (user: MenuUser) => boolean
  opens(session: Session): Target
}

const { Cliente, Esercente } = vlRuolo

export const MENU_ENTRIES = {
  Profilo: {
    text: 'Account',
    icon: 'vyk-user',
    isFor: ({ ruolo }) => ruolo === null || ruolo === Cliente,
    opens: ({ utente }) => (utente?.Codice ? ['MenuAccountUtente'] : ['Login', { ruolo: Cliente }]),
  },
  Categorie: {
    text: 'Categorie commerciali',
    icon: 'vyk-negozio',
    online: true,
    isFor: ({ app }) => !app.MonoNegozio,
    opens: () => ['CategorieNegozio'],
  },
  Contatti: { text: 'Contatti', icon: 'vyk-telefono', opens: () => ['Contatti'] },
  Info: { text: 'Info', icon: 'vyk-info2', online: true, opens: () => ['Info'] },
  Coupon: {
    text: 'Coupon',
    icon: 'vyk-sconto',
    online: true,
    isFor: ({ app }) => app.MdlCoupon === true,
    opens: () => ['CouponLista'],
  },
  News: {
    text: 'News',
    icon: 'vyk-megafono',
    online: true,
    isFor: ({ app }) => app.MdlNews === true,
    opens: () => ['NewsLista'],
  },
  Condividi: { text: 'Condividi App', icon: 'vyk-condividi', opens: () => ['Condividi'] },
  Privacy: {
    text: 'Privacy e condizioni',
    icon: 'vyk-lucchetto',
    online: true,
    opens: () => ['PrivacyCondizioni'],
  },
  AreaRiservata: {
    text: 'Area esercente',
    icon: 'vyk-chiave',
    // Customers needn't wonder about it. Merchants can sign in under "Account", too, and find it here once they sign out.
    isFor: ({ ruolo, isKnown }) => (ruolo === null ? isKnown : ruolo === Esercente),
    opens: ({ utente }) => (utente?.Codice ? ['MenuAccountEsercente'] : ['Login', { ruolo: Esercente }]),
  },
} as const satisfies Readonly<Record<string, MenuEntry>>
