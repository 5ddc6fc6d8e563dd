// What goes into a cart, on the phone of a customer of the invented town.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { generateUID36 } from '../../common/ids'
import { turnEnded } from '../../common/turns'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../test/support/borgochiaro'
import { PATIENCE } from '../../test/support/patience'
import {
  addCustomers,
  addLine,
  findProducts,
  signIn as openSignedIn,
  TOWN_LAUNCHER,
} from '../../test/support/customers'
import { vlRuolo } from '../valueLists/app'
import { VProdotto } from '../data/catalogue/vProdotto'
import { Appl } from '../data/tenants/appl'
import { Utente } from '../data/accounts/utente'
import { Carrello } from '../data/orders/cart/carrello'
import type { DatiOrdine } from '../data/orders/checkout/datiOrdine'
import { loadCart, restoreCart } from './cart'
import { addToCarrello, refusalOf } from './cartAddition'
import { newCheckout, reopenCheckout } from './checkout'
import { becomePerson, signIn, signOut } from './identity'
import { keptState } from './keptState'

let cloud: AppCloud
/**
 * Six customers, of whom the tests below take one each by index, so that their carts don't mix in
 * the shared database. A test that needs another customer must raise the number in beforeAll.
 */
let names: string[]

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  names = await addCustomers(cloud.sql, 6)
})
afterAll(() => cloud.close())

/**
 * Opens a phone on which nobody has signed in. The cloud and the phone must be given the same
 * guest id, because the guest's cart is stored under it. It is therefore set before loadCart,
 * which fills phone.carrello for the tests.
 */
async function openGuest(): Promise<Awaited<ReturnType<AppCloud['connect']>>> {
  const guest = generateUID36()
  const link = await cloud.connect({ launcher: TOWN_LAUNCHER, guest })
  const { phone } = link
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  phone.idGuest = guest
  phone.application.info.launcherID = TOWN_LAUNCHER
  becomePerson(phone, undefined)
  await loadCart(phone)
  return link
}

test('the lines of a cart stay in their places when a quantity changes', async () => {
  const { phone } = await openSignedIn(cloud, names[0])
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const added: unknown[] = []
  for (const { Codice } of (await findProducts(cloud)).slice(0, 3)) {
    const pizza = (await VProdotto.loadByKey(phone, { Codice }))!
    await addToCarrello(phone, pizza, { Quantita: 1, options: [] })
    added.push(pizza.Nome)
  }

  // Starts with the middle line. Postgres writes a changed row anew, so a query without a fixed
  // order could return it in another place. Loading the cart after each change would reveal that.
  for (const at of [1, 0, 2]) {
    // Taken anew in each round, because loadCart has replaced the lines since the last one.
    const riga = [...phone.carrello!][at]!
    riga.Quantita = 2
    expect(await riga.save()).toBe(true)
    await loadCart(phone)
    expect(Array.from(phone.carrello!, ({ NomeProdotto }) => NomeProdotto)).toEqual(added)
  }
})

test('the choices at the checkout come back with the page, for the same person and as long as there is a cart', async () => {
  const { phone } = await openSignedIn(cloud, names[1])
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice)
  await loadCart(phone)
  newCheckout(phone)
  // One value of each kind that has to survive being stored as text: a date, whole and broken
  // numbers, true and false, and characters that often need escaping, such as the percent sign,
  // quotes and accents.
  const choices = {
    DataConsegna: new Date('2026-12-31T23:00:00Z'),
    TipoConsegna: 1,
    Latitudine: 44.5,
    Carta: true,
    Regalo: false,
    DescFasciaOraria: 'Sera [19:00; 20:00]',
    MessaggioRegalo: '100 % così "è"',
  }
  // Totale is set along with the choices but must not come back, which is why the list expected
  // below ends with undefined.
  Object.assign(phone.doDatiOrdine!, { ...choices, Totale: 8 })
  // Acts like a page that loads again. Waiting for the end of the turn lets pending changes be
  // kept first. Then the checkout is dropped, and reopenCheckout has to rebuild it from what was
  // kept.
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
  expect(await shown()).toEqual([...Object.values(choices), undefined])
  // Long notes are left out where there is no room for them.
  Object.assign(phone.doDatiOrdine!, { NotaOrdine: 'è'.repeat(599), NotaAltriProdotti: 'è'.repeat(599) })
  // The date is still there, so notes that are too long cost only themselves and not the other
  // choices.
  expect((await shown())[0]).toEqual(choices.DataConsegna)

  const { carrello, utente } = phone
  // A new user record without a key stands for somebody else, who must not see these choices.
  phone.utente = new Utente(phone)
  expect(keptState(phone, 'vykCheckout')).toBeUndefined()
  // The right person is back, but without a cart there is nothing to check out.
  Object.assign(phone, { utente, carrello: null })
  const nothing = columns.map(() => undefined)
  expect(await shown()).toEqual(nothing)
  phone.carrello = carrello
  // The cart is back and the choices still aren't: reopening without a cart has discarded them for
  // good, not just hidden them.
  expect(await shown()).toEqual(nothing)
})

test('what somebody adds while he signs in or out is in his cart once, also when the database fails meanwhile', async () => {
  const link = await openGuest()
  const { phone } = link
  const pizzas = await Promise.all(
    (await findProducts(cloud)).slice(0, 6).map(({ Codice }) => VProdotto.loadByKey(phone, { Codice })),
  )
  // Products are named by their index in `pizzas`, so that the carts expected below read as short
  // lists of numbers.
  const add = (pizza: number) => addToCarrello(phone, pizzas[pizza]!, { Quantita: 1, options: [] })
  const enter = () => signIn(phone, () => Utente.accedi(phone, names[2]!, PASSWORDS.ada, vlRuolo.Cliente))
  // A line with a product that isn't among these would show as -1.
  const shown = (): number[] =>
    Array.from(phone.carrello!, ({ IDProdotto }) => pizzas.findIndex((pizza) => pizza!.Codice === IDProdotto))

  // All three start without waiting for each other: one product is added as a guest, then comes
  // the sign-in, then another product. Both must end up in the customer's cart, once each and in
  // this order.
  const answers = await Promise.all([add(0), enter(), add(1)])
  expect(answers).toEqual([undefined, expect.objectContaining({ EsitoBool: true }), undefined])
  expect(shown()).toEqual([0, 1])

  // The product added during the sign-out belongs to the next guest. So the cart shows 2 alone,
  // while 0 and 1 don't follow him.
  expect(await Promise.all([signOut(phone), add(2)])).toEqual([undefined, undefined])
  expect(shown()).toEqual([2])
  link.cut()
  // The first attempts may fail while the connection is down, so loading is repeated until it
  // succeeds.
  await vi.waitFor(() => loadCart(phone), PATIENCE)
  expect(shown()).toEqual([2])

  // Without its table the cart can't be handled, which makes the sign-in fail on the way. The
  // error has to reach the caller.
  await cloud.sql.query('alter table "Carrello" rename to "Altro"')
  await expect(enter()).rejects.toThrow('Carrello')
  await cloud.sql.query('alter table "Altro" rename to "Carrello"')
  expect(await add(3)).toBeUndefined()
  // The customer's cart last held 0 and 1. Their absence shows that the phone still has the
  // guest's cart after the failed sign-in, and that adding works again.
  expect(shown()).toEqual([2, 3])
})

test('a cart that somebody has filled as a guest speaks the language that he reads once he is known', async () => {
  const { phone } = await openGuest()
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  await addToCarrello(phone, pizza, { Quantita: 1, options: [] })
  // Loads the cart again before reading, because the name of the product comes with the line from
  // the cloud.
  const shown = async () => {
    await loadCart(phone)
    return [...phone.carrello!][0]!.getColumn('NomeProdotto')
  }
  // Asks the database directly, so the expected name doesn't depend on the code under test.
  const nameIn = async (language: string) => {
    const text = 'select "Nome" from "ProdottoLingua" where "IDProdotto" = $1 and "IDLingua" = $2'
    return (await cloud.sql.query(text, [product!.Codice, language])).rows[0].Nome
  }
  expect(await shown()).toBe(await nameIn('ITA'))

  // The language is changed while the phone still belongs to a guest. So it can only take effect
  // through the sign-in that follows.
  await cloud.sql.query(`update "Utente" set "IDLingua" = 'ENG' where "Username" = $1`, [names[5]])
  await signIn(phone, () => Utente.accedi(phone, names[5]!, PASSWORDS.ada, vlRuolo.Cliente))
  expect(await shown()).toBe(await nameIn('ENG'))
  // Changing the language while signed in must reach the lines already in the cart as well.
  await Utente.usaLingua(phone, 'ITA')
  expect(await shown()).toBe(await nameIn('ITA'))
})

test('a merchant who signs in leaves no cart of a guest behind', async () => {
  const { phone } = await openGuest()
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  await addToCarrello(phone, pizza, { Quantita: 1, options: [] })
  const left = async () =>
    (await cloud.sql.query('select 1 from "Carrello" where "IDUtente" = $1', [phone.idGuest])).rows.length
  // Makes sure that the guest's line is stored at all. Otherwise the zero at the end would prove
  // nothing.
  expect(await left()).toBe(1)
  await Utente.accedi(phone, 'gino', PASSWORDS.gino, vlRuolo.Esercente)
  // Called directly after accedi, without signIn around it, so this call itself has to remove the
  // guest's lines.
  await Carrello.prendiCarrello(phone, true)
  expect(await left()).toBe(0)
})

test('whoever hears nothing and adds the same again has it once', async () => {
  const link = await openSignedIn(cloud, names[3])
  const { phone } = link
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const { DO } = phone.sync!
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  const add = () => addToCarrello(phone, pizza, { Quantita: 1, options: [] })
  // Adds the product while the phone hears no answer from the cloud. The short timeout makes the
  // call fail quickly. Hearing and patience are restored afterwards, so the next call can succeed.
  const addInVain = async (): Promise<void> => {
    DO.commandTimeout = 100
    link.deaf = true
    await expect(add()).rejects.toThrow('timeout')
    link.deaf = false
    DO.commandTimeout = PATIENCE
  }
  await addInVain()
  // The repeated tap counts as the same one: the cart holds 1 piece, not 2.
  expect(await add()).toBeUndefined()
  const pieces = () => Array.from(phone.carrello!, ({ Quantita }) => Quantita)
  expect(pieces()).toEqual([1])
  // Once an addition has been answered, another tap is a new wish, and the quantity rises from 1
  // to 2.
  await add()
  expect(pieces()).toEqual([2])
  // The line is stored, but the cart can't be loaded after it.
  const load = Carrello.loadCollection.bind(Carrello)
  // Fails for the phone's session only. The cloud side runs in the same process and uses the same
  // class, so its calls must go through to the original, which was bound before the spy replaced
  // it.
  const lost = vi
    .spyOn(Carrello, 'loadCollection')
    .mockImplementation((session, ...query) =>
      session === phone ? Promise.reject(new Error('lost')) : load(session, ...query),
    )
  await expect(add()).rejects.toThrow('lost')
  lost.mockRestore()
  expect(await add()).toBeUndefined()
  // The failed call had already stored the third piece. The repetition only fetches the cart, so
  // the quantity is 3 and not 4.
  expect(pieces()).toEqual([3])

  // The next guest of the phone has a cart of his own.
  await addInVain()
  // The unanswered addition belongs to the customer. After he has left, the same tap must count as
  // a new one and not as his repetition.
  await signOut(phone)
  expect(await add()).toBeUndefined()
  expect(pieces()).toEqual([1])
})

test('after a failure of the database, the next tap adds the product', async () => {
  const { phone } = await openSignedIn(cloud, names[4])
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const [product] = await findProducts(cloud)
  const pizza = (await VProdotto.loadByKey(phone, { Codice: product!.Codice }))!
  const add = () => addToCarrello(phone, pizza, { Quantita: 1, options: [] })
  // Here the failure comes back as a refusal with a text to show, not as an exception.
  await cloud.sql.query('alter table "CategoriaProdotto" rename to "Gone"')
  try {
    expect((await add())?.text).toContain('errore')
  } finally {
    // Has to happen even when the check fails, because the tests after this one use the same
    // database.
    await cloud.sql.query('alter table "Gone" rename to "CategoriaProdotto"')
  }
  expect(await add()).toBeUndefined()
  // The failed attempt has stored nothing, and the next tap isn't mistaken for its repetition:
  // exactly one piece.
  expect(Array.from(phone.carrello!, ({ Quantita }) => Quantita)).toEqual([1])
})

test('a cart holds the products of one shop, which takes orders', async () => {
  const { phone } = await openSignedIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const load = async (Codice: string): Promise<VProdotto> => (await VProdotto.loadByKey(phone, { Codice }))!
  const [first] = await findProducts(cloud)
  // The ampersand in the name shows below that the refusal escapes it for HTML, as "&amp;".
  await cloud.sql.query(`update "Negozio" set "Nome" = 'Gino & figli' where "Codice" = $1`, [
    first!.IDNegozio,
  ])
  // Any active product of another shop will do, as long as it isn't an assembled one.
  const { rows } = await cloud.sql.query<{ Codice: string }>(
    'select "Codice" from "Prodotto" where "IDNegozio" <> $1 and "Attivo" and not "Assemblato" limit 1',
    [first!.IDNegozio],
  )
  const [pizza, other] = [await load(first!.Codice), await load(rows[0]!.Codice)]
  const one = { Quantita: 1, options: [] }
  await restoreCart(phone)

  expect(refusalOf(phone, pizza)).toBeUndefined()
  // The same product twice makes one line with quantity 2, and its total is twice the price: at
  // 6.50 it would be 13.
  for (const _ of [1, 2]) expect(await addToCarrello(phone, pizza, one)).toBeUndefined()
  expect(Array.from(phone.carrello!, ({ Quantita, Totale }) => [Quantita, Totale])).toEqual([
    [2, first!.Prezzo * 2],
  ])
  expect(refusalOf(phone, other)).toEqual({
    text: expect.stringContaining("Completa il tuo ordine da 'Gino &amp; figli'") as string,
    opensCart: true,
  })

  // Each case holds the statement that closes the shop, the reason expected in the refusal and the
  // statement that opens it again. Both statements get the shop's key as $1.
  for (const [close, reason, open] of [
    [
      `insert into "ChiusuraNegozio" ("Codice", "IDNegozio", "DataDal", "DataAl", "Attivo")
         values (gen_random_uuid(), $1, current_date - 1, current_date + 1, true)`,
      'Questo negozio è chiuso attualmente.<br>Potrai ordinare nuovamente dal giorno ',
      'delete from "ChiusuraNegozio" where "IDNegozio" = $1',
    ],
    [
      'update "Negozio" set "Attivo" = false where "Codice" = $1',
      'Questo negozio è chiuso attualmente.',
      'update "Negozio" set "Attivo" = true where "Codice" = $1',
    ],
  ] as const) {
    // Puts a line into the cart while the shop is still open, so that restoreCart has something to
    // remove once it is closed.
    await addToCarrello(phone, pizza, one)
    await cloud.sql.query(close, [first!.IDNegozio])
    const refusal = { text: expect.stringContaining(reason) as string }
    // Refused although the same product is already in the cart: the state of the shop is checked
    // at each addition.
    expect(await addToCarrello(phone, pizza, one)).toEqual(refusal)
    await restoreCart(phone)
    expect(phone.carrello!.length).toBe(0)
    // The cart is empty now, so the refusal comes from the closed shop and not from what the cart
    // holds.
    expect(await addToCarrello(phone, pizza, one)).toEqual(refusal)
    // Opens the shop again for the next case and for the addition after the loop.
    await cloud.sql.query(open, [first!.IDNegozio])
  }

  await addToCarrello(phone, pizza, one)
  // As if the shop had been deleted.
  await cloud.sql.query('update "Carrello" set "IDNegozio" = gen_random_uuid()')
  // Lines whose shop can't be found are dropped, as those of a closed shop are. The update before
  // has no condition and so touches the carts of all customers. A test added below this one would
  // have to start with new lines.
  await restoreCart(phone)
  expect(phone.carrello!.length).toBe(0)
})
