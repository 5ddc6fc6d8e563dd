// Stands before the server as in a real town: it speaks TLS, here over IPv6, and says from where each request comes.

import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { request as ask } from 'node:http'
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface SecureProxy {
  origin: string
  close(): void
}

/** `target`: asked at each request, since the server may start later. Browsers must ignore that nobody vouches for it. */
export async function startSecureProxy(target: () => number): Promise<SecureProxy> {
  const server = createServer(drawCertificate(), (request, response) => {
    const { method, url: path } = request
    const onward = ask({ port: target(), host: '127.0.0.1', method, path, headers: headersOf(request) })
    onward.on('response', (answer) => {
      response.writeHead(answer.statusCode!, answer.headers)
      answer.pipe(response)
    })
    // Without a listener this error would end the test's process. The browser sees a broken
    // connection instead of waiting.
    onward.on('error', () => response.destroy())
    request.pipe(onward)
  })
  // An upgrade comes with a bare socket and no response object, so the request is written out by
  // hand. The server's answer returns through the pipe as it is.
  server.on('upgrade', (request: IncomingMessage, socket) => {
    const onward = connect(target(), '127.0.0.1')
    const lines = Object.entries(headersOf(request)).map(([name, value]) => `${name}: ${String(value)}`)
    // The two empty strings give the blank line that ends the headers.
    onward.write([`GET ${request.url} HTTP/1.1`, ...lines, '', ''].join('\r\n'))
    // A pipe doesn't pass errors on, so each side has to destroy the other.
    socket.on('error', () => onward.destroy())
    onward.on('error', () => socket.destroy())
    socket.pipe(onward).pipe(socket)
  })
  // Port 0 lets the system choose a free one, which `origin` then reads.
  await new Promise<void>((resolve) => server.listen(0, '::1', resolve))
  return {
    origin: `https://[::1]:${(server.address() as AddressInfo).port}`,
    close() {
      server.close()
      // Browsers keep connections open, and `close` alone would leave those in use.
      server.closeAllConnections()
    },
  }
}

/**
 * The address comes last in the object, so it replaces an `x-forwarded-for` that the browser has
 * sent itself. Node gives header names in lower case, so the two can't stand side by side.
 */
function headersOf({ headers, socket }: IncomingMessage): IncomingHttpHeaders {
  return { ...headers, 'x-forwarded-for': socket.remoteAddress }
}

function drawCertificate(): { key: Buffer; cert: Buffer } {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'))
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')]
  // `-nodes` leaves the key without a passphrase, for which openssl would otherwise ask.
  const kind = ['-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes']
  execFileSync('openssl', ['req', ...kind, '-subj', '/CN=town', '-keyout', key, '-out', cert], {
    stdio: 'ignore',
  })
  const drawn = { key: readFileSync(key), cert: readFileSync(cert) }
  rmSync(folder, { recursive: true })
  return drawn
}
