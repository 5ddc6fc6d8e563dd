// The earlier ways through the checkout, on the phone of a customer of the invented town.

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, findProducts, signIn, TOWN_LAUNCHER } from '../../../../test/support/customers'
import type { Session } from '../../../../runtime'
import type { StripeHandler } from '../../../../runtime/view/widgets/stripe'
import { inTown } from '../../../library/dates'
import { loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { vlTipoConsegna } from '../../../valueLists/app'
import { Ordine } from '../../../data/orders/ordine'
import { Negozio } from '../../../data/shops/negozio'
import { Appl } from '../../../data/tenants/appl'
import {
  checkDistance,
  pagaCarrelloOLD,
  setPopupCreditCard,
  showPopFasciaOraria,
  showPopModPagamento,
  showPopTipoConsegna,
} from './older'

let cloud: AppCloud
let phone: Session
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())
beforeEach(async () => {
  ;({ phone } = await signIn(cloud))
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
})

test('what is chosen on the sheets makes an order', async () => {
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 5 })
  await loadCart(phone)
  newCheckout(phone)
  const dati = phone.doDatiOrdine!
  dati.DoNegozio = await Negozio.loadByKey(phone, { Codice: product!.IDNegozio })
  dati.DataConsegna = inTown().add(1, 'day').startOf('day').toDate()
  const popup = vi.spyOn(phone, 'popup')
  const sheet = (wanted: RegExp) =>
    popup.mockImplementationOnce((options) => {
      const buttons = 'buttons' in options ? (options.buttons as { text: string }[]) : []
      return Promise.resolve(buttons.findIndex(({ text }) => wanted.test(text))) as never
    })
  sheet(/Ritiro/)
  await showPopTipoConsegna(phone)
  sheet(/\| \d\d:\d\d-/)
  await showPopFasciaOraria(phone)
  sheet(/Contanti/)
  await showPopModPagamento(phone)
  await dati.setTotale()
  popup.mockResolvedValue(0)
  await pagaCarrelloOLD(phone, {} as StripeHandler)
  const orders = await Ordine.getOrdiniWhere(phone, null, '', 10, 0, false)
  expect(Array.from(orders, ({ Totale }) => Totale)).toEqual([product!.Prezzo * 5])

  const card = { brand: 'visa', last4: '4242', exp_month: 4, exp_year: 2027 }
  popup.mockResolvedValueOnce(1)
  expect(await setPopupCreditCard(phone, [{ id: 'pm', inUso: true, card }])).toBe(1)
  expect(popup.mock.lastCall).toMatchObject([
    { buttons: [{ text: '****-****-****-4242 4/2027', cssClass: 'last-card' }, { id: 1 }] },
  ])
})

test('nobody delivers far from the town, and whoever collects may live anywhere', async () => {
  newCheckout(phone)
  const [product] = await findProducts(cloud)
  const DoNegozio = await Negozio.loadByKey(phone, { Codice: product!.IDNegozio })
  const far = { DoNegozio, Latitudine: 0, Longitudine: 0 }
  vi.spyOn(phone, 'popup').mockResolvedValue(0)
  const reached: boolean[] = []
  for (const TipoConsegna of [vlTipoConsegna.Asporto, vlTipoConsegna.Domicilio]) {
    Object.assign(phone.doDatiOrdine!, far, { TipoConsegna })
    reached.push(await checkDistance(phone))
  }
  expect(reached).toEqual([true, false])
})
