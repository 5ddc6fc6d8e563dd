// The card service. Each use opens it with the key of the account that is paid, and nothing keeps the key. So no town
// can ever work with another town's account.

import { Stripe as Client } from 'stripe'
import { servicesOf } from '../request'
import type { Cloud } from '../request'
import { failureOf, missingAnswer, missingKey } from './failure'
import { OPERATIONS } from './operations'
import type { Call } from './operations'

type Bound<C> = C extends (...parameters: infer P) => infer Answer
  ? (...parameters: P) => Promise<Awaited<Answer>>
  : never

/** Each operation rejects with a `StripeFailure`. */
export type Stripe = { [Name in keyof typeof OPERATIONS]: Bound<ReturnType<(typeof OPERATIONS)[Name]>> }

/** Milliseconds for one try. A request has two when the service is silent or fails. */
const TIME_LIMIT = 8000
/**
 * Milliseconds for a call with all its tries. The package alone would wait for as long as anything arrives, even single
 * blanks.
 */
const LONGEST_CALL = 20_000

export interface StripeOptions {
  /** The account's secret key. Without it the cloud's own account is used. */
  key?: string | null
  /** A version of the service's interface in place of the one that its package knows. */
  apiVersion?: string
  /** Ends all calls, for work that has its own time limit. The last request may still be done. */
  signal?: AbortSignal
}

export function openStripe(cloud: Cloud, { signal, ...account }: StripeOptions = {}): Stripe {
  const client = createClient(cloud, account)
  const bind = (name: string, row: (client: Client) => Call): Call => {
    return async (...parameters) => {
      try {
        if (!client) throw missingKey()
        return await until(signal, () => row(client)(...parameters))
      } catch (error) {
        const failure = failureOf(error)
        const { type, code, decline_code, requestId } = failure
        cloud.log('WARN', `Cards: ${name} failed`, 'connectors', { type, code, decline_code, requestId })
        throw failure
      }
    }
  }
  return Object.fromEntries(
    Object.entries(OPERATIONS).map(([name, row]) => [name, bind(name, row)]),
  ) as Stripe
}

function createClient(cloud: Cloud, { key, apiVersion }: StripeOptions): Client | null {
  const { stripeKey, stripeUrl } = servicesOf(cloud)
  const secret = key || stripeKey
  if (!secret) return null
  const { protocol, hostname, port } = new URL(stripeUrl)
  return new Client(secret, {
    protocol: protocol === 'http:' ? 'http' : 'https',
    host: hostname,
    ...(port ? { port } : {}),
    // The package only has types for its own version.
    ...(apiVersion ? { apiVersion: apiVersion as typeof Client.API_VERSION } : {}),
    timeout: TIME_LIMIT,
    maxNetworkRetries: 1,
    telemetry: false,
  })
}

function until<T>(signal: AbortSignal | undefined, work: () => Promise<T>): Promise<T> {
  const timeUp = AbortSignal.timeout(LONGEST_CALL)
  const end = signal ? AbortSignal.any([signal, timeUp]) : timeUp
  return new Promise((resolve, reject) => {
    if (end.aborted) throw missingAnswer()
    end.addEventListener('abort', () => reject(missingAnswer()), { once: true })
    work().then(resolve, reject)
  })
}
