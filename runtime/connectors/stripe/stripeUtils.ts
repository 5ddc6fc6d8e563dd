// What the app asks of the card service for its customers and their payments. A refusal comes as a part of the answer,
// so that the person who pays can go on from there.

import { openStripe } from './stripe'
import type { Stripe, StripeOptions } from './stripe'
import { failureOf } from './failure'
import type { Cloud } from '../request'

/** Plain data, as a phone may get it. */
export interface StripeError {
  /** The text that the customer reads. */
  message: string
  type: string
  code?: string
  decline_code?: string
}

export type StripeResult<T> = { obj: T; error: null } | { obj: null; error: StripeError }

type Options<Name extends keyof Stripe> = Parameters<Stripe[Name]>[0]

const MOST_PER_PAGE = 100
/** With redirects the payment would need an address to come back to. */
const NO_REDIRECTS = { enabled: true, allow_redirects: 'never' } as const

export type StripeUtils = ReturnType<typeof stripeUtils>

export function stripeUtils(cloud: Cloud, options: StripeOptions) {
  const stripe = openStripe(cloud, options)
  return {
    createSetupIntent: (customer: string, payment_method: string) =>
      result(
        stripe.createSetupIntent({
          payment_method,
          customer,
          automatic_payment_methods: NO_REDIRECTS,
        }),
      ),
    confirmSetupIntent: (id: string) => result(stripe.confirmSetupIntent(id, { use_stripe_sdk: true })),
    createPaymentIntent: (options: Options<'createPaymentIntent'>) =>
      result(
        stripe.createPaymentIntent({
          // The service takes only one of the two.
          ...(!options.allowed_payment_method_types && { automatic_payment_methods: NO_REDIRECTS }),
          ...options,
        }),
      ),
    /** When the bank has a question for the card's owner, the page's script continues the payment. */
    confirmPaymentIntent: (id: string) => result(stripe.confirmPaymentIntent(id, { use_stripe_sdk: true })),
    capturePaymentIntent: (id: string) => result(stripe.capturePaymentIntent(id)),
    getCustomersList: () => result(stripe.getCustomerList()),
    createCustomer: (options: Options<'createCustomer'>) => result(stripe.createCustomer(options)),
    attachCardToCustomer: (id: string, customer: string) =>
      result(stripe.attachPaymentMethod(id, { customer })),
    /** All cards, the newest first. */
    getPaymentMethodsList: (customer: string) =>
      result(
        everyEntry((page) => stripe.getPaymentMethodsList({ customer, type: 'card', ...page })).then(
          (data) => ({ data }),
        ),
      ),
    detachCardFromCustomer: (id: string) => result(stripe.detachPaymentMethod(id)),
  }
}

/** All entries of a list that the service answers page by page. */
export async function everyEntry<T extends { id: string }>(
  load: (page: { limit: number; starting_after?: string }) => Promise<{ data: T[]; has_more: boolean }>,
): Promise<T[]> {
  const entries: T[] = []
  let page: { data: T[]; has_more: boolean }
  do {
    const last = entries.at(-1)
    page = await load({ limit: MOST_PER_PAGE, ...(last ? { starting_after: last.id } : {}) })
    entries.push(...page.data)
  } while (page.has_more && page.data.length > 0)
  return entries
}

async function result<T>(answer: Promise<T>): Promise<StripeResult<T>> {
  try {
    return { obj: await answer, error: null }
  } catch (thrown) {
    const { message, type, code, decline_code } = failureOf(thrown)
    return { obj: null, error: { message, type, code, decline_code } }
  }
}
