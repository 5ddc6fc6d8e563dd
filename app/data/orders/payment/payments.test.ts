// Orders that are paid by card, with a card service that may fail.

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, choose, findProducts, request, signIn } from '../../../../test/support/customers'
import type { Product } from '../../../../test/support/customers'
import { testCloud } from '../../../../test/support/services'
import { PATIENCE } from '../../../../test/support/patience'
import { Outbox } from '../../../../tools/outbox/messages'
import { CARD_KEYS } from '../../../../tools/standIns/accounts'
import { cardService } from '../../../../tools/standIns/cards/service'
import { startMessageServices } from '../../../../tools/standIns/messages'
import type { MessageServices } from '../../../../tools/standIns/messages'
import type { Failure, StandIn } from '../../../../tools/standIns/standIn'
import { openStripe } from '../../../../runtime/connectors/stripe/stripe'
import type { Stripe } from '../../../../runtime/connectors/stripe/stripe'
import type { Application, Session } from '../../../../runtime'
import { inOwnSession } from '../../../../runtime/application/serverSessions'
import { Utente } from '../../accounts/utente'
import { Ordine } from '../ordine'
import { followUp } from '../checkout/followUp.cloud'
import { sweepOrders } from '../checkout/sweep.cloud'
import type { OrderRequest, OrderAnswer } from '../checkout/orderRequest'

/**
 * One hour in milliseconds. It is added to Date.now() when a test calls the sweep, so that the
 * sweep takes a payment for older than it is: 2 * HOURS is 7,200,000 ms, and HOURS / 10 is 360,000
 * ms or six minutes.
 */
const HOURS = 3_600_000

/**
 * Shared by all tests. Failures stay set until `work` is called or their `times` are used up, and
 * `requests` keeps growing, so a test that counts requests empties the list first.
 */
let service: StandIn
let messages: MessageServices
const outbox = new Outbox()
/**
 * The tests' own client for the same service. With it they look at payments and change them behind
 * the app's back.
 */
let stripe: Stripe
let cloud: AppCloud
let product: Product
let phone: Session
let application: Application
/**
 * A new one for each test, so that a list of the customer's payments holds nothing from an earlier
 * test.
 */
let customer: string

beforeAll(async () => {
  // The card service comes first, because both the client and the app need its origin.
  service = await cardService({ accounts: ['demo'] }).start()
  stripe = openStripe(testCloud({ stripeUrl: service.origin, stripeKey: CARD_KEYS.secret }))
  messages = await startMessageServices(outbox)
  cloud = await openAppCloud({
    install: installTown,
    services: { ...messages.environment, STRIPE_URL: service.origin },
  })
  product = (await findProducts(cloud))[0]!
})
afterAll(async () => {
  // The app is closed before the services that it calls.
  await cloud.close()
  await Promise.all([service, ...Object.values(messages.services)].map((each) => each.stop()))
})
beforeEach(async () => {
  // Ends whatever failure the last test has left. It must come before the customer is created, as
  // that is a call to the same service.
  service.work()
  // This clears only these tables and those that refer to them. What a test changes in "App",
  // "Negozio", "Coupon" or "Utente" stays, so a test has to set or restore such rows itself.
  await cloud.sql.query('truncate "Carrello", "Ordine", z_limit cascade')
  customer = (await stripe.createCustomer({ description: 'ada' })).id
  await cloud.sql.query('update "Cliente" set "StripeCustomerID" = $1', [customer])
  ;({ phone, cloud: application } = await signIn(cloud))
  await addLine(phone, product.Codice, { Quantita: 4 })
})

/**
 * Saves the card with the customer and builds the request, but doesn't send it. Sending the result
 * again repeats the same order, since its `Codice` stays the same. Calling this again gives
 * another request.
 */
async function order(token: string): Promise<OrderRequest> {
  const carta = (await stripe.attachPaymentMethod(token, { customer })).id
  return request(phone, await choose(cloud.sql, product.IDNegozio, { carta: true }), { carta })
}

/**
 * What the service itself says, newest first. The amount received stays 0 while money is only
 * reserved. The limit is needed because the service lists ten by default, and the test with all
 * failures makes at least twelve payments for one customer.
 */
async function payments(): Promise<unknown[]> {
  const { data } = await stripe.getPaymentIntentsList({ customer, limit: 100 })
  return data.map(({ status, amount_received, description }) => [status, amount_received, description])
}

/**
 * The orders in the database with the outcome of their payment. An empty list means that nothing
 * was stored.
 */
async function stored(): Promise<unknown[]> {
  const { rows } = await cloud.sql.query<{ paid: boolean; Numero: string }>(
    'select "EsitoPagBool" paid, "Numero" from "Ordine"',
  )
  return rows
}

// The database takes both for the same key.
test.each(['*', '{*}'])(
  'the money is taken once the order is stored, whose key is sent as %s',
  async (form) => {
    const sent = await order('pm_card_visa')
    // For `{*}` the key is sent in braces. takeMoney looks for the payment by the key in its
    // metadata, and sameKey has to match it whichever form was kept there.
    const { Numero } = await Ordine.inviaOrdine(phone, { ...sent, Codice: form.replace('*', sent.Codice) })
    // The answer comes once the order is stored, and the money is taken after that, so the outcome
    // has to be waited for.
    await vi.waitFor(async () => expect(await stored()).toEqual([{ paid: true, Numero }]), PATIENCE)
    // The service counts in whole cents, and the product of a decimal fraction may fall just
    // beside them: 19.99 * 100 gives 1998.9999999999998, which becomes 1999.
    const cents = Math.round(sent.Totale * 100)
    expect(await payments()).toEqual([['succeeded', cents, `Ordine #${Numero}`]])
  },
)

test('an order counts as paid once the money is taken, also when the payment keeps its first name', async () => {
  const sent = await order('pm_card_visa')
  // Matches only a path that ends with the payment's id, as the change of the description does.
  // Listing, confirming and capturing go through. describePayment swallows the failure, so the
  // payment keeps the name with the user that reserveMoney gave it.
  service.fail('error', { path: /payment_intents\/\w+$/ })
  const { Numero } = await Ordine.inviaOrdine(phone, sent)
  await vi.waitFor(async () => expect(await stored()).toEqual([{ paid: true, Numero }]), PATIENCE)
  expect(await payments()).toEqual([['succeeded', Math.round(sent.Totale * 100), 'Ordine #ada']])
})

test('after a refused card the same order goes on with another one', async () => {
  // This card can be saved, but is refused when it is charged. So the failure comes from the
  // confirmation and not from the preparation of the test.
  const sent = await order('pm_card_chargeCustomerFail')
  expect(await Ordine.inviaOrdine(phone, sent)).toEqual({
    EsitoBool: false,
    Testo: "La carta è stata rifiutata.<br>Prova con un'altra carta o scegli un altro metodo di pagamento",
  })
  expect(await stored()).toEqual([])
  // The card is still saved but no longer preselected, because reserveMoney clears `StripeCardID`
  // after a `card_error`.
  expect((await Utente.carteSalvate(phone)).carte.map(({ inUso }) => inUso)).toEqual([false])
  const { carta } = await order('pm_card_visa')
  // The key is the same and only the card differs. findOrCreate therefore cancels the open payment
  // with the refused card and creates another, which stands first in the list.
  expect((await Ordine.inviaOrdine(phone, { ...sent, carta })).EsitoBool).toBe(true)
  await vi.waitFor(
    async () =>
      expect((await payments()).map((payment) => (payment as string[])[0])).toEqual([
        'succeeded',
        'canceled',
      ]),
    PATIENCE,
  )
})

/** The customer answers his bank's question. */
async function agree(clientSecret = ''): Promise<void> {
  // A client secret has the form `<id>_secret_<rest>`, so the part in front is the payment's id.
  const [id] = clientSecret.split('_secret_')
  const body = new URLSearchParams({
    client_secret: clientSecret,
    key: CARD_KEYS.publishable,
    is_owner: 'true',
  })
  const answer = await fetch(`${service.origin}/page/intents/${id}/authenticate`, { method: 'POST', body })
  // If the bank's page refuses, the test should stop here and not at a later check of the payment.
  expect(answer.status).toBe(200)
}

test.each([
  [
    'his coupon has been used',
    'è già stato utilizzato',
    () => cloud.sql.query('update "Coupon" set "Usato" = true'),
  ],
  ['he has emptied his cart', '', () => cloud.sql.query('delete from "Carrello"')],
  [
    'he has ordered on another phone',
    "L'ordine è già partito da un altro dispositivo",
    async () => {
      // The same customer signs in once more and orders without a card. The first phone's request
      // is then out of date, though its money is already reserved.
      const { phone: other } = await signIn(cloud)
      const sent = await request(other, await choose(cloud.sql, product.IDNegozio, { CodCoupon: 'VENERDI' }))
      expect(await Ordine.inviaOrdine(other, sent)).toMatchObject({ EsitoBool: true })
    },
  ],
])(
  'the money for which a bank has asked is free again once the customer reads that %s',
  async (_, text, change) => {
    // Makes the coupon valid from yesterday until tomorrow for this shop. `Usato` is set back
    // because one of the cases above sets it, and the coupon outlives the test.
    await cloud.sql.query(
      `update "Coupon" set "IDNegozio" = '${product.IDNegozio}', "TipoUtilizzo" = 1, "Usato" = false, "SpesaMinima" = 0,
            "ValiditaDal" = now() - interval '1 day', "ValiditaAl" = now() + interval '1 day' where "CodeCoupon" = 'VENERDI'`,
    )
    const carta = (await stripe.attachPaymentMethod('pm_card_authenticationRequired', { customer })).id
    const scelte = await choose(cloud.sql, product.IDNegozio, { carta: true, CodCoupon: 'VENERDI' })
    const sent = await request(phone, scelte, { carta })
    // The first request stops at the bank's question. Once the customer has agreed, the payment is
    // reserved while no order exists yet, and that is the moment at which the change comes.
    await agree((await Ordine.inviaOrdine(phone, sent)).clientSecret)
    expect(await payments()).toEqual([['requires_capture', 0, expect.anything()]])
    await change()
    expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({
      EsitoBool: false,
      Testo: expect.stringContaining(text),
    })
    // Checked without waiting: the money has to be released before the customer gets the refusal,
    // not by a later sweep.
    expect(await payments()).toEqual([['canceled', 0, expect.anything()]])
  },
)

test('a card whose bank asks its owner waits for him', async () => {
  const sent = await order('pm_card_authenticationRequired')
  const { clientSecret } = await Ordine.inviaOrdine(phone, sent)
  expect(await stored()).toEqual([])
  await agree(clientSecret)
  // The same request finds its payment in `requires_capture`, so goOn returns it at once and the
  // bank isn't asked again.
  expect((await Ordine.inviaOrdine(phone, sent)).EsitoBool).toBe(true)
  // The log entries that mention this order's key. Entries of other tests don't match.
  const diary = (): Promise<{ rows: { Descrizione: string }[] }> =>
    cloud.sql.query(`select "Descrizione" from "LogTable" where "Descrizione" like '%' || $1 || '%'`, [
      sent.Codice,
    ])
  // Waits for at least two entries, because the check below would also pass on an empty log.
  await vi.waitFor(async () => expect((await diary()).rows.length).toBeGreaterThan(1), PATIENCE)
  expect(JSON.stringify((await diary()).rows)).not.toContain('_secret_')
})

test('money that was reserved for one shop never pays for the goods of another', async () => {
  // reserveMoney gives the shop a share only if the app has `MdlStripeConnect` and the shop has a
  // `ConnectID`. With null the shop has no account of its own.
  const useAccount = (id: string | null) =>
    cloud.sql.query(`update "Negozio" set "ConnectID" = $1 where "Codice" = $2`, [id, product.IDNegozio])
  await cloud.sql.query('update "App" set "MdlStripeConnect" = true')
  ;({ phone } = await signIn(cloud))
  const sent = await order('pm_card_authenticationRequired')
  const receivers = async () => {
    const { data } = await stripe.getPaymentIntentsList({ customer })
    return data.map(({ status, transfer_data }) => [status, transfer_data?.destination])
  }
  await useAccount('acct_gino')
  expect(await Ordine.inviaOrdine(phone, sent)).toHaveProperty('clientSecret')
  await useAccount('acct_other')
  // Order, card and amount are unchanged, but the destination differs. findOrCreate must not
  // continue the payment for the first account: it cancels that one and creates another.
  expect(await Ordine.inviaOrdine(phone, sent)).toHaveProperty('clientSecret')
  // Shop and app are put back before the last check, so that its failure doesn't change the
  // conditions for the tests that follow.
  await useAccount(null)
  await cloud.sql.query('update "App" set "MdlStripeConnect" = null')
  expect(await receivers()).toEqual([
    ['requires_action', 'acct_other'],
    ['canceled', 'acct_gino'],
  ])
})

test('whenever the service fails, there is one order and one payment in the end', async () => {
  const failures: Failure[] = ['cutBefore', 'cutAfter', 'error', 'page']
  // Four kinds of failure at three steps make twelve rounds. The first path fits both the listing
  // and the creation of payments, which differ only in their method.
  for (const kind of failures)
    for (const path of [/payment_intents$/, /confirm$/, /capture$/]) {
      // Each round must begin without orders, so that exactly one is expected at its end. The cart
      // is filled again because the order before has used it up.
      await cloud.sql.query('truncate "Ordine" cascade')
      await addLine(phone, product.Codice, { Quantita: 4 })
      const sent = await order('pm_card_visa')
      service.fail(kind, { path, times: 3 })
      let answer: OrderAnswer
      // Sends the same request until the order is stored. This ends because the failure happens at
      // most three times. A failing capture doesn't show here, since it comes after the order is
      // stored.
      do answer = await Ordine.inviaOrdine(phone, sent)
      while (!answer.EsitoBool)
      service.work()
      // Two hours later the sweep takes what couldn't be taken and releases what isn't needed.
      await inOwnSession(application, (own) => sweepOrders(own, Date.now() + 2 * HOURS))
      // Kind and path are compared along with the result only so that a failed check tells which
      // round it was.
      expect([kind, path, await stored()]).toEqual([kind, path, [{ paid: true, Numero: answer.Numero }]])
    }
  const states = (await payments()).map((payment) => (payment as string[])[0])
  // One for each round, 4 * 3 = 12. Canceled payments may be there as well, but none may still
  // hold money.
  expect(states.filter((state) => state === 'succeeded')).toHaveLength(failures.length * 3)
  expect(states).not.toContain('requires_capture')
})

test('money is neither given up nor let go because the database fails to answer', async () => {
  const sweep = (later: number) => inOwnSession(application, (own) => sweepOrders(own, Date.now() + later))
  service.requests.length = 0
  service.fail('error', { path: /capture$/ })
  const { Numero } = await Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  const tries = () => service.requests.filter(({ path }) => path.endsWith('capture'))
  // The app asks twice. Without waiting for the second request, it could reach the service after
  // `work` and take the money too early for this test.
  await vi.waitFor(() => expect(tries()).toHaveLength(2), PATIENCE)
  service.work()
  // While the table has another name, every query for it fails. The sweep then can't learn whose
  // payment it is, and must neither cancel nor give up. The table gets its name back even if the
  // sweep throws.
  await cloud.sql.query('alter table "Cliente" rename to "Altro"')
  await sweep(2 * HOURS).finally(() => cloud.sql.query('alter table "Altro" rename to "Cliente"'))
  expect(await payments()).toEqual([['requires_capture', 0, expect.anything()]])
  await sweep(2 * HOURS)
  expect(await stored()).toEqual([{ paid: true, Numero }])
})

/** Reserves money for the order as another process does when the lock was lost with the connection to the database. */
async function reserveApart(sent: OrderRequest, amount: number): Promise<void> {
  // Goes round the lock and findOrCreate, which would cancel a payment with another amount. The
  // order's key in the metadata makes the app find this payment as one of its own. `amount` is in
  // cents.
  const { id } = await stripe.createPaymentIntent({
    amount,
    currency: 'eur',
    customer,
    payment_method: sent.carta!,
    capture_method: 'manual',
    automatic_payment_methods: { enabled: true, allow_redirects: 'never' },
    metadata: { ordine: sent.Codice, utente: phone.utente!.Codice! },
  })
  await stripe.confirmPaymentIntent(id)
}

test('an order is paid once, with what it costs, also when money was reserved twice and the answer to the taking gets lost', async () => {
  const sweep = () => inOwnSession(application, (own) => sweepOrders(own, Date.now() + 2 * HOURS))
  service.requests.length = 0
  service.fail('error', { path: /capture$/ })
  const sent = await order('pm_card_visa')
  expect((await Ordine.inviaOrdine(phone, sent)).Testo).toBe('')
  const tries = () => service.requests.filter(({ path }) => path.endsWith('capture'))
  await vi.waitFor(() => expect(tries()).toHaveLength(2), PATIENCE)
  const cents = Math.round(sent.Totale * 100)
  // The newer payment comes first in the list and is one euro too high: beside 2000 cents there
  // would be 2100. takeMoney must choose by amount and not take the first.
  await reserveApart(sent, cents + 100)
  // The money is taken but the answer is lost, so takeMoney returns nothing and the order stays
  // open. The next sweep finds the payment as `succeeded` and doesn't capture again.
  service.fail('cutAfter', { path: /capture$/, times: 2 })
  await sweep()
  service.work()
  await sweep()
  const taken = (await payments()).map((payment) => (payment as unknown[]).slice(0, 2))
  expect(taken).toEqual([
    ['canceled', 0],
    ['succeeded', cents],
  ])
})

test('nobody pays another amount than his order costs, also when only that is still reserved', async () => {
  const sweep = () => inOwnSession(application, (own) => sweepOrders(own, Date.now() + 2 * HOURS))
  service.requests.length = 0
  service.fail('error', { path: /capture$/ })
  const sent = await order('pm_card_visa')
  const { Numero } = await Ordine.inviaOrdine(phone, sent)
  const tries = () => service.requests.filter(({ path }) => path.endsWith('capture'))
  await vi.waitFor(() => expect(tries()).toHaveLength(2), PATIENCE)
  service.work()
  const { data } = await stripe.getPaymentIntentsList({ customer })
  // The payment with the right amount goes, and one with 100 cents more takes its place. takeMoney
  // finds neither a taken payment nor a matching reservation, so the order is noted as unpaid and
  // the other money is released.
  await stripe.cancelPaymentIntent(data[0]!.id)
  await reserveApart(sent, Math.round(sent.Totale * 100) + 100)
  await sweep()
  expect(await stored()).toEqual([{ paid: false, Numero }])
  expect((await payments()).map((payment) => (payment as string[])[0])).toEqual(['canceled', 'canceled'])
})

/** The next request with such a path gets no answer before this function is called. */
function holdUp(path: RegExp): () => void {
  // The promise runs its callback at once, so `goOn` is set before it is returned. The compiler
  // can't see that, hence the exclamation mark.
  let goOn!: () => void
  const until = new Promise<void>((resolve) => (goOn = resolve))
  service.requests.length = 0
  // Only one request is held. Others with the same path, such as a second attempt or the test's
  // own calls, are answered normally.
  service.fail('slow', { path, times: 1, until })
  return goOn
}

test('money that an earlier request takes at the same moment counts as taken', async () => {
  const goOn = holdUp(/capture$/)
  const { Numero } = await Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  const isAsked = () => service.requests.some(({ path }) => path.endsWith('capture'))
  await vi.waitFor(() => expect(isAsked()).toBe(true), PATIENCE)
  const { data } = await stripe.getPaymentIntentsList({ customer })
  // The test takes the money while the app's own capture is held. That request then meets a
  // payment whose state has changed, which takeMoney treats as undecided and not as refused. The
  // sweep, six minutes on, finds it `succeeded`.
  await stripe.capturePaymentIntent(data[0]!.id)
  goOn()
  await inOwnSession(application, (own) => sweepOrders(own, Date.now() + HOURS / 10))
  expect(await stored()).toEqual([{ paid: true, Numero }])
})

test('a payment that somebody gives up while the card is being asked begins anew', async () => {
  const goOn = holdUp(/confirm$/)
  const answer = Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  const isAsked = () => service.requests.some(({ path }) => path.endsWith('confirm'))
  await vi.waitFor(() => expect(isAsked()).toBe(true), PATIENCE)
  const { data } = await stripe.getPaymentIntentsList({ customer })
  // The held confirmation fails because the payment is canceled by then. reserve sees the
  // unexpected state and tries once more: the canceled payment is no longer open, so a new one is
  // created and confirmed.
  await stripe.cancelPaymentIntent(data[0]!.id)
  goOn()
  const { Testo, Numero } = await answer
  expect(Testo).toBe('')
  await vi.waitFor(async () => expect(await stored()).toEqual([{ paid: true, Numero }]), PATIENCE)
})

/** The database ends the connection that holds the locks. */
async function loseLocks(): Promise<void> {
  // Ends only the connections named `locks` in this database, so the app's other queries go on.
  // The second argument makes the call wait until they have really ended, for at most so many
  // milliseconds.
  await cloud.sql.query(
    `select pg_terminate_backend(pid, ${PATIENCE}) from pg_stat_activity where datname = current_database() and application_name = 'locks'`,
  )
}

test('an order whose process has lost its lock during the payment is left to whoever has the lock now', async () => {
  const sent = await order('pm_card_visa')
  const goOn = holdUp(/confirm$/)
  // Both outcomes become a word at once. Otherwise the rejection would have no handler while the
  // test waits for other things.
  const first = Ordine.inviaOrdine(phone, sent).then(
    () => 'answered',
    () => 'failed',
  )
  const isAsked = () => service.requests.some(({ path }) => path.endsWith('confirm'))
  await vi.waitFor(() => expect(isAsked()).toBe(true), PATIENCE)
  await loseLocks()
  goOn()
  expect([await first, await stored()]).toEqual(['failed', []])
  // The first process reserved the money but stored nothing. The same request now continues that
  // payment, which is why there is just one in the end.
  const { Numero } = await Ordine.inviaOrdine(phone, sent)
  await vi.waitFor(async () => expect(await stored()).toEqual([{ paid: true, Numero }]), PATIENCE)
  expect((await payments()).map((payment) => (payment as string[])[0])).toEqual(['succeeded'])
})

test('a process without its lock leaves alone what the same order has reserved since for another amount', async () => {
  const sent = await order('pm_card_visa')
  // The first request with this path is the list that findOrCreate reads before it decides what to
  // cancel.
  const goOn = holdUp(/payment_intents$/)
  const answer = Ordine.inviaOrdine(phone, sent).then(
    () => 'answered',
    () => 'failed',
  )
  const isAsked = () => service.requests.some(({ path }) => path.endsWith('payment_intents'))
  await vi.waitFor(() => expect(isAsked()).toBe(true), PATIENCE)
  await loseLocks()
  // 4200 cents isn't what this request asks for, so findOrCreate would cancel the payment. It
  // checks the lock after reading the list and throws before it touches anything.
  await reserveApart(sent, 4200)
  goOn()
  expect(await answer).toBe('failed')
  expect((await payments()).map((payment) => (payment as string[])[0])).toEqual(['requires_capture'])
})

test('a customer hears of his order once, also when its process loses the lock while the money is taken', async () => {
  // Nobody else writes there.
  const address = 'una-volta@borgochiaro.test'
  await cloud.sql.query('update "Utente" set "Email" = $1 where "Username" = \'ada\'', [address])
  const mails = () =>
    outbox.messages.filter(
      (message) => message.kind === 'mail' && message.to.some((reader) => reader.address === address),
    )
  const { Codice = '' } = await Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  const told = 'select from "Ordine" where "EsitoPagBool" and "EsitoMail" <> \'\''
  await vi.waitFor(async () => expect((await cloud.sql.query(told)).rowCount).toBe(1), PATIENCE)
  // Makes the finished order look as if its payment had not been settled and no mail had been
  // sent, so that followUp begins again.
  await cloud.sql.query(
    'update "Ordine" set "EsitoPagBool" = false, "EsitoPagTesto" = null, "EsitoMail" = null',
  )
  // Without an end mark the pattern fits any request about payments, so followUp is stopped at its
  // first one.
  const goOn = holdUp(/payment_intents/)
  const settled = inOwnSession(application, (own) => followUp(own, Codice))
  await vi.waitFor(() => expect(service.requests).not.toEqual([]), PATIENCE)
  await loseLocks()
  // Another process has the lock now, and tells him.
  await cloud.sql.query('update "Ordine" set "EsitoMail" = \'202\'')
  goOn()
  await settled
  // The one mail is from the first round. followUp has finished by now, so a second mail from it
  // would be here.
  expect(mails()).toHaveLength(1)
})

test('town and shop hear of an order whose reserved money has gone, also when a process is lost that finds it out', async () => {
  service.fail('error', { path: /capture$/ })
  const { Numero } = await Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  // The shop believes that it is paid.
  const hasMail = async () =>
    expect((await cloud.sql.query('select from "OrdineNegozio" where "EsitoMail" <> \'\'')).rowCount).toBe(1)
  // The shop has to be told of the order first. Only then is the reservation canceled, which
  // leaves takeMoney nothing to take.
  await vi.waitFor(hasMail, PATIENCE)
  const { data } = await stripe.getPaymentIntentsList({ customer })
  await stripe.cancelPaymentIntent(data[0]!.id)
  service.work()
  const sweep = () => inOwnSession(application, (own) => sweepOrders(own, Date.now() + HOURS / 10))
  const subject = `Pagamento ordine #${Numero} non riuscito`
  const told = () => outbox.messages.filter((message) => 'subject' in message && message.subject === subject)
  // The database refuses to write the outcome of the payment, as if the process were lost at that
  // point. Dropping the function with `cascade` removes the trigger too.
  await cloud.sql.query(
    `create function lose() returns trigger language plpgsql as $$ begin raise 'lost'; end $$;
     create trigger lose before update of "EsitoPagTesto" on "Ordine" execute function lose()`,
  )
  await sweep().finally(() => cloud.sql.query('drop function lose cascade'))
  const { rows } = await cloud.sql.query<{ address: string }>(
    `select "Email" address from "Negozio" where "Codice" = '${product.IDNegozio}'`,
  )
  // The mail is there although the first sweep couldn't store the outcome: telling comes before
  // writing. The other order could leave town and shop uninformed. The column is called `address`
  // so that the rows have the form of `bcc`.
  expect(told()[0]).toMatchObject({ to: [{ address: 'info@borgochiaro.test' }], bcc: rows })
  await sweep()
  expect(await stored()).toEqual([{ paid: false, Numero }])
})

test('an order that the database refuses anywhere leaves nothing: no money taken, nobody told, no number gone', async () => {
  await cloud.sql.query(
    `update "Coupon" set "IDNegozio" = '${product.IDNegozio}', "TipoUtilizzo" = 1, "Usato" = false, "SpesaMinima" = 0,
            "ValiditaDal" = now() - interval '1 day', "ValiditaAl" = now() + interval '1 day' where "CodeCoupon" = 'VENERDI';
     create function refuse() returns trigger language plpgsql as $$ begin raise 'refused'; end $$`,
  )
  const carta = (await stripe.attachPaymentMethod('pm_card_visa', { customer })).id
  const scelte = await choose(cloud.sql, product.IDNegozio, { carta: true, CodCoupon: 'VENERDI' })
  const sent = await request(phone, scelte, { carta })
  // Counts everything that an order would change. Points count only if they belong to an order.
  const left = (): Promise<unknown> =>
    cloud.sql
      .query(
        `select (select count(*)::int from "Ordine") orders, (select count(*)::int from "PuntoOrdine" where "IDOrdine" is not null) points,
                (select count(*)::int from "Carrello") lines, (select "Usato" from "Coupon" where "CodeCoupon" = 'VENERDI') used`,
      )
      .then(({ rows }) => rows[0] as unknown)
  outbox.messages.length = 0
  const inserted = ['Ordine', 'OrdineNegozio', 'OrdineDettaglio', 'StoricoStatoOrdine', 'PuntoOrdine']
  for (const [table, kind] of [
    ...inserted.map((name) => [name, 'trigger refuse before insert']),
    ['Ordine', 'trigger refuse before update'],
    ['Coupon', 'trigger refuse before update'],
    ['Carrello', 'trigger refuse before delete'],
    ['Ordine', 'constraint trigger refuse after insert'],
  ] as const) {
    // A deferred trigger fires at the commit, when all statements have already succeeded. This
    // covers a refusal at the last possible moment.
    const moment = kind.startsWith('constraint') ? 'deferrable initially deferred' : ''
    await cloud.sql.query(`create ${kind} on "${table}" ${moment} for each row execute function refuse()`)
    await expect(Ordine.inviaOrdine(phone, sent)).rejects.toThrow()
    await cloud.sql.query(`drop trigger refuse on "${table}"`)
    expect([table, kind, await left()]).toEqual([
      table,
      kind,
      { orders: 0, points: 0, lines: 1, used: false },
    ])
  }
  // Five inserts and four other refusals make nine attempts, each of which has reserved money and
  // released it again.
  expect((await payments()).map((payment) => (payment as string[])[0])).toEqual(Array(9).fill('canceled'))
  expect(outbox.messages).toEqual([])
  // The counter still stands at its first number, so the refused attempts have used none up.
  expect((await Ordine.inviaOrdine(phone, sent)).Numero).toMatch(/^\d\d000001$/)
})

test('the sweep leaves the money alone while its order is being stored, however late that is', async () => {
  const sent = await order('pm_card_visa')
  // This lock stops writing but not reading: the order can't be stored, while the sweep can still
  // see that there is none. It lasts until the commit below.
  await cloud.sql.query('begin; lock table "Ordine" in exclusive mode')
  const answer = Ordine.inviaOrdine(phone, sent)
  await vi.waitFor(
    async () => expect(await payments()).toEqual([['requires_capture', 0, expect.anything()]]),
    PATIENCE,
  )
  const sweep = inOwnSession(application, (own) => sweepOrders(own, Date.now() + 2 * HOURS))
  // The sweep has seen that there is no order.
  const seen = service.requests.length
  // A further request shows that the sweep is at work while the order still waits. If it canceled
  // the payment now, the order would be stored without its money.
  await vi.waitFor(() => expect(service.requests.length).toBeGreaterThan(seen), PATIENCE)
  await cloud.sql.query('commit')
  const { Numero } = await answer
  await sweep
  await vi.waitFor(async () => expect(await stored()).toEqual([{ paid: true, Numero }]), PATIENCE)
})

test('the sweep reads no payment again that is settled', async () => {
  const read = new Map<string, number>()
  // Tells whether the sweep's list began exactly at the newest payment, and what state that
  // payment has now. The sweep's own request is the one without a customer. `read` is handed to
  // both sweeps, so the second knows what the first has seen.
  const sweep = async (later: number): Promise<unknown[]> => {
    service.requests.length = 0
    await inOwnSession(application, (own) => sweepOrders(own, Date.now() + later, read))
    const { data } = await stripe.getPaymentIntentsList({ customer })
    const { query } = service.requests.find(({ query: asked }) => !asked.has('customer'))!
    return [Number(query.get('created[gte]')) === data[0]?.created, data[0]?.status]
  }
  service.fail('error', { path: /confirm$/ })
  await Ordine.inviaOrdine(phone, await order('pm_card_visa'))
  service.work()
  // The first sweep starts before this payment and leaves it alone, since its order may still
  // come. The second starts right at it, skipping what is older, and cancels it because two hours
  // have passed without an order.
  expect(await sweep(0)).toEqual([false, 'requires_confirmation'])
  expect(await sweep(2 * HOURS)).toEqual([true, 'canceled'])
})

test('money reserved for an order that is paid in cash in the end is let go, whatever other towns lack', async () => {
  const sent = await order('pm_card_visa')
  // The card is confirmed but the answer is lost. The customer reads that the service is silent,
  // although his money is reserved.
  service.fail('cutAfter', { path: /confirm$/ })
  expect((await Ordine.inviaOrdine(phone, sent)).Testo).toMatch(/non risponde/)
  service.work()
  const scelte = await choose(cloud.sql, product.IDNegozio)
  // The same order is sent again without a card. Storing it doesn't release the money, so that is
  // left to the sweep.
  expect(await Ordine.inviaOrdine(phone, { ...sent, scelte, carta: '' })).toMatchObject({ EsitoBool: true })
  expect(await payments()).toEqual([['requires_capture', 0, expect.anything()]])
  await cloud.sql.query(
    `insert into "App" ("Codice", "Nome", "IDLinguaDefault", "StripeSecretKey") values ('aaa', 'A', 'ITA', 'sk_old')`,
  )
  // No later time is needed here: the order exists and doesn't use the card, so the sweep needn't
  // wait for it.
  await inOwnSession(application, (own) => sweepOrders(own))
  expect(await payments()).toEqual([['canceled', 0, expect.anything()]])
})
