// The session of the app, on the phone and on the cloud: what every screen and every operation finds at hand.

import { Session } from '../../session/session'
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
}

// Every session of this application is one of these, and documents and screens know theirs as `Session`.
declare module '../../session/session' {
  interface Session extends AppFields {}
}

export class AppSession extends Session {
  override appAttiva: Appl | null = null
  override utente: Utente | null = null
  override cliente: Cliente | null = null
  override esercente: Esercente | null = null
}
