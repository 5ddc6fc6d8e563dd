// Finds out from where a request comes. Failed tries to sign in are counted by address.

import type { IncomingMessage } from 'node:http'

/**
 * `trustProxy`: a balancer stands before this server. It adds the address that it has served at the end of the header.
 */
export function remoteAddressOf({ headers, socket }: IncomingMessage, trustProxy: boolean): string {
  // The addresses before that one are only what the sender says.
  const forwarded = trustProxy
    ? String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim()
    : ''
  return forwarded || (socket.remoteAddress ?? '')
}
