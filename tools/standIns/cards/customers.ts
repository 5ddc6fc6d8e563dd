// Customers of the card service and their cards.

import { createHash } from 'node:crypto'
import type { Account, Card, Customer, PaymentMethod } from './account'
import { PAGE, listPage } from './lists'
import { group, metadata, oneOf, required, text, whole } from './parameters'
import type { Shape, Values } from './parameters'
import { declined, invalid, unknown } from './refusal'
import { TEST_CARDS, hasRightChecksum } from './testCards'
import type { TestCard } from './testCards'

export const CUSTOMER = { description: text, email: text, metadata, name: text, phone: text } satisfies Shape

/**
 * The blank customer must be in the map before `updateCustomer` runs, because that looks it up by
 * its id. This way new and changed customers go through the same check of the email address.
 */
export function createCustomer(account: Account, values: Values<typeof CUSTOMER>): Customer {
  const blank = { object: 'customer' as const, description: null, email: null, metadata: {} }
  const customer = { ...account.begin('cus'), ...blank }
  account.customers.set(customer.id, customer)
  return updateCustomer(account, values, customer.id)
}

/**
 * Changes the stored object itself and returns it, so whoever holds the customer sees the new
 * values.
 */
export function updateCustomer(account: Account, values: Values<typeof CUSTOMER>, id: string): Customer {
  const customer = findCustomer(account, id)
  if (values.email && !values.email.includes('@'))
    throw invalid(`Invalid email address: ${values.email}`, 'email_invalid', 'email')
  return Object.assign(customer, values)
}

export const LIST = { ...PAGE, email: text } satisfies Shape

/**
 * The address must match exactly, capitals included. Without one, or with an empty one, all
 * customers are listed.
 */
export function listCustomers(account: Account, values: Values<typeof LIST>): object {
  const all = [...account.customers.values()]
  const { email } = values
  return listPage('/v1/customers', email ? all.filter((customer) => customer.email === email) : all, values)
}

/**
 * `param` names the request's parameter that held the id, for the error. It is left out where the
 * id didn't come from a parameter.
 */
export function findCustomer(account: Account, id: string, param?: string): Customer {
  const customer = account.customers.get(id)
  if (!customer) throw unknown('customer', id, param)
  return customer
}

export function deleteCustomer(account: Account, _values: object, id: string): object {
  // Called only for its error when there is no such customer.
  findCustomer(account, id)
  account.customers.delete(id)
  // The customer's cards stay in the account but can't pay again. Without this they would still
  // name a customer who is gone.
  for (const card of account.cards.values()) if (card.method.customer === id) release(card)
  return { id, object: 'customer', deleted: true }
}

export const NEW_CARD = {
  type: oneOf('card'),
  card: group({ number: text, exp_month: whole, exp_year: whole, cvc: text }),
  billing_details: group({ email: text, name: text, phone: text }),
} satisfies Shape

/** Only pages may send the number of a card. */
export function createCard(account: Account, { card, type }: Values<typeof NEW_CARD>): PaymentMethod {
  required(type, 'type')
  const number = required(card?.number, 'card[number]').replaceAll(' ', '')
  // What is missing gets a value that the checks below refuse: month 0, the year 2000 and an empty
  // security code.
  const { exp_month = 0, exp_year = 0, cvc = '' } = card ?? {}
  // The clock gives seconds and `Date` wants milliseconds. "2030-05-17T…" splits into 2030, 5 and
  // a rest that isn't used. Year and month are those of UTC.
  const [year, month] = new Date(account.now() * 1000).toISOString().split('-').map(Number)
  // People write years with two digits or four: 31 becomes 2031, and 2031 stays.
  const fullYear = exp_year < 100 ? 2000 + exp_year : exp_year
  if (!hasRightChecksum(number)) throw refusedCard('incorrect_number', 'Your card number is incorrect.')
  if (exp_month < 1 || exp_month > 12)
    throw refusedCard('invalid_expiry_month', "Your card's expiration month is invalid.")
  // A card is good to the end of its month. In May 2030 one that ends in 5/2030 passes, and one
  // that ends in 4/2030 is refused.
  if (fullYear < year! || (fullYear === year && exp_month < month!))
    throw refusedCard('invalid_expiry_year', "Your card's expiration year is invalid.")
  if (!/^\d{3,4}$/.test(cvc)) throw refusedCard('invalid_cvc', "Your card's security code is invalid.")
  const known = TEST_CARDS.find((testCard) => testCard.number === number)
  // In live mode every number is refused here, and in test mode any that isn't a test card's. This
  // comes after the other checks, so that a mistyped number gets the more exact message.
  if (!known || account.livemode)
    throw declined(account.livemode ? 'live_mode_test_card' : 'test_mode_live_card')
  return addCard(account, known, exp_month, fullYear).method
}

/** The card with this id, which may be one of the test cards. */
export function findCard(account: Account, id: string, param?: string): Card {
  // The token of a test card makes a new card at each call, with an id of its own. Callers that
  // need the same card again must keep the id of the one they got, and not the token. In live mode
  // a token is looked up like any other id.
  const testCard = TEST_CARDS.find(({ token }) => token === id)
  if (testCard && !account.livemode) return addCard(account, testCard, 12, new Date().getFullYear() + 1)
  const card = account.cards.get(id)
  if (!card) throw unknown('PaymentMethod', id, param)
  return card
}

export const ATTACHMENT = { customer: text } satisfies Shape

export function attachCard(account: Account, values: Values<typeof ATTACHMENT>, id: string): PaymentMethod {
  // The customer is looked up before the card, so that a wrong customer doesn't leave a card
  // behind that a token has just made.
  const customer = findCustomer(account, required(values.customer, 'customer'), 'customer')
  const card = findCard(account, id)
  // Attaching a card again to the customer who already has it is allowed and changes nothing.
  if (card.method.customer && card.method.customer !== customer.id)
    throw invalid('The payment method you provided has already been attached to a customer.')
  refuseSpent(card)
  // Some test cards are refused as soon as somebody stores them. The others that get declined can
  // be attached, and fail only when they pay.
  const { declined: reason, declinedAtOnce } = testCardOf(card)
  if (reason && declinedAtOnce) throw declined(reason)
  card.method.customer = customer.id
  return card.method
}

/**
 * Detaching is final: `release` marks the card as spent, and `attachCard` refuses it from then on.
 */
export function detachCard(account: Account, _values: object, id: string): PaymentMethod {
  const card = findCard(account, id)
  if (!card.method.customer)
    throw invalid(
      'The payment method you provided is not attached to a customer so detachment is impossible.',
      'payment_method_unexpected_state',
    )
  release(card)
  return card.method
}

export const CARD_LIST = { ...PAGE, customer: text, type: oneOf('card') } satisfies Shape

export function listCards(account: Account, values: Values<typeof CARD_LIST>): object {
  // An unknown customer is an error here and not an empty list.
  const customer = findCustomer(account, required(values.customer, 'customer'), 'customer')
  const methods = [...account.cards.values()].map(({ method }) => method)
  return listPage(
    '/v1/payment_methods',
    methods.filter((method) => method.customer === customer.id),
    values,
  )
}

/**
 * The result is sure to exist, because `addCard` makes the cards and both of its callers pass an
 * entry of `TEST_CARDS`.
 */
export function testCardOf({ number }: Card): TestCard {
  return TEST_CARDS.find((testCard) => testCard.number === number)!
}

export function refuseSpent({ isSpent }: Card): void {
  if (isSpent)
    throw invalid(
      'This PaymentMethod was previously used without being attached to a Customer or was detached from a Customer, and may not be used again.',
      'payment_method_unexpected_state',
    )
}

/**
 * Both fields must change together. With the customer gone but `isSpent` still false, the card
 * could be attached or could pay again.
 */
function release(card: Card): void {
  card.method.customer = null
  card.isSpent = true
}

/**
 * The id is new each time, while the fingerprint depends on the number alone. Two cards with the
 * same number can be recognized by it.
 */
function addCard(account: Account, { number, brand }: TestCard, exp_month: number, exp_year: number): Card {
  const method: PaymentMethod = {
    ...account.begin('pm'),
    object: 'payment_method',
    type: 'card',
    metadata: {},
    customer: null,
    card: {
      brand,
      country: 'US',
      funding: 'credit',
      last4: number.slice(-4),
      exp_month,
      exp_year,
      fingerprint: createHash('sha256').update(number).digest('hex').slice(0, 16),
    },
  }
  const card = { method, number, isSpent: false }
  account.cards.set(method.id, card)
  return card
}

/**
 * For mistakes in what was typed, which have a code of their own and no reason from a bank.
 */
function refusedCard(code: string, message: string): Error {
  return declined('', { code, message, decline_code: undefined })
}
