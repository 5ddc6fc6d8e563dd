// What the card service stores for one account in test mode or in live mode. Other accounts can't see any of it.

import { randomBytes } from 'node:crypto'
import type { Stripe } from 'stripe'

export interface Customer extends Pick<
  Stripe.Customer,
  'id' | 'object' | 'created' | 'description' | 'email' | 'livemode' | 'metadata' | 'name' | 'phone'
> {}

export interface PaymentMethod extends Pick<
  Stripe.PaymentMethod,
  'id' | 'object' | 'created' | 'livemode' | 'metadata' | 'type'
> {
  card: Pick<
    Stripe.PaymentMethod.Card,
    'brand' | 'country' | 'exp_month' | 'exp_year' | 'fingerprint' | 'funding' | 'last4'
  >
  customer: string | null
}

export interface Card {
  /** The card in the form in which the service describes it. */
  method: PaymentMethod
  number: string
  /** The card was removed from its customer, or was used without one. It can't pay again. */
  isSpent: boolean
}

type SharedByIntents =
  | 'id'
  | 'object'
  | 'automatic_payment_methods'
  | 'cancellation_reason'
  | 'client_secret'
  | 'created'
  | 'description'
  | 'livemode'
  | 'metadata'
  | 'next_action'
  | 'status'

export interface PaymentIntent extends Pick<
  Stripe.PaymentIntent,
  | SharedByIntents
  | 'amount'
  | 'amount_capturable'
  | 'amount_received'
  | 'canceled_at'
  | 'capture_method'
  | 'currency'
  | 'last_payment_error'
  | 'receipt_email'
  | 'transfer_data'
> {
  customer: string | null
  latest_charge: string | null
  payment_method: string | null
}

export interface SetupIntent extends Pick<
  Stripe.SetupIntent,
  SharedByIntents | 'last_setup_error' | 'usage'
> {
  customer: string | null
  payment_method: string | null
}

export interface Refund extends Pick<
  Stripe.Refund,
  'id' | 'object' | 'amount' | 'charge' | 'created' | 'currency' | 'metadata' | 'reason' | 'status'
> {
  payment_intent: string
}

export type Intent = PaymentIntent | SetupIntent

/** The data of an account. Each map has its objects in the order in which they were made. */
export class Account {
  readonly customers = new Map<string, Customer>()
  readonly cards = new Map<string, Card>()
  readonly payments = new Map<string, PaymentIntent>()
  readonly setups = new Map<string, SetupIntent>()
  readonly refunds = new Map<string, Refund>()

  constructor(
    readonly livemode: boolean,
    /** Seconds since 1970. */
    readonly now: () => number,
  ) {}

  /** The fields of every new object. */
  begin(prefix: string) {
    return {
      id: `${prefix}_${randomBytes(12).toString('hex')}`,
      created: this.now(),
      livemode: this.livemode,
    }
  }
}
