// Screens that stay open over midnight.

import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import {
  addLine,
  choose,
  findProducts,
  request,
  signIn,
  TOWN_LAUNCHER,
} from '../../../test/support/customers'
import type { Product } from '../../../test/support/customers'
import { PATIENCE } from '../../../test/support/patience'
import { loadCart } from '../../session/cart'
import { newCheckout } from '../../session/checkout'
import { Esercente } from '../../data/accounts/esercente'
import { Ordine } from '../../data/orders/ordine'
import { Appl } from '../../data/tenants/appl'
import { Carrello } from './checkout/checkout'
import { MieiOrdini } from './history'

/**
 * Keeps a checkout and a shop's order list open over midnight and checks that days and hours
 * follow the clock. The tests share one cloud and one product, while each signs in its own
 * sessions. Each of them sets the date to the evening, lets a screen show what holds then, moves
 * the date past midnight and pokes the open screen by a tap or a tick. Only Date is replaced, so
 * the timeouts that loading and waiting depend on still run.
 */
const EVENING = new Date('2026-12-23T22:30:00Z')
/**
 * Forty minutes later. In UTC both moments lie on 23 December, but in Italy, one hour ahead in
 * winter, 23:30 has become 00:10 on the 24th. Days counted in UTC would not change here.
 */
const NIGHT = new Date('2026-12-23T23:10:00Z')

let cloud: AppCloud
let product: Product
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => {
      classes.register('Carrello', Carrello)
      classes.register('MieiOrdini', MieiOrdini)
    },
  })
  // The tests read this product's keys, so the installed town must offer at least one.
  product = (await findProducts(cloud))[0]!
})
afterAll(() => cloud.close())
// Runs after a failed test too, so no test inherits the date of another.
afterEach(() => void vi.useRealTimers())

test('a checkout offers no hours of yesterday', async () => {
  // Set before the sign-in, so that the session already starts in the evening.
  vi.useFakeTimers({ toFake: ['Date'], now: EVENING })
  const { phone } = await signIn(cloud)
  await addLine(phone, product.Codice, { Quantita: 3 })
  await loadCart(phone)
  newCheckout(phone)
  const screen = phone.createView('Carrello', {}).show() as Carrello
  const { fldDateConsegna } = screen.page.content.Consegna.lstConsegna.DataConsegna.label
  // Proves that the evening's day was on the page before the clock moves. Otherwise a checkout
  // that loaded only after midnight would pass as well.
  await vi.waitFor(() => expect(fldDateConsegna.value).toBe('2026-12-23'), PATIENCE)
  vi.setSystemTime(NIGHT)
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue({ value: '0' })
  const { FasciaOraria } = screen.page.content.Consegna.lstConsegna
  // While the checkout still loads, taps are ignored.
  await vi.waitFor(async () => {
    // Each retry taps again, until the last popup is the one for the hours.
    await FasciaOraria.onClick!({}, FasciaOraria)
    expect(popup.mock.lastCall).toMatchObject([{ title: 'Fascia oraria' }])
  }, PATIENCE)
  // Nothing was reloaded by the test: the tap alone has moved the day from the 23rd to the 24th.
  expect(fldDateConsegna.value).toBe('2026-12-24')
})

test('whoever comes too late for today is led to the next day on which his shop delivers', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: EVENING })
  // Closed from 24 December to 6 January, both included, which makes Thursday 7 January the next
  // possible day.
  await cloud.sql.query(
    `insert into "ChiusuraNegozio" ("Codice", "IDNegozio", "DataDal", "DataAl", "Attivo")
       values (gen_random_uuid(), $1, '2026-12-24', '2027-01-06', true)`,
    [product.IDNegozio],
  )
  // The cloud is shared, and the next test orders from the same shop.
  onTestFinished(async () => {
    await cloud.sql.query('delete from "ChiusuraNegozio"')
  })
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  await addLine(phone, product.Codice, { Quantita: 3 })
  await loadCart(phone)
  newCheckout(phone)
  const questions: string[] = []
  vi.spyOn(phone, 'popup').mockImplementation(async (options) => {
    // An alert with a message is a question and gets 1, and one with only a title is a choice and
    // gets a value. Other popups are answered with null and not recorded.
    if (options.type !== 'alert') return null
    questions.push(String(options.message ?? options.title))
    return options.message ? 1 : { value: '0' }
  })
  const screen = phone.createView('Carrello', {}).show() as Carrello
  const { FasciaOraria, DataConsegna } = screen.page.content.Consegna.lstConsegna
  await vi.waitFor(async () => {
    // Once a question has come, a further tap would add more of them, and the count of two could
    // be overshot.
    if (questions.length === 0) await FasciaOraria.onClick!({}, FasciaOraria)
    expect(questions).toHaveLength(2)
  }, PATIENCE)
  expect(questions[0]).toContain('Vuoi ordinare per giovedì 7 gennaio?')
  expect(DataConsegna.label.fldDateConsegna.value).toBe('2027-01-07')
  expect(phone.doDatiOrdine!.IDFasciaOraria).toBeTruthy()

  // From the first day of its holidays on, the shop takes no orders for later days either.
  vi.setSystemTime(NIGHT)
  await FasciaOraria.onClick!({}, FasciaOraria)
  // The first two entries stem from the evening. Comparing the whole rest shows that the new tap
  // led to this message and to nothing else.
  expect(questions.slice(2)).toEqual([
    expect.stringContaining('Potrai ordinare nuovamente dal giorno 07 gennaio'),
  ])
})

test('a shop reads at night that the orders for tomorrow are due today', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: EVENING })
  const { phone: customer } = await signIn(cloud)
  await addLine(customer, product.Codice, { Quantita: 3 })
  await Ordine.inviaOrdine(customer, await request(customer, await choose(cloud.sql, product.IDNegozio)))
  const { phone } = await signIn(cloud, 'gino')
  // With a merchant set, the session counts as a shop's, and the order rows show what a shop
  // needs.
  phone.esercente = await Esercente.loadByKey(phone, { Codice: phone.utente!.IDCodice })
  const screen = phone.createView('MieiOrdini', {}).show() as MieiOrdini
  // Reads all elements anew at each call. Not every kind has this property, hence the lookup by
  // name.
  const texts = () => Array.from(phone.eleMap.values(), (element) => Reflect.get(element, 'innerText'))
  // The heading comes from dayName: on the 23rd an order for the 24th is one day away, and after
  // midnight the difference is 0, which gives "Oggi".
  await vi.waitFor(() => expect(texts()).toContain('Domani'), PATIENCE)
  vi.setSystemTime(NIGHT)
  await screen.refresh.onTick!()
  await vi.waitFor(() => expect(texts()).toContain('Oggi'), PATIENCE)
  // The old heading must be replaced, and not just joined by a new one.
  expect(texts()).not.toContain('Domani')
})
