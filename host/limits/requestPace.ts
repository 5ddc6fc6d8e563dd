// Keeps the requests of one network at a pace at which others notice nothing.

import type { IncomingMessage } from 'node:http'
import type { Address } from '../addresses'
import { Pace } from './pace'

/** Requests in a second. All customers of a mobile carrier may share a network. */
const PACE = 2000

/** Comes before all other addresses. */
export function requestPace(addressOf: (request: IncomingMessage) => string): Address {
  const pace = new Pace(PACE)
  return {
    path: '/*',
    methods: 'all',
    async answer({ request }) {
      await pace.wait(addressOf(request), 1)
      return false
    },
  }
}
