// Uses the card service's script for what the card's owner must do himself. The cloud doesn't believe the page: it asks
// the service for the outcome.

import type { ConfirmCardPaymentData, ConfirmCardSetupData, Stripe, StripeError } from '@stripe/stripe-js'
import { plainText } from '../../../common/texts'
import type { Client, Element } from '../../widget'
import { ownWords } from '../kit/ownWords'
import { vendorScript } from '../kit/vendorScript'

type Answer = object & { error?: StripeError }

/** With this type the service's script says that it can't reach the service. */
export const UNHEARD = 'api_connection_error'

export const unreachable = (): string => ownWords('Il servizio di pagamento non è raggiungibile.')

/** The public key of the account that is paid: the widget's own, or else that of the cloud's account. */
export function accountKey({ mainFrame }: Client, own: string): string {
  return own || plainText(mainFrame.theme?.stripePublicKey ?? '')
}

/** `key`: the account's public key. */
export async function openCards(client: Client, key: string): Promise<Stripe> {
  await vendorScript(client, plainText(client.mainFrame.theme?.stripeScriptUrl ?? '')).catch(
    (cause: unknown) => {
      throw Object.assign(new Error(unreachable(), { cause }), { type: UNHEARD })
    },
  )
  if (!window.Stripe) throw new Error('The card service has no script')
  return window.Stripe(key)
}

const UNCONFIRMED = 'requires_confirmation'

/** Completes a payment. It may wait for its owner, for the confirmation with the card it has, or still need a card. */
export async function completePayment(
  stripe: Stripe,
  clientSecret: string,
  data: ConfirmCardPaymentData = {},
): Promise<Answer> {
  if (!isEmpty(data)) return stripe.confirmCardPayment(clientSecret, data)
  const { paymentIntent } = await stripe.retrievePaymentIntent(clientSecret)
  const isUnconfirmed = paymentIntent?.status === UNCONFIRMED
  return isUnconfirmed ? stripe.confirmCardPayment(clientSecret) : act(stripe, clientSecret)
}

/** Does the same for a card that will be kept for later payments. */
export async function completeSetup(
  stripe: Stripe,
  clientSecret: string,
  data: ConfirmCardSetupData = {},
): Promise<Answer> {
  if (!isEmpty(data)) return stripe.confirmCardSetup(clientSecret, data)
  const { setupIntent } = await stripe.retrieveSetupIntent(clientSecret)
  const isUnconfirmed = setupIntent?.status === UNCONFIRMED
  return isUnconfirmed ? stripe.confirmCardSetup(clientSecret) : act(stripe, clientSecret)
}

export function act(stripe: Stripe, clientSecret: string): Promise<Answer> {
  return stripe.handleNextAction({ clientSecret })
}

/** Sends the outcome as a plain record, whatever it is, to the code that waits for it. */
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
