// Customers who want the same at the same moment.

import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../../../test/support/borgochiaro'
import {
  addCustomers,
  addLine,
  choose,
  findProducts,
  request,
  signIn,
  TOWN_LAUNCHER,
} from '../../../../test/support/customers'
import type { Product } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import { generateUID36 } from '../../../../common/ids'
import { TENANT } from '../../../served/town/tenant'
import type { Session } from '../../../../runtime'
import { vlRuolo } from '../../../valueLists/app'
import { Utente } from '../../accounts/utente'
import { Carrello } from '../cart/carrello'
import { Ordine } from '../ordine'
import type { OrderRequest, OrderChoices } from './orderRequest'

/**
 * The New Year test splits these phones by halves and quarters and waits for the answer whose
 * count equals exactly `PHONES / 4`, so the number must be divisible by four.
 */
const PHONES = 40

let cloud: AppCloud
let product: Product
let names: string[]

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  product = (await findProducts(cloud))[0]!
  names = await addCustomers(cloud.sql, PHONES)
})
afterAll(() => cloud.close())
// `cascade` also empties the tables whose foreign keys point to these two. The town itself is
// installed only once for all tests.
beforeEach(() => cloud.sql.query('truncate "Carrello", "Ordine" cascade'))

/**
 * Fills the cart and builds the request, but doesn't send it. So a test can prepare several phones
 * first and then let them all send at the same moment.
 */
async function prepare(phone: Session, others: Partial<OrderChoices> = {}): Promise<OrderRequest> {
  await addLine(phone, product.Codice, { Quantita: 4 })
  return request(phone, await choose(cloud.sql, product.IDNegozio, others))
}

/**
 * It uses the same connection as the tests' own `begin` and `commit`, so between those two it
 * reads inside the open transaction.
 */
async function rows<T>(text: string, values: unknown[] = []): Promise<T[]> {
  return (await cloud.sql.query(text, values)).rows as T[]
}

/** Somebody waits for a row that a test keeps. */
async function isWaiting(): Promise<void> {
  // The wait type covers row locks, table locks and advisory locks, and the tests that call this
  // hold one of each. A select without columns still gives an empty row for each waiting
  // connection.
  const waiting = `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
  // A failed expectation throws, which makes `vi.waitFor` ask again until somebody waits or its
  // patience ends.
  expect(await rows(waiting)).not.toEqual([])
}

/** Gives Ada more points than a reward costs, and the key of that reward. */
async function offerReward(): Promise<string> {
  const [reward] = await rows<{ key: string }>(
    `update "Premio" set "Punti" = 20, "DataDa" = now() - interval '1 day', "DataA" = now() + interval '1 day'
      where "Codice" = (select "IDPremio" from "PremioLingua" limit 1) returning "Codice" "key"`,
  )
  // 25 points pay for the reward of 20 once and leave 5, which is too little for a second one.
  await cloud.sql.query(
    `insert into "PuntoOrdine" ("Codice", "Tipo", "DataOrdine", "IDUtente", "Punti")
      select gen_random_uuid(), 'SP', now(), "Codice", 25 from "Utente" where "Username" = 'ada'`,
  )
  return reward!.key
}

test('what several phones of a customer add at once makes one cart: one line for each product, from one shop', async () => {
  const [name] = names
  const phones = await Promise.all([1, 2, 3, 4].map(async () => (await signIn(cloud, name)).phone))
  const lines = () =>
    rows('select "IDProdotto" product, "Quantita"::int pieces, "Totale"::float total from "Carrello"')
  // If two phones both found no line, there would be two lines. If both raised the same old
  // quantity, pieces would be lost. Four phones with 2 pieces each must give one line of 8.
  await Promise.all(phones.map((phone) => addLine(phone, product.Codice, { Quantita: 2 })))
  const pieces = phones.length * 2
  // The database gives keys back in lower case, so the product's key is brought to the same form.
  const line = { product: product.Codice.toLowerCase(), pieces, total: product.Prezzo * pieces }
  expect(await lines()).toEqual([line])

  await cloud.sql.query('truncate "Carrello"')
  const [other] = await rows<{ key: string }>(
    `select "Codice" "key" from "Prodotto" where "IDNegozio" <> $1 and "Attivo" and not "Assemblato" and not "Whatsapp" limit 1`,
    [product.IDNegozio],
  )
  // Phones 0 and 2 add from the other shop, 1 and 3 from the first. Whichever shop comes first
  // keeps the cart, so two succeed and two are rejected. It isn't known which, so the states are
  // sorted before they are compared.
  const answers = await Promise.allSettled(
    phones.map((phone, i) => addLine(phone, i % 2 ? product.Codice : other!.key)),
  )
  expect(answers.map(({ status }) => status).toSorted()).toEqual([
    'fulfilled',
    'fulfilled',
    'rejected',
    'rejected',
  ])
  // Both winners added one piece of the same product.
  expect(await lines()).toMatchObject([{ pieces: 2 }])
})

test('what a customer adds while his cart is ordered on another phone begins the next cart', async () => {
  const { phone } = await signIn(cloud)
  await addLine(phone, product.Codice, { Quantita: 4 })
  // The delete stays uncommitted, as in an order that is still being stored, so the old line is
  // locked but not gone yet.
  await cloud.sql.query('begin; delete from "Carrello"')
  const adding = addLine(phone, product.Codice)
  // The commit runs even when nobody was seen waiting. Otherwise the lock would stay and `adding`
  // could never finish.
  await vi.waitFor(isWaiting, PATIENCE).finally(() => cloud.sql.query('commit'))
  await adding
  // One piece, not five: the ordered line isn't revived, and the new piece isn't lost with it.
  expect(await rows('select "Quantita"::int pieces from "Carrello"')).toEqual([{ pieces: 1 }])
})

test('an order that another process stores at the same moment is placed, not refused', async () => {
  const { phone } = await signIn(cloud)
  const sent = await prepare(phone)
  // This lock holds back even plain reads of the cart, so the order stops at its first touch of
  // that table.
  await cloud.sql.query('begin; lock table "Carrello"')
  const answer = Ordine.inviaOrdine(phone, sent)
  await vi.waitFor(isWaiting, PATIENCE)
  // Insert, delete and commit go out as one text, so the waiting phone sees either none of it or
  // all of it. Several statements in one query can't take parameters, which is why the key is
  // written into the text.
  await cloud.sql.query(
    `insert into "Ordine" ("Codice", "IDApp", "IDUtente", "Numero", "DataOrdine", "Importo", "ImportoCoupon", "CostoConsegna",
                           "Totale", "Regalo", "StatoAttuale")
      select '${sent.Codice}', "IDApp", "Codice", '26000007', now(), 1, 0, 0, 1, false, 'N' from "Utente" where "Username" = 'ada';
     delete from "Carrello"; commit`,
  )
  // The number is that of the row stored by the test, so the phone got the existing order as its
  // answer.
  expect(await answer).toMatchObject({ EsitoBool: true, Numero: '26000007' })
})

test('of the carts that a customer has filled as a guest on several phones, one is left when he signs in on all', async () => {
  // One product from each of up to four shops. Carts from different shops can't be joined into
  // one.
  const products = await rows<{ key: string; shop: string }>(
    `select distinct on ("IDNegozio") "Codice" "key", "IDNegozio" shop from "Prodotto"
      where "Attivo" and not "Assemblato" and not "Whatsapp" limit 4`,
  )
  const phones = await Promise.all(
    products.map(async ({ key }) => {
      // Each phone gets a guest key of its own, fills a cart under it, and then signs in as the
      // same customer.
      const guest = generateUID36()
      const { phone } = await cloud.connect({ launcher: TOWN_LAUNCHER, guest })
      phone.utente = new Utente(phone, { Codice: guest, IDApp: TENANT })
      await addLine(phone, key)
      await Utente.accedi(phone, names[0]!, PASSWORDS.ada, vlRuolo.Cliente)
      return phone
    }),
  )
  // Signing in alone leaves each guest's cart in place. They only compete in the next step.
  expect(await rows('select from "Carrello"')).toHaveLength(phones.length)
  await Promise.all(phones.map((phone) => Carrello.prendiCarrello(phone, true)))
  expect(await rows('select from "Carrello"')).toHaveLength(1)
})

test('of two customers with the same coupon for one order, one gets it', async () => {
  const phones = await Promise.all(names.slice(0, 2).map(async (name) => (await signIn(cloud, name)).phone))
  // A race can end well by luck, so it is run five times. Each round makes the coupon unused again
  // and ends with both carts ordered, so the next one starts with empty carts.
  for (let round = 0; round < 5; round++) {
    const [coupon] = await rows<{ code: string }>(
      `update "Coupon" set "IDNegozio" = $1, "TipoUtilizzo" = 1, "Usato" = false, "SpesaMinima" = 0, "IDUtente" = null,
              "ValiditaDal" = now() - interval '1 day', "ValiditaAl" = now() + interval '1 day'
        where "CodeCoupon" = 'VENERDI' returning "CodeCoupon" code`,
      [product.IDNegozio],
    )
    // Both requests are complete before either is sent, so both were priced with the coupon still
    // unused.
    const sent = await Promise.all(phones.map((phone) => prepare(phone, { CodCoupon: coupon!.code })))
    const answers = await Promise.all(phones.map((phone, i) => Ordine.inviaOrdine(phone, sent[i]!)))
    expect(answers.filter(({ EsitoBool }) => EsitoBool)).toHaveLength(1)
    expect(await rows('select "Usato" used from "Coupon" where "CodeCoupon" = $1', [coupon!.code])).toEqual([
      { used: true },
    ])
    // He has kept his cart, and orders without it.
    const loser = phones[answers.findIndex(({ EsitoBool }) => !EsitoBool)]!
    const without = await request(loser, await choose(cloud.sql, product.IDNegozio))
    expect(await Ordine.inviaOrdine(loser, without)).toMatchObject({ EsitoBool: true })
  }
  // Five rounds with two orders each give 10. `count("IDCoupon")` skips nulls and so counts the 5
  // winners.
  expect(await rows('select count(*)::int, count("IDCoupon")::int used from "Ordine"')).toEqual([
    { count: 10, used: 5 },
  ])
})

test('points pay for one reward, also when a customer sends two orders at once', async () => {
  const IDPremio = await offerReward()
  const phones = [(await signIn(cloud)).phone, (await signIn(cloud)).phone]
  const sent = await prepare(phones[0]!, { IDPremio })
  // With another key it is a second order. With the same key it could be answered as a repetition
  // of the first.
  const other = { ...sent, Codice: crypto.randomUUID() }
  const answers = await Promise.all([
    Ordine.inviaOrdine(phones[0]!, sent),
    Ordine.inviaOrdine(phones[1]!, other),
  ])
  // Both orders also want the same cart, so the loser may fail for the cart or for the points.
  // Only the next order, with a fresh cart, shows that the points are gone.
  expect(answers.filter(({ EsitoBool }) => EsitoBool)).toHaveLength(1)
  const again = await prepare(phones[1]!, { IDPremio })
  expect(await Ordine.inviaOrdine(phones[1]!, again)).toEqual({
    EsitoBool: false,
    Testo: "I punti non bastano per il premio scelto: scegline un altro, oppure invia l'ordine senza premio.",
  })
  expect(await rows(`select "Punti"::int points from "PuntoOrdine" where "Punti" < 0`)).toEqual([
    { points: -20 },
  ])
})

test('whoever signs in as somebody else while his order is stored doesn’t pay its reward with the points of that one', async () => {
  const { phone } = await signIn(cloud, names[1])
  const sent = await prepare(phone, { IDPremio: await offerReward() })
  // His points are counted under this lock.
  await cloud.sql.query('begin')
  // The same text as in `checkPoints`, hashed to the number that the lock takes. Both spellings of
  // the key are locked, because upper and lower case give different numbers.
  await cloud.sql.query(
    `select pg_advisory_xact_lock(hashtextextended('punti di ' || key, 0))
      from "Utente", unnest(array[upper("Codice"::text), lower("Codice"::text)]) key where "Username" = $1`,
    [names[1]],
  )
  // The `catch` is attached at once, so a rejection during the waiting isn't reported as
  // unhandled. Null also tells an error from a refusal, which would be an answer with a text.
  const answer = Ordine.inviaOrdine(phone, sent).catch(() => null)
  await vi.waitFor(isWaiting, PATIENCE)
  // Ada has enough points for the reward. The balance is read for whoever is signed in, so without
  // the check of the visitor the order would go through.
  await Utente.accedi(phone, 'ada', PASSWORDS.ada, vlRuolo.Cliente)
  await cloud.sql.query('commit')
  expect(await answer).toBeNull()
  expect(await rows('select from "Ordine"')).toHaveLength(0)
})

test('around midnight at New Year every number follows the one before, and a new year begins with one', async () => {
  // Half a minute before midnight in Italy. Only `Date` is replaced, so timers and the database
  // connections go on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T22:59:30Z') })
  onTestFinished(() => void vi.useRealTimers())
  await cloud.sql.query(`update "Coupon" set "Usato" = false`)
  const phones = await Promise.all(names.map(async (name) => (await signIn(cloud, name)).phone))
  // The last one waits for all others, which takes a busy machine long.
  for (const { sync } of phones) sync!.DO.commandTimeout = 0
  const sent = await Promise.all(phones.map((phone) => prepare(phone)))
  let answered = 0
  let begin = (): void => undefined
  // Takes `resolve` out of the promise, so that the phone with the tenth answer can let the
  // waiting half go.
  const newYear = new Promise<void>((resolve) => (begin = resolve))
  const numbers = await Promise.all(
    phones.map(async (phone, i) => {
      // The 20 phones with an odd index send at once, the 20 others only in the new year.
      if (i % 2 === 0) await newYear
      const { Numero, Testo } = await Ordine.inviaOrdine(phone, sent[i]!)
      // At the tenth answer up to ten orders of the first half are still being stored. They may
      // get a number of either year.
      if (++answered === PHONES / 4) {
        // Others are on their way.
        vi.setSystemTime(new Date('2026-12-31T23:00:00Z'))
        begin()
      }
      // A refused order puts its text among the numbers. It begins with neither year, so the total
      // further down would be too small.
      return Numero ?? Testo
    }),
  )
  const of = (year: string): string[] => numbers.filter((number) => number.startsWith(year)).sort()
  // Counts up from one for as many numbers as were found, so a gap or a duplicate shows. Three
  // orders must be 26000001, 26000002 and 26000003.
  const expected = (year: string): string[] =>
    of(year).map((_, i) => `${year}${String(i + 1).padStart(6, '0')}`)
  expect([of('26'), of('27')]).toEqual([expected('26'), expected('27')])
  expect(of('26').length + of('27').length).toBe(PHONES)
  expect(of('27').length).toBeGreaterThan(0)
})
