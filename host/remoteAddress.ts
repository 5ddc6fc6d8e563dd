// From where a request comes. Failed tries to sign in are counted by it.

import type { IncomingMessage } from 'node:http'

/** `trustProxy`: a balancer stands before this server, and has written down last whom it has served. */
export function remoteAddressOf({ headers, socket }: IncomingMessage, trustProxy: boolean): string {
  // What stands before that is only what the sender says.
  const forwarded = trustProxy
    ? String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim()
    : ''
  return forwarded || (socket.remoteAddress ?? '')
}
