// Payments, and checks of cards that customers want to store. The service calls both intents. An intent can have
// several attempts: when a card is refused, another one can be tried.

import type { Account, Card, Intent, PaymentIntent, SetupIntent } from './account'
import { findCard, findCustomer, refuseSpent, testCardOf } from './customers'
import { PAGE, listPage } from './lists'
import { flag, group, metadata, oneOf, refused, required, text, whole } from './parameters'
import type { Shape, Values } from './parameters'
import { declineOf, declined, invalid, unknown } from './refusal'

/** Cents. */
const SMALLEST_AMOUNT = 50

const NO_METHOD_TYPES = refused(
  'payment_method_types_no_longer_supported',
  'The parameter payment_method_types is no longer supported. Use automatic_payment_methods instead.',
)

const SHARED = {
  customer: text,
  description: text,
  metadata,
  payment_method: text,
  payment_method_types: NO_METHOD_TYPES,
} satisfies Shape

const AUTOMATIC = {
  automatic_payment_methods: group({ enabled: flag, allow_redirects: oneOf('always', 'never') }),
} satisfies Shape

/**
 * `NEW_PAYMENT` has these parameters, too, since `createPayment` hands its values on to `confirm`.
 */
export const CONFIRMATION = {
  payment_method: text,
  return_url: text,
  use_stripe_sdk: flag,
  payment_method_types: NO_METHOD_TYPES,
} satisfies Shape

export const NEW_PAYMENT = {
  ...SHARED,
  ...AUTOMATIC,
  amount: whole,
  currency: text,
  capture_method: oneOf('automatic', 'automatic_async', 'manual'),
  receipt_email: text,
  transfer_data: group({ destination: text, amount: whole }),
  confirm: flag,
  /** The card's owner isn't there to answer his bank. */
  off_session: flag,
  return_url: text,
  use_stripe_sdk: flag,
} satisfies Shape

/**
 * Builds the payment, checks it, stores it with `open` and, if asked to, confirms it at once. What
 * is refused before the end of `open` leaves no payment behind. What fails later does: the payment
 * stays in the account with its error, and another card can be tried.
 */
export function createPayment(account: Account, values: Values<typeof NEW_PAYMENT>): PaymentIntent {
  const { transfer_data, automatic_payment_methods } = values
  // Texts use `||`, so an empty one counts as not given and becomes null. The card isn't set here
  // because `chooseCard` has to check it first.
  const payment: PaymentIntent = {
    ...account.begin('pi'),
    object: 'payment_intent',
    amount: required(values.amount, 'amount'),
    amount_capturable: 0,
    amount_received: 0,
    automatic_payment_methods: automaticOf(automatic_payment_methods),
    canceled_at: null,
    cancellation_reason: null,
    capture_method: values.capture_method ?? 'automatic_async',
    client_secret: null,
    currency: required(values.currency, 'currency').toLowerCase(),
    customer: values.customer || null,
    description: values.description || null,
    last_payment_error: null,
    latest_charge: null,
    metadata: values.metadata ?? {},
    next_action: null,
    payment_method: null,
    receipt_email: values.receipt_email || null,
    status: 'requires_payment_method',
    transfer_data: transfer_data
      ? { ...transfer_data, destination: required(transfer_data.destination, 'transfer_data[destination]') }
      : null,
  }
  checkAmounts(payment)
  // Only the form of the recipient's id is checked, not whether there is such an account.
  const { destination } = payment.transfer_data ?? {}
  if (typeof destination === 'string' && !/^acct_\w+$/.test(destination))
    throw unknown('destination', destination, 'transfer_data[destination]')
  open(account, account.payments, payment, values.payment_method)
  if (values.confirm) confirm(account, payment, values)
  // Nobody is there to answer the bank, so its question counts as a refusal. The payment goes back
  // to waiting for a card, and the error carries it along so that the caller learns its id.
  if (values.off_session && payment.status === 'requires_action') {
    fail(payment, declineOf('authentication_required'))
    throw declined('authentication_required', { payment_intent: payment })
  }
  return payment
}

export const PAYMENT_CHANGE = {
  ...SHARED,
  amount: whole,
  receipt_email: text,
  // The recipient of the share can't change after the payment was made.
  transfer_data: group({ amount: whole }),
} satisfies Shape

/**
 * The texts on the receipt can always be changed. Amount and card can only be changed before the payment is confirmed.
 */
export function updatePayment(
  account: Account,
  { payment_method, transfer_data, ...values }: Values<typeof PAYMENT_CHANGE>,
  id: string,
): PaymentIntent {
  const payment = find(account.payments, id)
  // A new customer counts as well, because the card depends on him. Even 0 or an empty text is a
  // change here, as only what is left out is undefined.
  const changesMoney = [values.amount, values.customer, payment_method, transfer_data].some(
    (value) => value !== undefined,
  )
  if (changesMoney) expectState(payment, 'updated', OPEN)
  if (transfer_data && !payment.transfer_data)
    throw invalid('This PaymentIntent has no transfer_data.', undefined, 'transfer_data')
  // All changes are made to a copy, so that an error in the checks below leaves the stored payment
  // as it was. Metadata is merged key by key: { a: 1, b: 2 } changed by { b: 3 } gives { a: 1, b:
  // 3 }. The share keeps its recipient when only its amount changes.
  const changed = {
    ...payment,
    ...values,
    metadata: { ...payment.metadata, ...values.metadata },
    transfer_data: transfer_data ? { ...payment.transfer_data!, ...transfer_data } : payment.transfer_data,
    last_payment_error: null,
  }
  // Looks at old and new values together. If a payment with a share of 500 is lowered to 400, it
  // is refused although the share itself wasn't sent.
  checkAmounts(changed)
  // It gets the copy, which already has the new customer, so the card is compared with him and not
  // with the one before.
  if (payment_method) chooseCard(account, changed, payment_method)
  // The stored object itself must change, since the account's map refers to it.
  return Object.assign(payment, changed)
}

export const CAPTURE = { amount_to_capture: whole } satisfies Shape

/**
 * A payment can be captured once. Of 2000 reserved, a capture of 1500 gives 1500 received and
 * nothing left to capture, and the new status refuses a second one. Without an amount, all that is
 * reserved is taken.
 */
export function capturePayment(account: Account, values: Values<typeof CAPTURE>, id: string): PaymentIntent {
  const payment = find(account.payments, id)
  expectState(payment, 'captured', ['requires_capture'])
  const { amount_to_capture = payment.amount_capturable } = values
  if (amount_to_capture < 1 || amount_to_capture > payment.amount_capturable)
    throw invalid('The amount to capture is above what is reserved.', 'amount_too_large', 'amount_to_capture')
  return Object.assign(payment, {
    status: 'succeeded' as const,
    amount_received: amount_to_capture,
    amount_capturable: 0,
  })
}

export const NEW_SETUP = {
  ...SHARED,
  ...AUTOMATIC,
  usage: oneOf('off_session', 'on_session'),
} satisfies Shape

/**
 * Unlike a payment, this is never confirmed in the same call. With a card it ends in
 * `requires_confirmation`, and without one in `requires_payment_method`.
 */
export function createSetup(account: Account, values: Values<typeof NEW_SETUP>): SetupIntent {
  const setup: SetupIntent = {
    ...account.begin('seti'),
    object: 'setup_intent',
    automatic_payment_methods: automaticOf(values.automatic_payment_methods),
    cancellation_reason: null,
    client_secret: null,
    customer: values.customer || null,
    description: values.description || null,
    last_setup_error: null,
    metadata: values.metadata ?? {},
    next_action: null,
    payment_method: null,
    status: 'requires_payment_method',
    usage: values.usage ?? 'off_session',
  }
  open(account, account.setups, setup, values.payment_method)
  return setup
}

export const CANCELLATION = {
  cancellation_reason: oneOf('abandoned', 'duplicate', 'fraudulent', 'requested_by_customer'),
} satisfies Shape

export function cancel<T extends Intent>(
  account: Account,
  intent: T,
  values: Values<typeof CANCELLATION>,
): T {
  // A payment with reserved money can still be canceled. One that has succeeded, or was canceled
  // before, can't.
  expectState(intent, 'canceled', [...OPEN, 'requires_capture'])
  intent.status = 'canceled'
  intent.next_action = null
  // Nothing remains reserved after this. Setups have neither an amount nor a time of cancellation.
  if (intent.object === 'payment_intent')
    Object.assign(intent, { ...values, amount_capturable: 0, canceled_at: account.now() })
  return intent
}

export const PAYMENT_LIST = { ...PAGE, customer: text } satisfies Shape

export function listPayments(account: Account, values: Values<typeof PAYMENT_LIST>): object {
  const payments = [...account.payments.values()]
  // An unknown customer is an error and not an empty list. Payments of a deleted customer
  // therefore appear only in the list of all.
  if (values.customer !== undefined) findCustomer(account, values.customer, 'customer')
  const { customer } = values
  return listPage(
    '/v1/payment_intents',
    customer ? payments.filter((payment) => payment.customer === customer) : payments,
    values,
  )
}

/** States in which a card can still be chosen. */
const OPEN = ['requires_payment_method', 'requires_confirmation', 'requires_action'] as const

export function find<T extends Intent>(intents: ReadonlyMap<string, T>, id: string): T {
  const intent = intents.get(id)
  // The map doesn't tell which kind of intent it holds, so the error goes by the prefix of the id.
  if (!intent) throw unknown(id.startsWith('seti_') ? 'setupintent' : 'payment_intent', id)
  return intent
}

/** Pays with the card, unless the bank first has a question for its owner. */
export function confirm<T extends Intent>(
  account: Account,
  intent: T,
  { payment_method, return_url, use_stripe_sdk }: Values<typeof CONFIRMATION>,
): T {
  expectState(intent, 'confirmed', OPEN)
  // Intents allow redirects by default, and then somebody has to say where the customer returns
  // to. This is checked before any card is chosen, so that the error leaves the intent unchanged.
  if (intent.automatic_payment_methods?.allow_redirects !== 'never' && !return_url)
    throw invalid(
      `This ${nameOf(intent)} is configured to accept payment methods that might redirect your customer off of your page. You must provide a \`return_url\`, or set \`automatic_payment_methods[allow_redirects]\` to never.`,
      undefined,
      'return_url',
    )
  // A card named now replaces one that was chosen earlier.
  if (payment_method) chooseCard(account, intent, payment_method)
  // The intent holds the id of a card and never a test card's token, because `chooseCard` stores
  // `card.method.id`. So this finds the same card and doesn't make another.
  const card = intent.payment_method ? findCard(account, intent.payment_method) : null
  if (!card)
    throw invalid(
      `You cannot confirm this ${nameOf(intent)} because it's missing a payment method.`,
      unexpectedState(intent),
    )
  // Cards without a question from the bank are settled at once. For the others the intent waits in
  // `requires_action` until `authenticate` is called.
  if (!testCardOf(card).authentication) return settle(account, intent, card)
  intent.status = 'requires_action'
  // The caller is redirected only if it gave an address and doesn't use the SDK. Both addresses
  // are the same, so the redirect leads straight back to the caller's page.
  intent.next_action =
    return_url && !use_stripe_sdk
      ? { type: 'redirect_to_url', redirect_to_url: { return_url, url: return_url } }
      : { type: 'use_stripe_sdk', use_stripe_sdk: { type: 'stripe_3ds2_fingerprint' } }
  return intent
}

/** The card's owner has answered the bank's question. */
export function authenticate<T extends Intent>(account: Account, intent: T, isOwner: boolean): T {
  expectState(intent, 'authenticated', ['requires_action'])
  // An intent gets into `requires_action` only with a card, and `fail` takes away the card and
  // that status together, so there is one here.
  const card = findCard(account, intent.payment_method!)
  if (isOwner) return settle(account, intent, card)
  // A wrong answer is returned as the state of the intent and not thrown, unlike a declined card
  // in `settle`.
  const message =
    'We are unable to authenticate your payment method. Please choose a different payment method and try again.'
  return fail(intent, {
    type: 'invalid_request_error',
    code: `${intent.object}_authentication_failure`,
    message,
  })
}

/**
 * The end of both ways to pay: from `confirm` directly, or from `authenticate` after the bank's
 * question.
 */
function settle<T extends Intent>(account: Account, intent: T, card: Card): T {
  // `chooseCard` has checked this, but the card may have been spent since. If two payments chose
  // the same card without a customer, the first uses it up and the second is refused here.
  refuseSpent(card)
  const reason = testCardOf(card).declined
  // A payment fails with any declined card. A setup fails only with those declined at once. The
  // others can be stored, and are refused when they should pay.
  if (reason && (intent.object === 'payment_intent' || testCardOf(card).declinedAtOnce)) {
    // The failure is recorded before the error is thrown, so that the intent in the error and
    // later requests show the same state.
    fail(intent, declineOf(reason))
    throw declined(reason, { [intent.object]: intent })
  }
  intent.next_action = null
  if (intent.object === 'setup_intent') {
    // A setup that succeeds is what attaches the card to the intent's customer, without a call of
    // `attachCard`.
    card.method.customer = intent.customer
    intent.status = 'succeeded'
    return intent
  }
  // A card without a customer can only pay once.
  card.isSpent = card.method.customer === null
  // With manual capture the money is only reserved until `capturePayment`. For an amount of 2000,
  // `amount_capturable` becomes 2000 and `amount_received` stays 0. Otherwise it is the other way
  // round.
  const isReserved = intent.capture_method === 'manual'
  intent.status = isReserved ? 'requires_capture' : 'succeeded'
  intent[isReserved ? 'amount_capturable' : 'amount_received'] = intent.amount
  // Only an id is made. The account stores no object for the charge.
  intent.latest_charge = account.begin('ch').id
  return intent
}

/**
 * Puts the intent back to where it was without a card, and keeps the reason. A new attempt must
 * name a card again, even if it is the same one.
 */
function fail<T extends Intent>(intent: T, error: object): T {
  return Object.assign(intent, {
    status: 'requires_payment_method',
    payment_method: null,
    next_action: null,
    [intent.object === 'payment_intent' ? 'last_payment_error' : 'last_setup_error']: error,
  })
}

/**
 * The order matters: the customer must exist before the card is compared with him, and the intent
 * enters the map last, so that one with a wrong customer or card is never stored.
 */
function open<T extends Intent>(
  account: Account,
  intents: Map<string, T>,
  intent: T,
  payment_method: string | undefined,
): void {
  if (intent.customer) findCustomer(account, intent.customer, 'customer')
  // With an empty prefix the new id begins with the underscore, which `slice` cuts off. The secret
  // is the intent's id, "_secret_" and 24 random hexadecimal digits.
  intent.client_secret = `${intent.id}_secret_${account.begin('').id.slice(1)}`
  if (payment_method) chooseCard(account, intent, payment_method)
  intents.set(intent.id, intent)
}

function chooseCard(account: Account, intent: Intent, id: string): void {
  const card = findCard(account, id, 'payment_method')
  refuseSpent(card)
  // A card that belongs to nobody suits any intent. A customer's card suits only his own intents,
  // so an intent without a customer can't use it.
  if (card.method.customer !== null && card.method.customer !== intent.customer)
    throw invalid(
      `The customer does not have a payment method with the ID ${card.method.id}. The payment method must be attached to the customer.`,
      undefined,
      'payment_method',
    )
  // The id may have been a test card's token. Storing that of the card just made lets later steps
  // find this very card.
  intent.payment_method = card.method.id
  intent.status = 'requires_confirmation'
}

function checkAmounts({ amount, currency, transfer_data }: PaymentIntent): void {
  // 50 passes and 49 is refused, whatever the currency.
  if (amount < SMALLEST_AMOUNT)
    throw invalid(`Amount must be at least €0.50 ${currency}`, 'amount_too_small', 'amount')
  // A share may be as large as the whole payment. Without an amount it counts as 0 here and
  // passes.
  if ((transfer_data?.amount ?? 0) > amount)
    throw invalid(
      'The transfer amount cannot be greater than the payment amount.',
      undefined,
      'transfer_data[amount]',
    )
}

/**
 * `action` is a participle that completes the message, such as "captured". The check changes
 * nothing, so callers run it before they touch the intent.
 */
function expectState(intent: Intent, action: string, allowed: readonly Intent['status'][]): void {
  if (allowed.includes(intent.status)) return
  const name = nameOf(intent)
  const message = `This ${name} could not be ${action} because it has a status of ${intent.status}. Only a ${name} with one of the following statuses may be: ${allowed.join(', ')}.`
  throw invalid(message, unexpectedState(intent))
}

function unexpectedState({ object }: Intent): string {
  return `${object}_unexpected_state`
}

function nameOf({ object }: Intent): string {
  return object === 'payment_intent' ? 'PaymentIntent' : 'SetupIntent'
}

/** Payments allow cards and redirects unless the caller says otherwise. */
function automaticOf(
  values: Values<{ enabled: typeof flag; allow_redirects: () => 'always' | 'never' }> = {},
): PaymentIntent['automatic_payment_methods'] {
  // Since redirects are allowed by default, whoever leaves this group out has to give a
  // `return_url` when confirming.
  return { enabled: values.enabled ?? true, allow_redirects: values.allow_redirects ?? 'always' }
}
