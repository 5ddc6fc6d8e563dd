// A customer who taps faster than the cloud can answer.

import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { FILLING } from '../../../../common/screens'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, findProducts, signIn } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import { InterruptedError, UnansweredSave } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { Carrello as Riga } from '../../../data/orders/cart/carrello'
import { Negozio } from '../../../data/shops/negozio'
import { loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { signOut } from '../../../session/identity'
import { Main } from '../../navigation/main'
import { Carrello } from './checkout'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => classes.register('Carrello', Carrello),
  })
})
afterAll(() => cloud.close())
afterEach(() => void vi.restoreAllMocks())

/** With ten of each product in the cart. */
async function openCheckout(products = 1): Promise<{
  phone: Session
  tap: (title: string, line?: number) => unknown
  shown: () => number | null | undefined
  /** What the server's log says. */
  log: string[]
}> {
  const { phone, cloud: application } = await signIn(cloud)
  const log: string[] = []
  application.logWriter = ({ message }) => void log.push(message)
  for (const { Codice } of (await findProducts(cloud)).slice(0, products))
    await addLine(phone, Codice, { Quantita: 10 })
  await loadCart(phone)
  newCheckout(phone)
  phone.createView('Carrello', {}).show()
  return {
    phone,
    log,
    tap: (title, line = 0) => {
      const elements: { title?: unknown; onClick?: () => unknown }[] = [...phone.eleMap.values()]
      const buttons = elements.filter((element) => element.title === title && element.onClick)
      return buttons.at(line - products)?.onClick?.()
    },
    shown: () => [...phone.carrello!][0]?.Quantita,
  }
}

/** A further cart of the phone, once it shows what the cloud knows. */
async function openLoaded(phone: Session): Promise<Carrello> {
  const checkout = phone.createView('Carrello', {}).show() as Carrello
  await expect.poll(() => checkout.page.content.className).not.toContain(FILLING)
  return checkout
}

async function stored(): Promise<number[]> {
  const { rows } = await cloud.sql.query('select "Quantita"::int from "Carrello" order by 1')
  return rows.map(({ Quantita }) => Quantita)
}

test('each tap on "+" counts, also while the checkout is being loaded', async () => {
  const { tap, shown, log } = await openCheckout()
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  for (let count = 1; count < 3; count++) tap('Uno in più')
  await expect.poll(shown).toBe(13)
  await expect.poll(stored).toEqual([13])
  expect(log).toEqual([])
  await cloud.sql.query('delete from "Carrello"')
})

test('taps on "+" of several lines all count, while the checkout is being loaded and while a line is being stored', async () => {
  const { tap } = await openCheckout(3)
  await vi.waitUntil(() => Boolean(tap('Uno in più', 0)), { interval: 1, timeout: PATIENCE })
  for (const line of [1, 0, 1, 2, 1]) tap('Uno in più', line)
  await expect.poll(stored).toEqual([11, 12, 13])
  for (const line of [0, 1, 2, 2, 1, 0, 2]) tap('Uno in più', line)
  await expect.poll(stored).toEqual([14, 14, 15])
  await cloud.sql.query('delete from "Carrello"')
})

test('each tap on "+" and "–" counts, whatever is being stored or loaded meanwhile', async () => {
  const { phone, tap, shown } = await openCheckout()
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  for (let count = 1; count <= 40; count++) {
    tap(count % 4 ? 'Uno in più' : 'Uno in meno')
    await phone.sleep(count % 7)
  }
  await expect.poll(stored).toEqual([31])
  await expect.poll(shown).toBe(31)
})

test('whoever goes on tapping "+" is held up by nothing while a slow cloud answers', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone, tap, log } = await openCheckout()
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  await expect.poll(stored).toEqual([11])
  vi.spyOn(Carrello.prototype, 'recalculate').mockImplementation(async function (this: Carrello) {
    await phone.sleep(2100)
    await this.refresh()
  })
  const covered = vi.spyOn(phone, 'popup')
  for (let count = 0; count < 25; count++) {
    tap('Uno in più')
    await phone.sleep(100)
  }
  await expect.poll(stored).toEqual([36])
  expect(covered).not.toHaveBeenCalled()
  expect(log).toEqual([])
})

test('a tap on "+" of a line that another phone has deleted brings the cart up to date, and is no failure', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone, tap, log } = await openCheckout(2)
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  await expect.poll(stored).toEqual([10, 11])
  await cloud.sql.query('delete from "Carrello" where "Quantita" = 11')
  for (const line of [0, 1]) tap('Uno in più', line)
  await expect.poll(stored).toEqual([11])
  await expect.poll(() => phone.carrello!.length).toBe(1)
  expect(log).toEqual([])
})

test('a tap on "+" whose answer a silent network has swallowed is done when that is back', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { tap } = await openCheckout()
  vi.spyOn(Riga.prototype, 'save').mockResolvedValueOnce(false)
  vi.spyOn(Riga.prototype, 'saveError').mockReturnValueOnce(new UnansweredSave('', async () => false))
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  await expect.poll(stored, { timeout: PATIENCE }).toEqual([11])
})

test('whoever goes back and opens the cart again at once goes on from what he has tapped', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone, tap, shown } = await openCheckout()
  await vi.waitUntil(() => Boolean(tap('Uno in più')), { interval: 1, timeout: PATIENCE })
  await expect.poll(stored).toEqual([11])
  vi.spyOn(Carrello.prototype, 'recalculate').mockImplementationOnce(() => phone.sleep(1000))
  tap('Uno in più')
  await expect.poll(stored).toEqual([12])
  tap('Uno in più')
  await openLoaded(phone)
  expect(shown()).toBe(13)
})

test('whoever opens the cart without a connection reads that, although a tap on "+" still waits for it', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone } = await openCheckout()
  let isBack = (): void => undefined
  const stored = phone.userTurns.run(() => new Promise<void>((resolve) => (isBack = resolve)))
  vi.spyOn(Negozio, 'loadByKey').mockRejectedValue(new InterruptedError('There is no connection'))
  phone.createView('Carrello', {}).show()
  const texts = (): unknown[] =>
    [...phone.eleMap.values()].map((element) => Reflect.get(element, 'innerText'))
  await expect.poll(texts).toContain('Connessione non disponibile...')
  isBack()
  await stored
})

test('whoever is signed out while a tap on "+" is stored doesn’t also read that his cart has changed', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone, tap } = await openCheckout()
  await openLoaded(phone)
  const heard = vi.spyOn(phone, 'popup').mockResolvedValue(1)
  let leaving: Promise<void> | undefined
  vi.spyOn(Riga.prototype, 'save').mockImplementationOnce(async () => {
    phone.isLoginOver = true
    leaving = signOut(phone)
    await cloud.sql.query('delete from "Carrello"')
    return false
  })
  await tap('Uno in più')
  expect(leaving).toBeDefined()
  await leaving
  expect(heard).not.toHaveBeenCalledWith(expect.objectContaining({ type: 'alert' }))
})

test('whoever takes so little that his coupon doesn’t count any more reads why', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone, tap } = await openCheckout()
  const heard = vi.spyOn(phone, 'popup').mockResolvedValue(1)
  await cloud.sql.query(`update "Coupon" set "SpesaMinima" = $1 where "CodeCoupon" = 'VENERDI'`, [
    [...phone.carrello!][0]!.Totale,
  ])
  phone.doDatiOrdine!.CodCoupon = 'venerdi'
  expect(await phone.doDatiOrdine!.applicaCoupon()).toMatchObject({ EsitoBool: true })
  await vi.waitUntil(() => Boolean(tap('Uno in meno')), { interval: 1, timeout: PATIENCE })
  const alert = { type: 'alert', message: expect.stringContaining('Spesa minima') }
  await expect.poll(() => heard.mock.calls).toContainEqual([expect.objectContaining(alert)])
})

test('whoever goes back while his cart is being changed, and opens it again, sees the change there, too', async () => {
  await cloud.sql.query('delete from "Carrello"')
  const { phone } = await openCheckout()
  const left = await openLoaded(phone)
  const open = await openLoaded(phone)
  const stack = { top: open, whenLeft: () => () => undefined }
  vi.spyOn(Main, 'of').mockReturnValue({ stack } as unknown as Main)
  await left.change(async () => {
    await cloud.sql.query('update "Carrello" set "Quantita" = 12')
  })
  expect([...open.righe].map(({ Quantita }) => Quantita)).toEqual([12])
})
