// Lets the open pages load themselves again.

import type { ServerResponse } from 'node:http'
import type { Address } from '../../host/addresses'

const ADDRESS = '/dev/changes'

/**
 * Runs in each page. Only pages that people see are connected, because a browser allows few connections; the others learn it
 * when they are looked at. A server that has been started again has another state, too. While it starts, the page stays.
 */
export const RELOAD_SCRIPT = `{
      let shown, changes
      const listen = () => {
        changes?.close()
        if (document.hidden) return
        changes = new EventSource('${ADDRESS}')
        changes.onmessage = ({ data }) => {
          shown ??= data
          if (data !== shown) fetch(location, { method: 'HEAD' }).then(() => location.reload(), () => {})
        }
      }
      document.addEventListener('visibilitychange', listen)
      listen()
    }`

export class Reload {
  private state = Date.now()
  private readonly pages = new Set<ServerResponse>()

  readonly address: Address = {
    path: ADDRESS,
    answer: ({ response }) => {
      response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
      this.tell(response)
      this.pages.add(response)
      response.on('close', () => this.pages.delete(response))
    },
  }

  /** All pages load the new version. */
  now(): void {
    this.state = Date.now()
    for (const page of this.pages) this.tell(page)
  }

  private tell(page: ServerResponse): void {
    page.write(`retry: 500\ndata: ${this.state}\n\n`)
  }
}
