// Sends one request to an outside service and waits for the answer, at most for a time limit. The log gets the
// service's name, a code and the service's id of the request. Addresses, contents and keys stay out of it.

import type { ServiceSettings } from '../../common/serviceSettings'
import type { Application } from '../application'

/** What a connector needs of the application: the services' addresses, and a place to tell of failures. */
export type Cloud = Pick<Application, 'services' | 'log'>

export function servicesOf({ services }: Cloud): ServiceSettings {
  if (!services) throw new Error('Only the cloud asks the services outside')
  return services
}

export interface ServiceRequest {
  method?: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string | Uint8Array<ArrayBuffer>
  /** Milliseconds for the whole answer. */
  limit: number
  /** The answer's header with the service's id of the request. */
  idHeader?: string
}

export interface ServiceAnswer {
  /** 0 when no whole answer came. The service may have done its work nevertheless. */
  status: number
  text: string
  /** Nothing when the text isn't JSON. Error pages of gateways aren't, for example. */
  json: unknown
  requestId: string | null
}

/** Never rejects. */
export async function askService(
  cloud: Cloud,
  service: string,
  address: string,
  { limit, idHeader, ...request }: ServiceRequest,
): Promise<ServiceAnswer> {
  try {
    // Redirects aren't followed: the request's keys are for this service alone.
    const response = await fetch(address, {
      ...request,
      redirect: 'manual',
      signal: AbortSignal.timeout(limit),
    })
    const text = await response.text()
    const requestId = idHeader ? response.headers.get(idHeader) : null
    if (!response.ok) logFailure(cloud, service, response.status, requestId)
    return { status: response.status, text, json: parsed(text), requestId }
  } catch (error) {
    logFailure(cloud, service, reasonOf(error))
    return { status: 0, text: '', json: undefined, requestId: null }
  }
}

export function logFailure(
  cloud: Cloud,
  service: string,
  code: string | number,
  requestId: string | null = null,
): void {
  cloud.log('WARN', `${service} failed: ${code}`, 'connectors', requestId ? { requestId } : {})
}

function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return 'unknown'
  if (error.name === 'TimeoutError') return 'time limit'
  const { code } = (error.cause ?? error) as { code?: unknown }
  return typeof code === 'string' ? code : error.name
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text) as unknown
  } catch {
    return undefined
  }
}
