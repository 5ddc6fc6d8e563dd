// Services on the web that keep documents of a class. Loads, saves and calls go there instead of to the cloud.

import type { Application } from '../application/application'
import type { UrlResponse } from '../fs/http/types'
import type { Session } from '../session/session'
import type { CallDescription } from './callDescription'
import type { RemoteSide } from './documentPlugin'
import type { DocumentSchema } from './documentSchema'
import { documentsOf } from './documents'

/** An operation as a service has it. */
export interface EndpointCall extends CallDescription {
  /** The service has it as a function, which only reads. */
  readonly isFunction?: boolean
}

export interface EndpointRequest {
  method: string
  /** Behind the address of the service. */
  path: string
  /** The options of the query, already encoded. */
  readonly query: string[]
  readonly headers: Record<string, string>
  body?: unknown
  /** The document, list or class that is loaded, saved or called. */
  subject?: object
}

export interface EndpointSettings {
  /**
   * How the service speaks. A class that extends one of ours can replace single steps. A plain service that gives new documents
   * their keys needs its own `readSaved`.
   */
  readonly type: new (session: Session, settings: EndpointSettings) => RemoteSide
  readonly url: string
  readonly authentication?: { readonly username: string; readonly password: string }
  /**
   * Sees each request before it leaves, and may change it. An error stops it. Only our own services know `childLevel`. To bring
   * children along, others need `$expand=NAME` in `query`.
   */
  beforeRequest?(request: EndpointRequest): unknown
  /** Sees each answer before it is read, and may change it. */
  afterRequest?(answer: UrlResponse, request: EndpointRequest): unknown
  /** The name of the class at the service. */
  readonly resource?: string
  /** Properties that have other names there. */
  readonly names?: Readonly<Record<string, string>>
  /** The operations of the class. The service doesn't say what they take. */
  readonly calls?: Readonly<Record<string, EndpointCall>>
}

/** By application, the services of its classes by their names. */
const services = new WeakMap<Application, Map<string, EndpointSettings>>()

/** The documents of the class are kept by this service from now on. */
export function useEndpoint(
  application: Application,
  { schema }: { readonly schema: DocumentSchema },
  settings: EndpointSettings,
): void {
  const known = services.get(application) ?? new Map<string, EndpointSettings>()
  services.set(application, known)
  known.set(schema.className, { ...settings, url: settings.url.replace(/\/$/, '') })
  documentsOf(application).keepers.set(schema.className, (session) => openEndpoint(session, schema))
}

export function endpointOf(
  { application }: Session,
  { className }: DocumentSchema,
): EndpointSettings | undefined {
  return services.get(application)?.get(className)
}

/** Classes of the same address share what speaks with it. */
function openEndpoint(session: Session, schema: DocumentSchema): RemoteSide {
  const settings = endpointOf(session, schema)!
  const { webApiEndpoints } = session
  const known = webApiEndpoints.get(settings.url) as RemoteSide | undefined
  const side = known ?? new settings.type(session, settings)
  webApiEndpoints.set(settings.url, side)
  return side
}
