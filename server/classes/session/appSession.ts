// The session of the app, on the phone and on the cloud: what every screen and every operation finds at hand.

import { Locale } from '../../session/locale'
import { Session } from '../../session/session'
import type { StylePayload } from '../../session/sessionStyle'
import { STYLE_MAP, createTheme } from '../../device/theme'
import type { Collection } from '../../do/collection'
import { TOWN_TIME_ZONE } from '../library/dates'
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
  /** The tenant whose app this is. */
  appAttiva: Appl | null
  /** Whoever uses the app. A guest has a record without a key, which holds his language. */
  utente: Utente | null
  /** The profile of a customer who has signed in. */
  cliente: Cliente | null
  /** The profile of a merchant who has signed in. */
  esercente: Esercente | null
  /** There from the app's start on. */
  norbexParameters: Parametri | null
  /** Names the guest of this phone. He keeps his cart under it. */
  idGuest: string | undefined
  /** The lines of the cart as the cloud has them. */
  carrello: Collection<Carrello> | null
  /** The checkout of that cart. */
  doDatiOrdine: DatiOrdine | null
  /** An order is on its way: no step back leaves its screen. */
  isSending: boolean
  /** The only shop of a tenant that has no other. */
  negozioAttivo: Negozio | null
  /** Where the customer is, in an app for several towns. */
  objIndirizzoPindaro: Indirizzo | null
  /** The user has closed the banner of the first screen. */
  closeBanner: boolean
  /** The user has seen the offer of the first screen. */
  bOffertaLetta: boolean
}

// Every session of this application is one of these, and documents and screens know theirs as `Session`.
declare module '../../session/session' {
  interface Session extends AppFields {}
}

export class AppSession extends Session {
  /** Days and hours are those of the town, wherever phone and server stand. */
  override readonly locale = new Locale(TOWN_TIME_ZONE)
  override appAttiva: Appl | null = null
  override utente: Utente | null = null
  override cliente: Cliente | null = null
  override esercente: Esercente | null = null
  override norbexParameters: Parametri | null = null
  override idGuest: string | undefined = undefined
  override carrello: Collection<Carrello> | null = null
  override doDatiOrdine: DatiOrdine | null = null
  override isSending = false
  override negozioAttivo: Negozio | null = null
  override objIndirizzoPindaro: Indirizzo | null = null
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
