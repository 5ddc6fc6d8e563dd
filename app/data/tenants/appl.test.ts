// What the shop screens ask of the cloud, against what the database says.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { TENANT } from '../../served/town/tenant'
import type { Session } from '../../../runtime'
import { Utente } from '../accounts/utente'
import { Appl } from './appl'
import type { ShopFilter } from './appl'

/**
 * Runs the shop queries of `Appl` from a phone session and compares their answers with the rows
 * that plain SQL reads from the same database. The town is installed once for all the tests, while
 * each test connects anew and puts its session in `phone`, which the helper `languages` reads too.
 * Some tests change rows and don't restore them. So their order matters: once the map test has
 * run, Vesuvio has no active product.
 */
let cloud: AppCloud
let phone: Session

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

/**
 * Rows come as arrays, so the first selected column is taken whatever its name is. The values
 * aren't converted to strings.
 */
async function column(text: string, values: unknown[] = []): Promise<string[]> {
  return (await cloud.sql.query({ text, values, rowMode: 'array' })).rows.map(([first]: string[]) => first!)
}

/**
 * Keeps the order of the shops, so a comparison of two such lists also checks how they are sorted.
 */
const names = (shops: Iterable<{ Nome: string | null }>): string[] => Array.from(shops, ({ Nome }) => Nome!)

test('a shop is found by its name, its tags and by what it sells in the reader’s language', async () => {
  ;({ phone } = await cloud.connect({ launcher }))
  const search = async (text: string | null, language = 'ITA') =>
    names(await Appl.getCollNegozi(phone, TENANT, text, language))
  // `getCollNegozi` gives only shops that sell something, so this holds as long as each active
  // shop of the town does. Both sides are sorted here, because the database and JavaScript may
  // order names differently.
  const all = await column('select "Nome" from "Negozio" where "Attivo" order by 1')
  expect((await search(null)).toSorted()).toEqual(all.toSorted())
  expect(await search('VESUV')).toContain('Vesuvio')
  // Picks a product whose English name is part of no Italian product name. Otherwise the search in
  // Italian below could find the shop through another product.
  const [product] = (
    await cloud.sql.query<{ name: string; shop: string }>(
      `select t."Nome" name, n."Nome" shop from "ProdottoLingua" t
         join "Prodotto" p on p."Codice" = t."IDProdotto" join "Negozio" n on n."Codice" = p."IDNegozio"
        where t."IDLingua" = 'ENG' and p."Attivo" and n."Attivo" and not exists
          (select from "ProdottoLingua" o where o."IDLingua" = 'ITA' and o."Nome" ilike '%' || t."Nome" || '%') limit 1`,
    )
  ).rows
  expect(await search(product!.name, 'ENG')).toContain(product!.shop)
  expect(await search(product!.name)).not.toContain(product!.shop)
  // The quote must arrive as part of the text sought, and not end a string in the SQL.
  expect(await search("'; drop table x --")).toEqual([])
  const sellers = await search('Tiramisù')
  expect(sellers).toContain('Da Gino')
  // A missing accent, or an apostrophe typed in its place, must give the same shops in the same
  // order.
  for (const typed of ['tiramisu', "TIRAMISU'"]) expect(await search(typed)).toEqual(sellers)
})

test('pages of a search follow one another, each shop once', async () => {
  ;({ phone } = await cloud.connect({ launcher }))
  const whole = names(await Appl.getCollNegozi(phone, TENANT, null, 'ITA'))
  const pages: string[] = []
  // With 45 shops the offsets would be 0, 20 and 40, and the last page would hold five.
  for (let offset = 0; offset < whole.length; offset += 20)
    pages.push(...names(await Appl.getCollNegoziNew(phone, 20, offset, TENANT, '', 'ITA')))
  expect(pages).toEqual(whole)
  // A maximum of 0 means an empty page, whereas null means no limit.
  expect((await Appl.getCollNegoziNew(phone, 0, 0, TENANT, '', 'ITA')).length).toBe(0)
  const [category] = await Appl.getCollCatNeg(phone, TENANT, 'ITA')
  const found = await Appl.getCollNegoziNew(phone, null, null, TENANT, '', 'ITA', category!.Codice)
  // An empty result fails here as well, since its set would lack the category.
  expect(new Set(Array.from(found, ({ IDCategoria }) => IDCategoria))).toEqual(new Set([category!.Codice]))
})

// The three filters take the three ways through `findShops`: the plain list, the search by text,
// and the circle, whose pages are cut in memory.
test.each([{}, { testo: 'a' }, { cerchio: { Lat: 44.5, Lng: 10.5, Raggio: 100_000 } }])(
  'a list comes page by page, and the cloud looks for a name in all of it: %o',
  async (filter) => {
    ;({ phone } = await cloud.connect({ launcher }))
    const list = async (more: ShopFilter) => names(await Appl.elencoNegozi(phone, { ...filter, ...more }))
    const whole = await list({})
    // With 31 shops or more, pages of seven need at least five rounds.
    expect(whole.length).toBeGreaterThan(30)
    const pages: string[] = []
    for (let numOffset = 0; numOffset < whole.length; numOffset += 7)
      pages.push(...(await list({ maxResults: 7, numOffset })))
    expect(pages).toEqual(whole)
    // The last shop can't be on the first page of seven. Finding it by name shows that the name is
    // compared before the page is cut.
    const last = whole.at(-1)!
    expect(await list({ nome: last.toUpperCase(), maxResults: 7 })).toContain(last)
    // In `nome` a "%" is an ordinary character. As a wildcard it would find all shops.
    expect(await list({ nome: '%' })).toEqual([])
  },
)

test('a point on the map finds the shops around it, also those that sell nothing', async () => {
  ;({ phone } = await cloud.connect({ launcher }))
  // The shop itself stays active and only its products are switched off. That is the case in which
  // the two searches below must differ.
  await cloud.sql.query(
    `update "Prodotto" set "Attivo" = false where "IDNegozio" = (select "Codice" from "Negozio" where "Nome" = 'Vesuvio')`,
  )
  const centre = { Lat: 44.5, Lng: 10.5 }
  const near = async (Raggio: number) =>
    names(await Appl.loadNegoziSub(phone, TENANT, 'vesuvio', 'ITA', { ...centre, Raggio }))
  expect([await near(100_000), await near(0)]).toEqual([['Vesuvio'], []])
  expect(names(await Appl.getCollNegozi(phone, TENANT, 'vesuvio', 'ITA'))).not.toContain('Vesuvio')
})

test('a shop lists the categories in which it sells something, and their products page by page', async () => {
  ;({ phone } = await cloud.connect({ launcher }))
  const [shop] = await column(
    `select "IDNegozio" from "Prodotto" where "Attivo" group by 1 order by count(*) desc, 1 limit 1`,
  )
  const categories = await Appl.getCollCatProd(phone, String(shop), 'ENG', true, true)
  const products: string[] = []
  for (const { Codice, IDLingua } of categories) {
    expect(IDLingua).toBe('ENG')
    // Eight pages of five reach 40 products in a category. A larger category would make the
    // comparison with `expected` fail.
    for (const offset of [0, 5, 10, 15, 20, 25, 30, 35])
      for (const product of await Appl.getCollProdotti(phone, Codice!, 'ENG', 5, offset, null, true, true)) {
        expect([product.Quantita, product.Totale]).toEqual([1, product.Prezzo])
        // `expected` is compared just as the database gives it, so only this side is put in lower
        // case.
        products.push(product.Codice!.toLowerCase())
      }
  }
  const expected = await column(
    `select p."Codice" from "Prodotto" p join "CategoriaProdotto" c on c."Codice" = p."IDCategoriaProdotto"
      where p."IDNegozio" = $1 and p."Attivo" and c."Attivo"`,
    [shop],
  )
  // Lists are compared and not sets, so a product that came on two pages would be noticed.
  expect(products.toSorted()).toEqual(expected.toSorted())
  expect(new Set(await languages())).toEqual(new Set(['Italiano', 'English']))
  expect((await Appl.getCollProdotti(phone, '', 'ENG', null, null, null, true, true)).length).toBe(0)
})

test('whoever finds no text of the town in his language reads it once he has chosen another one', async () => {
  ;({ phone } = await cloud.connect({ launcher, language: 'ENG' }))
  await cloud.sql.query(`delete from "AppTesto" where "IDLingua" = 'ENG'`)
  const [town] = await Appl.loadCollection(phone, {})
  // Replaces the user of the session, so that the text is sought in English, where none is left.
  phone.utente = new Utente(phone, { IDLinguaApp: 'ENG' })
  const title = async () => (await town!.getAppTesto()).Titolo1
  expect(await title()).toBeNull()
  // The same `town` object is asked again, so its text has to follow the user's present language
  // and not the earlier answer.
  phone.utente.IDLinguaApp = await Utente.usaLingua(phone, 'ITA')
  expect(await title()).toBe('Chi siamo')
})

async function languages(): Promise<unknown[]> {
  return Array.from(await Appl.getCollLingua(phone, TENANT), ({ Descrizione }) => Descrizione)
}
