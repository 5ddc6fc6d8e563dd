// Pays orders by card. The money is reserved before the order is stored, and taken afterwards. So nobody ever pays for
// an order that doesn't exist. The card service keeps the order's key with each payment.

import { sameKey } from '../../../../common/ids'
import { usesTestAccounts } from '../../../../common/serviceSettings'
import type { Application, Session } from '../../../../runtime'
import { cloudOf, everyEntry, openStripe, StripeFailure } from '../../../../runtime/cloud'
import type { Stripe } from '../../../../runtime/cloud'
import { refusal } from '../../../library/esitoFx'
import type { Esito } from '../../../library/esitoFx'
import type { Appl } from '../../tenants/appl'

export type Intent = Awaited<ReturnType<Stripe['getPaymentIntentsList']>>['data'][number]

/** The amount in cents. */
export interface Charge {
  /** The order's key. */
  readonly ordine: string
  /** The customer who places the order. */
  readonly utente: string
  readonly amount: number
  readonly customer: string
  readonly card: string
  readonly description: string
  /** The shop's share, which goes to its own account at the service. */
  readonly share?: { readonly destination: string; readonly amount: number } | undefined
}

/**
 * The result of a reservation: the money is reserved, or the bank has a question for the customer, or it was refused.
 */
export interface Reservation {
  readonly intent?: string
  readonly clientSecret?: string
  readonly refusal?: StripeFailure
}

/** The service keeps a reservation for so many seconds. */
const RESERVED_SECONDS = 7 * 24 * 3600
const OPEN = new Set([
  'requires_payment_method',
  'requires_confirmation',
  'requires_action',
  'requires_capture',
])

/** The name of the lock for a customer's payments. Two that run at once would undo each other. */
export function paymentLock(utente: string | undefined): string {
  return `ordini di ${utente}`
}

/** Opens the card service with the account of this town. `signal`: ends all calls. */
export function openCardService(session: Session, app: Appl | null, signal?: AbortSignal): Stripe {
  return openStripe(cloudOf(session), { key: cardServiceKey(session.application, app), signal })
}

/** The key of the town's account. Empty when the town takes no cards. */
export function cardServiceKey({ cloudServices }: Application, app: Appl | null): string {
  const own = usesTestAccounts(cloudServices) ? app?.StripeSecretKeyTest : app?.StripeSecretKey
  return own || cloudServices.stripeKey
}

/** `isHeld`: whether this process still has the customer's lock. */
export async function reserve(stripe: Stripe, charge: Charge, isHeld: () => boolean): Promise<Reservation> {
  const attempt = async () => goOn(stripe, await findOrCreate(stripe, charge, isHeld))
  try {
    return await attempt().catch((error: unknown) => {
      if (hasChanged(error)) return attempt()
      throw error
    })
  } catch (error) {
    if (error instanceof StripeFailure) return { refusal: error }
    throw error
  }
}

/**
 * Whether the payment has just got another state, which decides what comes next. An earlier request may have been slow, or
 * the customer's lock was lost with the connection to the database.
 */
function hasChanged(error: unknown): boolean {
  return error instanceof StripeFailure && error.code === 'payment_intent_unexpected_state'
}

/** The unfinished payments of a customer, newest first. */
export async function openPayments(stripe: Stripe, customer: string, ordine: string): Promise<Intent[]> {
  return (await paymentsOf(stripe, customer, ordine)).filter(isOpenPayment)
}

async function paymentsOf(stripe: Stripe, customer: string, ordine: string): Promise<Intent[]> {
  const created = { gte: startOfReservations() }
  const all = await everyEntry((page) => stripe.getPaymentIntentsList({ customer, created, ...page }))
  return all.filter(({ metadata }) => sameKey(metadata.ordine, ordine))
}

/** All payments of an account, newest first. `since`: seconds since 1970, as the service counts. */
export function paymentsSince(stripe: Stripe, since = startOfReservations()): Promise<Intent[]> {
  return everyEntry((page) => stripe.getPaymentIntentsList({ created: { gte: since }, ...page }))
}

/** Whether the payment holds the customer's money, or still may. */
export function isOpenPayment({ status }: Intent): boolean {
  return OPEN.has(status)
}

function startOfReservations(): number {
  return Math.floor(Date.now() / 1000) - RESERVED_SECONDS
}

/**
 * Continues an unfinished payment with the same card, amount and share. All others of this order are cancelled: the customer
 * may have filled his cart in another shop since.
 */
async function findOrCreate(stripe: Stripe, charge: Charge, isHeld: () => boolean): Promise<Intent> {
  const { ordine, utente, amount, customer, card, description, share } = charge
  const open = await openPayments(stripe, customer, ordine)
  // The order may have been sent again with another amount, and whoever has the lock now counts on that.
  if (!isHeld()) throw new Error('The connection to the database was lost before the payment')
  let found: Intent | undefined
  for (const intent of open) {
    const { transfer_data: sharing } = intent
    const isSame =
      intent.amount === amount &&
      intent.payment_method === card &&
      sharing?.destination === share?.destination &&
      sharing?.amount === share?.amount
    if (isSame && !found) found = intent
    else await stripe.cancelPaymentIntent(intent.id)
  }
  return (
    found ??
    stripe.createPaymentIntent({
      amount,
      currency: 'eur',
      customer,
      payment_method: card,
      capture_method: 'manual',
      // With redirects the payment would need an address to come back to.
      automatic_payment_methods: { enabled: true, allow_redirects: 'never' },
      metadata: { ordine, utente },
      description,
      ...(share ? { transfer_data: share } : {}),
    })
  )
}

async function goOn(stripe: Stripe, intent: Intent): Promise<Reservation> {
  const needsConfirmation =
    intent.status === 'requires_confirmation' || intent.status === 'requires_payment_method'
  const { id, status, client_secret } = needsConfirmation
    ? await stripe.confirmPaymentIntent(intent.id, { use_stripe_sdk: true })
    : intent
  if (status === 'requires_capture') return { intent: id }
  return status === 'requires_action' && client_secret ? { clientSecret: client_secret } : {}
}

/** Takes the reserved money. Nothing when the service doesn't tell whether it has done so. `amount`: in cents. */
export async function takeMoney(
  stripe: Stripe,
  customer: string,
  ordine: string,
  amount: number,
  description: string,
): Promise<Esito | undefined> {
  try {
    const intents = await paymentsOf(stripe, customer, ordine)
    // A process that has lost its lock may just have reserved what the order cost before.
    const reserved = intents.find(
      (intent) => intent.status === 'requires_capture' && intent.amount === amount,
    )
    // The money may have been taken before, without an answer. What else is reserved isn't needed then.
    const taken =
      intents.find(({ status }) => status === 'succeeded') ??
      (reserved && (await stripe.capturePaymentIntent(reserved.id)))
    if (!taken) return refusal('La prenotazione dell’importo è scaduta')
    await describePayment(stripe, taken.id, description)
    return { EsitoBool: true, Testo: '' }
  } catch (error) {
    if (!(error instanceof StripeFailure)) throw error
    const isOpen =
      hasChanged(error) || ['no_answer', 'api_error', 'authentication_error'].includes(error.type)
    return isOpen ? undefined : refusal(error.message)
  }
}

/** Changes the description of a payment. If that fails, the money has still been taken, and the log has the reason. */
async function describePayment(stripe: Stripe, id: string, description: string): Promise<void> {
  try {
    await stripe.updatePaymentIntent(id, { description })
  } catch (error) {
    if (!(error instanceof StripeFailure)) throw error
  }
}
