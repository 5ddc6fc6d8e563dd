// What a client can do that keeps to none of the app's screens.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import {
  addCustomers,
  addLine,
  choose,
  findProducts,
  newLine,
  request,
  signIn,
} from '../../../../test/support/customers'
import type { Product } from '../../../../test/support/customers'
import { testCloud } from '../../../../test/support/services'
import { CARD_KEYS } from '../../../../tools/standIns/accounts'
import { cardService } from '../../../../tools/standIns/cards/service'
import type { StandIn } from '../../../../tools/standIns/standIn'
import { openStripe } from '../../../../runtime/connectors/stripe/stripe'
import type { Stripe } from '../../../../runtime/connectors/stripe/stripe'
import type { DocumentClass, Session } from '../../../../runtime'
import { vlStatoOrdine } from '../../../valueLists/app'
import { Utente } from '../../accounts/utente'
import { Coupon, VCoupon } from '../../promotions/coupon'
import { Carrello } from '../cart/carrello'
import { Ordine } from '../ordine'
import { OrdineDettaglio } from '../ordineDettaglio'
import { OrdineNegozio } from '../ordineNegozio'
import { PuntoOrdine } from '../puntoOrdine'

let service: StandIn
let stripe: Stripe
let cloud: AppCloud
let product: Product
let ada: Session
let stranger: Session
/** Of Ada. */
let order: string

// The card service starts first, because its address goes to both the test's own client and the
// cloud. Both then see the same customers and payments.
beforeAll(async () => {
  service = await cardService({ accounts: ['demo'] }).start()
  stripe = openStripe(testCloud({ stripeUrl: service.origin, stripeKey: CARD_KEYS.secret }))
  cloud = await openAppCloud({ install: installTown, services: { STRIPE_URL: service.origin } })
  product = (await findProducts(cloud))[0]!
  await addCustomers(cloud.sql, 1)
})
// The cloud closes before the service that it calls.
afterAll(async () => {
  await cloud.close()
  await service.stop()
})

/**
 * Afterwards Ada has one order and a new cart of 4 pieces, and the stranger has nothing. `order`
 * gets a new key each time, so each test calls this before it uses the shared variables.
 */
async function meet(): Promise<void> {
  ada = (await signIn(cloud)).phone
  stranger = (await signIn(cloud, 'cliente1')).phone
  await cloud.sql.query('truncate "Carrello", "Ordine" cascade')
  await addLine(ada, product.Codice, { Quantita: 4 })
  const sent = await request(ada, await choose(cloud.sql, product.IDNegozio))
  order = (await Ordine.inviaOrdine(ada, sent)).Codice!
  await addLine(ada, product.Codice, { Quantita: 4 })
}

/** All that Ada has, as the database tells it. */
async function stored(): Promise<unknown[]> {
  // The four columns taken out in the query may change without failing a comparison. A table that
  // lacks them loses nothing by it. The order by key is needed because an updated row can come
  // back in another place.
  const tables = ['Ordine', 'OrdineNegozio', 'OrdineDettaglio', 'PuntoOrdine', 'Carrello', 'Coupon']
  const found: unknown[] = []
  for (const table of tables)
    found.push(
      (
        await cloud.sql.query(
          `select to_jsonb(t) - array['EsitoMail', 'EsitoSms', 'TookanEsito', 'TookanMessaggio'] "row" from "${table}" t order by "Codice"`,
        )
      ).rows,
    )
  return found
}

test('nobody reads what another customer has in his cart, his orders, his coupons or his points', async () => {
  await meet()
  const IDUtente = ada.utente!.Codice
  const owned: readonly DocumentClass<Carrello | PuntoOrdine>[] = [Carrello, PuntoOrdine]
  for (const Owned of owned) {
    // Ada's own rows are counted first. Without them, the zero for the stranger would prove
    // nothing.
    expect((await Owned.loadCollection(ada, {})).length).toBeGreaterThan(0)
    // The stranger asks for Ada's key outright and gets an empty list, not an error.
    expect((await Owned.loadCollection(stranger, { IDUtente })).length).toBe(0)
  }
  expect(await Ordine.apri(stranger, order)).toBeNull()
  expect((await Ordine.getOrdiniWhere(stranger, null, '', 10, 0, false)).length).toBe(0)
  // These classes refuse to be loaded by a client at all, whatever the filter.
  const closed: readonly DocumentClass[] = [Ordine, OrdineNegozio, OrdineDettaglio, Coupon, VCoupon]
  for (const Closed of closed) await expect(Closed.loadCollection(stranger, {})).rejects.toThrow()
})

test('nobody changes a stored order, not even his own, nor a cart beyond its quantities', async () => {
  await meet()
  // Taken before the first attempt and compared after the last one, so a change that slips through
  // anywhere in between shows at the end.
  const before = await stored()
  const own = (await Ordine.apri(ada, order))!
  const [part] = await own.getColl('collOrdNegozio').load()
  const [ordered] = await own.getColl('collDettaglio').load()
  for (const [document, name] of [
    [own, 'Totale'],
    [own, 'EsitoPagBool'],
    [part!, 'Totale'],
    [ordered!, 'Prezzo'],
  ] as const) {
    document.setValue(name, 0)
    // A refusal may come as false or as an error, and both count. The name is compared too, so
    // that a failure tells which column was accepted.
    expect([name, await document.save().catch(() => false)]).toEqual([name, false])
  }
  await expect(OrdineNegozio.cambiaStato(ada, String(part!.getColumn('Codice')), 'C', '')).rejects.toThrow()
  const points = new PuntoOrdine(ada)
  // Makes `save` try to insert a new row of 1000 points instead of changing an existing one.
  points.inserted = true
  Object.assign(points, { IDUtente: ada.utente!.Codice, Punti: 1000, Tipo: 'PU' })
  expect(await points.save().catch(() => false)).toBe(false)
  const line = [...(await Carrello.loadCollection(ada, {}))][0]!
  line.Prezzo = 0.01
  // The answer isn't checked here. What matters is that the price of 0.01 doesn't arrive in the
  // database, which the last comparison shows.
  await line.save().catch(() => false)
  // The stranger's session tries to put a line into Ada's cart.
  const foreign = newLine(stranger, product.Codice, { IDUtente: ada.utente!.Codice })
  expect(await foreign.save().catch(() => false)).toBe(false)
  // Below zero, nothing, and a part of a piece: none may become a line.
  for (const Quantita of [-1, 0, 0.5]) {
    const odd = newLine(ada, product.Codice, { Quantita })
    expect(await odd.save().catch(() => false)).toBe(false)
  }
  expect(await stored()).toEqual(before)
})

test('an order that has cost nothing yet brings points only once its shop has accepted it, or its day is over', async () => {
  await meet()
  const { Nuovo, InLavorazione, PrenotazioneAperta, PrenotazioneRifiutata, PrenotazioneAccettata } =
    vlStatoOrdine
  const balances: number[] = []
  // Each entry is a state and, for some, further columns to set. Columns keep their value from one
  // entry to the next, so the last one has to clear the payment's text again before the past
  // delivery day can count.
  for (const [state, change] of [
    [PrenotazioneAperta],
    [PrenotazioneRifiutata],
    [PrenotazioneAccettata],
    [Nuovo],
    [InLavorazione],
    // The card's money is reserved, and taken a moment later.
    [Nuovo, `"EsitoPagBool" = false`],
    [Nuovo, `"EsitoPagBool" = true, "EsitoPagTesto" = ''`],
    [Nuovo, `"EsitoPagBool" = false, "EsitoPagTesto" = 'La carta è scaduta'`],
    [Nuovo, `"EsitoPagBool" = true, "EsitoPagTesto" = null, "DataConsegna" = now() - interval '1 day'`],
  ]) {
    // Needs no condition, because Ada's order is the only one. The state is a parameter, while
    // `change` is SQL text from the list above.
    await cloud.sql.query(`update "Ordine" set "StatoAttuale" = $1 ${change ? `, ${change}` : ''}`, [state])
    const balance = await Utente.getSaldoPunti(ada)
    const history = await PuntoOrdine.storico(ada, 10, 0)
    // The history and the balance must agree in every state. Otherwise a customer would see points
    // in the list that he can't spend.
    expect(Array.from(history).reduce((sum, { Punti }) => sum + (Punti ?? 0), 0)).toBe(balance)
    balances.push(balance)
  }
  const { Numero, Totale } = (await Ordine.apri(ada, order))!
  const [latest] = await PuntoOrdine.storico(ada, 1, 0)
  expect(latest).toMatchObject({ NumOrdine: Numero, TotOrdine: Totale })
  // The sum of all stored rows, whatever the state. The points are in the table all the time, and
  // the state only decides whether they count.
  const { rows } = await cloud.sql.query<{ all: number }>('select sum("Punti")::int "all" from "PuntoOrdine"')
  const { all } = rows[0]!
  // If this were 0, the list of balances below would be zeros throughout and would prove nothing.
  expect(all).toBeGreaterThan(0)
  // The payment alone makes the difference in the last four, which are all `Nuovo`: reserved
  // counts, paid counts, failed doesn't. The last one counts because its delivery day is over.
  expect(balances).toEqual([0, 0, all, 0, all, all, all, 0, all])
})

test('nobody pays with another’s card, nor another price', async () => {
  await meet()
  const customers: string[] = []
  for (const name of ['ada', 'cliente1']) {
    const { id } = await stripe.createCustomer({ description: name })
    customers.push(id)
    // Links each customer of the app to his own customer at Stripe, so that a card can belong to
    // one and not to the other.
    await cloud.sql.query(
      `update "Cliente" set "StripeCustomerID" = $2 where "Codice" = (select "IDCodice" from "Utente" where "Username" = $1)`,
      [name, id],
    )
  }
  // The card is attached to Ada's customer. The stranger then names it in his request.
  const { id: carta } = await stripe.attachPaymentMethod('pm_card_visa', { customer: customers[0]! })
  await addLine(stranger, product.Codice, { Quantita: 4 })
  const sent = await request(stranger, await choose(cloud.sql, product.IDNegozio, { carta: true }), { carta })
  const refusal = await Ordine.inviaOrdine(stranger, sent)
  // The text comes from the card service, so the attempt got as far as the payment and failed
  // there.
  expect(refusal).toMatchObject({
    EsitoBool: false,
    Testo: expect.stringContaining('payment method') as string,
  })
  expect(await Ordine.inviaOrdine(stranger, { ...sent, Totale: 0.5 })).toMatchObject({ EsitoBool: false })
  // The key of somebody else's order doesn't open it.
  expect(await Ordine.inviaOrdine(stranger, { ...sent, Codice: order })).toEqual({
    EsitoBool: false,
    Testo: "L'ordine non è partito: apri di nuovo l'app e riprova.",
  })
  // `requires_capture` is money that is reserved but not yet taken. Neither that nor a finished
  // payment may exist.
  const { data } = await stripe.getPaymentIntentsList({ limit: 100 })
  expect(data.filter(({ status }) => status === 'succeeded' || status === 'requires_capture')).toEqual([])
  // The one order is Ada's from `meet`.
  expect((await cloud.sql.query('select from "Ordine"')).rowCount).toBe(1)
})

test('nobody finds a coupon by trying words, nor sends a shop orders without end', async () => {
  await meet()
  const scelte = await choose(cloud.sql, product.IDNegozio, { CodCoupon: 'SEGRETO' })
  // An unknown word uses up one try of the network each time, because only a coupon that is found
  // gives its try back.
  const tryWord = async () => (await Ordine.calcolaTotali(stranger, scelte)).esitoCoupon.Testo
  let tries = 0
  // The limit of 1000 ends the loop even if the refusal never comes, and the expectations below
  // then fail.
  while (tries < 1000 && !(await tryWord()).startsWith('Troppi tentativi')) tries++
  // Some are forgotten meanwhile.
  expect(tries).toBeGreaterThanOrEqual(200)
  expect(tries).toBeLessThan(250)

  // Sent without a code, because the tries for coupons are used up by now and would get in the
  // way.
  const sent = await request(stranger, { ...scelte, CodCoupon: '' })
  // A fresh key makes each one a new order instead of a repetition.
  const sendAnother = () => Ordine.inviaOrdine(stranger, { ...sent, Codice: crypto.randomUUID() })
  let orders = 0
  while (orders < 200 && !(await sendAnother()).Testo.includes('Troppi tentativi')) orders++
  expect(orders).toBeLessThan(200)
})

test('no coupon counts where the town has switched them off', async () => {
  // The test before has used up the tries of this network. With them still counted, the coupon
  // would be refused before it is looked up.
  await cloud.sql.query('truncate z_limit')
  await meet()
  const discounts: number[] = []
  const connected = await signIn(cloud)
  const scelte = await choose(cloud.sql, product.IDNegozio, { CodCoupon: 'PERADA' })
  const discountOf = async ({ phone }: typeof connected) =>
    discounts.push((await Ordine.calcolaTotali(phone, scelte)).ImportoCoupon)
  await discountOf(connected)
  await cloud.sql.query('update "App" set "MdlCoupon" = false')
  // A new connection learns of the change at once.
  await discountOf(await signIn(cloud))
  // A phone that stays connected learns it within a minute.
  const [later, now] = [Date.now() + 61_000, performance.now.bind(performance)]
  // Both clocks move on by 61 seconds, since `Date` and `performance.now` run independently. `now`
  // was bound before the spy was set, otherwise the replacement would call itself.
  vi.useFakeTimers({ toFake: ['Date'], now: later })
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 61_000)
  // Registered before the last expectations, so the clocks and the switch are put back even if one
  // of them fails.
  onTestFinished(async () => {
    clock.mockRestore()
    vi.useRealTimers()
    await cloud.sql.query('update "App" set "MdlCoupon" = true')
  })
  await discountOf(connected)
  // The 4 shows that the coupon does work while it is switched on. The zeros are the new
  // connection and the old one after a minute.
  expect(discounts).toEqual([4, 0, 0])
})
