// One request to an outside service, which ends within a time limit. What fails is logged with the service's name, a code
// and the request's id there: addresses, contents and keys stay out of the log.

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
  /** Header of the answer by which the service finds the request again. */
  idHeader?: string
}

export interface ServiceAnswer {
  /** 0 when the service is silent, out of reach or breaks off. It may have done its work all the same. */
  status: number
  text: string
  /** Nothing when the text isn't JSON, as the error pages of gateways. */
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
    // What is meant for this service must not follow it elsewhere.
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
