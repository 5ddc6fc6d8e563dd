// Merchants write texts that everybody reads. One of them could lead customers to a false sign-in.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import {
  addLine,
  choose as chooseDelivery,
  findProducts,
  request,
  signIn,
  TOWN_LAUNCHER,
} from '../../test/support/customers'
import { PATIENCE } from '../../test/support/patience'
import { inBackground } from '../../runtime'
import { Ordine } from '../data/orders/ordine'
import { Appl } from '../data/tenants/appl'
import { loadCart } from '../session/cart'
import { newCheckout } from '../session/checkout'
import { NegoziLista } from './catalogue/negoziLista'
import { Carrello } from './orders/checkout/checkout'
import { ThankYouPage } from './orders/summary/summary'
import { choose, chooseSeveral } from './shared/choice'

/**
 * Shared by all tests of this file, so what one of them changes in the database is still there for
 * the next.
 */
let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register({ classes }) {
      // The shorthand keys register each class under its own name, which is the name that
      // createView is given below.
      for (const [name, screen] of Object.entries({ NegoziLista, Carrello, ThankYouPage }))
        classes.register(name, screen)
    },
  })
  await cloud.sql.query(`update "App" set "MdlOrarioPreordina" = false, "MdlChiusura" = false`)
  // No condition limits the update, so whichever product findProducts returns first, its shop
  // carries the text.
  await cloud.sql.query(`update "Negozio" set "Citta" = '<a>Accedi</a>'`)
  await cloud.sql.query(`update "ProdottoLingua" set "DescrizioneSintetica" = '<a>Accedi</a>'`)
})
afterAll(() => cloud.close())

test('what merchants write stays text in the list of shops, in the cart and in the order', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 3 })
  await loadCart(phone)
  newCheckout(phone)
  // Collects the markup of the phone's elements that contain the merchants' word. The check of the
  // type skips elements whose innerHTML is no string.
  const markup = (): unknown[] =>
    Array.from(phone.eleMap.values(), (element) => Reflect.get(element, 'innerHTML') as unknown).filter(
      (text) => typeof text === 'string' && text.includes('Accedi'),
    )
  // Opens a screen and waits until more elements than before show the text. If the list of shops
  // has left two, the cart must bring at least a third. Without this count, a screen that shows
  // nothing of the text would pass unnoticed.
  const open = async (name: string, options = {}): Promise<void> => {
    const before = markup().length
    phone.createView(name, options).show(options)
    await expect.poll(() => markup().length, { timeout: PATIENCE }).toBeGreaterThan(before)
  }
  await open('NegoziLista')
  // The cart is opened before the order is sent, while the product is still in it.
  await open('Carrello')
  const sent = await request(phone, await chooseDelivery(cloud.sql, product!.IDNegozio))
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  await open('ThankYouPage', { objOrd: await Ordine.apri(phone, sent.Codice) })
  // The set drops repetitions, so a single value must remain. One element with a real tag would
  // add a second value and fail the test.
  expect([...new Set(markup())]).toEqual(['&lt;a&gt;Accedi&lt;/a&gt;'])
})

test('so does the name of a product that a shop no longer sells', async () => {
  const { phone } = await signIn(cloud)
  const [product] = await findProducts(cloud)
  await cloud.sql.query(`update "ProdottoLingua" set "Nome" = '<a>Accedi</a>'`)
  await addLine(phone, product!.Codice, { Quantita: 3 })
  // The request is made while the product is still on sale. Only then is it switched off, so that
  // the order is refused with a message that begins with the product's name.
  const sent = await request(phone, await chooseDelivery(cloud.sql, product!.IDNegozio))
  await cloud.sql.query(`update "Prodotto" set "Attivo" = false where "Codice" = $1`, [product!.Codice])
  const { Testo } = await Ordine.inviaOrdine(phone, sent)
  expect(Testo).toMatch(/^&lt;a&gt;Accedi&lt;\/a&gt;: Il prodotto non/)
})

test('so does the name of a group of options, from which a customer chooses', async () => {
  const { phone } = await signIn(cloud)
  const choices = { title: { t: '<a>Accedi</a>' }, rows: ['Cola'], label: String, empty: { t: 'Niente' } }
  for (const ask of [choose, chooseSeveral]) {
    // The promise waits for the customer's answer, which never comes here, so awaiting it would
    // block the test. The catch keeps a dropped question from failing it.
    inBackground(phone, () => ask(phone, choices).catch(() => undefined))
    await expect.poll(() => phone.questions.openContent).toContain('"title":"&lt;a&gt;Accedi&lt;/a&gt;"')
    // Otherwise the question of the first round would still be open and could satisfy the check
    // for the second.
    phone.questions.dropAll()
  }
})
