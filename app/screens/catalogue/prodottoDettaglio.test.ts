// What a product's page says of its price before anything is chosen.

import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { register } from '../../app'
import { VProdotto } from '../../data/catalogue/vProdotto'
import type { ProdottoDettaglio } from './prodottoDettaglio'

const { session } = openSession({ register })
await session.application.classes.loadAll()

test('a product whose price comes from its options does not seem to cost nothing', () => {
  const priceOf = (columns: Partial<VProdotto>): unknown => {
    const objPro = new VProdotto(session, { MostraPrezzo: true, ...columns })
    const { page } = session.createView('ProdottoDettaglio', { objPro }).show() as ProdottoDettaglio
    const { cntPrezzo } = page.content
    return cntPrezzo.visible ? cntPrezzo.txtPrezzo.innerText : undefined
  }
  expect(priceOf({ Assemblato: true, Prezzo: null })).toBeUndefined()
  expect(priceOf({ Assemblato: true, Prezzo: 9.9 })).toBe('€ 9,90')
  expect(priceOf({ Prezzo: 0 })).toBe('€ 0,00')
})
