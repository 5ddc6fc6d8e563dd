// The app's session on phone and cloud. It has what every screen and operation needs.

import { Locale, Session, WorkPlaces } from '../../runtime'
import type { Collection, StylePayload } from '../../runtime'
import { TOWN_TIME_ZONE } from '../library/dates'
import type { HomeRows } from '../screens/catalogue/homeRows'
import type { Parametri } from '../library/parametri'
import { createStylePayload } from '../style/payload'
import { THEME } from '../style/theme'
import type { Cliente } from '../data/accounts/cliente'
import type { Esercente } from '../data/accounts/esercente'
import type { Indirizzo } from '../data/accounts/indirizzo'
import type { Utente } from '../data/accounts/utente'
import type { Carrello } from '../data/orders/cart/carrello'
import type { DatiOrdine } from '../data/orders/checkout/datiOrdine'
import type { Negozio } from '../data/shops/negozio'
import type { Appl } from '../data/tenants/appl'

interface AppFields {
  /** The tenant of this app. */
  appAttiva: Appl | null
  /** The user of the app. A guest has a record without a key, which holds his language. */
  utente: Utente | null
  /** The profile of a customer who has signed in. */
  cliente: Cliente | null
  /** The profile of a merchant who has signed in. */
  esercente: Esercente | null
  /** Set when the app starts. */
  norbexParameters: Parametri | null
  /** The id of this phone's guest. His cart is stored under it. */
  idGuest: string | undefined
  /** The lines of the cart, as the cloud has stored them. */
  carrello: Collection<Carrello> | null
  /** Whoever signs in or out waits for what the user before has changed. Nothing is put into the cart meanwhile. */
  readonly userTurns: WorkPlaces
  /** The checkout of that cart. */
  doDatiOrdine: DatiOrdine | null
  /** True while an order is being sent. The user can't leave its screen then. */
  isSending: boolean
  /** The cloud has ended the login, and the phone still signs the user out. */
  isLoginOver: boolean
  /** The shop of a tenant that has only one. */
  negozioAttivo: Negozio | null
  /** The customer's place, in an app for several towns. */
  objIndirizzoPindaro: Indirizzo | null
  /** What the page has brought for the home screen. The screen takes it when it opens. */
  homeRows: HomeRows | null
  /** Resolves once the cloud has said who the user is, when the first screen doesn't wait for that. */
  greeted: Promise<unknown> | null
  /** The user has closed the banner of the first screen. */
  closeBanner: boolean
  /** The user has seen the offer of the first screen. */
  bOffertaLetta: boolean
  /** The keys of the orders that are new to the merchant. */
  readonly newOrders: Set<string>
  /** Those that he has been told of. */
  readonly toldOrders: Set<string>
  /** The number of his shop's latest order when this phone last looked. Undefined before that. */
  lastOrder: number | undefined
}

// Makes all documents and screens know their session as one of this class.
declare module '../../runtime/session/session' {
  interface Session extends AppFields {}
}

export class AppSession extends Session {
  /** Days and hours are those of the town, wherever phone and server are. */
  override readonly locale = new Locale(TOWN_TIME_ZONE)
  override appAttiva: Appl | null = null
  override utente: Utente | null = null
  override cliente: Cliente | null = null
  override esercente: Esercente | null = null
  override norbexParameters: Parametri | null = null
  override idGuest: string | undefined = undefined
  override carrello: Collection<Carrello> | null = null
  override readonly userTurns = new WorkPlaces(1)
  override doDatiOrdine: DatiOrdine | null = null
  override isSending = false
  override isLoginOver = false
  override negozioAttivo: Negozio | null = null
  override objIndirizzoPindaro: Indirizzo | null = null
  override homeRows: HomeRows | null = null
  override greeted: Promise<unknown> | null = null
  override closeBanner = false
  override bOffertaLetta = false
  override readonly newOrders = new Set<string>()
  override readonly toldOrders = new Set<string>()
  override lastOrder: number | undefined = undefined

  override initSession(): void {
    Object.assign(this.theme, THEME)
  }

  override stylePayload(): StylePayload {
    return createStylePayload()
  }

  /** Shows the first screen. */
  openApp?(): unknown

  override onStart(): unknown {
    return this.openApp?.()
  }
}
