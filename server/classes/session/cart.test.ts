// What goes into a cart, on the phone of a customer of the invented town.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addCustomers, findProducts, signIn, TOWN_LAUNCHER } from '../../../test/support/customers'
import { VProdotto } from '../ZOVIR/catalogue/vProdotto'
import { Appl } from '../ZOVIR/tenants/appl'
import { addToCarrello, loadCart, refusalOf, restoreCart } from './cart'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('the lines of a cart stay in their places when a quantity changes', async () => {
  const [name] = await addCustomers(cloud.sql, 1)
  const { phone } = await signIn(cloud, name)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const added: unknown[] = []
  for (const { Codice } of (await findProducts(cloud)).slice(0, 3)) {
    const pizza = (await VProdotto.loadByKey(phone, { Codice }))!
    await addToCarrello(phone, pizza, { Quantita: 1, opzioni: [] })
    added.push(pizza.Nome)
  }

  for (const at of [1, 0, 2]) {
    const riga = [...phone.carrello!][at]!
    riga.Quantita = 2
    expect(await riga.save()).toBe(true)
    await loadCart(phone)
    expect(Array.from(phone.carrello!, ({ NomeProdotto }) => NomeProdotto)).toEqual(added)
  }
})

test('a cart holds the products of one shop, which takes orders', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const load = async (Codice: string): Promise<VProdotto> => (await VProdotto.loadByKey(phone, { Codice }))!
  const [first] = await findProducts(cloud)
  const { rows } = await cloud.sql.query<{ Codice: string }>(
    'select "Codice" from "Prodotto" where "IDNegozio" <> $1 and "Attivo" and not "Assemblato" limit 1',
    [first!.IDNegozio],
  )
  const [pizza, other] = [await load(first!.Codice), await load(rows[0]!.Codice)]
  const one = { Quantita: 1, opzioni: [] }
  await restoreCart(phone)

  expect(await refusalOf(phone, pizza)).toBeUndefined()
  expect([await addToCarrello(phone, pizza, one), await addToCarrello(phone, pizza, one)]).toEqual([
    true,
    true,
  ])
  expect(Array.from(phone.carrello!, ({ Quantita, Totale }) => [Quantita, Totale])).toEqual([
    [2, first!.Prezzo * 2],
  ])
  expect(await refusalOf(phone, other)).toEqual({
    testo: expect.stringContaining("Completa il tuo ordine da 'Da Gino'") as string,
    apreCarrello: true,
  })

  await cloud.sql.query('update "Negozio" set "Attivo" = false where "Codice" = $1', [first!.IDNegozio])
  await restoreCart(phone)
  expect(phone.carrello!.length).toBe(0)
})
