// The common base of all stand-ins for outside services. It is a server on this machine that records its requests.
// Tests can let it fail as real services do.

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import { createServer as createHttp2Server } from 'node:http2'
import type { AddressInfo, Server, Socket } from 'node:net'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'

/** Addresses that begin like this are for browsers. All others are for the cloud. */
const PAGE_PATH = '/page/'

export interface ServiceRequest {
  method: string
  /** The address without its query. */
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
}

export interface ServiceResponse {
  status: number
  headers?: Record<string, string>
  /** A record is sent as JSON. */
  body?: string | Buffer | object
}

/**
 * Ways to fail. `slow` answers after two seconds, or when it may. `silent` never answers, `cutBefore` breaks the connection, `error`
 * answers 500, and `page` answers with a gateway's HTML; none of them does the work. `cutAfter` does the work and then
 * breaks the connection.
 */
export type Failure = 'slow' | 'silent' | 'cutBefore' | 'cutAfter' | 'error' | 'page'

export interface FailureScope {
  /** Only requests with such a path fail. */
  path?: RegExp
  /** So many requests fail. After them the service works again. */
  times?: number
  /** What a slow answer waits for instead of two seconds. */
  until?: Promise<unknown>
}

/** What requests and answers have in common in both versions of HTTP. */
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
/** A running app never stops sending, so older requests are dropped. */
const MOST_REQUESTS = 1000

export class StandIn {
  /** All requests, including those that failed, the oldest first. */
  readonly requests: ServiceRequest[] = []
  /**
   * True: a connection is closed when its second request arrives, as happens when the service closes it for being idle at
   * that moment.
   */
  closeKept = false
  private readonly server: Server
  private readonly connections = new Set<Socket>()
  private readonly kept = new WeakSet<Socket>()
  private failure: (FailureScope & { kind: Failure; path: RegExp; times: number }) | null = null

  constructor(
    private readonly answer: (request: ServiceRequest) => ServiceResponse | Promise<ServiceResponse>,
    protocol: 'HTTP/1.1' | 'HTTP/2' = 'HTTP/1.1',
  ) {
    const serve = (request: Incoming & { socket: Socket }, response: Outgoing): void => {
      const { socket } = request
      if (this.closeKept && this.kept.has(socket)) {
        socket.destroy()
        return
      }
      this.kept.add(socket)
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

  /** From now on requests fail in this way. */
  fail(kind: Failure, { path = /^/, times = Infinity, until }: FailureScope = {}): void {
    this.failure = { kind, path, times, until }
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
    const failure = this.failureOf(request)
    switch (failure?.kind) {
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
        await (failure.until ?? delay(SLOWNESS, undefined, { ref: false }))
    }
    send(response, await this.answer(request))
  }

  private failureOf({ path }: ServiceRequest): typeof this.failure {
    if (!this.failure?.path.test(path) || this.failure.times <= 0) return null
    this.failure.times--
    return this.failure
  }
}

/** Gives true when it has answered the request. Nobody else answers it then. */
export type RequestHandler = (request: IncomingMessage, response: ServerResponse) => Promise<boolean>

/**
 * Passes browsers' requests on to the services. For "/standIns/maps/script.js" the host answers with "/page/script.js"
 * of "maps". So phones in the same network can reach the services, too, under the host's address.
 */
export function pagesOf(services: Readonly<Record<string, StandIn>>): RequestHandler {
  const byName = new Map(Object.entries(services))
  return async (request, response) => {
    // Resolves "..", which could otherwise lead to addresses that are only for the cloud.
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
