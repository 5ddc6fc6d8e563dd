/*
 * Checks that one wish of a customer ends up in the cart once, even when he taps twice or the
 * connection drops. Both tests sign a phone in to the same cloud, load a product through the
 * phone's session and call putIntoCart. The popup is replaced and answers null, which matches no
 * button, so no navigation follows.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addCustomers, findProducts, signIn, TOWN_LAUNCHER } from '../../../test/support/customers'
import { InterruptedError } from '../../../runtime'
import { loadCart } from '../../session/cart'
import { VProdotto } from '../../data/catalogue/vProdotto'
import { Carrello } from '../../data/orders/cart/carrello'
import { Appl } from '../../data/tenants/appl'
import { putIntoCart } from './addToCart'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('whoever goes back on a slow network and adds the same again has it once, and reads so once', async () => {
  const link = await signIn(cloud)
  const { phone } = link
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue(null)
  link.slowness = 100
  // Neither call waits for the other. Product and addition are equal, so add hands the second tap
  // the work of the first, and the second becomes its hearer. The first then returns silently,
  // which leaves one alert.
  const taps = [1, 2].map(() => putIntoCart(phone, pizza, { Quantita: 1, options: [] }))
  await Promise.all(taps)
  expect(Array.from(phone.carrello!, ({ Quantita }) => Quantita)).toEqual([1])
  expect(popup.mock.calls.filter(([{ type }]) => type === 'alert')).toHaveLength(1)
})

test('what the network has interrupted is added once, though the customer has looked into his cart meanwhile', async () => {
  const { phone } = await signIn(cloud, (await addCustomers(cloud.sql, 1))[0])
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  vi.spyOn(phone, 'popup').mockResolvedValue(null)
  // Bound before the spy replaces the method, so that calls passed on below don't end in the mock
  // again.
  const load = Carrello.loadCollection.bind(Carrello)
  let isLost = true
  vi.spyOn(Carrello, 'loadCollection').mockImplementation(async (session, ...query) => {
    if (session === phone && isLost) throw new InterruptedError()
    return load(session, ...query)
  })
  // The first sleep brings the network back and loads the cart, as if the customer had opened it
  // between two tries.
  vi.spyOn(phone, 'sleep').mockImplementationOnce(() => {
    isLost = false
    return loadCart(phone)
  })
  await putIntoCart(phone, pizza, { Quantita: 1, options: [] })
  expect(Array.from(phone.carrello!, ({ Quantita }) => Quantita)).toEqual([1])
})
