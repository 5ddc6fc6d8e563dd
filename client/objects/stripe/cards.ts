// The card service's script in the page: what the owner of a card must do himself. The cloud asks the service what came of
// it and believes no page.

import type { ConfirmCardPaymentData, ConfirmCardSetupData, Stripe, StripeError } from '@stripe/stripe-js'
import { plainText } from '../../../common/texts'
import type { Client, Element } from '../../widget'
import { vendorScript } from '../kit/vendorScript'

type Answer = object & { error?: StripeError }

/** `key` is the one that pages may know. */
export async function openCards(client: Client, key: string): Promise<Stripe> {
  await vendorScript(client, plainText(client.mainFrame.theme?.stripeScriptUrl ?? ''))
  if (!window.Stripe) throw new Error('The card service has no script')
  return window.Stripe(key)
}

/** A payment that only waits for its owner's word, or one that is still to be confirmed with a card. */
export function completePayment(
  stripe: Stripe,
  clientSecret: string,
  data: ConfirmCardPaymentData = {},
): Promise<Answer> {
  return isEmpty(data) ? act(stripe, clientSecret) : stripe.confirmCardPayment(clientSecret, data)
}

/** The same for a card that is to be kept. */
export function completeSetup(
  stripe: Stripe,
  clientSecret: string,
  data: ConfirmCardSetupData = {},
): Promise<Answer> {
  return isEmpty(data) ? act(stripe, clientSecret) : stripe.confirmCardSetup(clientSecret, data)
}

export function act(stripe: Stripe, clientSecret: string): Promise<Answer> {
  return stripe.handleNextAction({ clientSecret })
}

/** Whoever waits for it hears of every outcome, as a plain record. */
export function answerWith(element: Element, cbId: unknown, ask: () => Promise<Answer>): void {
  ask().then(
    (answer) => element.sendResult(answer.error ? { error: recordOf(answer.error) } : plain(answer), cbId),
    (error: unknown) => element.sendResult({ error: recordOf(error) }, cbId),
  )
}

function recordOf(error: unknown): object {
  const { name, message, type, code, decline_code } = Object(error) as Partial<Error & StripeError>
  return plain({ name, message: message ?? plainText(error ?? ''), type, code, decline_code })
}

const plain = (record: object): object => JSON.parse(JSON.stringify(record)) as object

const isEmpty = (record: object): boolean => Object.keys(record).length === 0
