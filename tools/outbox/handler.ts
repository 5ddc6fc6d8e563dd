// Answers requests for the outbox. Mails contain new passwords, so only people at this machine may read them.

import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { transform } from 'esbuild'
import { recipientsOf } from './messages'
import type { Outbox } from './messages'
import { mailDocument, outboxPage } from './page'

const ADDRESS = '/outbox'
const PAGE_POLICY = "default-src 'self'; img-src data:; frame-ancestors 'none'"
const MAIL_POLICY =
  "sandbox allow-popups allow-popups-to-escape-sandbox; default-src 'none'; img-src * data:; style-src * 'unsafe-inline'; font-src *; frame-ancestors 'self'"

const OWN_MACHINE = /^(localhost|\[?::1\]?|(::ffff:)?127(\.\d+){3})$/

/** What proxies add to the requests that they pass on. */
const PROXY_HEADERS = /^(forwarded|via|x-forwarded-.*|x-real-ip|.*-client-ip|.*-connecting-ip)$/

/** A plain request by curl looks as if it came through a proxy. */
const REFUSAL =
  'Only this machine may read the outbox. With curl, name the connection: curl -H "Connection: keep-alive" …\n'

const FONTS = createRequire(import.meta.url).resolve('@fontsource/montserrat/package.json')

/** Files of the page by their names. */
const FILES: ReadonlyMap<string, { type: string; read(): Promise<string | Uint8Array> }> = new Map([
  ['outbox.css', { type: 'text/css', read: () => readFile(new URL('outbox.css', import.meta.url)) }],
  ['refresh.js', { type: 'text/javascript', read: script }],
  ['regular.woff2', { type: 'font/woff2', read: () => font(400) }],
  ['semibold.woff2', { type: 'font/woff2', read: () => font(600) }],
])

/** Gives false when the address isn't one of the outbox. */
export function outboxHandler(outbox: Outbox) {
  return async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname !== ADDRESS && !pathname.startsWith(`${ADDRESS}/`)) return false
    if (!isFromHere(request)) {
      response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8' }).end(REFUSAL)
      return true
    }
    const name = pathname.slice(ADDRESS.length + 1)
    const file = FILES.get(name)
    const mail = /^mail\/(\d+)$/.exec(name)
    const id = Number(mail?.[1] ?? searchParams.get('id')) || null
    const message = outbox.messages.find((kept) => kept.id === id)
    if (name === 'push') {
      // A played phone asks for its own messages.
      const [to, after] = [searchParams.get('to'), Number(searchParams.get('after'))]
      const pushed = outbox.messages.filter((kept) => kept.kind === 'push' && kept.id > after)
      const found = pushed.filter((kept) => recipientsOf(kept).some(({ address }) => address === to))
      send(response, 'application/json', JSON.stringify(found.toReversed()))
    } else if (file) send(response, file.type, await file.read())
    else if (!name)
      send(response, 'text/html', outboxPage(outbox.messages, { recipient: searchParams.get('to'), id }))
    else if (mail && message?.kind === 'mail') send(response, 'text/html', mailDocument(message), MAIL_POLICY)
    else response.writeHead(404).end()
    return true
  }
}

/**
 * Whether somebody at this machine asks. The request must not come through a proxy, nor under the name of another site
 * that leads to this machine. A proxy that tells nothing else asks for another kind of connection than browsers do.
 */
export function isFromHere({ socket, headers }: IncomingMessage): boolean {
  const isForwarded =
    headers.connection?.toLowerCase() !== 'keep-alive' ||
    Object.keys(headers).some((name) => PROXY_HEADERS.test(name))
  const host = (headers.host ?? '').replace(/:\d+$/, '')
  return !isForwarded && OWN_MACHINE.test(socket.remoteAddress ?? '') && OWN_MACHINE.test(host)
}

function send(response: ServerResponse, type: string, body: string | Uint8Array, policy = PAGE_POLICY): void {
  const headers = { 'content-type': `${type}; charset=utf-8`, 'content-security-policy': policy }
  response
    .writeHead(200, { ...headers, 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' })
    .end(body)
}

function font(weight: number): Promise<Uint8Array> {
  return readFile(join(dirname(FONTS), `files/montserrat-latin-${weight}-normal.woff2`))
}

async function script(): Promise<string> {
  const source = await readFile(new URL('refresh.ts', import.meta.url), 'utf8')
  return (await transform(source, { loader: 'ts' })).code
}
