// Somebody types a card and confirms a payment, at the stand-in of the card service.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { openStripe } from '../../../runtime/connectors/stripe/stripe'
import { launchBrowser } from '../../../test/support/browser'
import { bringService } from '../../../test/support/rendererPage'
import { testCloud } from '../../../test/support/services'
import { call, openWidgets } from '../../../test/support/widgetsPage'
import { cardService } from '../../../tools/standIns/cards/service'
import type { StandIn } from '../../../tools/standIns/standIn'

declare const fixture: Fixture

let browser: Browser
let service: StandIn
beforeAll(async () => {
  browser = await launchBrowser()
  service = await cardService({ accounts: ['town'] }).start()
})
afterAll(async () => {
  await browser.close()
  await service.stop()
})

/**
 * Puts one widget with id "x" into an empty page. `widget` is spread last, so a test can override
 * the defaults, and `scriptUrl` replaces the address of the service's script.
 */
async function open(widget: object, scriptUrl?: string): Promise<Page> {
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/stripe/cards.fixture.ts' })
  const cards = await bringService(page, 'cards', service.origin)
  const stripeScriptUrl = scriptUrl ?? `${cards}/page/stripe.js`
  const child = { id: 'x', apiKey: 'pk_test_town', events: ['onChange'], ...widget }
  // The function runs in the page and sees nothing of this scope, so its values travel as an
  // argument.
  await page.evaluate(
    ([theme, cnt]) => {
      // The theme has to be there before the widget, because the script's address and the fallback
      // key are read from it.
      Object.assign(fixture.client.mainFrame, { theme })
      fixture.run([{ obj: 'view', id: 'insertBefore', cnt }])
    },
    [{ stripeScriptUrl, stripePublicKey: 'pk_test_town' }, { child }] as const,
  )
  return page
}

/** Each list of events as [error, token's kind, "onChange"], or as the answer to a question. */
const heard = (page: Page): Promise<unknown[]> =>
  page.evaluate(() =>
    fixture.sent.map(
      ({ content }) =>
        (content as { value?: unknown; res?: unknown }).value ?? (content as { res?: unknown }).res ?? null,
    ),
  )

/**
 * The fields are found by their Italian labels.
 */
const NUMBER = 'Numero della carta'

test('a whole card becomes a token, which ends with the next change', async () => {
  const page = await open({ class: 'StripeInput', rows: 2, options: { cardCvcPlaceholder: 'CVV' } })
  const type = (label: string, text: string): Promise<void> => page.getByLabel(label).fill(text)
  await type(NUMBER, '4242424242424241')
  const wrong = 'Il numero della carta non è valido.'
  await expect.poll(() => page.getByRole('alert').textContent()).toBe(wrong)
  await type(NUMBER, '4242424242424242')
  await type('Scadenza', '1299')
  expect(await page.getByLabel('Codice di sicurezza').getAttribute('placeholder')).toBe('CVV')
  await type('Codice di sicurezza', '123')
  // The id is the service's to choose, so just its prefix is compared.
  const token = {
    paymentMethod: expect.objectContaining({ id: expect.stringMatching(/^pm_/) as string }) as object,
  }
  // Nine values are three groups: the wrong number's message, its clearing, and the token. There
  // were four fills, so not every one of them is told.
  await expect.poll(() => heard(page)).toEqual([wrong, null, null, '', null, null, '', token, null])
  await type('Codice di sicurezza', '12')
  // The wait for a tenth value matters: until the new group arrives, the list still ends with the
  // old token. After it, both last values are null, which means the token has been withdrawn.
  await expect.poll(async () => (await heard(page)).length).toBeGreaterThan(9)
  expect((await heard(page)).slice(-2)).toEqual([null, null])
  // What the service says of a card that has changed since comes too late.
  let letGo = (): void => undefined
  // A promise runs its function at once, so `letGo` is already the real resolver when the route
  // below waits for it.
  const isLate = new Promise<void>((resolve) => (letGo = resolve))
  await page.route('**/payment_methods', (route) => isLate.then(() => route.fallback()))
  // Listening starts before the typing that causes the request, or else a quick answer could be
  // missed.
  const answer = page.waitForResponse('**/payment_methods')
  // Emptied so that the last check sees just what follows from here.
  await page.evaluate(() => (fixture.sent.length = 0))
  await type('Codice di sicurezza', '123')
  // The code is emptied while the request for "123" is still held back, so its answer will belong
  // to a card that no longer stands in the fields.
  await type('Codice di sicurezza', '')
  letGo()
  await (await answer).finished()
  // No token had been told since the code was cut to "12", so there is none to withdraw, and the
  // late answer must not bring one.
  expect(await heard(page)).toEqual([])
})

test('a card that was typed without a network counts once that is back', async () => {
  const page = await open({ class: 'StripeInput', rows: 2 })
  await page.getByLabel(NUMBER).fill('4242424242424242')
  await page.getByLabel('Scadenza').fill('1299')
  // Just the request for the token fails. The script has been loaded before, so the fields go on
  // working.
  await page.route('**/payment_methods', (route) => route.abort())
  await page.getByLabel('Codice di sicurezza').fill('123')
  const alert = page.getByRole('alert')
  await expect.poll(() => alert.textContent()).toContain('non è raggiungibile')
  // Nobody types after this, so the widget itself has to ask again.
  await page.unroute('**/payment_methods')
  // `expect.anything()` doesn't match null, so the middle value must be a token.
  await expect.poll(async () => (await heard(page)).slice(-3)).toEqual(['', expect.anything(), null])
})

test('a refusal is forgotten with the next change, whichever field it is in', async () => {
  const page = await open({ class: 'StripeInput', rows: 2 })
  const type = (label: string, text: string): Promise<void> => page.getByLabel(label).fill(text)
  const alert = page.getByRole('alert')
  // Nobody has issued this card.
  await type(NUMBER, '4000002500003155')
  await type('Scadenza', '1299')
  await type('Codice di sicurezza', '123')
  await expect.poll(() => alert.textContent()).toBe('La carta è stata rifiutata.')
  // Expiry and security code keep their text. With a new number the card is therefore whole again,
  // and a token has to follow without another touch of those fields.
  await type(NUMBER, '')
  await type(NUMBER, '4242424242424242')
  await expect.poll(async () => (await heard(page)).slice(-3)).toEqual(['', expect.anything(), null])
  expect(await alert.textContent()).toBe('')
})

test('a tap at the edge of a box reaches its field, too', async () => {
  const page = await open({ class: 'StripeInput', rows: 2 })
  // The padding makes an edge of 12 pixels. The click at 5, 5 lands there and not on the input,
  // yet the typed digits must arrive in it.
  await page.addStyleTag({ content: '.stripe-field { padding: 12px }' })
  await page.locator('.stripe-cardExpiry').click({ position: { x: 5, y: 5 } })
  await page.keyboard.type('1299')
  expect(await page.getByLabel('Scadenza').inputValue()).toBe('12 / 99')
})

test('an empty field looks emptier than a filled one, also in a colour that the page has mixed', async () => {
  const page = await open({ class: 'StripeInput', s: { color: 'color-mix(in srgb, #fff 60%, #000)' } })
  const colours = await page
    .getByLabel(NUMBER)
    .evaluate((field) => [getComputedStyle(field).color, getComputedStyle(field, '::placeholder').color])
  // 60% of white's 255 is 153, and black adds nothing. The placeholder has the same colour at an
  // opacity of 0.7.
  expect(colours).toEqual(['rgb(153, 153, 153)', 'rgba(153, 153, 153, 0.7)'])
})

test('a button asks for the card of an amount, which the cloud’s own account gets', async () => {
  const offer = {
    title: 'Buono',
    amount: 2500,
    currency: 'EUR',
    email: 'ada@example.org',
  }
  // The button takes its account from `key`, not from the `apiKey` that `open` adds, so its card
  // field is built without a key of its own.
  const page = await open({ class: 'StripeButton', innerText: 'Regala', ...offer })
  await page.getByRole('button', { name: 'Regala' }).click()
  const pay = page.getByRole('dialog', { name: 'Buono' }).getByRole('button')
  await page.getByLabel(NUMBER).fill('4242424242424242')
  // The panel's button stays disabled as long as the card field has no token.
  expect(await pay.isDisabled()).toBe(true)
  await page.getByLabel('Scadenza').fill('1299')
  await page.getByLabel('Codice di sicurezza').fill('123')
  // 2500 cents are shown as 25.00. The separator depends on the browser's language.
  expect(await pay.textContent()).toMatch(/^Paga .*25[.,]00/)
  await pay.click()
  const content = { email: 'ada@example.org', paymentMethod: { id: expect.stringMatching(/^pm_/) as string } }
  // Exactly one message is expected: what the card field in the panel notices stays in the panel.
  await expect
    .poll(() => page.evaluate(() => fixture.sent))
    .toMatchObject([{ obj: 'x', id: 'onPay', content }])
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

// The amount is captured manually, so a confirmed payment ends at "requires_capture" and not at
// "succeeded".
test.each([
  ['Conferma', { paymentIntent: { status: 'requires_capture' } }],
  ['Rifiuta', { error: { message: expect.stringContaining('autenticare') as string } }],
])('the owner of a card is asked, and the app hears of his answer: %s', async (answer, res) => {
  const stripe = openStripe(testCloud({ stripeUrl: service.origin }), { key: 'sk_test_town' })
  const { id, client_secret } = await stripe.createPaymentIntent({
    amount: 1610,
    currency: 'eur',
    capture_method: 'manual',
    automatic_payment_methods: { enabled: true, allow_redirects: 'never' },
    payment_method: 'pm_card_authenticationRequired',
  })
  // Confirming on the cloud's side first leaves the payment waiting for its owner.
  // `completePayment` then finds no "requires_confirmation" and goes on to the owner's question.
  await stripe.confirmPaymentIntent(id, { use_stripe_sdk: true })
  const page = await open({ class: 'StripeHandler' })
  await call(page, 'x', 'handleCardPayment', client_secret, null, 'q')
  await page.getByRole('button', { name: answer }).click()
  await expect.poll(() => heard(page)).toMatchObject([res])
})

test('a screen on which a payment may have to be confirmed stands at once', async () => {
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/stripe/cards.fixture.ts' })
  // Insertion and look-up happen in one synchronous function, so a widget that had to be loaded
  // first would be missing here.
  const stands = await page.evaluate(() => {
    fixture.run([{ obj: 'view', id: 'insertBefore', cnt: { child: { id: 'x', class: 'StripeHandler' } } }])
    return fixture.client.eleMap.has('x')
  })
  expect(stands).toBe(true)
})

test('a payment that nobody has confirmed yet is confirmed with the card it has', async () => {
  const stripe = openStripe(testCloud({ stripeUrl: service.origin }), { key: 'sk_test_town' })
  // Nothing confirms this payment on the cloud's side, so the page meets it as
  // "requires_confirmation" and confirms it without card data. Without manual capture it ends as
  // "succeeded".
  const { client_secret } = await stripe.createPaymentIntent({
    amount: 1610,
    currency: 'eur',
    payment_method: 'pm_card_visa',
  })
  const page = await open({ class: 'StripeHandler' })
  await call(page, 'x', 'handleCardPayment', client_secret, null, 'q')
  await expect.poll(() => heard(page)).toMatchObject([{ paymentIntent: { status: 'succeeded' } }])
})

test('every question about a card is answered, also without the service, and the user reads why', async () => {
  const page = await open({ class: 'StripeInput' }, '/nowhere.js')
  await page.getByRole('alert').getByText('non è raggiungibile').waitFor()
  // `splice(0)` empties the list while reading it, so that the check below sees just the answer to
  // the question.
  expect(await page.evaluate(() => fixture.sent.splice(0).map(({ id }) => id))).toContain(
    'onUpdateElementError',
  )
  await call(page, 'x', 'pay', 'pi_1_secret_2', null, 'q')
  await expect
    .poll(() => heard(page))
    .toEqual([{ error: { name: 'Error', message: 'Il servizio di pagamento non è raggiungibile.' } }])
})
