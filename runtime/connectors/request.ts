// Sends one request to an outside service and waits for the answer, at most for a time limit. The log gets the
// service's name, a code and the service's id of the request. Addresses, contents and keys stay out of it.

import { once } from 'node:events'
import { request as requestPlain, Agent as PlainAgent } from 'node:http'
import type { IncomingMessage } from 'node:http'
import { request as requestSafe, Agent as SafeAgent } from 'node:https'
import { buffer } from 'node:stream/consumers'
import type { ServiceSettings } from '../../common/serviceSettings'
import { parseJson } from '../../common/values'
import type { Application } from '../application/application'
import type { Session } from '../session/session'

/** What a connector needs of the application: the services' addresses, and a place to tell of failures. */
export type Cloud = Pick<Application, 'services' | 'log'>

/** The same for the work of one session. Its trace tells of failures, too. */
export function cloudOf({ application, dttobj }: Pick<Session, 'application' | 'dttobj'>): Cloud {
  return {
    services: application.services,
    log(level, message, sender, data) {
      application.log(level, message, sender, data)
      dttobj.log(message, ...(data ? [data] : []))
    },
  }
}

export function servicesOf({ services }: Cloud): ServiceSettings {
  if (!services) throw new Error('Only the cloud asks the services outside')
  return services
}

/** Hosts with their ports that may lie in a private network, although files are loaded from them. */
export function openHostsOf(cloud: Cloud): readonly string[] {
  return servicesOf(cloud).privateHosts.split(/\s+/)
}

/** Connections stay open for the next requests. Services close idle ones after 5 seconds, so we do that before. */
const IDLE = { keepAlive: true, timeout: 4000 }
const kept = { plain: new PlainAgent(IDLE), safe: new SafeAgent(IDLE) }
/** Codes of a connection that the other side has closed. */
const CLOSED = new Set(['ECONNRESET', 'EPIPE'])
/** Each request has a connection of its own. */
const single = { plain: new PlainAgent(), safe: new SafeAgent() }

export interface ServiceRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  headers?: Record<string, string>
  body?: string | Uint8Array<ArrayBuffer>
  /** Milliseconds for the whole answer. */
  limit: number
  /** The answer's header with the service's id of the request. */
  idHeader?: string
  /**
   * The service must not get the request twice. So it goes over a new connection: a service may close a kept one at any
   * moment, and then nobody knows what it has received.
   */
  isUnique?: boolean
}

export interface ServiceAnswer {
  /** 0 when no whole answer came. The service may have done its work nevertheless. */
  status: number
  text: string
  bytes: Uint8Array
  /** Nothing when the text isn't JSON. Error pages of gateways aren't, for example. */
  json: unknown
  requestId: string | null
}

const NOTHING = new Uint8Array()

/** Never rejects. */
export async function askService(
  cloud: Cloud,
  service: string,
  address: string,
  { limit, idHeader, ...request }: ServiceRequest,
): Promise<ServiceAnswer> {
  const signal = AbortSignal.timeout(limit)
  try {
    const response = await send(address, request, signal)
    const { statusCode: status = 0, headers } = response
    const bytes = await buffer(response)
    const text = bytes.toString()
    const requestId = (idHeader && headers[idHeader]?.toString()) || null
    if (status < 200 || status > 299) logFailure(cloud, service, status, requestId)
    return { status, text, bytes, json: parseJson(text), requestId }
  } catch (error) {
    logFailure(cloud, service, signal.aborted ? 'time limit' : reasonOf(error))
    return { status: 0, text: '', bytes: NOTHING, json: undefined, requestId: null }
  }
}

/**
 * An order asks five services, and this takes a third of the work of `fetch`. Redirects aren't followed, since the
 * request's keys are for this service alone.
 */
async function send(
  address: string,
  request: Omit<ServiceRequest, 'limit' | 'idHeader'>,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const { method = 'GET', headers = {}, body, isUnique = false } = request
  const options = { method, headers, signal }
  const agents = isUnique ? single : kept
  const sent = address.startsWith('https:')
    ? requestSafe(address, { ...options, agent: agents.safe })
    : requestPlain(address, { ...options, agent: agents.plain })
  // Whoever reads the answer hears of later errors there.
  sent.on('error', () => undefined)
  sent.end(body)
  try {
    const [answer] = (await once(sent, 'response')) as [IncomingMessage]
    return answer
  } catch (error) {
    // The service has closed the kept connection just when the request left.
    if (sent.reusedSocket && CLOSED.has(reasonOf(error)))
      return send(address, { ...request, isUnique: true }, signal)
    throw error
  }
}

/** A value for an address or a form. A text that was cut in the middle of an emoji ends with the sign for what can't be read. */
export function encodeText(text: string): string {
  return encodeURIComponent(Buffer.from(text).toString())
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
  const { code } = error as { code?: unknown }
  return typeof code === 'string' ? code : error.name
}
