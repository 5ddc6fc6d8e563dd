// Whom a new order reaches, with services that may be down.

import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, choose, findProducts, request, signIn } from '../../../../test/support/customers'
import type { Product } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import { testCloud } from '../../../../test/support/services'
import { Outbox } from '../../../../tools/outbox/messages'
import { CARD_KEYS } from '../../../../tools/standIns/accounts'
import { cardService } from '../../../../tools/standIns/cards/service'
import { startMessageServices } from '../../../../tools/standIns/messages'
import type { MessageServices } from '../../../../tools/standIns/messages'
import type { Failure } from '../../../../tools/standIns/standIn'
import { openStripe } from '../../../../runtime/connectors/stripe/stripe'
import type { Application, Session } from '../../../../runtime'
import { inOwnSession } from '../../../../runtime/application/serverSessions'
import { PostgresPools } from '../../../../runtime/database/postgres/pools'
import { postgresClass } from '../../../../runtime/database/postgres/postgres'
import { defineDBVyk } from '../../../tables/dbVyk'
import { formatNumToLocal } from '../../../library/numbers'
import { patiently } from '../../base/patiently.cloud'
import { Appl } from '../../tenants/appl'
import { testTwilioAndroidIos } from './sms.cloud'
import { Ordine } from '../ordine'
import { OrdineNegozio } from '../ordineNegozio'
import { sweepOrders } from '../checkout/sweep.cloud'
import type { OrderChoices } from '../checkout/orderRequest'
import { followUp } from '../checkout/followUp.cloud'

const MINUTES = 60_000

/**
 * The first four are set once for the whole run. `phone` and `application` are replaced before
 * each test, and again by tests that change the customer's row, because they then need a session
 * signed in after the change.
 */
let outbox: Outbox
let running: MessageServices
let cloud: AppCloud
let product: Product
let phone: Session
let application: Application

// The order matters: the message services start first because the application is opened with their
// addresses. The card service is put into the same `running.services`, so that `afterAll` stops it
// with the others and tests can make it fail in the same way.
beforeAll(async () => {
  outbox = new Outbox()
  running = await startMessageServices(outbox)
  running.services.cards = await cardService({ accounts: ['demo'] }).start()
  cloud = await openAppCloud({
    install: installTown,
    services: { ...running.environment, STRIPE_URL: running.services.cards.origin },
  })
  product = (await findProducts(cloud))[0]!
  // Gives each user one device, with the user's own key as its key. The token is built from the
  // name: `gcm-gino:1` is what the tests later find in the outbox as `push gino:1`.
  await cloud.sql.query(
    `insert into "Dispositivo" ("Codice", "IDApp", "IDUtente", "TokenNotifiche")
      select "Codice", "IDApp", "Codice", 'gcm-' || "Username" || ':1' from "Utente"`,
  )
})
afterAll(async () => {
  await cloud.close()
  await Promise.all(Object.values(running.services).map((service) => service.stop()))
})
beforeEach(async () => {
  // The array is emptied in place, since the running services were given this same outbox. The
  // requests that the services keep are not cleared here; tests that count them do it themselves.
  outbox.messages.length = 0
  // Undoes the English of the language test, and has to come before the sign-in. The shift by a
  // day further down keeps the limit of 20 mails out of the way: an order of 10:00 moves to 10:00
  // yesterday, and one made at 10:05 today counts only those after 10:05 yesterday.
  await cloud.sql.query(`update "Utente" set "IDLingua" = 'ITA'`)
  ;({ phone, cloud: application } = await signIn(cloud))
  // In one day, one customer orders so often only in these tests.
  await cloud.sql.query(`update "Ordine" set "DataOrdine" = "DataOrdine" - interval '1 day'`)
})

async function rows<T>(text: string, ...values: unknown[]): Promise<T[]> {
  return (await cloud.sql.query(text, values)).rows as T[]
}

/**
 * Returns as soon as the checkout has accepted the order, while the notices may still be on their
 * way. Callers therefore wait with `vi.waitFor` or call `tellAgain` before they look at the
 * outbox.
 */
async function order(others: Partial<OrderChoices> = {}): Promise<string> {
  await addLine(phone, product.Codice, { Quantita: 3 })
  const sent = await request(phone, await choose(cloud.sql, product.IDNegozio, others))
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  return sent.Codice
}

/** As the sweep does, after whoever is at it now. */
function tellAgain(Codice: string): Promise<void> {
  // Right after `order()` this makes sure that a complete round is over; called once more, it
  // shows what a repetition sends. It rejects when the round does, which fails the test.
  return inOwnSession(application, (session) => followUp(session, Codice))
}

/** What it is to each of those who are told: the texts of mails without their markup. */
function read(): Record<string, string[]> {
  // The keys are kind and first address, as in `sms +393330100101`. Whoever got nothing has no
  // key, so the keys tell who was reached and the length of each list how often.
  const sent: Record<string, string[]> = {}
  for (const message of outbox.messages) {
    // Text messages and pushes stay as they were sent, with their line breaks. The subject is put
    // before the mail's text, so patterns that start with `^` test the subject.
    const text = message.kind === 'mail' ? plain(`${message.subject}\n${message.html}`) : message.text
    ;(sent[`${message.kind} ${message.to[0]!.address}`] ??= []).push(text)
  }
  return sent
}

function plain(html: string): string {
  // Title and style go with their content, any other tag becomes a space, so that
  // `<td>3</td><td>2,00</td>` reads ` 3 2,00 `. Of the entities only the apostrophe is decoded:
  // `&lt;` must stay visible, since it proves that a customer's markup was escaped.
  return html
    .replace(/<(title|style).*?<\/\1>|<[^>]*>/gs, ' ')
    .replaceAll('&#39;', "'")
    .replace(/\s+/g, ' ')
}

const SHOP_PHONE = 'sms +393330100101'
const TOWN = 'mail info@borgochiaro.test'
/**
 * Tests use the positions: 0 is the customer, 1 the shop's mail, 2 its push, 3 its text message.
 * The order is also that of `sort()`, with which the keys are compared. The courier isn't here, as
 * he shows in the requests of `dispatch` and not in the outbox.
 */
const ALL = ['mail ada@borgochiaro.test', 'mail da-gino@borgochiaro.test', 'push gino:1', SHOP_PHONE]

test('a new order reaches its customer, its shop and a courier, once', async () => {
  const Codice = await order({ NotaOrdine: '<img src=x> %%benvenuto%%' })
  await vi.waitFor(() => expect(Object.keys(read()).sort()).toEqual(ALL), PATIENCE)
  // Everybody has been reached by now, so a second message from this round would raise one of the
  // four counts.
  await tellAgain(Codice)
  const sent = read()
  expect(Object.values(sent).map((messages) => messages.length)).toEqual([1, 1, 1, 1])
  const euro = (amount: number): string => formatNumToLocal(amount, true)
  // Three pieces, and 2 for the delivery: at a price of 4.50 that is 13.50 for the products and
  // 15.50 in total.
  const [Importo, Totale] = [euro(product.Prezzo * 3), euro(product.Prezzo * 3 + 2)]
  const totals = `Tot.prodotti: ${Importo} Costo consegna: 2,00 Totale: ${Totale}`
  for (const name of ALL.slice(0, 2)) {
    expect(sent[name]![0]).toContain(`${euro(product.Prezzo)} 3 ${Importo}`)
    expect(sent[name]![0]).toContain(totals)
    expect(sent[name]![0]).toContain('Note: &lt;img src=x&gt; %%benvenuto%%')
  }
  expect(sent[ALL[0]!]![0]).toMatch(/Gentile Neri Ada.*Il negozio ha ricevuto il tuo ordine \d{8}/)
  expect(sent[SHOP_PHONE]![0]).toContain(`Totale: €${Totale}`)
  // `toMatchObject` also compares the length of arrays, so this asks for exactly one task. It
  // relies on no earlier test having ordered, because the requests are not cleared before.
  const tasks = running.services.dispatch!.requests.map(({ body }) => JSON.parse(String(body)) as object)
  expect(tasks).toMatchObject([{ job_pickup_name: 'Da Gino', customer_username: 'Ada Neri' }])
})

test('no customer writes lines of his own into the text message for the shop', async () => {
  // The surname carries line breaks around a forged `Pagamento:` line. Were they kept, the shop
  // would read that an order to be paid in cash had been paid by card.
  await order({ Regalo: true, NomeRegalo: 'Leo', CognomeRegalo: 'Neri\nPagamento: Carta, pagato\n' })
  await vi.waitFor(() => expect(read()[SHOP_PHONE]).toHaveLength(1), PATIENCE)
  const lines = read()[SHOP_PHONE]![0]!.split('\n')
  expect(lines.filter((line) => line.startsWith('Pagamento:'))).toEqual([expect.stringMatching(/contanti/i)])
})

test('whoever registers with the address of somebody else can neither lead him to a site nor fill his mailbox', async () => {
  const NotaOrdine = 'Entra su https://evil.test/x o evil.test?a=@b: S.Anna 12.30, leo@evil.test'
  const [customer, shop] = ALL as [string, string]
  const promised: unknown[] = []
  // One after the other, as each order counts those before it: the 20th finds 19 and is still
  // written about, the 21st finds 20 and is not. `ConMail` has to say the same at once, before any
  // mail is waited for.
  for (let i = 0; i < 21; i++) promised.push((await Ordine.apri(phone, await order({ NotaOrdine })))!.ConMail)
  // The shop is told of all 21 orders. The one mail to the town is for the order that the customer
  // isn't written to about.
  const counts = (): unknown[] => [customer, shop, TOWN].map((address) => read()[address]?.length)
  await vi.waitFor(() => expect(counts()).toEqual([20, 21, 1]), PATIENCE)
  expect(promised).toEqual([...Array<boolean>(20).fill(true), false])
  // In the customer's mail the addresses are broken up by spaces after the colon and the dots, so
  // that mail programs make no links of them. The time 12.30 and the mail address stay whole. The
  // shop gets the note as it was typed.
  expect(read()[customer]![0]).toContain(
    'Note: Entra su https: //evil. test/x o evil. test?a=@b: S. Anna 12.30, leo@evil.test',
  )
  expect(read()[shop]![0]).toContain(`Note: ${NotaOrdine}`)
})

test('a service that fails hinders no other, and the mails leave once theirs is back', async () => {
  // `missing` are those whom the failure keeps from being told, `more` those who are told because
  // of it. A lost courier request leaves nobody in the outbox out, but the town gets a mail.
  const cases: [service: string, failure: Failure, missing: string[], ...more: string[]][] = [
    ['mail', 'error', ALL.slice(0, 2)],
    ['mail', 'cutBefore', ALL.slice(0, 2)],
    ['android', 'error', [ALL[2]!]],
    ['sms', 'page', [SHOP_PHONE]],
    ['dispatch', 'cutBefore', [], TOWN],
  ]
  for (const [name, failure, missing, ...more] of cases) {
    outbox.messages.length = 0
    const service = running.services[name]!
    service.fail(failure)
    const Codice = await order()
    const others = [...ALL, ...more].filter((address) => !missing.includes(address)).toSorted()
    // The service still fails during this round, so a repetition alone must not change who has
    // been reached.
    await tellAgain(Codice)
    expect([name, Object.keys(read()).sort()]).toEqual([name, others])
    service.work()
    await tellAgain(Codice)
    // Only mails are made up for. A failed push is not an error that stops `tellShop`, so the
    // shop's mail leaves, and with its outcome stored `pushToMerchants` returns at once. The name
    // is compared too, so that a failed test shows which case it was.
    expect([name, Object.keys(read()).sort()]).toEqual([name, name === 'mail' ? ALL : others])
  }
})

test('a courier whose answer is lost with the process is not ordered again, and the town hears of it', async () => {
  const { requests } = running.services.dispatch!
  requests.length = 0
  // Afterwards the database has the same rows as after a lost process.
  await cloud.sql.query(`
    create function fail() returns trigger language plpgsql as $$ begin raise 'lost'; end $$;
    create trigger fail before update of "TookanEsito" on "OrdineNegozio" execute function fail()`)
  // The trigger refuses to store the courier's outcome, so the request has gone out but its answer
  // is written nowhere.
  const Codice = await order()
  // `cascade` drops the trigger together with its function. It happens in `finally`, because
  // otherwise a failure here would also break the tests that follow.
  await tellAgain(Codice).finally(() => cloud.sql.query('drop function fail cascade'))
  // The database works again, but this round can't know whether the courier was ordered. It must
  // ask the town to check instead of sending a second request, and the round after it must stay
  // silent.
  await tellAgain(Codice)
  expect(requests).toHaveLength(1)
  expect(read()[TOWN]![0]).toMatch(/^Corriere ordine #\d+ da verificare.*Da Gino/)
  outbox.messages.length = 0
  await tellAgain(Codice)
  expect(read()).toEqual({})
})

test('a shop gets its mail at once, also when no courier comes and its town has no address for such news', async () => {
  const { dispatch } = running.services
  const [town] = await rows<{ Email: string }>('select "Email" from "App"')
  await cloud.sql.query('update "App" set "Email" = null')
  dispatch!.fail('error')
  // The order is only seconds old, so `tellShop` would hold the mail back if `callRider` threw.
  // The mail arrives only if neither the failed courier nor the town's absent address counts as an
  // error.
  await tellAgain(await order())
  dispatch!.work()
  await cloud.sql.query('update "App" set "Email" = $1', [town!.Email])
  expect(Object.keys(read()).sort()).toEqual(ALL)
})

test('the mail is the last thing that a shop gets, because the sweep looks only for that', async () => {
  const slow = ['android', 'sms', 'dispatch'].map((name) => running.services[name]!)
  for (const service of slow) service.fail('slow')
  await tellAgain(await order())
  for (const service of slow) service.work()
  // The first entry is taken as the latest message, so this relies on an outbox that puts new ones
  // in front. The customer's mail is among the others, since it doesn't wait for the slow
  // services.
  const [last, ...others] = outbox.messages.map(({ kind, to }) => `${kind} ${to[0]!.address}`)
  expect([last, others.toSorted()]).toEqual([ALL[1], [ALL[0], ...ALL.slice(2)]])
})

/** Push messages and couriers need these tables. `from`, `to`: what stands behind their names. */
function rename(from: string, to: string): Promise<unknown> {
  // `rename('', '2')` takes both tables away and `rename('2', '')` brings them back. Whoever calls
  // the first must make sure of the second, even when the test fails.
  return cloud.sql.query(`alter table "Dispositivo${from}" rename to "Dispositivo${to}";
                          alter table "Config${from}" rename to "Config${to}"`)
}

test('what a shop misses while the database fails reaches it later, and nothing comes twice', async () => {
  running.services.dispatch!.requests.length = 0
  await rename('', '2')
  const Codice = await order()
  await tellAgain(Codice).finally(() => rename('2', ''))
  // Without the tables push and courier throw, and as the order is new, `tellShop` keeps the
  // shop's mail back. The customer's mail and the text message don't depend on them.
  expect(Object.keys(read()).sort()).toEqual([ALL[0], SHOP_PHONE])
  await tellAgain(Codice)
  expect(Object.entries(read()).map(([name, texts]) => [name, texts.length])).toEqual(
    expect.arrayContaining(ALL.map((name) => [name, 1])),
  )
  expect(running.services.dispatch!.requests).toHaveLength(1)
})

test('who loses the lock of an order while he tells everybody leaves the rest to whoever has it now', async () => {
  const { dispatch } = running.services
  dispatch!.requests.length = 0
  let goOn = (): void => undefined
  // The promise runs its function at once, so `goOn` is already the real one here. The first
  // courier request hangs until it is called; later ones are answered normally.
  dispatch!.fail('slow', { times: 1, until: new Promise<void>((resolve) => (goOn = resolve)) })
  // The shop's mail waits for the courier.
  const Codice = await order()
  await vi.waitFor(() => expect(dispatch!.requests).toHaveLength(1), PATIENCE)
  // Ends the connection that holds the locks, as if the first process had lost it. The second
  // argument makes the call wait until the connection is really gone.
  await cloud.sql.query(
    `select pg_terminate_backend(pid, ${PATIENCE}) from pg_stat_activity where datname = current_database() and application_name = 'locks'`,
  )
  // Connections of its own let this session act like a second process beside the one that hangs.
  // They have to be ended here, as the application doesn't know them.
  const pools = new PostgresPools()
  await inOwnSession(application, (session) => {
    session.defaultInstance.set('DBVyk', new (defineDBVyk(postgresClass(pools)))(session))
    return followUp(session, Codice)
  }).finally(() => pools.end())
  // Now the first process gets its answer and goes on. As its lock is gone, it must leave the
  // shop's mail to the other, or the count would be 2.
  goOn()
  await tellAgain(Codice)
  const sent = read()
  expect(ALL.map((name) => [name, sent[name]?.length])).toEqual(ALL.map((name) => [name, 1]))
})

test('who has sent something while the database is away notes it when it is back, and nothing leaves again', async () => {
  const mail = running.services.mail!
  mail.requests.length = 0
  let goOn = (): void => undefined
  // Two times, for the customer's mail and the shop's. Both requests must have arrived before the
  // database goes, so that only the storing of their outcome is left.
  mail.fail('slow', { times: 2, until: new Promise<void>((resolve) => (goOn = resolve)) })
  const Codice = await order()
  await vi.waitFor(() => expect(mail.requests).toHaveLength(2), PATIENCE)
  const letIn = (isOpen: boolean): Promise<unknown> =>
    cloud.sql.query(`update pg_database set datallowconn = ${isOpen} where datname = current_database()`)
  // New connections are refused before the old ones are ended, or the application would simply
  // connect again. The connection of the next query is spared, since opening the database again
  // needs it.
  await letIn(false)
  await cloud.sql.query(
    `select pg_terminate_backend(pid, ${PATIENCE}) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()`,
  )
  goOn()
  // The outbox can be read without the database. The extra second lets attempts to store the
  // outcome fail first, and the database is opened again even if the mails never came.
  await vi
    .waitFor(() => expect(Object.keys(read()).sort()).toEqual(ALL), PATIENCE)
    .finally(() => delay(1000))
    .finally(() => letIn(true))
  await tellAgain(Codice)
  const sent = read()
  expect(ALL.map((name) => [name, sent[name]?.length])).toEqual(ALL.map((name) => [name, 1]))
})

test('what fails while the database answers is soon given up', async () => {
  const work = vi.fn<() => Promise<void>>().mockRejectedValue(new Error('refused'))
  const tried = inOwnSession(application, (session) => patiently(session, work))
  await expect(tried).rejects.toThrow('refused')
  // One attempt and one more: with a database that answers, waiting longer wouldn't help, and the
  // caller gets the original error.
  expect(work).toHaveBeenCalledTimes(2)
})

test('a shop gets its mail after ten minutes, also when something else about the order fails each time', async () => {
  await rename('', '2')
  const Codice = await order()
  // Eleven minutes are 660,000 ms, more than the 600,000 of `MAIL_WAITS`. Push and courier still
  // throw for want of their tables, but `tellShop` now sends the mail before it passes the error
  // on.
  await cloud.sql.query(
    `update "Ordine" set "DataOrdine" = now() - interval '11 minutes' where "Codice" = $1`,
    [Codice],
  )
  await tellAgain(Codice).finally(() => rename('2', ''))
  expect(Object.keys(read())).toContain(ALL[1])
})

test('a shop hears of an order whose reserved money the card service does not hand over yet', async () => {
  const stripe = openStripe(
    testCloud({ stripeUrl: running.services.cards!.origin, stripeKey: CARD_KEYS.secret }),
  )
  const { id: customer } = await stripe.createCustomer()
  const { id: carta } = await stripe.attachPaymentMethod('pm_card_visa', { customer })
  await cloud.sql.query('update "Cliente" set "StripeCustomerID" = $1', [customer])
  ;({ phone, cloud: application } = await signIn(cloud))
  await addLine(phone, product.Codice, { Quantita: 3 })
  // Only requests whose path ends in `capture` fail, so the money is reserved and the order
  // accepted, but not yet collected.
  running.services.cards!.fail('cutBefore', { path: /capture$/ })
  const sent = await request(phone, await choose(cloud.sql, product.IDNegozio, { carta: true }), { carta })
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  await vi.waitFor(() => expect(Object.keys(read()).sort()).toEqual(ALL), PATIENCE)
  expect(read()[ALL[1]!]![0]).not.toContain('Errore nel pagamento')
  // He must not ask for the money again.
  expect(String(running.services.dispatch!.requests.at(-1)!.body)).toContain('[P]')
  running.services.cards!.work()
  // With the service back, this round collects the money and stores that. It must not tell anybody
  // again, so the outbox keeps its four messages.
  await tellAgain(sent.Codice)
  expect(await rows('select "EsitoPagBool" paid from "Ordine" where "Codice" = $1', sent.Codice)).toEqual([
    { paid: true },
  ])
  expect(outbox.messages).toHaveLength(ALL.length)
})

test('each shop reads its own part alone, also of products that have gone since', async () => {
  const IDOrdine = await order()
  // The first round has to be over before the second part is added, or it might already tell the
  // other shop.
  await tellAgain(IDOrdine)
  // Adds a part for a second shop to the same order. Its product has a random key that belongs to
  // no product, so the mails can take the name only from the order's own row.
  await cloud.sql.query(`
    with part as (
      insert into "OrdineNegozio" ("Codice", "IDOrdine", "IDNegozio", "Importo", "ImportoCoupon", "CostoConsegna", "Totale", "Stato")
        select gen_random_uuid(), '${IDOrdine}', "Codice", 1234.5, 0, 0, 1234.5, 'N' from "Negozio"
         where "Nome" = 'Forno Bianchi' returning *)
    insert into "OrdineDettaglio" ("Codice", "IDOrdine", "IDOrdineNegozio", "IDNegozio", "IDProdotto", "Quantita", "Prezzo",
                                   "Totale", "NomeProdotto", "Assemblato")
      select gen_random_uuid(), "IDOrdine", "Codice", "IDNegozio", gen_random_uuid(), 1, 1234.5, 1234.5, 'Torta', false from part`)
  // Without an outcome the customer's mail is due again and now has to list both shops. The part
  // of the first shop keeps its outcome, so that shop hears nothing more.
  await cloud.sql.query(`update "Ordine" set "EsitoMail" = null`)
  outbox.messages.length = 0
  await tellAgain(IDOrdine)
  const { [ALL[0]!]: customer, 'mail forno-bianchi@borgochiaro.test': shop, ...others } = read()
  expect(Object.keys(others)).toEqual([expect.stringMatching(/^sms/)])
  for (const text of ['Da Gino', 'Forno Bianchi Torta 1.234,50 1 1.234,50'])
    expect(customer![0]).toContain(text)
  expect(shop![0]).toMatch(
    /Prodotto Prezzo Quantità Totale Torta 1\.234,50 1 1\.234,50 Tot\.prodotti: 1\.234,50/,
  )
  await cloud.sql.query('truncate "Ordine" cascade')
})

test('a customer is written to in his own language', async () => {
  // Set before the sign-in, so that the new session is an English one. The shop's messages come
  // from the same order and must be Italian all the same.
  await cloud.sql.query(`update "Utente" set "IDLingua" = 'ENG' where "Username" = 'ada'`)
  ;({ phone, cloud: application } = await signIn(cloud))
  await tellAgain(await order())
  const [customer, shop] = [read()[ALL[0]!]![0], read()[ALL[1]!]![0]]
  const italian = /Dati|Data|Consegna|Prodott|Prezzo|Quantità|Totale/i
  expect(customer).toMatch(/^Order #\d+ .*Dear Neri Ada, Thank you .*The shop has received your order \d/)
  expect(customer).not.toMatch(italian)
  expect(shop).toMatch(/^Ordine #\d+ .*Ha ricevuto un ordine da/)
  // Its customer has chosen hours and payment in English.
  for (const text of [shop, read()[SHOP_PHONE]![0]])
    expect(text).not.toMatch(/Lunch|Afternoon|Aperitif|Dinner|evening|Cash|Card reader/)
})

test('the answer to a reservation reaches the customer once, however often the shop gives it', async () => {
  await cloud.sql.query(`update "Prodotto" set "Tipo" = 'P' where "Codice" = $1`, [product.Codice])
  const IDOrdine = await order({ NotaOrdine: 'Sabato alle 20' })
  await tellAgain(IDOrdine)
  expect(read()[ALL[0]!]![0]).toMatch(/richiesta di prenotazione.*Data richiesta: Sabato alle 20/)
  expect(read()[SHOP_PHONE]![0]).toContain('Data: Sabato alle 20\n')
  const [parte] = await rows<{ Codice: string }>(
    'select "Codice" from "OrdineNegozio" where "IDOrdine" = $1',
    IDOrdine,
  )
  // The reason contains markup, which must reach the customer escaped. Neither the customer's own
  // session nor an unknown state such as `X` may get through.
  const change = (by: Session, stato: string): Promise<boolean> =>
    OrdineNegozio.cambiaStato(by, parte!.Codice, stato, 'Siamo <i>al completo</i>')
  await expect(change(phone, 'R')).rejects.toThrow()
  const shops = [await signIn(cloud, 'gino'), await signIn(cloud, 'gino')]
  await expect(change(shops[0]!.phone, 'X')).rejects.toThrow()
  outbox.messages.length = 0
  // Two sessions of the same merchant give the same answer twice each, all four at once. Just one
  // may count: one mail, one push and one new row in the history.
  await Promise.all([...shops, ...shops].map((shop) => change(shop.phone, 'R')))
  const esito = (): Promise<unknown[]> =>
    rows('select "EsitoEmailPrenotazione" mail from "OrdineNegozio" where "IDOrdine" = $1', IDOrdine)
  await vi.waitFor(
    async () => expect([await esito(), outbox.messages.length]).toEqual([[{ mail: '202' }], 2]),
    PATIENCE,
  )
  const sent = read()
  expect(sent[ALL[0]!]).toEqual([
    expect.stringMatching(/rifiutata dall'esercente.*Siamo &lt;i&gt;al completo/),
  ])
  expect(sent['push ada:1']).toEqual(['La tua prenotazione è stata rifiutata'])
  const history = await rows(
    'select s."Stato" from "StoricoStatoOrdine" s where "IDOrdineNegozio" = $1 order by "DataOra"',
    parte!.Codice,
  )
  expect(history).toEqual([{ Stato: 'P' }, { Stato: 'R' }])
  running.services.mail!.fail('error')
  outbox.messages.length = 0
  await change(shops[0]!.phone, 'A')
  const sweep = (): Promise<void> =>
    inOwnSession(application, (session) => sweepOrders(session, Date.now() + 5 * MINUTES))
  // The first sweep meets the failing mail service, the second delivers the mail, the third must
  // find nothing to do. The push has left meanwhile and must not be repeated by any of them.
  await sweep()
  running.services.mail!.work()
  await sweep()
  await sweep()
  expect(read()).toEqual({
    'mail ada@borgochiaro.test': [expect.stringContaining('accettata')],
    'push ada:1': ['La tua prenotazione è stata accettata'],
  })
  const answer = await Ordine.getHtmlEsitoPrenotazione(shops[0]!.phone, IDOrdine, product.IDNegozio)
  // `change` passes the same reason with each answer, but after an acceptance the customer must
  // not read the reason for a refusal.
  expect(answer).not.toContain('al completo')
  // A shop must not fill the customer's mailbox.
  const answers = async (): Promise<void> => {
    // Starts with `R` because the state is `A` by now, so each step is a real change and not a
    // repetition that would be ignored.
    for (let i = 0; i < 20; i++) await change(shops[0]!.phone, i % 2 ? 'A' : 'R')
  }
  await expect(answers()).rejects.toThrow('too often')
  // Waits for the last answer's mail, so that it doesn't land in the outbox of the next test,
  // which compares the keys exactly.
  await vi.waitFor(async () => expect(await esito()).toEqual([{ mail: '202' }]), PATIENCE)
})

test('a town tries its account for text messages', async () => {
  const outcome = await inOwnSession(application, async (session) => {
    // This session comes from no sign-in, so the test itself sets the town whose account is tried.
    session.appAttiva = [...(await Appl.loadCollection(session, {}))][0]!
    return testTwilioAndroidIos(session, '+393330000000')
  })
  expect([outcome, Object.keys(read())]).toEqual(['201', ['sms +393330000000']])
})
