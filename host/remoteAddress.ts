// Finds out from where a request comes. What strangers may do is counted by address.

import type { IncomingMessage } from 'node:http'
import { log } from './log'

/**
 * `trustProxy`: a balancer stands before this server. It adds the address that it has served at the end of the header.
 */
export function addressReader(trustProxy: boolean): (request: IncomingMessage) => string {
  let isTold = trustProxy
  return ({ headers, socket }) => {
    const own = socket.remoteAddress ?? ''
    const forwarded = headers['x-forwarded-for']
    if (forwarded && !isTold) {
      isTold = true
      log(
        'WARN',
        'Requests come through a proxy, and TRUST_PROXY is off: everybody there counts as one person, and can lock the others out',
      )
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
