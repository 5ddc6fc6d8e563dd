// A customer who taps faster than the cloud can answer.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, findProducts, signIn } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import type { Session } from '../../../../runtime'
import { loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { Carrello } from './checkout'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => classes.register('Carrello', Carrello),
  })
})
afterAll(() => cloud.close())

/** With ten of one product in the cart. */
async function openCheckout(): Promise<{
  phone: Session
  tap: (title: string) => unknown
  shown: () => number | null | undefined
}> {
  const { phone } = await signIn(cloud)
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 10 })
  await loadCart(phone)
  newCheckout(phone)
  phone.createView('Carrello', {}).show()
  return {
    phone,
    tap: (title) => {
      const elements: { title?: unknown; onClick?: () => unknown }[] = [...phone.eleMap.values()]
      return elements.findLast((element) => element.title === title)?.onClick?.()
    },
    shown: () => [...phone.carrello!][0]?.Quantita,
  }
}

test('each tap on "+" counts, also while the checkout is being loaded', async () => {
  const { tap, shown } = await openCheckout()
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  for (let count = 1; count < 3; count++) tap('Uno in più')
  await expect.poll(shown).toBe(13)
  const stored = async () => (await cloud.sql.query('select "Quantita"::int from "Carrello"')).rows
  await expect.poll(stored).toEqual([{ Quantita: 13 }])
  await cloud.sql.query('delete from "Carrello"')
})

test('each tap on "+" and "–" counts, whatever is being stored or loaded meanwhile', async () => {
  const { phone, tap, shown } = await openCheckout()
  // While the checkout still loads, taps are ignored.
  await vi.waitFor(async () => {
    await tap('Uno in più')
    expect(shown()).toBeGreaterThan(10)
  }, PATIENCE)
  const before = shown()!
  const taps: unknown[] = []
  for (let count = 1; count <= 40; count++) {
    taps.push(tap(count % 4 ? 'Uno in più' : 'Uno in meno'))
    await phone.sleep(count % 7)
  }
  await Promise.all(taps)
  expect(shown()).toBe(before + 20)
  const { rows } = await cloud.sql.query('select "Quantita"::int from "Carrello"')
  expect(rows).toEqual([{ Quantita: before + 20 }])
})
