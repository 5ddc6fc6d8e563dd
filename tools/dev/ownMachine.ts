// Keeps the tools of development to whoever sits at this machine. They show the sources and steer the app.

import type { IncomingHttpHeaders } from 'node:http'
import type { Address } from '../../host/addresses'
import { isFromHere } from '../outbox/handler'

/** For all others the address doesn't exist. */
export function forThisMachine({ answer, ...address }: Address): Address {
  return {
    ...address,
    answer: (visit) => isFromHere(visit.request) && !isFromOtherPage(visit.request.headers) && answer(visit),
  }
}

/** Whether a page of another site asks, or links to this address. */
function isFromOtherPage({ host, origin, 'sec-fetch-site': site = 'none' }: IncomingHttpHeaders): boolean {
  return (origin !== undefined && origin !== `http://${host}`) || !['none', 'same-origin'].includes(site)
}
