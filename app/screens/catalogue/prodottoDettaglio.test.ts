// What lists and a product's page say of its price before anything is chosen.

import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { Collection } from '../../../runtime'
import { register } from '../../app'
import { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import { VCategoriaOpzioni } from '../../data/catalogue/opzione'
import { VProdotto } from '../../data/catalogue/vProdotto'
import { Negozio } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'
import type { ProdottiList } from './prodottiList'
import type { ProdottoDettaglio } from './prodottoDettaglio'

/**
 * Both tests share one session, build actual screens in it and read the price texts from the
 * elements. Spies take the place of the data loaders, so each test decides which records the
 * screens receive. The classes have to be loaded before the first createView, which finds a screen
 * by its name.
 */
const { session } = openSession({ register })
await session.application.classes.loadAll()

test('a product whose price comes from its options does not seem to cost nothing', () => {
  // There is no database from which the page could load the options.
  vi.spyOn(VCategoriaOpzioni, 'loadCollection').mockResolvedValue(new Collection(session, VCategoriaOpzioni))
  // Nothing is awaited between show() and the reading, so the result is what onLoad has drawn
  // before its first await. A hidden price box comes back as undefined, which keeps it apart from
  // an empty text.
  const priceOf = (columns: Partial<VProdotto>): unknown => {
    const objPro = new VProdotto(session, { MostraPrezzo: true, ...columns })
    const { page } = session.createView('ProdottoDettaglio', { objPro }).show() as ProdottoDettaglio
    const { cntPrezzo } = page.content
    return cntPrezzo.visible ? cntPrezzo.txtPrezzo.innerText : undefined
  }
  // The first and the last product both come to a total of 0. Only Assemblato separates the hidden
  // price from '€ 0,00'.
  expect(priceOf({ Assemblato: true, Prezzo: null })).toBeUndefined()
  expect(priceOf({ Assemblato: true, Prezzo: 9.9 })).toBe('€ 9,90')
  expect(priceOf({ Prezzo: 0 })).toBe('€ 0,00')
})

test('nor does it in the list of products', async () => {
  const prodotti = new Collection<VProdotto>(session, VProdotto)
  for (const columns of [{ Assemblato: true, Prezzo: 0 }, { Assemblato: true, Prezzo: 5 }, { Prezzo: 0 }])
    prodotti.add(new VProdotto(session, { MostraPrezzo: true, Tipo: 'V', ...columns }))
  vi.spyOn(Appl, 'getCollProdotti').mockResolvedValue(prodotti)
  vi.spyOn(Negozio, 'stato').mockResolvedValue({} as never)
  const options = { objNeg: new Negozio(session), objCat: new VCategoriaProdotto(session) }
  const warn = vi.spyOn(session.dttobj, 'addWarning')
  const { lstProdotti } = (session.createView('ProdottiList', options).show() as ProdottiList).page.content
  type Row = typeof lstProdotti.tplProdotto
  // Rows without a picture container are dropped, since the list may hold other elements than
  // products. A hidden price yields false because && stops there.
  const shown = (): unknown[] =>
    (lstProdotti.elements ?? [])
      .filter((row): row is Row => 'cntImgProdotto' in row)
      .map(({ label: { lblPrezzoProdotto: price } }) => price.visible && price.innerText)
  // The list fills after several awaited answers, hence the polling. The expected values stand in
  // the order in which the products were added.
  await expect.poll(shown).toEqual([false, 'da € 5,00', '€ 0,00'])
  // All that can be tapped was ready before the first answer.
  expect(warn).not.toHaveBeenCalled()
})
