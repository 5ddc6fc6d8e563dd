// Loads files from addresses that stand in texts and records. Such an address must not lead into the cloud's own
// network.

import { lookup } from 'node:dns'
import type { LookupAddress } from 'node:dns'
import { request as requestHttp } from 'node:http'
import type { IncomingMessage } from 'node:http'
import { request as requestHttps } from 'node:https'
import { BlockList, isIP } from 'node:net'
import type { LookupFunction } from 'node:net'
import { networkInterfaces } from 'node:os'

const TIME_LIMIT = 30_000
const MOST_BYTES = 20 * 1024 * 1024
const MOST_REDIRECTS = 5
const REDIRECTS = new Set([301, 302, 303, 307, 308])

const PRIVATE_NETWORKS = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '224.0.0.0/3',
  '::/96',
  '::ffff:0:0:0/96',
  '64:ff9b::/96',
  '64:ff9b:1::/48',
  '2002::/16',
  'fc00::/7',
  'fe80::/10',
  'fec0::/10',
  'ff00::/8',
]

const privateNetworks = new BlockList()
for (const network of PRIVATE_NETWORKS) {
  const [address = '', bits] = network.split('/')
  privateNetworks.addSubnet(address, Number(bits), address.includes(':') ? 'ipv6' : 'ipv4')
}

export interface Downloaded {
  readonly type: string
  readonly bytes: Uint8Array
}

/** The bytes of a successful answer. `openHosts` names hosts with their ports that may lie in a private network. */
export async function download(address: string, openHosts: readonly string[] = []): Promise<Uint8Array> {
  return (await downloadTyped(address, openHosts, 0)).bytes
}

/** The same with the answer's content type. Each address to which a server leads on is checked, too. */
export async function downloadTyped(
  address: string,
  openHosts: readonly string[],
  redirects = MOST_REDIRECTS,
): Promise<Downloaded> {
  const url = new URL(address)
  const stop = AbortSignal.timeout(TIME_LIMIT)
  let answer: IncomingMessage
  try {
    answer = await open(url, openHosts.includes(url.host), stop)
  } catch (error) {
    throw failed(error)
  }
  const { statusCode = 0, headers } = answer
  if (statusCode === 200) return { type: headers['content-type'] ?? '', bytes: await readAll(answer) }
  answer.destroy()
  if (redirects > 0 && REDIRECTS.has(statusCode) && headers.location)
    return downloadTyped(new URL(headers.location, url).href, openHosts, redirects - 1)
  throw new Error(`Error during request, status code:${statusCode}`)
}

function open(url: URL, isOpen: boolean, signal: AbortSignal): Promise<IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, '')
  // This machine offers itself more than its firewall lets others see: they reach its site alone, at the usual port.
  const isHidden = (address: string): boolean => isPrivate(address) || (url.port !== '' && isOwn(address))
  // An address that is a number is never looked up, so it is checked here.
  if (!isOpen && isIP(host) && isHidden(host)) throw new Error(`${url.host} is not public`)
  const request = url.protocol === 'https:' ? requestHttps : requestHttp
  return new Promise((resolve, reject) => {
    request(url, { signal, lookup: isOpen ? undefined : lookupBut(isHidden) }, resolve)
      .once('error', reject)
      .end()
  })
}

/** The connection goes to the same addresses that were checked. A second look-up could give others. */
function lookupBut(isHidden: (address: string) => boolean): LookupFunction {
  return (hostname, options, done) =>
    lookup(hostname, { ...options, all: true }, (error, addresses: LookupAddress[]) => {
      const [first] = addresses ?? []
      if (error || !first) done(error ?? new Error(`${hostname} has no address`), '')
      else if (addresses.some(({ address }) => isHidden(address)))
        done(new Error(`${hostname} is not public`), '')
      else if (options.all) done(null, addresses)
      else done(null, first.address, first.family)
    })
}

function isPrivate(address: string): boolean {
  return privateNetworks.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')
}

function isOwn(address: string): boolean {
  return Object.values(networkInterfaces()).some((cards) => cards?.some((card) => card.address === address))
}

async function readAll(answer: IncomingMessage): Promise<Uint8Array> {
  const pieces: Uint8Array[] = []
  let length = 0
  try {
    for await (const piece of answer as AsyncIterable<Uint8Array>) {
      length += piece.length
      if (length > MOST_BYTES) throw new Error(`more than ${MOST_BYTES} bytes`)
      pieces.push(piece)
    }
  } catch (error) {
    throw failed(error)
  }
  return Buffer.concat(pieces)
}

function failed(error: unknown): Error {
  return new Error(`Error during request:${error instanceof Error ? error.message : String(error)}`)
}
