// The addresses at which a browser gets a session that runs here: the app itself, and the viewer of the trace.

import { createHmac } from 'node:crypto'
import { APP_NAME } from '../common/hostProtocol'
import type { Address, Visit } from './addresses'
import { nameBrowser } from './browserCookie'
import { isSame } from './renderers'
import type { Renderers } from './renderers'

/** Opens a session that runs here; further browsers join it at the same address. */
export const ONLINE_ADDRESS = `/${APP_NAME}`
const ONLINE_PAGE = '/client/index.html'
const TRACE_ADDRESS = '/trace'

export function onlineSessions(renderers: Renderers, isSecure: boolean, traceKey: string): Address[] {
  return [
    { path: ONLINE_ADDRESS, answer: (visit) => open(visit, visit.query) },
    {
      path: TRACE_ADDRESS,
      answer: (visit) =>
        isSame(visit.query.get('key') ?? '', traceKey) && open(visit, new URLSearchParams(), 'trace'),
    },
  ]

  /** The page reads its ids from the cookies and deletes them. */
  function open({ request, response }: Visit, asked: URLSearchParams, purpose?: string): true {
    const { browser, cookie } = nameBrowser(request, isSecure)
    const { sid, cid } = renderers.admit(browser, asked.get('sid'), asked.get('ctoken'))
    if (purpose) renderers.purposes.set(sid, purpose)
    const ids = [`sid=${sid}`, `cid=${cid}`].map((id) => `${id}; Path=/client; SameSite=Strict`)
    response
      .writeHead(302, { location: ONLINE_PAGE, 'set-cookie': [cookie, ...ids], 'cache-control': 'no-store' })
      .end()
    return true
  }
}

/** Whoever can read the server's log may also read what its sessions have done. */
export function traceKeyOf(cipherKey: string): string {
  return createHmac('sha256', cipherKey).update('trace viewer').digest('base64url')
}

export function traceAddress(traceKey: string): string {
  return `${TRACE_ADDRESS}?key=${traceKey}`
}
