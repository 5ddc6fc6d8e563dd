// The stand-in must refuse what the real service refuses: otherwise the app's tests would prove nothing.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { StandIn } from '../standIn'
import { cardService } from './service'

/**
 * `post` reads this variable at each call, so the last test can put another service in its place
 * for a while.
 */
let service: StandIn
let customer: string
let card: string
/**
 * Requests to the shared service wait for this promise. While it is undefined they are answered
 * without waiting.
 */
let work: Promise<unknown> | undefined

beforeAll(async () => {
  // A function is passed, not the promise itself, so that a test can set `work` after the service
  // has started.
  service = await cardService({ accounts: ['town'], work: () => work }).start()
  customer = idOf(await post('customers', ''))
  card = idOf(await post('payment_methods/pm_card_visa/attach', `customer=${customer}`))
})
afterAll(() => service.stop())

interface Answer {
  status: number
  id?: string
  error?: { type: string; code?: string; message: string }
}

/**
 * Sends a form with the secret key of "town" and gives back the answer, also when it is a refusal.
 * Every call checks in passing that the answer has a request id.
 */
async function post(path: string, body: string, headers: Record<string, string> = {}): Promise<Answer> {
  const response = await fetch(`${service.origin}/v1/${path}`, {
    method: 'POST',
    headers: {
      authorization: 'Bearer sk_test_town',
      'content-type': 'application/x-www-form-urlencoded',
      ...headers,
    },
    body,
  })
  expect(response.headers.get('request-id')).toMatch(/^req_/)
  // The HTTP status comes last because objects such as payments have a `status` of their own,
  // which would otherwise hide the number.
  return { ...((await response.json()) as Answer), status: response.status }
}

/**
 * For steps that must succeed before the real check: a refusal ends the test with the service's
 * own message.
 */
function idOf({ id, error }: Answer): string {
  if (!id) throw new Error(error?.message)
  return id
}

/**
 * Some cases below append a second `amount` to this and count on the last one being used:
 * `amount=1000` followed by `amount=49` is tested as 49.
 */
const PAYMENT = 'amount=1000&currency=eur&capture_method=manual'
/**
 * Rules out methods that lead the user to another page, so a confirmation needs no `return_url`.
 */
const CARDS_ONLY = 'automatic_payment_methods[enabled]=true&automatic_payment_methods[allow_redirects]=never'

test.each([
  ['49 cents', `${PAYMENT}&amount=49`, 'amount_too_small'],
  ['parts of cents', `${PAYMENT}&amount=10.5`, 'parameter_invalid_integer'],
  ['no amount', 'currency=eur', 'parameter_missing'],
  ['a name that it does not know', `${PAYMENT}&colour=red`, 'parameter_unknown'],
  ['a nested one', `${PAYMENT}&transfer_data[fee]=1`, 'parameter_unknown'],
  [
    'the old list of methods',
    `${PAYMENT}&payment_method_types[0]=card`,
    'payment_method_types_no_longer_supported',
  ],
  ['a customer of nobody', `${PAYMENT}&customer=cus_1`, 'resource_missing'],
  ['an account of nobody', `${PAYMENT}&transfer_data[destination]=x`, 'resource_missing'],
  [
    'a share above the amount',
    `${PAYMENT}&transfer_data[destination]=acct_1&transfer_data[amount]=1001`,
    undefined,
  ],
])('refuses a payment with %s', async (_name, body, code) => {
  const { status, error } = await post('payment_intents', body)
  // The code is compared even where it is undefined: the share of 1001 from a payment of 1000 must
  // be refused without one.
  expect([status, error?.type, error?.code]).toEqual([400, 'invalid_request_error', code])
})

// The steps build on each other, and they use up the shared `card`: once detached, it can't pay
// again. Tests further down therefore attach cards of their own.
test('a card belongs to one customer, and to nobody after that', async () => {
  const other = idOf(await post('customers', ''))
  const pay = (payer: string): Promise<Answer> =>
    post('payment_intents', `${PAYMENT}&customer=${payer}&payment_method=${card}`)
  expect((await pay(other)).error?.message).toMatch(/must be attached/)
  expect((await post(`payment_methods/${card}/attach`, `customer=${other}`)).status).toBe(400)
  expect((await pay(customer)).status).toBe(200)
  expect((await post(`payment_methods/${card}/detach`, '')).status).toBe(200)
  expect((await post(`payment_methods/${card}/detach`, '')).status).toBe(400)
  expect((await pay(customer)).error?.message).toMatch(/may not be used again/)
  // This card is already refused when it is attached, so no payment is needed to see the error.
  const refused = await post('payment_methods/pm_card_visa_chargeDeclined/attach', `customer=${customer}`)
  expect([refused.status, refused.error?.code]).toEqual([402, 'card_declined'])
})

test('a confirmation needs a card, and an address to come back to unless nothing leads away', async () => {
  const open = async (more: string): Promise<string> =>
    idOf(await post('payment_intents', `${PAYMENT}&${more}`))
  // Made without `CARDS_ONLY`, so this payment has a card but might lead away. Only the address is
  // missing.
  const leading = await open('payment_method=pm_card_visa')
  expect((await post(`payment_intents/${leading}/confirm`, '')).error?.message).toMatch(/return_url/)
  const empty = await open(CARDS_ONLY)
  const { error } = await post(`payment_intents/${empty}/confirm`, '')
  expect(error?.code).toBe('payment_intent_unexpected_state')
  // The same payment that was just refused for want of a card can still be confirmed with one.
  // Afterwards its amount is fixed.
  expect((await post(`payment_intents/${empty}/confirm`, 'payment_method=pm_card_visa')).status).toBe(200)
  expect((await post(`payment_intents/${empty}`, 'amount=2000')).error?.code).toBe(
    'payment_intent_unexpected_state',
  )
  // With `capture_method=manual` the confirmation only reserves the money, so the payment can
  // still be cancelled. After that there is nothing to capture.
  expect((await post(`payment_intents/${empty}/cancel`, '')).status).toBe(200)
  expect((await post(`payment_intents/${empty}/capture`, '')).status).toBe(400)
})

test('a kept card pays while its owner is away, unless the bank wants to ask him', async () => {
  const pay = async (token: string): Promise<Answer> => {
    const kept = idOf(await post(`payment_methods/${token}/attach`, `customer=${customer}`))
    const away = `${CARDS_ONLY}&confirm=true&off_session=true`
    return post('payment_intents', `${PAYMENT}&${away}&customer=${customer}&payment_method=${kept}`)
  }
  expect((await pay('pm_card_visa')).status).toBe(200)
  // Nobody is there to answer the bank, so the payment must fail with a card error instead of
  // waiting for its owner.
  expect((await pay('pm_card_authenticationRequired')).error?.type).toBe('card_error')
})

test('a repeated request gets the first answer, also a refusal; another one under its key none', async () => {
  const send = (body: string, key: string): Promise<Answer> =>
    post('customers', body, { 'idempotency-key': key })
  // The `!` is needed because the compiler can't see that a promise runs its function at once:
  // `finish` is set before anybody calls it.
  let finish!: () => void
  work = new Promise<void>((resolve) => (finish = resolve))
  const requests = [send('name=a', '1'), send('name=a', '1')]
  // While `work` is open, only the request that came second can be answered, namely with 409.
  // Waiting for it before `finish` makes sure that both really overlapped; otherwise the second
  // might get a repeated 200.
  await Promise.race(requests)
  finish()
  const both = await Promise.all(requests)
  // Either of the two requests may arrive first, so the statuses are sorted before they are
  // compared.
  expect(both.map(({ status }) => status).toSorted((a, b) => a - b)).toEqual([200, 409])
  expect((await send('name=a', '1')).id).toBe(both.find(({ id }) => id)?.id)
  expect((await send('name=b', '1')).error?.type).toBe('idempotency_error')
  // What was never begun is forgotten.
  expect((await send('nome=a', '2')).status).toBe(400)
  // The misspelt name above failed while the parameters were read, before the key was noted. The
  // same key therefore works with other content.
  expect((await send('name=a', '2')).status).toBe(200)
})

test('an account that is kept in a file outlives the service', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'cards-'))
  const options = { accounts: ['town'], file: join(folder, 'cards.json') }
  const first = service
  // Runs even when the test fails, so that `afterAll` stops the shared service and the folder
  // doesn't stay behind.
  onTestFinished(async () => {
    service = first
    await rm(folder, { recursive: true })
  })
  service = await cardService(options).start()
  const owner = idOf(await post('customers', ''))
  const kept = idOf(await post('payment_methods/pm_card_visa/attach', `customer=${owner}`))
  await service.stop()
  // A second service with the same options knows the customer and the card only from the file,
  // since nothing else is passed on.
  service = await cardService(options).start()
  expect((await post('payment_intents', `${PAYMENT}&customer=${owner}&payment_method=${kept}`)).status).toBe(
    200,
  )
  await service.stop()
})
