// Safari empties a page's storage after a week without a visit, and leaves the cookies that a host has set. So the page
// leaves here what it must find again then: who uses it.

import { text } from 'node:stream/consumers'
import type { Address } from '../addresses'
import { cookiesOf } from '../sessions/browserCookie'

const ADDRESS = '/client/kept'
const NAME = 'kept'
const MOST_BYTES = 2000
/** In seconds. Browsers keep no cookie for longer. */
const LONGEST = 400 * 86_400

export function keptTexts(isSecure: boolean): Address {
  const options = `Path=${ADDRESS}; Max-Age=${LONGEST}; HttpOnly; SameSite=Strict${isSecure ? '; Secure' : ''}`
  return {
    path: ADDRESS,
    // Other sites can't send the second of them.
    methods: ['GET', 'PUT'],
    async answer({ request, response }) {
      response.setHeader('cache-control', 'no-store')
      if (request.method === 'GET') {
        const kept = Buffer.from(cookiesOf(request)[NAME] ?? '', 'base64url')
        response.writeHead(200, { 'content-type': 'application/json', 'x-content-type-options': 'nosniff' })
        response.end(kept.length > 0 ? kept : '{}')
      } else if (Number(request.headers['content-length'] ?? Infinity) > MOST_BYTES)
        response.writeHead(413, { connection: 'close' }).end()
      else {
        const value = Buffer.from(await text(request)).toString('base64url')
        response.writeHead(204, { 'set-cookie': `${NAME}=${value}; ${options}` }).end()
      }
    },
  }
}
