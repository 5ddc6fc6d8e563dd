// The services outside, as an app on its embedded database finds them: nobody pays, and nothing leaves this machine.

import { join } from 'node:path'
import type { RequestHandler } from '../../host/host'
import { CARD_KEYS } from './accounts'
import { cardService } from './cards/service'
import { pagesOf } from './standIn'

export interface RunningStandIns {
  /** Settings of the server that lead to them. */
  environment: Record<string, string>
  /** Lines for whoever starts the app. */
  notes: string[]
  /** What the host answers for them. */
  answer: RequestHandler
  stop(): Promise<void>
}

/** What they must remember for longer than they run goes into the folder. */
export async function startStandIns(folder: string): Promise<RunningStandIns> {
  const cards = await cardService({ accounts: ['demo'], file: join(folder, 'cards.json') }).start()
  const services = { cards }
  return {
    environment: {
      STRIPE_URL: cards.origin,
      STRIPE_SCRIPT_URL: '/standIns/cards/stripe.js',
      STRIPE_KEY: CARD_KEYS.secret,
    },
    notes: [
      'No service outside is asked. Pay with the card 4242 4242 4242 4242, any date to come and any three digits.',
    ],
    answer: pagesOf(services),
    async stop() {
      await Promise.all(Object.values(services).map((service) => service.stop()))
    },
  }
}
