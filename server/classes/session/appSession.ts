// The session of the app, on the phone and on the cloud: what every screen and every operation finds at hand.

import { Locale } from '../../session/locale'
import { Session } from '../../session/session'
import { TOWN_TIME_ZONE } from '../library/dates'
import type { Parametri } from '../library/parametri'
import type { Cliente } from '../ZOVIR/accounts/cliente'
import type { Esercente } from '../ZOVIR/accounts/esercente'
import type { Utente } from '../ZOVIR/accounts/utente'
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

  override onStart(): unknown {
    return this.isServerSession() ? this.application.housekeeping?.(this) : undefined
  }
}
