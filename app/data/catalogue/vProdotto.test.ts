// The catalogue as a phone reads it, and a product as a customer puts it together.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { Negozio } from '../shops/negozio'
import { VCategoriaOpzioni } from './opzione'
import { VProdotto } from './vProdotto'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('a product that is put together has a price and a text from what is chosen', async () => {
  const { phone } = await cloud.connect({ launcher })
  // Picks the variable product with the most option groups; the key settles ties, so each run
  // takes the same one.
  const { rows } = await cloud.sql.query<{ Codice: string }>(
    `select p."Codice" from "Prodotto" p join "CategoriaOpzione" g on g."IDProdotto" = p."Codice"
      where p."Tipo" = 'V' group by 1 order by count(*) desc, 1 limit 1`,
  )
  const product = (await VProdotto.loadByKey(phone, rows[0]!.Codice))!
  // Before anything is chosen, the total is the product's own price.
  expect([product.Quantita, product.Totale]).toEqual([1, product.Prezzo])
  // childLevel 1 brings the options along with their groups; collOpzioni is read below without
  // another load.
  const groups = await VCategoriaOpzioni.loadCollection(
    phone,
    { IDProdotto: product.Codice },
    { orderBy: 'Nome', childLevel: 1 },
  )
  // Set by afterLoad of the group's view.
  expect([...groups].map(({ QtaOpt }) => QtaOpt)).toEqual([...groups].map(() => 1))
  await product.loadOptSelected(groups)
  // Empties the selection, so that only the options added below count.
  product.collOptSelected.clear()
  const chosen = [...groups].map(({ Nome, collOpzioni }) => {
    // Skips free options, whose label and description would show no price.
    const option = [...collOpzioni].find(({ Prezzo }) => Prezzo)!
    option.DescCategoria = Nome
    option.Quantita = 2
    // The option still belongs to its group's collOpzioni, so the selection must not take it over.
    product.collOptSelected.add(option, { takeOwnership: false })
    return option
  })
  expect(chosen[0]!.NomePrezzo).toMatch(/ - €  \d+,\d\d$/)
  product.setPrzTotale()
  // Adds up whole cents to avoid rounding errors: an option at 2.50 taken twice gives 500, which
  // is 5 euros. The product's own price no longer counts for this type.
  const total = chosen.reduce((sum, { Prezzo }) => sum + Math.round(Prezzo! * 100) * 2, 0)
  expect(product.Totale).toBe(total / 100)
  expect(product.getDescOpzioni().split('<br>')).toHaveLength(chosen.length)
  expect(product.getDescOpzioni()).toContain(' (qt.2) - €')
  expect(product.getScelte()[0]).toEqual({ IDOpzione: chosen[0]!.Codice, Quantita: 2 })
})

test('categories come with the files of their icons, coupons only for the cloud with shop and customer', async () => {
  const link = await cloud.connect({ launcher })
  const shopOf = async (session: typeof link.phone): Promise<Negozio> => {
    const shop = (await Negozio.loadByKey(session, { Nome: 'Vesuvio' }))!
    // Loading coupons may fail for a phone; the error is swallowed so that the test can check that
    // none arrived.
    await Promise.all([shop.collCatProdotto.load(), shop.collCoupon.load().catch(() => undefined)])
    return shop
  }
  const shop = await shopOf(link.phone)
  const categories = [...shop.collCatProdotto]
  expect(categories.length).toBeGreaterThan(1)
  // The file name must be missing exactly where the category has no icon.
  for (const { Filename, IDIcona } of categories) expect(Filename === null).toBe(IDIcona === null)
  expect(shop.collCoupon.length).toBe(0)
})
