// A server for developers tells more than one for users. Whoever runs it also reads pages of other sites, and they could
// ask it in his name.

import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'
import type { Address } from './addresses'

/** Pages that come with an installed app. */
const INSTALLED = /^(capacitor|https?):\/\/localhost$/

/** Programs say nothing of a page. */
export function isFromOtherSite({ headers }: IncomingMessage, publicUrl: string): boolean {
  const { origin, host } = headers
  if (origin === undefined || INSTALLED.test(origin)) return false
  return ![`http://${host}`, `https://${host}`, publicUrl].includes(origin)
}

/** The owner of another name could lead it to this machine, and his page would then pass for one of this server. */
export function hasOwnName({ headers }: IncomingMessage, publicUrl: string): boolean {
  const address = `http://${headers.host}`
  const { hostname } = URL.canParse(address) ? new URL(address) : { hostname: '' }
  return (
    /^(.+\.)?localhost$/.test(hostname) ||
    isIP(hostname.replace(/^\[|\]$/g, '')) > 0 ||
    (URL.canParse(publicUrl) && new URL(publicUrl).hostname === hostname)
  )
}

/** Comes before all other addresses. */
export function onlyUnderOwnName(publicUrl: string): Address {
  return {
    path: '/*',
    methods: 'all',
    answer({ request, response }) {
      if (hasOwnName(request, publicUrl)) return false
      response
        .writeHead(404, { 'content-type': 'text/plain' })
        .end('The server for developers answers to addresses, localhost and the name in PUBLIC_URL')
      return true
    },
  }
}
