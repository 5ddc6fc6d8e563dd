// What all stand-ins of outside services share: a server on this machine that keeps what it was sent and, when a test
// asks for it, lets its callers down as real services do.

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { IncomingHttpHeaders } from 'node:http'
import { createServer as createHttp2Server } from 'node:http2'
import type { AddressInfo, Server, Socket } from 'node:net'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import type { RequestHandler } from '../../host/host'

/** What begins with it is meant for browsers, everything else for the cloud. */
const PAGE_PATH = '/page/'

export interface ServiceRequest {
  method: string
  /** Without its query. */
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
}

export interface ServiceResponse {
  status: number
  headers?: Record<string, string>
  /** A record travels as JSON. */
  body?: string | Buffer | object
}

/**
 * `slow` answers after two seconds. `silent` never answers, `cutBefore` hangs up, `error` answers 500 and `page` with a
 * gateway's HTML, all without doing the work. `cutAfter` does it and hangs up.
 */
export type Failure = 'slow' | 'silent' | 'cutBefore' | 'cutAfter' | 'error' | 'page'

export interface FailureScope {
  /** Of the requests that fail. */
  path?: RegExp
  /** After so many the service works again. */
  times?: number
}

/** What requests and answers of both protocols have in common. */
interface Incoming extends Readable {
  method?: string
  url?: string
  headers: IncomingHttpHeaders
}

interface Outgoing {
  writeHead(status: number, headers: Record<string, string>): unknown
  end(body: string | Buffer): unknown
  destroy(error?: Error): unknown
}

const SLOWNESS = 2000
/** A running app sends without end. */
const MOST_REQUESTS = 1000

export class StandIn {
  /** What came, failed requests included, the oldest first. */
  readonly requests: ServiceRequest[] = []
  private readonly server: Server
  private readonly connections = new Set<Socket>()
  private failure: (Required<FailureScope> & { kind: Failure }) | null = null

  constructor(
    private readonly answer: (request: ServiceRequest) => ServiceResponse | Promise<ServiceResponse>,
    protocol: 'HTTP/1.1' | 'HTTP/2' = 'HTTP/1.1',
  ) {
    const serve = (request: Incoming, response: Outgoing): void => {
      this.serve(request, response).catch((error: Error) => response.destroy(error))
    }
    this.server = protocol === 'HTTP/2' ? createHttp2Server(serve) : createServer(serve)
    this.server.on('connection', (connection: Socket) => {
      this.connections.add(connection)
      connection.once('close', () => this.connections.delete(connection))
    })
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }

  async start(): Promise<this> {
    this.server.listen(0, '127.0.0.1')
    await once(this.server, 'listening')
    return this
  }

  async stop(): Promise<void> {
    const closed = once(this.server, 'close')
    this.server.close()
    for (const connection of this.connections) connection.destroy()
    await closed
  }

  /** Lets requests fail from now on. */
  fail(kind: Failure, { path = /^/, times = Infinity }: FailureScope = {}): void {
    this.failure = { kind, path, times }
  }

  work(): void {
    this.failure = null
  }

  async serve(incoming: Incoming, response: Outgoing, address = incoming.url): Promise<void> {
    const { pathname, searchParams } = new URL(address ?? '/', 'http://localhost')
    const request = {
      method: incoming.method ?? 'GET',
      path: pathname,
      query: searchParams,
      headers: incoming.headers,
      body: await buffer(incoming),
    }
    this.requests.push(request)
    if (this.requests.length > MOST_REQUESTS) this.requests.shift()
    switch (this.failureOf(request)) {
      case 'silent':
        return
      case 'cutBefore':
        response.destroy()
        return
      case 'cutAfter':
        await this.answer(request)
        response.destroy()
        return
      case 'error':
        send(response, { status: 500, body: { error: { message: 'An unknown error occurred' } } })
        return
      case 'page':
        send(response, { status: 502, headers: HTML, body: '<html><h1>502 Bad Gateway</h1></html>' })
        return
      case 'slow':
        await delay(SLOWNESS, undefined, { ref: false })
    }
    send(response, await this.answer(request))
  }

  private failureOf({ path }: ServiceRequest): Failure | null {
    if (!this.failure?.path.test(path) || this.failure.times <= 0) return null
    this.failure.times--
    return this.failure.kind
  }
}

/**
 * Passes on what browsers ask of the services, by their names. The host answers "/standIns/maps/script.js" with the
 * "/page/script.js" of "maps": under its own address phones in the same network reach it too.
 */
export function pagesOf(services: Readonly<Record<string, StandIn>>): RequestHandler {
  const byName = new Map(Object.entries(services))
  return async (request, response) => {
    // Steps to folders above are taken here, or they would lead to what is the cloud's.
    const { pathname, search } = new URL(request.url ?? '/', 'http://localhost')
    const [, name = '', path = ''] = /^\/standIns\/(\w+)\/(.*)$/.exec(pathname) ?? []
    const service = byName.get(name)
    await service?.serve(request, response, PAGE_PATH + path + search)
    return service !== undefined
  }
}

const HTML = { 'content-type': 'text/html; charset=utf-8' }

function send(response: Outgoing, { status, headers, body = '' }: ServiceResponse): void {
  const isRecord = typeof body === 'object' && !Buffer.isBuffer(body)
  response.writeHead(status, { ...(isRecord ? { 'content-type': 'application/json' } : {}), ...headers })
  response.end(isRecord ? JSON.stringify(body) : body)
}
