// Keeps the requests of one network from holding up others.

import type { IncomingMessage } from 'node:http'
import type { Address } from '../addresses'
import { SpareTime } from './spareTime'

/** Requests in a second that wait for nobody. */
const PACE = 1000

/** Comes before all other addresses. */
export function requestPace(addressOf: (request: IncomingMessage) => string): Address {
  const spare = new SpareTime(PACE)
  return {
    path: '/*',
    methods: 'all',
    async answer({ request }) {
      await spare.wait(addressOf(request), 1)
      return false
    },
  }
}
