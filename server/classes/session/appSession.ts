// The app's session on phone and cloud. It has what every screen and operation needs.

import { Locale } from '../../session/locale'
import { Session } from '../../session/session'
import type { StylePayload } from '../../session/sessionStyle'
import { WorkPlaces } from '../../session/workPlaces'
import { STYLE_MAP, createTheme } from '../../device/theme'
import type { Collection } from '../../do/collection'
import { TOWN_TIME_ZONE } from '../library/dates'
import type { HomeRows } from '../screens/catalogue/homeRows'
import type { Parametri } from '../library/parametri'
import { createStylePayload } from '../style/payload'
import type { Cliente } from '../ZOVIR/accounts/cliente'
import type { Esercente } from '../ZOVIR/accounts/esercente'
import type { Indirizzo } from '../ZOVIR/accounts/indirizzo'
import type { Utente } from '../ZOVIR/accounts/utente'
import type { Carrello } from '../ZOVIR/orders/carrello'
import type { DatiOrdine } from '../ZOVIR/orders/datiOrdine'
import type { Negozio } from '../ZOVIR/shops/negozio'
import type { Appl } from '../ZOVIR/tenants/appl'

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
  /** Whoever signs in or out changes the owner of the cart. Nothing is put into it meanwhile. */
  readonly cartTurns: WorkPlaces
  /** The checkout of that cart. */
  doDatiOrdine: DatiOrdine | null
  /** True while an order is being sent. The user can't leave its screen then. */
  isSending: boolean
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
}

// Makes all documents and screens know their session as one of this class.
declare module '../../session/session' {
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
  override readonly cartTurns = new WorkPlaces(1)
  override doDatiOrdine: DatiOrdine | null = null
  override isSending = false
  override negozioAttivo: Negozio | null = null
  override objIndirizzoPindaro: Indirizzo | null = null
  override homeRows: HomeRows | null = null
  override greeted: Promise<unknown> | null = null
  override closeBanner = false
  override bOffertaLetta = false

  override initSession(): void {
    Object.assign(this.theme, createTheme(), { darkMode: 'true' })
    for (const [name, statements] of STYLE_MAP) this.style.set(name, statements)
  }

  override stylePayload(): StylePayload {
    return createStylePayload()
  }

  /** Shows the first screen. */
  openApp?(): unknown

  override onStart(): unknown {
    return this.isServerSession() ? this.application.housekeeping?.(this) : this.openApp?.()
  }
}
