// A server that answers with the request that it got, and can fail in all the ways in which servers do.

import { createServer } from 'node:http'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'

export interface TestServer {
  origin: string
  close(): Promise<void>
}

export async function startTestServer(): Promise<TestServer> {
  const server = createServer((request, response) => {
    // A failed answer breaks the connection, so the client gets an error instead of waiting for an
    // end.
    answer(request, response).catch((error: Error) => response.destroy(error))
  })
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close: () => close(server) }
}

async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(request.url ?? '/', 'http://localhost')
  switch (url.pathname) {
    case '/':
      response.setHeader('content-type', 'text/html').end('<!doctype html><title>test</title>')
      return
    case '/echo':
      response.setHeader('content-type', 'application/json').end(JSON.stringify(await described(request)))
      return
    case '/linked':
      response.setHeader('content-type', 'application/hal+json').end('{"shop":"Da Gino"}')
      return
    case '/compressed':
      response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('perché'))
      return
    case '/file':
      response.writeHead(200, { 'content-type': 'application/octet-stream' }).end(Buffer.alloc(100_000, 7))
      return
    case '/done':
      response.setHeader('content-type', 'application/json').end()
      return
    // The first byte is 0x80, the euro sign in windows-1252 but invalid on its own in UTF-8, so
    // the text comes out right only if the client heeds the charset.
    case '/prices':
      response
        .setHeader('content-type', 'text/csv; charset=windows-1252')
        .end(Buffer.from('\x80 5', 'latin1'))
      return
    case '/made':
      response
        .writeHead(201, { 'content-type': 'text/plain; charset=ISO-8859-1' })
        .end(Buffer.from('perché', 'latin1'))
      return
    // Names a compression but sends no bytes, so there is nothing to unpack.
    case '/empty':
      response.writeHead(200, { 'content-encoding': 'gzip' }).end()
      return
    // By default a 302 to /echo; /moved?status=307&to=/done gives a 307 to /done.
    case '/moved':
      response
        .writeHead(Number(url.searchParams.get('status') ?? 302), {
          location: url.searchParams.get('to') ?? '/echo',
        })
        .end()
      return
    // Promises 1000 bytes, sends 4 and cuts the connection after 50 milliseconds, so the body ends
    // too early.
    case '/broken':
      response.writeHead(200, { 'content-length': 1000 }).write('half')
      setTimeout(() => response.destroy(), 50)
      return
    // Gets no answer: the request stays open until the client gives up or the server closes.
    case '/silent':
      return
    default:
      response.writeHead(404).end('not here')
  }
}

async function described(request: IncomingMessage): Promise<Record<string, unknown>> {
  const type = request.headers['content-type'] ?? ''
  // Clients make up a new boundary for each form. Below it becomes "B", so that equal forms give
  // equal bodies.
  const boundary = /boundary=(.*)/.exec(type)?.[1]
  // In latin1 each byte is one character, so bodies that aren't UTF-8 lose nothing.
  const body = (await buffer(request)).toString('latin1')
  return {
    method: request.method,
    url: request.url,
    type: type.split(';')[0],
    authorization: request.headers.authorization ?? null,
    body: boundary ? body.replaceAll(boundary, 'B') : body,
  }
}

function close(server: Server): Promise<void> {
  // Without this, close would wait for open connections, and a request to /silent would hold it
  // up.
  server.closeAllConnections()
  return new Promise((resolve) => server.close(() => resolve()))
}
