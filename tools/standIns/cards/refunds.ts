// Money that goes back to the card: all of a payment, or parts until nothing is left.

import type { Account, PaymentIntent, Refund } from './account'
import { PAGE, listPage } from './lists'
import { metadata, oneOf, required, text, whole } from './parameters'
import type { Shape, Values } from './parameters'
import { invalid, unknown } from './refusal'

/**
 * The shape lets a request leave out both `charge` and `payment_intent`. That one of them is
 * needed is a rule of `paymentOf`.
 */
export const REFUND = {
  amount: whole,
  charge: text,
  metadata,
  payment_intent: text,
  reason: oneOf('duplicate', 'fraudulent', 'requested_by_customer'),
} satisfies Shape

export function createRefund(account: Account, values: Values<typeof REFUND>): Refund {
  const payment = paymentOf(account, values)
  // What is left is worked out from the stored refunds each time, so no running total has to be
  // kept in step. After refunds of 300 and 200 from a payment of 1000, 500 is left.
  const left = payment.amount_received - refunded(account, payment)
  // This has to come before the default below: with nothing left, `amount` would become 0 and the
  // request would be refused for a wrong number instead.
  if (left === 0)
    throw invalid(`Charge ${payment.latest_charge} has already been refunded.`, 'charge_already_refunded')
  const { amount = left, reason = null } = values
  // Without this check, 0 or a negative amount would pass the comparison with `left`, and a
  // negative one would raise what is left.
  if (amount < 1) throw invalid('Invalid positive integer', 'parameter_invalid_integer', 'amount')
  if (amount > left)
    throw invalid('The refund is greater than what is left of the charge.', undefined, 'amount')
  const refund: Refund = {
    ...account.begin('re'),
    object: 'refund',
    amount,
    charge: payment.latest_charge,
    currency: payment.currency,
    metadata: values.metadata ?? {},
    payment_intent: payment.id,
    reason,
    status: 'succeeded',
  }
  // From here on `refunded` counts this refund, so it is stored only after all checks have passed.
  account.refunds.set(refund.id, refund)
  return refund
}

export const LIST = { ...PAGE, charge: text, payment_intent: text } satisfies Shape

export function listRefunds(
  { refunds }: Account,
  { charge, payment_intent, ...page }: Values<typeof LIST>,
): object {
  // A filter that is missing lets every refund through. When both are given, a refund must fit
  // both.
  const found = [...refunds.values()].filter(
    (refund) =>
      (charge === undefined || refund.charge === charge) &&
      (payment_intent === undefined || refund.payment_intent === payment_intent),
  )
  return listPage('/v1/refunds', found, page)
}

export function findRefund({ refunds }: Account, _: object, id: string): Refund {
  const refund = refunds.get(id)
  if (!refund) throw unknown('refund', id)
  return refund
}

/** One whose money has been taken. What is only reserved is cancelled instead. */
function paymentOf({ payments }: Account, { charge, payment_intent }: Values<typeof REFUND>): PaymentIntent {
  // `payment_intent` wins when both are given, and `charge` is then not looked at. Payments are
  // stored under their own ids, so a charge has to be searched for.
  const payment = payment_intent
    ? payments.get(payment_intent)
    : [...payments.values()].find(({ latest_charge }) => latest_charge === required(charge, 'charge'))
  if (!payment)
    throw payment_intent
      ? unknown('payment_intent', payment_intent, 'payment_intent')
      : unknown('charge', charge!, 'charge')
  if (payment.status !== 'succeeded') throw invalid('This payment has no money that could go back.')
  return payment
}

function refunded({ refunds }: Account, { id }: PaymentIntent): number {
  return [...refunds.values()].reduce(
    (sum, { payment_intent, amount }) => sum + (payment_intent === id ? amount : 0),
    0,
  )
}
