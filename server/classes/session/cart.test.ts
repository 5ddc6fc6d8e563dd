// What goes into a cart, on the phone of a customer of the invented town.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addCustomers, addLine, findProducts, signIn, TOWN_LAUNCHER } from '../../../test/support/customers'
import { VProdotto } from '../ZOVIR/catalogue/vProdotto'
import { Appl } from '../ZOVIR/tenants/appl'
import { Utente } from '../ZOVIR/accounts/utente'
import type { DatiOrdine } from '../ZOVIR/orders/datiOrdine'
import { addToCarrello, loadCart, refusalOf, restoreCart } from './cart'
import { newCheckout, reopenCheckout } from './checkout'
import { keptState } from './keptState'

/**
 * Shared by all tests below, so what one of them stores in the cloud is still there for the next.
 */
let cloud: AppCloud
let names: string[]

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  // One customer for each of the first two tests, so that their lines are stored under different
  // users.
  names = await addCustomers(cloud.sql, 2)
})
afterAll(() => cloud.close())

test('the lines of a cart stay in their places when a quantity changes', async () => {
  const { phone } = await signIn(cloud, names[0])
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const added: unknown[] = []
  for (const { Codice } of (await findProducts(cloud)).slice(0, 3)) {
    const pizza = (await VProdotto.loadByKey(phone, { Codice }))!
    await addToCarrello(phone, pizza, { Quantita: 1, opzioni: [] })
    added.push(pizza.Nome)
  }

  // The middle line goes first: if saving moved a line to either end, this would show it at once,
  // whereas changing the last line first would hide a move to the end.
  for (const at of [1, 0, 2]) {
    // Looked up anew in each round, because loadCart replaces the whole collection.
    const riga = [...phone.carrello!][at]!
    riga.Quantita = 2
    expect(await riga.save()).toBe(true)
    // Makes the check see the order in which the cloud returns the lines, by DataCreazione, and
    // not that of the collection in memory.
    await loadCart(phone)
    expect(Array.from(phone.carrello!, ({ NomeProdotto }) => NomeProdotto)).toEqual(added)
  }
})

test('the choices at the checkout come back with the page, for the same person and as long as there is a cart', async () => {
  const { phone } = await signIn(cloud, names[1])
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice)
  await loadCart(phone)
  newCheckout(phone)
  // Between them a date, whole and fractional numbers, both booleans, and text with brackets, a
  // percent sign, an accent and quotes. Each must come back equal, the date as a Date.
  const choices = {
    DataConsegna: new Date('2026-12-31T23:00:00Z'),
    TipoConsegna: 1,
    Latitudine: 44.5,
    Carta: true,
    Regalo: false,
    DescFasciaOraria: 'Sera [19:00; 20:00]',
    MessaggioRegalo: '100 % così "è"',
  }
  Object.assign(phone.doDatiOrdine!, { ...choices, Totale: 8 })
  // Stands for a reload of the page. The checkout is set to null first, so that the values read
  // afterwards can only come from what reopenCheckout restores.
  const reopened = async (): Promise<DatiOrdine> => {
    await turnEnded()
    phone.doDatiOrdine = null
    reopenCheckout(phone)
    return phone.doDatiOrdine!
  }
  const columns = [...Object.keys(choices), 'Totale'] as const
  const shown = async () => {
    const dati = await reopened()
    return columns.map((name) => dati.getColumn(name))
  }
  // Totale was 8 before the reload and is undefined after it: the customer's choices are restored,
  // the sum isn't.
  expect(await shown()).toEqual([...Object.values(choices), undefined])
  // Long notes are left out where there is no room for them.
  Object.assign(phone.doDatiOrdine!, { NotaOrdine: 'è'.repeat(599), NotaAltriProdotti: 'è'.repeat(599) })
  // The first column is DataConsegna. Notes that are too long must not take the other choices with
  // them.
  expect((await shown())[0]).toEqual(choices.DataConsegna)

  const { carrello, utente } = phone
  // A user record without a key, as a guest has it, must not get at the choices of the customer
  // who made them.
  phone.utente = new Utente(phone)
  expect(keptState(phone, 'vykCheckout')).toBeUndefined()
  Object.assign(phone, { utente, carrello: null })
  const nothing = columns.map(() => undefined)
  expect(await shown()).toEqual(nothing)
  // Having the cart again doesn't bring the choices back: the reopening without a cart has ended
  // them for good. The order of these two checks therefore matters.
  phone.carrello = carrello
  expect(await shown()).toEqual(nothing)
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
  for (const _ of [1, 2]) expect(await addToCarrello(phone, pizza, one)).toBeUndefined()
  // Adding one piece twice leaves a single line. The second call finds the product in the cart and
  // raises its quantity from 1 to 2.
  expect(Array.from(phone.carrello!, ({ Quantita, Totale }) => [Quantita, Totale])).toEqual([
    [2, first!.Prezzo * 2],
  ])
  // The shop named is the one whose products are in the cart, not the one whose product is
  // refused.
  expect(await refusalOf(phone, other)).toEqual({
    testo: expect.stringContaining("Completa il tuo ordine da 'Da Gino'") as string,
    apreCarrello: true,
  })

  await cloud.sql.query('update "Negozio" set "Attivo" = false where "Codice" = $1', [first!.IDNegozio])
  const closed = { testo: 'Questo negozio è chiuso attualmente.' }
  expect(await addToCarrello(phone, pizza, one)).toEqual(closed)
  // The stored line is loaded first, then checkCart finds its shop no longer active and deletes
  // it, which leaves an empty collection and not null.
  await restoreCart(phone)
  expect(phone.carrello!.length).toBe(0)
  expect(await refusalOf(phone, pizza)).toEqual(closed)
})
