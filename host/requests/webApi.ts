// The address at which programs that nobody here wrote read and change the app's data. The application answers them.

import type { IncomingMessage } from 'node:http'
import type { Address } from '../addresses'
import { Crowd } from '../limits/crowd'
import type { RestRequests } from './restRequests'
import type { HostSettings } from '../settings'
import { originFor } from '../startValues'

const WEB_API_ADDRESS = '/odata'

/** Requests of one network that are answered at a time. Further ones wait, and are told to come again when that takes long. */
const MOST_OF_NETWORK = 30

/** What the application wants to know of a request. */
const HEADERS = [
  'accept',
  'accept-language',
  'authorization',
  'content-type',
  'prefer',
  'x-http-method',
  'x-http-method-override',
]

export function webApi(
  rest: RestRequests,
  settings: HostSettings,
  { url, addressOf }: { url: string; addressOf: (request: IncomingMessage) => string },
): Address {
  const crowd = new Crowd(MOST_OF_NETWORK)
  return {
    path: `${WEB_API_ADDRESS}*`,
    methods: 'all',
    async answer({ request, response, pathname }) {
      if (pathname !== WEB_API_ADDRESS && !pathname.startsWith(`${WEB_API_ADDRESS}/`)) return false
      // A browser adds the password that it knows for this address, also when another site makes it ask.
      if (request.headers['sec-fetch-site'] === 'cross-site') {
        response.writeHead(403).end()
        return true
      }
      const remoteAddress = addressOf(request)
      if (!(await crowd.admit(remoteAddress, response))) {
        response.writeHead(429, { 'retry-after': '1' }).end()
        return true
      }
      const { method = 'GET', url: asked = '/' } = request
      const headers = HEADERS.flatMap((name) => {
        const value = request.headers[name]
        return value === undefined ? [] : [[name, String(value)] as const]
      })
      const origin = originFor(request, { publicUrl: settings.publicUrl, url })
      await rest.ask(request, response, {
        remoteAddress,
        asked: { method, url: asked, headers: Object.fromEntries(headers), origin },
      })
      return true
    },
  }
}
