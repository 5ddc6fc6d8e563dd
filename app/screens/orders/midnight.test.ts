// Screens that stay open over midnight.

import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addLine, choose, findProducts, request, signIn } from '../../../test/support/customers'
import type { Product } from '../../../test/support/customers'
import { PATIENCE } from '../../../test/support/patience'
import { loadCart } from '../../session/cart'
import { newCheckout } from '../../session/checkout'
import { Esercente } from '../../data/accounts/esercente'
import { Ordine } from '../../data/orders/ordine'
import { Carrello } from './checkout/checkout'
import { MieiOrdini } from './history'

const EVENING = new Date('2026-12-23T22:30:00Z')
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
  product = (await findProducts(cloud))[0]!
})
afterAll(() => cloud.close())
afterEach(() => void vi.useRealTimers())

test('a checkout offers no hours of yesterday', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: EVENING })
  const { phone } = await signIn(cloud)
  await addLine(phone, product.Codice, { Quantita: 3 })
  await loadCart(phone)
  newCheckout(phone)
  const screen = phone.createView('Carrello', {}).show() as Carrello
  const { fldDateConsegna } = screen.page.content.Consegna.lstConsegna.DataConsegna.label
  await vi.waitFor(() => expect(fldDateConsegna.value).toBe('2026-12-23'), PATIENCE)
  vi.setSystemTime(NIGHT)
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue({ value: '0' })
  const { FasciaOraria } = screen.page.content.Consegna.lstConsegna
  // While the checkout still loads, taps are ignored.
  await vi.waitFor(async () => {
    await FasciaOraria.onClick!({}, FasciaOraria)
    expect(popup.mock.lastCall).toMatchObject([{ title: 'Fascia oraria' }])
  }, PATIENCE)
  expect(fldDateConsegna.value).toBe('2026-12-24')
})

test('a shop reads at night that the orders for tomorrow are due today', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: EVENING })
  const { phone: customer } = await signIn(cloud)
  await addLine(customer, product.Codice, { Quantita: 3 })
  await Ordine.inviaOrdine(customer, await request(customer, await choose(cloud.sql, product.IDNegozio)))
  const { phone } = await signIn(cloud, 'gino')
  phone.esercente = await Esercente.loadByKey(phone, { Codice: phone.utente!.IDCodice })
  const screen = phone.createView('MieiOrdini', {}).show() as MieiOrdini
  const texts = () => Array.from(phone.eleMap.values(), (element) => Reflect.get(element, 'innerText'))
  await vi.waitFor(() => expect(texts()).toContain('Domani'), PATIENCE)
  vi.setSystemTime(NIGHT)
  await screen.refresh.onTick!()
  await vi.waitFor(() => expect(texts()).toContain('Oggi'), PATIENCE)
  expect(texts()).not.toContain('Domani')
})
