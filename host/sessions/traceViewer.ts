// The viewer of the trace. It shows what all sessions have done, so only whoever can read this server's log may open it: the
// link stands there. Its key comes behind a "#", which browsers keep to themselves, and holds for a day.

import { createHmac } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { isSameSecret } from '../../common/sameSecret'
import type { Address } from '../addresses'
import type { Say } from '../answers'
import { log } from '../log'
import { admit, ONLINE_PAGE } from './onlineSessions'
import type { PageHeaders } from '../pages/pagePolicy'
import type { Renderers } from './renderers'

export const TRACE_ADDRESS = '/trace'
const DAY = 24 * 3_600_000
/** Strangers may ask for a new link again and again. */
const PAUSE = 60_000
const LONGEST_KEY = 200
const EXPIRED = 'Questo indirizzo non vale più. Il server ne scrive uno nuovo nel suo log.'

const PAGE = `<!doctype html>
<html lang="it"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Trace</title>
<style>body { font: 18px/1.5 system-ui, sans-serif; margin: 3em auto; max-width: 30em; padding: 0 1em }</style>
<p></p>
<script type="module">
// The tab may still belong to an earlier session.
sessionStorage.clear()
const answer = await fetch(location.pathname + location.search, { method: 'POST', body: location.hash.slice(1) })
const text = await answer.text()
if (answer.ok) location.replace(text)
else document.querySelector('p').textContent = text
</script>
`

export class TraceViewer {
  private lastLink = 0

  constructor(
    private readonly renderers: Renderers,
    private readonly url: string,
    /** All hosts behind one balancer know it, since any of them may get the browser's next request. */
    private readonly secret: string,
    private readonly headersOf: PageHeaders,
    private readonly say: Say,
  ) {}

  readonly address: Address = {
    path: TRACE_ADDRESS,
    methods: ['GET', 'POST'],
    answer: async ({ request, response, query }) => {
      const headers = { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' }
      if (request.method === 'GET') {
        response
          .writeHead(200, { ...this.headersOf(PAGE), ...headers, 'content-type': 'text/html; charset=utf-8' })
          .end(PAGE)
        return
      }
      const key = await readKey(request)
      if (!this.isValid(key)) {
        this.logLink()
        response.writeHead(403, headers).end(this.say(EXPIRED))
        return
      }
      const session = query.get('session') ?? ''
      const purpose = new URLSearchParams({ cmd: 'trace', session, until: String(endOf(key)) })
      const cookies = admit(
        this.renderers,
        this.url.startsWith('https:'),
        { request, query: new URLSearchParams() },
        purpose.toString(),
      )
      response.writeHead(200, { ...headers, 'set-cookie': cookies }).end(ONLINE_PAGE)
    },
  }

  /** `session`: the address of its trace. Without one, the link opens the list. */
  link(session = ''): string {
    const query = session && `?${new URLSearchParams({ session }).toString()}`
    return `${this.url}${TRACE_ADDRESS}${query}#${this.keyUntil(Date.now() + DAY)}`
  }

  private logLink(): void {
    if (Date.now() - this.lastLink < PAUSE) return
    this.lastLink = Date.now()
    log('INFO', `What the sessions have done: ${this.link()}`)
  }

  private isValid(key: string): boolean {
    const until = endOf(key)
    return until > Date.now() && isSameSecret(key, this.keyUntil(until))
  }

  private keyUntil(moment: number): string {
    return `${moment}.${createHmac('sha256', this.secret).update(`trace viewer ${moment}`).digest('base64url')}`
  }
}

function endOf(key: string): number {
  return Number(key.split('.')[0])
}

async function readKey(request: IncomingMessage): Promise<string> {
  let key = ''
  for await (const piece of request) {
    key += String(piece)
    if (key.length > LONGEST_KEY) return ''
  }
  return key
}
