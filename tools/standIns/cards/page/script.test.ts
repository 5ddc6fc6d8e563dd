// People try cards in the page; the cloud sees at the service what came of it.

import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { openStripe } from '../../../../runtime/connectors/stripe/stripe'
import type { Stripe } from '../../../../runtime/connectors/stripe/stripe'
import { launchBrowser } from '../../../../test/support/browser'
import { testCloud } from '../../../../test/support/services'
import { pagesOf } from '../../standIn'
import type { StandIn } from '../../standIn'
import { cardService } from '../service'
import type { CardField } from './field'
import type { Stripe as PageStripe } from './script'

/**
 * What the tests keep in the page between two calls of evaluate. The script sets Stripe and
 * openPage sets the rest. Fields and functions can't be passed out of the browser, so they are
 * reached through the window.
 */
interface TestWindow {
  Stripe: (key: string) => PageStripe
  stripe: PageStripe
  card: CardField
  changes: unknown[]
}
declare const window: TestWindow

/**
 * The labels and inputs come from the fields, which openPage mounts into these three paragraphs.
 * The script is loaded from the same server as the page.
 */
const PAGE = `<!doctype html><meta name="viewport" content="width=device-width">
<p id="number"></p><p id="expiry"></p><p id="cvc"></p>
<script src="/standIns/cards/stripe.js"></script>`

/**
 * Shared by all tests of this file, so the requests that the service has recorded add up from test
 * to test.
 */
let service: StandIn
let stripe: Stripe
let server: Server
let browser: Browser

// The service has to run first, because the cloud needs its origin and the page server passes
// requests on to it.
beforeAll(async () => {
  service = await cardService({ accounts: ['town'] }).start()
  stripe = openStripe(testCloud({ stripeUrl: service.origin }), { key: 'sk_test_town' })
  const answerPage = pagesOf({ cards: service })
  server = createServer((request, response) => {
    // Requests that the service's pages don't answer get the test page. On an error the connection
    // is cut, so that a test fails instead of waiting for an answer.
    answerPage(request, response).then(
      (answered) => answered || response.setHeader('content-type', 'text/html').end(PAGE),
      (error: Error) => response.destroy(error),
    )
  })
  // Port 0 lets the system choose a free port, which openPage reads from the server.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  browser = await launchBrowser()
})

afterAll(async () => {
  // The browser goes first, so that no page still holds a connection while the server closes.
  await browser.close()
  server.close()
  await service.stop()
})

/**
 * Each test gets a new page with empty fields and its own Stripe object.
 */
async function openPage(): Promise<Page> {
  const page = await browser.newPage({ locale: 'it-IT', viewport: { width: 375, height: 500 } })
  // Registered before the page is loaded, so it is closed even if loading fails.
  onTestFinished(() => page.close())
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  // This function runs in the browser and can't see the variables of this file.
  await page.evaluate(() => {
    window.stripe = window.Stripe('pk_test_town')
    const elements = window.stripe.elements()
    window.card = elements.create('cardNumber')
    window.changes = []
    // Added before anybody types, so the list holds every change event of the number field.
    window.card.on('change', (event) => window.changes.push(event))
    window.card.mount('#number')
    elements.create('cardExpiry').mount('#expiry')
    elements.create('cardCvc').mount('#cvc')
  })
  return page
}

/**
 * Real key presses, so the fields reformat the text after each digit. The labels are found
 * although the inputs are in a shadow root, because it is open.
 */
async function typeCard(page: Page, number: string): Promise<void> {
  await page.getByLabel('Numero della carta').pressSequentially(number)
  await page.getByLabel('Scadenza').pressSequentially('1299')
  await page.getByLabel('Codice di sicurezza').pressSequentially('123')
}

function makeMethod(page: Page): Promise<{ paymentMethod?: { id: string }; error?: { code: string } }> {
  return page.evaluate(() => window.stripe.createPaymentMethod({ type: 'card', card: window.card })) as never
}

/**
 * An amount of 1610 cents is what the dialog later shows as 16,10. With manual capture, a payment
 * that succeeds stops at requires_capture, the status that the tests look for.
 */
async function newPayment(payment_method?: string): Promise<{ id: string; clientSecret: string }> {
  const { id, client_secret } = await stripe.createPaymentIntent({
    amount: 1610,
    currency: 'eur',
    capture_method: 'manual',
    automatic_payment_methods: { enabled: true, allow_redirects: 'never' },
    ...(payment_method ? { payment_method } : {}),
  })
  return { id, clientSecret: client_secret! }
}

test('a card that is typed becomes a payment method, which the cloud gives to its customer', async () => {
  const page = await openPage()
  await typeCard(page, '4242424242424242')
  expect(await page.getByLabel('Scadenza').inputValue()).toBe('12 / 99')
  // Three separate fields, each marking its own container.
  expect(await page.locator('.StripeElement--complete').count()).toBe(3)
  // Sixteen key presses give only two events. The first digit brings the brand and ends the
  // emptiness, the next fourteen change nothing that is reported, and the last one completes the
  // number.
  expect(await page.evaluate(() => window.changes)).toMatchObject([
    { empty: false, complete: false, brand: 'visa' },
    { elementType: 'cardNumber', complete: true },
  ])
  const { paymentMethod } = await makeMethod(page)
  const { id: customer } = await stripe.createCustomer()
  const attached = await stripe.attachPaymentMethod(paymentMethod!.id, { customer })
  // The field holds only "99"; the year 2099 was made from it in the page.
  expect(attached.card).toMatchObject({ last4: '4242', exp_year: 2099 })
})

test.each([
  ['a wrong digit', '4242424242424241', 'invalid_number'],
  ['a real card', '4111111111111111', 'card_declined'],
])('%s goes nowhere', async (_name, number, code) => {
  const page = await openPage()
  await typeCard(page, number)
  // The first number fails the checksum in its field. The second has a right checksum but isn't
  // among the test cards, so it is refused with the code of a declined card.
  expect((await makeMethod(page)).error?.code).toBe(code)
  // Searches the bodies of all requests so far: the refusal has to happen in the page, before
  // anything is sent.
  expect(JSON.stringify(service.requests.map(({ body }) => String(body)))).not.toContain(number)
})

test.each([
  ['Conferma', 'requires_capture', undefined],
  ['Rifiuta', 'requires_payment_method', 'payment_intent_authentication_failure'],
])('the owner answers the bank: %s', async (answer, status, code) => {
  const page = await openPage()
  const { id, clientSecret } = await newPayment('pm_card_authenticationRequired')
  // The cloud's confirmation brings the payment to requires_action, without which handleNextAction
  // would throw.
  await stripe.confirmPaymentIntent(id, { use_stripe_sdk: true })
  // Not awaited yet, since it settles only after the dialog is answered. Waiting here would block
  // the click below.
  const result = page.evaluate(
    (secret) => window.stripe.handleNextAction({ clientSecret: secret }),
    clientSecret,
  )
  await page.getByText('Confermi il pagamento di 16,10').waitFor()
  await page.getByRole('button', { name: answer }).click()
  expect(await result).toMatchObject(code ? { error: { code } } : { paymentIntent: { status } })
  // The cloud asks the service itself and doesn't rely on what the page was told.
  expect((await stripe.getPaymentIntent(id)).status).toBe(status)
  // Nothing is asked twice.
  await expect(
    page.evaluate((secret) => window.stripe.handleNextAction({ clientSecret: secret }), clientSecret),
  ).rejects.toThrow(/requires_action/)
})

test('a page pays with the card in its fields, and can try another one after a refusal', async () => {
  const page = await openPage()
  const { id, clientSecret } = await newPayment()
  // Both attempts use the same client secret, so the refused payment itself is tried again.
  const pay = (): Promise<unknown> =>
    page.evaluate(
      (secret) => window.stripe.confirmCardPayment(secret, { payment_method: { card: window.card } }),
      clientSecret,
    )
  await typeCard(page, '4000000000009995')
  expect(await pay()).toMatchObject({ error: { message: 'La carta non ha fondi sufficienti.' } })
  // Replaces the whole number in one step. The expiry and the security code stay in their fields
  // from the first attempt.
  await page.getByLabel('Numero della carta').fill('5555555555554444')
  const shown = await pay()
  expect(shown).toMatchObject({ paymentIntent: { id, status: 'requires_capture' } })
  // The page gets a reduced payment. Object() allows reading from a value of unknown type, and
  // yields an empty object if there is nothing.
  expect(Object.keys(Object(Object(shown).paymentIntent))).not.toContain('metadata')
})
