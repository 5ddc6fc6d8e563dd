// Starts the stand-ins for an app with an embedded database. Nobody pays anything, and no message leaves this machine.

import { join } from 'node:path'
import type { Address } from '../../host/addresses'
import { isFromHere, outboxHandler } from '../outbox/handler'
import { Outbox } from '../outbox/messages'
import { CARD_KEYS } from './accounts'
import { ANALYTICS_KEY, analyticsService, Statistics } from './analytics'
import { cardService } from './cards/service'
import { chartService } from './charts/service'
import { mapsService } from './maps/maps'
import { startMessageServices } from './messages'
import { pagesOf } from './standIn'
import type { StandIn } from './standIn'
import { translationService } from './translation'

const GOOGLE_KEY = 'demo'

/** Each is for apps that take one of these from the runtime. */
const NOTES: readonly { of: readonly string[]; text: (address: string) => string }[] = [
  {
    of: ['cardHandler', 'cardInput', 'openStripe', 'payButton'],
    text: () =>
      'No service outside is asked. Pay with the card 4242 4242 4242 4242, any date to come and any three digits.',
  },
  {
    of: ['Mailer', 'push', 'sendSms'],
    text: (address) =>
      `Mails, SMS and push messages don't leave: read them at ${address}/outbox, on this machine alone.`,
  },
  {
    of: ['openAnalytics'],
    text: (address) =>
      `Which screens people use, and where they stop: ${address}/usage, on this machine alone.`,
  },
]

export interface RunningStandIns {
  cards: StandIn
  /** The settings with which the server finds these services. */
  environment: Record<string, string>
  /** Lines for the person who starts the app. `address`: the address of the app. `taken`: what it takes from the runtime. */
  notes(address: string, taken: ReadonlySet<string>): string[]
  /** Addresses of the host that lead to the services. */
  addresses: readonly Address[]
  stop(): Promise<void>
}

/** `folder`: where the services save what they must remember. */
export async function startStandIns(folder: string, outbox = new Outbox()): Promise<RunningStandIns> {
  const cards = await cardService({ accounts: ['demo'], file: join(folder, 'cards.json') }).start()
  const maps = await mapsService([GOOGLE_KEY]).start()
  const translation = await translationService([GOOGLE_KEY]).start()
  const charts = await chartService().start()
  const messages = await startMessageServices(outbox)
  const statistics = new Statistics()
  const analytics = await analyticsService(statistics).start()
  const services = { analytics, cards, charts, maps, translation, ...messages.services }
  const [pages, readOutbox] = [pagesOf(services), outboxHandler(outbox)]
  return {
    cards,
    environment: {
      ...messages.environment,
      STRIPE_URL: cards.origin,
      STRIPE_SCRIPT_URL: '/standIns/cards/stripe.js',
      STRIPE_KEY: CARD_KEYS.secret,
      STRIPE_PUBLIC_KEY: CARD_KEYS.publishable,
      CHARTS_SCRIPT_URL: '/standIns/charts/loader.js',
      MAPS_SCRIPT_URL: '/standIns/maps/script.js',
      MAPS_KEY: GOOGLE_KEY,
      TRANSLATE_URL: translation.origin,
      TRANSLATE_KEY: GOOGLE_KEY,
      ANALYTICS_URL: analytics.origin,
      ANALYTICS_KEY,
    },
    notes: (address, taken) =>
      NOTES.filter(({ of }) => of.some((name) => taken.has(name))).map(({ text }) => text(address)),
    addresses: [
      {
        path: '/outbox*',
        methods: 'all',
        answer: ({ request, response }) => readOutbox(request, response),
      },
      {
        path: '/usage',
        answer({ request, response }) {
          const type = { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }
          if (isFromHere(request)) response.writeHead(200, type).end(statistics.page())
          else response.writeHead(403).end()
        },
      },
      {
        path: '/standIns/*',
        methods: 'all',
        answer: ({ request, response }) => pages(request, response),
      },
    ],
    async stop() {
      await Promise.all(Object.values(services).map((service) => service.stop()))
    },
  }
}
