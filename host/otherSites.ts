// A server for developers tells more than one for users. Whoever runs it also reads pages of other sites, and they could
// ask it in his name.

import type { IncomingMessage } from 'node:http'

/** Pages that come with an installed app. */
const INSTALLED = /^(capacitor|https?):\/\/localhost$/

/** Programs say nothing of a page. */
export function isFromOtherSite({ headers }: IncomingMessage, publicUrl: string): boolean {
  const { origin, host } = headers
  if (origin === undefined || INSTALLED.test(origin)) return false
  return ![`http://${host}`, `https://${host}`, publicUrl].includes(origin)
}
