// The address at which a browser gets a session of the app that runs here.

import { APP_NAME } from '../../common/hostProtocol'
import type { Address, Visit } from '../addresses'
import { nameBrowser } from './browserCookie'
import type { Renderers } from './renderers'

/** Opens a session that runs here; further browsers join it at the same address. */
export const ONLINE_ADDRESS = `/${APP_NAME}`
export const ONLINE_PAGE = '/client/index.html'

export function onlineSessions(renderers: Renderers, isSecure: boolean): Address {
  return {
    path: ONLINE_ADDRESS,
    answer(visit) {
      const ids = admit(renderers, isSecure, visit)
      visit.response
        .writeHead(302, { location: ONLINE_PAGE, 'set-cookie': ids, 'cache-control': 'no-store' })
        .end()
    },
  }
}

/** The cookies with which the page finds its session. It reads its ids from them and deletes those. */
export function admit(
  renderers: Renderers,
  isSecure: boolean,
  { request, query }: Pick<Visit, 'request' | 'query'>,
  purpose?: string,
): string[] {
  const { browser, cookie } = nameBrowser(request, isSecure)
  const { sid, cid } = renderers.admit(browser, query.get('sid'), query.get('ctoken'), purpose)
  return [cookie, ...[`sid=${sid}`, `cid=${cid}`].map((id) => `${id}; Path=/client; SameSite=Strict`)]
}
