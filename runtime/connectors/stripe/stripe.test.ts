// Talks to the stand-in. With STRIPE_KEY, a key of test mode, it talks to the service itself.

import { afterAll, afterEach, beforeAll, describe, expect, test, onTestFinished, vi } from 'vitest'
import { readServiceSettings } from '../../../common/serviceSettings'
import { testCloud } from '../../../test/support/services'
import type { TestCloud } from '../../../test/support/services'
import { cardService } from '../../../tools/standIns/cards/service'
import { StandIn } from '../../../tools/standIns/standIn'
import type { Failure } from '../../../tools/standIns/standIn'
import { openStripe } from './stripe'
import type { Stripe } from './stripe'
import { stripeUtils } from './stripeUtils'

const isReal = Boolean(process.env.STRIPE_KEY)
/**
 * Without methods that lead to another page, a payment can be confirmed without an address to
 * return to. `as const` keeps "never" a literal, as the package's type demands.
 */
const NO_REDIRECTS = { enabled: true, allow_redirects: 'never' } as const
/**
 * Fits the one message that covers both a missing answer and a status such as 500 that may pass.
 */
const NO_ANSWER = /non risponde/

let service: StandIn
let cloud: TestCloud
let stripe: Stripe

beforeAll(async () => {
  // Started even when the real service is used, since the hooks below call it in either case.
  service = await cardService({ accounts: ['town', 'other'] }).start()
  cloud = testCloud(
    isReal ? readServiceSettings(process.env) : { stripeUrl: service.origin, stripeKey: 'sk_test_town' },
  )
  stripe = openStripe(cloud)
})
afterEach(() => {
  service.work()
  service.requests.length = 0
  cloud.logged.length = 0
})
afterAll(() => service.stop())

/**
 * Each call makes a new customer, so a search by customer finds this payment alone. The id from
 * attaching is used from then on, not the name of the test card. With manual capture, confirming
 * only reserves the 1610 cents; they are taken by `capturePaymentIntent`.
 */
async function reserve(card: string, from = stripe): Promise<string> {
  const { id: customer } = await from.createCustomer({ description: 'anna', email: 'anna@example.com' })
  const { id: payment_method } = await from.attachPaymentMethod(card, { customer })
  const { id, status } = await from.createPaymentIntent({
    amount: 1610,
    currency: 'eur',
    customer,
    payment_method,
    capture_method: 'manual',
    automatic_payment_methods: NO_REDIRECTS,
    metadata: { order: 'K1' },
  })
  expect(status).toBe('requires_confirmation')
  return id
}

test('an order finds its payment again, takes the reserved money and writes its number on it', async () => {
  const id = await reserve('pm_card_visa')
  const { customer } = await stripe.getPaymentIntent(id)
  const { data } = await stripe.getPaymentIntentsList({ customer: customer as string, limit: 100 })
  expect(data.map(({ metadata }) => metadata)).toEqual([{ order: 'K1' }])
  expect((await stripe.confirmPaymentIntent(id)).status).toBe('requires_capture')
  expect(await stripe.capturePaymentIntent(id)).toMatchObject({ status: 'succeeded', amount_received: 1610 })
  expect(await stripe.updatePaymentIntent(id, { description: 'Ordine #7' })).toMatchObject({
    description: 'Ordine #7',
  })
  // Once the money is taken, a payment can't be cancelled any more. It takes a refund to give it
  // back.
  await expect(stripe.cancelPaymentIntent(id)).rejects.toMatchObject({
    code: 'payment_intent_unexpected_state',
  })
})

test('money that was taken goes back in parts, and never more than there was', async () => {
  const id = await reserve('pm_card_visa')
  const { latest_charge } = await stripe.confirmPaymentIntent(id)
  // Without an amount the refund covers what is left. Of 1610, 1000 go back first, so 611 is one
  // too many, the open refund gives 610, and the next finds nothing. The list has the newest
  // first.
  const giveBack = (amount?: number) => stripe.createRefund(latest_charge as string, { amount })
  await stripe.capturePaymentIntent(id)
  await giveBack(1000)
  await expect(giveBack(611)).rejects.toMatchObject({ type: 'invalid_request_error' })
  expect(await giveBack()).toMatchObject({ amount: 610, payment_intent: id })
  await expect(giveBack()).rejects.toMatchObject({ code: 'charge_already_refunded' })
  const { data } = await stripe.getRefundsList({ payment_intent: id })
  expect(data.map(({ amount }) => amount)).toEqual([610, 1000])
})

test('a refused card leaves the payment open for another; the customer reads only the reason', async () => {
  const id = await reserve('pm_card_chargeCustomerFail')
  // The card can be attached and is refused only on confirming. The error is caught as a value,
  // since several checks look at it.
  const refusal = await stripe.confirmPaymentIntent(id).catch((error: unknown) => error)
  expect(refusal).toMatchObject({
    message: 'Your card was declined.',
    type: 'card_error',
    code: 'card_declined',
    decline_code: 'generic_decline',
  })
  // A page could go on with the payment's secret, so it must stand neither in the error nor in the log.
  expect(`${JSON.stringify(refusal)} ${cloud.logged.join()}`).not.toMatch(/secret|anna|sk_test/)
  expect(cloud.logged).toEqual([expect.stringMatching(/card_declined.*generic_decline.*req_/)])
  expect((await stripe.getPaymentIntent(id)).status).toBe('requires_payment_method')
})

test('whoever names only customer, card and amount can take the money', async () => {
  const utils = stripeUtils(cloud, {})
  const { id: customer } = await stripe.createCustomer()
  const { obj: card } = await utils.attachCardToCustomer('pm_card_visa', customer)
  const payment = { amount: 1610, currency: 'eur', customer, payment_method: card!.id }
  const { obj } = await utils.createPaymentIntent(payment)
  // Nothing asked for manual capture here, so confirming already takes the money. The utilities
  // put the answer in `obj` and a failure in `error`, instead of rejecting.
  expect(await utils.confirmPaymentIntent(obj!.id)).toMatchObject({ obj: { status: 'succeeded' } })
})

test('a card that asks its owner waits for the page', async () => {
  const utils = stripeUtils(cloud, {})
  const id = await reserve('pm_card_authenticationRequired')
  const { obj } = await utils.confirmPaymentIntent(id)
  expect(obj).toMatchObject({ status: 'requires_action', next_action: { type: 'use_stripe_sdk' } })
  // The page needs this secret to go on with the payment, so here it must come through, unlike in
  // errors and logs.
  expect(obj?.client_secret).toMatch(new RegExp(`^${id}_secret_`))
  expect(await utils.capturePaymentIntent(id)).toMatchObject({
    obj: null,
    error: { type: 'invalid_request_error', code: 'payment_intent_unexpected_state' },
  })
})

test('all cards of a customer are listed, also those beyond the first page', async () => {
  const utils = stripeUtils(cloud, {})
  const { id } = await stripe.createCustomer()
  // One more than a page holds: 100 is the most the service gives at once, and 10 what it gives
  // unasked. The smaller number spares the real service requests.
  const count = isReal ? 11 : 101
  for (let i = 0; i < count; i++) await stripe.attachPaymentMethod('pm_card_visa', { customer: id })
  const { obj } = await utils.getPaymentMethodsList(id)
  // Counting different ids also notices a page that was read twice.
  expect(new Set(obj?.data.map((card) => card.id)).size).toBe(count)
  await utils.detachCardFromCustomer(obj!.data[0]!.id)
  expect((await utils.getPaymentMethodsList(id)).obj?.data).toHaveLength(count - 1)
})

test.each([
  ['missing', ''],
  ['wrong', 'sk_test_stranger'],
])('a %s key fails each call with a clear message', async (_name, key) => {
  // Both places for a key are empty in the first case, so nothing can stand in for it. The copy
  // shares its log with `cloud`, where the lines are then looked for. Opening succeeds; the
  // failure comes with the call.
  const opened = openStripe({ ...cloud, services: { ...cloud.services, stripeKey: '' } }, { key })
  await expect(opened.getCustomerList()).rejects.toThrow(/non è configurato/)
  expect(cloud.logged).toEqual([expect.stringContaining('authentication_error')])
  expect(cloud.logged.join()).not.toContain('stranger')
})

describe.skipIf(isReal)('when the service fails', () => {
  test.each<Failure>(['cutBefore', 'cutAfter', 'error', 'page'])(
    'once (%s), the repeated request does the work once',
    async (failure) => {
      // The second account keeps the customers of other tests out of the count. The comparison
      // works as long as it has fewer than 100 customers, since the list ends there.
      const opened = openStripe(cloud, { key: 'sk_test_other' })
      const before = (await opened.getCustomerList({ limit: 100 })).data.length
      service.fail(failure, { times: 1 })
      await opened.createCustomer()
      // Exactly one more, even if the first request had done its work before the connection broke.
      expect((await opened.getCustomerList({ limit: 100 })).data).toHaveLength(before + 1)
    },
  )

  test('for good, the customer is asked to try again', async () => {
    for (const failure of ['cutBefore', 'error', 'page'] as const) {
      // Without `times` the failure lasts, so repeating the request doesn't help.
      service.fail(failure)
      await expect(stripe.createCustomer(), failure).rejects.toThrow(NO_ANSWER)
    }
  })

  test.each(['the caller', 'the call'])('by silence, the work ends with the time of %s', async (whose) => {
    service.fail('silent')
    const end = new AbortController()
    onTestFinished(() => void vi.restoreAllMocks())
    // One controller plays either limit: the caller's signal, or the timeout that the mock hands
    // out in place of a real one.
    if (whose === 'the call') vi.spyOn(AbortSignal, 'timeout').mockReturnValue(end.signal)
    const opened = openStripe(cloud, whose === 'the caller' ? { signal: end.signal } : {})
    const asked = service.requests.length
    const answer = expect(opened.createCustomer()).rejects.toThrow(NO_ANSWER)
    // The abort must wait until the request has arrived, or the test would only show that nothing
    // is sent after the end.
    await expect.poll(() => service.requests.length).toBeGreaterThan(asked)
    end.abort()
    await answer
    await expect(opened.createCustomer()).rejects.toThrow(NO_ANSWER)
    // The second call came after the end and sent nothing, and the first wasn't repeated.
    expect(service.requests).toHaveLength(asked + 1)
  })
})

test.skipIf(isReal)('towns that pay at the same time never use the account of another', async () => {
  const pay = async (town: string): Promise<void> => {
    const opened = openStripe(cloud, { key: `sk_test_${town}` })
    const id = await reserve('pm_card_visa', opened)
    // A client for the other account tries the same id first. It must find no such payment, and
    // the owner must still be able to confirm it afterwards.
    const stranger = openStripe(cloud, { key: `sk_test_${town === 'town' ? 'other' : 'town'}` })
    await expect(stranger.confirmPaymentIntent(id)).rejects.toMatchObject({ code: 'resource_missing' })
    expect((await opened.confirmPaymentIntent(id)).status).toBe('requires_capture')
  }
  await Promise.all(Array.from({ length: 40 }, (_, i) => pay(i % 2 ? 'town' : 'other')))
})

describe('what operations add to the request', () => {
  let echo: StandIn
  beforeAll(async () => {
    echo = await new StandIn(() => ({ status: 200, body: { lines: {} } })).start()
  })
  afterAll(() => echo.stop())

  // Each row pairs a call with the request it must cause. Several name a customer or kind twice,
  // to show which one wins.
  test.each<[call: (stripe: Stripe) => Promise<unknown>, request: string]>([
    [(s) => s.getPaymentSourceList('c'), 'GET /v1/customers/c/sources?object=card'],
    [(s) => s.getPaymentSourceList('c', {}), 'GET /v1/customers/c/sources'],
    [(s) => s.createSubscription('c', { customer: 'x' }), 'POST /v1/subscriptions customer=c'],
    [(s) => s.deleteSubscription('s', true), 'POST /v1/subscriptions/s cancel_at_period_end=true'],
    [(s) => s.deleteSubscription('s'), 'DELETE /v1/subscriptions/s'],
    [(s) => s.getUpcomingInvoice('', { customer: 'x' }), 'POST /v1/invoices/create_preview customer=x'],
    [(s) => s.createRefund('ch', { amount: 5 }), 'POST /v1/refunds amount=5&charge=ch'],
    [
      (s) => s.getCardsAccountList('a', { object: 'bank_account' }),
      'GET /v1/accounts/a/external_accounts?object=card',
    ],
  ])('%s', async (call, request) => {
    await call(openStripe(testCloud({ stripeUrl: echo.origin, stripeKey: 'sk' })))
    const { method, path, query, body } = echo.requests.at(-1)!
    // A POST carries its parameters in the body, the other methods in the query.
    const parameters = method === 'POST' ? ` ${String(body)}` : query.size ? `?${query.toString()}` : ''
    expect(`${method} ${path}${parameters}`).toBe(request)
  })

  test('an empty id never becomes another request', async () => {
    const { length } = echo.requests
    await expect(stripe.updateCustomer('', { email: 'x@example.com' })).rejects.toThrow(/codice/)
    expect(echo.requests).toHaveLength(length)
  })
})
