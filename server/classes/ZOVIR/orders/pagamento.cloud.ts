// The money of an order that is paid by card. It is reserved before the order is stored and taken afterwards, so that
// nobody ever pays for an order that isn't there. The card service keeps the order's key with each payment.

import { sameKey } from '../../../../common/ids'
import { usesTestAccounts } from '../../../../common/serviceSettings'
import type { Application } from '../../../runtime'
import { openStripe } from '../../../connectors/stripe/stripe'
import type { Stripe } from '../../../connectors/stripe/stripe'
import { everyEntry } from '../../../connectors/stripe/stripeUtils'
import { StripeFailure } from '../../../connectors/stripe/failure'
import type { Esito } from '../../library/esitoFx'
import type { Appl } from '../tenants/appl'

export type Intent = Awaited<ReturnType<Stripe['getPaymentIntentsList']>>['data'][number]

/** In cents. */
export interface Addebito {
  /** Key of the order. */
  readonly ordine: string
  /** Who places it. */
  readonly utente: string
  readonly importo: number
  readonly customer: string
  readonly carta: string
  readonly description: string
  /** What the shop gets on its own account at the service. */
  readonly quota?: { readonly destination: string; readonly amount: number } | undefined
}

/** Either the reservation stands, or the bank asks the customer, or there is none. */
export interface Riserva {
  readonly intent?: string
  readonly clientSecret?: string
  readonly rifiuto?: StripeFailure
}

/** As long as the service keeps a reservation. */
const RESERVED_SECONDS = 7 * 24 * 3600
const OPEN = new Set([
  'requires_payment_method',
  'requires_confirmation',
  'requires_action',
  'requires_capture',
])

/** The lock under which a customer's payments are begun and given up. Two at once would undo each other. */
export function bloccoPagamenti(utente: string | undefined): string {
  return `ordini di ${utente}`
}

/** The service with the account of the session's town. */
export function apriCarte(application: Application, app: Appl | null): Stripe {
  return openStripe(application, { key: chiaveCarte(application, app) })
}

/** Empty where a town takes no cards. */
export function chiaveCarte({ cloudServices }: Application, app: Appl | null): string {
  const own = usesTestAccounts(cloudServices) ? app?.StripeSecretKeyTest : app?.StripeSecretKey
  return own || cloudServices.stripeKey
}

export async function riserva(stripe: Stripe, addebito: Addebito): Promise<Riserva> {
  try {
    return await continua(stripe, await trovaOCrea(stripe, addebito))
  } catch (error) {
    if (error instanceof StripeFailure) return { rifiuto: error }
    throw error
  }
}

/** The payments of a customer's order that aren't finished, newest first. */
export async function pagamentiAperti(stripe: Stripe, customer: string, ordine: string): Promise<Intent[]> {
  return (await pagamentiDi(stripe, customer, ordine)).filter(isAperto)
}

async function pagamentiDi(stripe: Stripe, customer: string, ordine: string): Promise<Intent[]> {
  const created = { gte: inizioPrenotazioni() }
  const all = await everyEntry((page) => stripe.getPaymentIntentsList({ customer, created, ...page }))
  return all.filter(({ metadata }) => sameKey(metadata.ordine, ordine))
}

/** All of an account, newest first. `since`: seconds since 1970, as the service keeps them. */
export function pagamentiDal(stripe: Stripe, since = inizioPrenotazioni()): Promise<Intent[]> {
  return everyEntry((page) => stripe.getPaymentIntentsList({ created: { gte: since }, ...page }))
}

/** It can still come to hold a customer's money, or does so. */
export function isAperto({ status }: Intent): boolean {
  return OPEN.has(status)
}

function inizioPrenotazioni(): number {
  return Math.floor(Date.now() / 1000) - RESERVED_SECONDS
}

/** One that was begun with the same card and amount goes on; any other one lets go of the money. */
async function trovaOCrea(stripe: Stripe, addebito: Addebito): Promise<Intent> {
  const { ordine, utente, importo, customer, carta, description, quota } = addebito
  let found: Intent | undefined
  for (const intent of await pagamentiAperti(stripe, customer, ordine)) {
    const isSame = intent.amount === importo && intent.payment_method === carta
    if (isSame && !found) found = intent
    else await stripe.cancelPaymentIntent(intent.id)
  }
  return (
    found ??
    stripe.createPaymentIntent({
      amount: importo,
      currency: 'eur',
      customer,
      payment_method: carta,
      capture_method: 'manual',
      // Otherwise the confirmation wants an address to come back to.
      automatic_payment_methods: { enabled: true, allow_redirects: 'never' },
      metadata: { ordine, utente },
      description,
      ...(quota ? { transfer_data: quota } : {}),
    })
  )
}

async function continua(stripe: Stripe, intent: Intent): Promise<Riserva> {
  const needsConfirmation =
    intent.status === 'requires_confirmation' || intent.status === 'requires_payment_method'
  const { id, status, client_secret } = needsConfirmation
    ? await stripe.confirmPaymentIntent(intent.id, { use_stripe_sdk: true })
    : intent
  if (status === 'requires_capture') return { intent: id }
  return status === 'requires_action' && client_secret ? { clientSecret: client_secret } : {}
}

/** Takes the reserved money. Nothing when the service doesn't tell whether it has done so. */
export async function incassa(
  stripe: Stripe,
  customer: string,
  ordine: string,
  description: string,
): Promise<Esito | undefined> {
  try {
    const intents = await pagamentiDi(stripe, customer, ordine)
    const reserved = intents.find(({ status }) => status === 'requires_capture')
    const taken = reserved
      ? await stripe.capturePaymentIntent(reserved.id)
      : intents.find(({ status }) => status === 'succeeded')
    if (!taken) return { EsitoBool: false, Testo: 'La prenotazione dell’importo è scaduta' }
    await descrivi(stripe, taken.id, description)
    return { EsitoBool: true, Testo: '' }
  } catch (error) {
    if (!(error instanceof StripeFailure)) throw error
    const isOpen = ['no_answer', 'api_error', 'authentication_error'].includes(error.type)
    return isOpen ? undefined : { EsitoBool: false, Testo: error.message }
  }
}

/** The money is there, whatever the payment is called. The connector logs why it can't be renamed. */
async function descrivi(stripe: Stripe, id: string, description: string): Promise<void> {
  try {
    await stripe.updatePaymentIntent(id, { description })
  } catch (error) {
    if (!(error instanceof StripeFailure)) throw error
  }
}
