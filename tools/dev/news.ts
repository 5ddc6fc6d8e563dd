// Tells the open pages what has become of the latest change.

import type { ServerResponse } from 'node:http'
import type { Address } from '../../host/addresses'

const CHANGES = '/dev/changes'
const FAILURES = '/dev/failures'

/**
 * Runs in each page, and loads it again. Only pages that people see are connected, because a browser allows few connections; the
 * others learn it when they are looked at. A server that has been started again has another state, too. While it starts, the
 * page stays.
 */
export const RELOAD_SCRIPT = `{
      let shown, changes
      const listen = () => {
        changes?.close()
        if (document.hidden) return
        changes = new EventSource('${CHANGES}')
        changes.onmessage = ({ data }) => {
          shown ??= data
          if (data !== shown) fetch(location, { method: 'HEAD' }).then(() => location.reload(), () => {})
        }
      }
      document.addEventListener('visibilitychange', listen)
      listen()
    }`

/** The latest value of something. Each page that listens gets it at once, and whenever it changes. */
class Latest {
  private readonly pages = new Set<ServerResponse>()

  constructor(
    private readonly path: string,
    private value: string | number,
  ) {}

  readonly address: Address = {
    path: this.path,
    answer: ({ response }) => {
      response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
      this.tell(response)
      this.pages.add(response)
      response.on('close', () => this.pages.delete(response))
    },
  }

  set(value: string | number): void {
    this.value = value
    for (const page of this.pages) this.tell(page)
  }

  private tell(page: ServerResponse): void {
    page.write(`retry: 500\ndata: ${JSON.stringify(this.value)}\n\n`)
  }
}

/** When it changes, all pages load the new version. */
export const state = new Latest(CHANGES, Date.now())
/** What keeps the sources from being built. Empty when nothing does. */
export const failures = new Latest(FAILURES, '')
