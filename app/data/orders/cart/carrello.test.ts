// What the cloud takes into a cart from somebody who doesn't use the app's screens.

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, findProducts, newLine, signIn, TOWN_LAUNCHER } from '../../../../test/support/customers'
import { addTowns, SECOND } from '../../../../test/support/moreTowns'
import { isTooMuch } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { vlTipoCarrello } from '../../../valueLists/app'
import { readOrderChoices } from '../checkout/orderRequest'
import { Utente } from '../../accounts/utente'
import { Ordine } from '../ordine'
import { OrdineNegozio } from '../ordineNegozio'
import { Carrello } from './carrello'

/**
 * Each test signs in anew and puts its session into `phone`, so no test depends on the session of
 * the one before. What a test changes in tables other than "Carrello" stays for those after it.
 */
let cloud: AppCloud
let phone: Session
let product: string
let other: string

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  ;[product, other] = (await findProducts(cloud)).map(({ Codice }) => Codice) as [string, string]
  // The second town supplies goods that a customer of the first one must not get.
  await addTowns(cloud.sql, [SECOND])
})
afterAll(() => cloud.close())
// Tests count lines and pieces, so each has to begin with empty carts.
beforeEach(() => cloud.sql.query('truncate "Carrello"'))

/**
 * Gives the first column of the result. Rows come as arrays, so a query needs no alias for what it
 * selects.
 */
async function column(text: string, ...values: unknown[]): Promise<string[]> {
  return (await cloud.sql.query({ text, values, rowMode: 'array' })).rows.map(([first]: string[]) => first!)
}

const OFFERED = 'Il prodotto non è più disponibile'

// The key is the column of the product that leads to the row to change: its own, its category's or
// its shop's. Without words of its own, a case expects the message for goods that aren't offered.
test.each<[table: string, change: string, key: string, words?: string]>([
  ['Prodotto', '"Attivo" = false', 'p."Codice"'],
  ['Prodotto', '"Whatsapp" = true', 'p."Codice"'],
  ['CategoriaProdotto', '"Attivo" = false', 'p."IDCategoriaProdotto"'],
  ['Negozio', '"Attivo" = false', 'p."IDNegozio"', 'Questo negozio è chiuso attualmente.'],
])('nothing is sold of a %s with %s', async (table, change, key, words = OFFERED) => {
  ;({ phone } = await signIn(cloud))
  // This first one must succeed. It shows that the product could be sold, so the later refusal
  // comes from the change.
  await addLine(phone, product)
  await cloud.sql.query(
    `update "${table}" set ${change} where "Codice" = (select ${key} from "Prodotto" p where "Codice" = $1)`,
    [product],
  )
  await expect(addLine(phone, product)).rejects.toThrow(words)
  // Turns the last word of the change round, so '"Attivo" = false' becomes '"Attivo" = true'.
  // Without a condition the update reaches each row of the table, not just the one changed above.
  await cloud.sql.query(
    `update "${table}" set ${change.replace(/(true|false)$/, (is) => String(is !== 'true'))}`,
  )
})

test('only goods of the own town, with their own options, in whole pieces', async () => {
  ;({ phone } = await signIn(cloud))
  // Goods without options are taken here, so that missing choices can't be the reason for the
  // refusal.
  const [foreign] = await column(
    `select p."Codice" from "Prodotto" p join "Negozio" n on n."Codice" = p."IDNegozio" where "IDApp" = $1 and not "Assemblato"`,
    SECOND.tenant,
  )
  await expect(addLine(phone, foreign!)).rejects.toThrow(OFFERED)
  // The cloud takes 1 to 9999 pieces. These are the values just outside that range, and a negative
  // one.
  for (const Quantita of [0, -1, 10_000])
    await expect(addLine(phone, product, { Quantita })).rejects.toThrow('quantità')

  // One option from each group of the product, which makes a complete choice with nothing chosen
  // twice.
  const options = (of: string) =>
    column(
      `select min(o."Codice"::text) from "Opzione" o join "CategoriaOpzione" g on g."Codice" = o."IDCategoriaOpzione"
        where g."IDProdotto" = $1 group by g."Codice"`,
      of,
    )
  // The join gives a row for each group of options, so the product with the most groups comes
  // first. The key breaks ties, which keeps the pick the same in each run.
  const [composed, foreignGoods] = await column(
    `select p."Codice" from "Prodotto" p join "CategoriaOpzione" g on g."IDProdotto" = p."Codice" join "Negozio" n on n."Codice" = p."IDNegozio"
      where p."Attivo" and p."Tipo" = 'V' and "IDApp" = 'vyk001' group by 1 order by count(*) desc, 1 limit 2`,
  )
  const [own, others] = [await options(composed!), await options(foreignGoods!)]
  const line = (keys: readonly string[], Quantita = 1) =>
    addLine(phone, composed!, { Scelte: keys.map((IDOpzione) => ({ IDOpzione, Quantita })) })
  expect(await line(own)).toMatchObject({ Quantita: 1 })
  // Options of another product alone, the right ones mixed with those, and the right ones with the
  // first sent twice.
  for (const keys of [others, [...own, ...others], [...own, own[0]!]])
    await expect(line(keys)).rejects.toThrow('inatteso')
  await expect(line(own, -1)).rejects.toThrow('inatteso')
})

test('a product isn’t sold without the options that make its price, whatever the customer’s language lacks', async () => {
  ;({ phone } = await signIn(cloud))
  // Takes the Italian names from the mandatory groups of such products. The statement may return
  // several keys, of which the first is used.
  const [pizza] = await column(
    `delete from "CategoriaOpzioniLingua" t using "CategoriaOpzione" g, "Prodotto" p, "Negozio" n
      where g."Codice" = t."IDCategoriaOpzioni" and g."Obbligatorio" and t."IDLingua" = 'ITA'
        and p."Codice" = g."IDProdotto" and p."Tipo" = 'V' and n."Codice" = p."IDNegozio" and "IDApp" = 'vyk001'
      returning p."Codice"`,
  )
  await expect(addLine(phone, pizza!)).rejects.toThrow('non sono tradotte')
  // How he wants it costs nothing, so he may leave that out.
  await cloud.sql.query(
    `update "Opzione" o set "Prezzo" = 0 from "CategoriaOpzione" g
      where g."Codice" = o."IDCategoriaOpzione" and g."Obbligatorio" and g."IDProdotto" = $1`,
    [pizza],
  )
  // The same line as before, still without choices. Only the prices of the mandatory options have
  // changed, to 0.
  await expect(addLine(phone, pizza!)).resolves.toBeTruthy()
  // The box can't be left out, even when only its own name is missing.
  await cloud.sql.query(
    `with box as (update "Opzione" set "Fisso" = true, "Prezzo" = 5 where "Codice" = (select max(o."Codice"::text)::uuid
       from "Opzione" o join "CategoriaOpzione" g on g."Codice" = o."IDCategoriaOpzione" where g."IDProdotto" = $1)
       returning "Codice", "IDCategoriaOpzione"),
     free as (update "CategoriaOpzione" set "Obbligatorio" = false where "IDProdotto" = $1),
     named as (update "CategoriaOpzioniLingua" set "IDLingua" = 'ITA'
       where "IDCategoriaOpzioni" = (select "IDCategoriaOpzione" from box) and "IDLingua" = 'ENG')
     delete from "OpzioneLingua" where "IDOpzione" = (select "Codice" from box) and "IDLingua" = 'ITA'`,
    [pizza],
  )
  // By now no group of the product is mandatory, and the group of the box has an Italian name
  // again, its former English one. What is left to refuse is the fixed option, which costs 5 and
  // has lost its own Italian name.
  await expect(addLine(phone, pizza!)).rejects.toThrow('non sono tradotte')
})

test('nothing can be reserved where the town has switched that off', async () => {
  const [cake] = await column(
    `select p."Codice" from "Prodotto" p join "Negozio" n on n."Codice" = p."IDNegozio" where "Tipo" = 'P' and "IDApp" = 'vyk001' limit 1`,
  )
  await cloud.sql.query('update "App" set "MdlPrenotazione" = false')
  ;({ phone } = await signIn(cloud))
  // The customer signs in after each change of the switch, so that his session begins with its
  // present value.
  await expect(addLine(phone, cake!)).rejects.toThrow(OFFERED)
  await cloud.sql.query('update "App" set "MdlPrenotazione" = true')
  ;({ phone } = await signIn(cloud))
  // The line is still refused, but for another reason: it now gets as far as the check of the
  // mandatory options, and none were sent.
  await expect(addLine(phone, cake!)).rejects.toThrow('opzioni obbligatorie')
})

test('where customers read a document and write what they want, the product’s own price counts', async () => {
  ;({ phone } = await signIn(cloud))
  const [pizza] = await column(
    `update "Prodotto" set "Prezzo" = 7 where "Codice" = (select g."IDProdotto" from "CategoriaOpzione" g
       join "Prodotto" p on p."Codice" = g."IDProdotto" join "Negozio" n on n."Codice" = p."IDNegozio"
       where "Obbligatorio" and "Tipo" = 'V' and "IDApp" = 'vyk001' order by 1 limit 1) returning "Codice"`,
  )
  await cloud.sql.query(`update "ProdottoLingua" set "FilePdf" = 'menu.pdf' where "IDProdotto" = $1`, [pizza])
  // Pages from before that still send an option that was always chosen.
  const Scelte = [{ IDOpzione: crypto.randomUUID(), Quantita: 1 }]
  // An unknown option would otherwise be refused. Here both lines get the product's 7 and the
  // customer's text in place of a description of options.
  for (const sent of [[], Scelte]) {
    const line = await addLine(phone, pizza!, { Scelte: sent, TestoBundle: 'La numero 12' })
    expect(line).toMatchObject({ Prezzo: 7, DescOpzioni: 'La numero 12' })
  }
})

test('a line that another phone of the customer has removed can’t be changed any more', async () => {
  ;({ phone } = await signIn(cloud))
  const line = await addLine(phone, product)
  await cloud.sql.query('truncate "Carrello"')
  line.Quantita = 5
  expect(await line.save()).toBe(false)
})

test('whoever changes the pieces twice at once pays for all that he orders', async () => {
  ;({ phone } = await signIn(cloud))
  const { Prezzo } = await addLine(phone, product, { Quantita: 50 })
  // Two separate copies of the same stored line, as two phones would have them.
  const [changes, others] = [
    await Carrello.loadCollection(phone, {}),
    await Carrello.loadCollection(phone, {}),
  ]
  const [[fewer], [asBefore]] = [[...changes], [...others]]
  fewer!.Quantita = 2
  // The cloud reads both before it stores the first, so it finds nothing to change in the total of the second.
  asBefore!.setOriginalValue('Quantita', 7)
  // With 7 as its original value, the 50 of the second copy counts as a change and is sent. Saved
  // together, the first stores 2 pieces with their total. The second then stores 50 pieces, but
  // leaves out the total, which equals the one it has read.
  changes.add(asBefore!, { takeOwnership: true })
  expect(await changes.save()).toBe(true)
  expect(await column('select "Quantita"::int from "Carrello"')).toEqual([50])
  // The stored total may belong to 2 pieces, so the sum has to come from price and quantity.
  const { SubTotale } = await Ordine.calcolaTotali(phone, readOrderChoices({}))
  expect(SubTotale).toBe(50 * Prezzo!)
})

test('a cart takes no more lines than people need, and the pieces of a full one still change', async () => {
  ;({ phone } = await signIn(cloud))
  const { Codice } = await addLine(phone, product)
  // Makes 99 copies, numbered 2 to 100, which fill the cart to its 100 lines. Each has a
  // description of options, so pieces added later go to the original, the one line without any.
  await cloud.sql.query(
    `insert into "Carrello" select (jsonb_populate_record(c, jsonb_build_object('Codice', gen_random_uuid(), 'DescOpzioni', n))).*
       from "Carrello" c, generate_series(2, 100) n where "Codice" = $1`,
    [Codice],
  )
  await expect(addLine(phone, other)).rejects.toThrow('Il carrello è pieno')
  // The same product goes to its known line, 1 + 1 = 2 pieces. No line is added, so the limit
  // doesn't matter.
  await addLine(phone, product)
  expect(await column('select "Quantita"::int from "Carrello" where "Codice" = $1', Codice)).toEqual([2])
  expect(await column('select count(*)::int from "Carrello"')).toEqual([100])
})

test('a line that the cloud could not take because the database has failed can be saved again', async () => {
  ;({ phone } = await signIn(cloud))
  const line = newLine(phone, product)
  // Without this table the cloud can't read the product's texts while it fills the new line.
  await cloud.sql.query('alter table "ProdottoLingua" rename to "Altro"')
  const isStored = await line
    .save()
    .finally(() => cloud.sql.query('alter table "Altro" rename to "ProdottoLingua"'))
  // The entries are evaluated in order, so the errors are read after the second save. That shows
  // that nothing remains of the first failure.
  expect([isStored, await line.save(), line.getDocErrors()]).toEqual([false, true, ''])
})

test('nobody fills the disk with what the cloud keeps to answer a save once more', async () => {
  ;({ phone } = await signIn(cloud))
  // What the other tests have saved would decide how much room is left at the end.
  await cloud.sql.query('truncate z_limit')
  const TestoBundle = 'x'.repeat(900_000)
  let saves = 0
  // Counts the saves up to the first refusal. The bound of 100 ends the loop if there is none.
  for (; saves < 100; saves++) if (!(await addLine(phone, product, { TestoBundle }).catch(() => null))) break
  expect(saves).toBeLessThan(30)
  // A small line still finds room after a big one was refused.
  await expect(addLine(phone, product)).resolves.toBeTruthy()
})

test('guests who save without end keep nobody of their network from filling a cart that he has begun', async () => {
  ;({ phone } = await signIn(cloud))
  await cloud.sql.query('truncate z_limit')
  const text = { TestoBundle: 'x'.repeat(900_000) }
  // Connects a guest with a new key and gives a function that makes lines for his cart. Calling
  // that again stays with the same guest.
  const joinGuest = async () => {
    const IDUtente = crypto.randomUUID()
    const { phone: guest } = await cloud.connect({ launcher: TOWN_LAUNCHER, guest: IDUtente })
    guest.utente = phone.utente
    return (more = {}): Carrello =>
      newLine(guest, product, { Tipo: vlTipoCarrello.Ospite, IDUtente, ...more })
  }
  // He begins his cart before the others use up the room, which is what the end of the test
  // depends on.
  const modest = await joinGuest()
  expect(await modest().save()).toBe(true)
  // Each of them has a limit of his own, too.
  const saves = [0]
  // The last entry of `saves` counts for the present guest. Once he is refused, the next guest
  // takes over with a count of 0. A guest who is refused at his first save ends the loop, as then
  // the limit is no longer his own.
  for (let line = await joinGuest(); saves.at(-1)! < 10 && saves.length < 20;) {
    if (await line(text).save()) saves[saves.length - 1]! += 1
    else if (saves.at(-1) === 0) break
    else [line] = [await joinGuest(), saves.push(0)]
  }
  expect(saves.at(-1)).toBe(0)
  // The limit leaves some room again as time goes by.
  let late: Carrello
  do late = (await joinGuest())()
  while (await late.save())
  // The refusal must come from the limit, not from some other failure.
  expect(isTooMuch(late.saveError())).toBe(true)
  expect(await modest().save()).toBe(true)
  await expect(addLine(phone, product, text)).resolves.toBeTruthy()
})

const NO_ORDER = '00000000-0000-0000-0000-00000000000A'
/**
 * Both locks last until the transaction ends. This one is taken on a number made from a text, so
 * it needs no row to exist.
 */
const BY_NAME = 'select pg_advisory_xact_lock(hashtextextended($1, 0))'
const BY_ROW = 'select from "Utente" where "Codice" = $1 for update'

// The text for a lock has to be the very one that the cloud uses, such as the one in `lockCart`.
// With another, the phones wouldn't wait.
test.each<
  [
    what: string,
    user: string,
    lock: string,
    of: (user: string) => string,
    change: (phone: Session) => Promise<unknown>,
  ]
>([
  ['fill the cart', 'ada', BY_NAME, (user) => `carrello di ${user}`, (phone) => addLine(phone, product)],
  ['change the language', 'ada', BY_ROW, (user) => user, (phone) => Utente.usaLingua(phone, 'ENG')],
  [
    'answer an order',
    'gino',
    BY_NAME,
    () => `parte ${NO_ORDER}`,
    // There is no such order, which the merchant only hears when it is his turn.
    (phone) => OrdineNegozio.cambiaStato(phone, NO_ORDER, '', '').catch(() => false),
  ],
])('phones of one user that %s at once leave the database to others', async (_, user, lock, of, change) => {
  const phones = await Promise.all([1, 2, 3, 4].map(() => signIn(cloud, user)))
  // The test holds the lock itself, so that each change has to wait until the commit below.
  await cloud.sql.query('begin')
  await cloud.sql.query(lock, [of(phones[0]!.phone.utente!.Codice!)])
  // Not awaited here: the changes can't end before the commit, which comes later.
  const changed = phones.map(({ phone }) => change(phone))
  // Counts the connections to this database that wait for a lock. The query selects no columns, as
  // the number of rows is enough.
  const waiting = async (): Promise<number | null> =>
    (
      await cloud.sql.query(
        `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`,
      )
    ).rowCount
  await expect.poll(waiting).toBeGreaterThanOrEqual(2)
  // The cloud has had time for the others, too.
  for (const { phone } of phones) await Utente.loadCollection(phone, {})
  const atLast = await waiting()
  await cloud.sql.query('commit')
  await Promise.all(changed)
  // Two of the four changes wait in the database. The other two hold no waiting connection there,
  // which leaves room for the loads above. The number is taken before the commit, while the lock
  // is still held.
  expect(atLast).toBe(2)
})
