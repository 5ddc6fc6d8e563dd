// Finds out from where a request comes. What strangers may do is counted by address.

import type { IncomingMessage } from 'node:http'
import { log } from './log'

const NOT_TRUSTED =
  'Requests come through a proxy, and TRUST_PROXY is off: everybody there counts as one person, and can lock the others out'
const NOT_FORWARDED =
  'TRUST_PROXY is on, and the proxy adds no X-Forwarded-For to web sockets: everybody there counts as one person, and can ' +
  'lock the others out. OPERATING.md shows how nginx does it'

/**
 * `trustProxy`: a balancer stands before this server. It adds the address that it has served at the end of the header.
 */
export function addressReader(trustProxy: boolean): (request: IncomingMessage) => string {
  let isTold = false
  return ({ headers, socket }) => {
    const own = socket.remoteAddress ?? ''
    const forwarded = headers['x-forwarded-for']
    // Whoever watches over this server asks it without a proxy, but opens no web sockets.
    const isWrong = trustProxy ? !forwarded && headers.upgrade !== undefined : forwarded !== undefined
    if (isWrong && !isTold) {
      isTold = true
      log('WARN', trustProxy ? NOT_FORWARDED : NOT_TRUSTED)
    }
    // The addresses before the last one are only what the sender says.
    return (
      (trustProxy &&
        String(forwarded ?? '')
          .split(',')
          .at(-1)
          ?.trim()) ||
      own
    )
  }
}
