// What the phone shows of a push message that its user has opened.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { PopupOptions } from '../../common/popups'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { addLine, choose, findProducts, request, signIn, TOWN_LAUNCHER } from '../../test/support/customers'
import { PATIENCE } from '../../test/support/patience'
import { Main } from '../screens/navigation/main'
import { EmptyPage, Template } from '../screens/shared/templates'
import { showNotification } from '../screens/content/cards'
import { Ordine } from '../data/orders/ordine'
import { showNotifications } from './notifications'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('a message about an order leads to it, but only whoever has to do with it', async () => {
  const { phone } = await signIn(cloud)
  const product = (await findProducts(cloud))[0]!
  await addLine(phone, product.Codice, { Quantita: 3 })
  const sent = await request(phone, await choose(cloud.sql, product.IDNegozio))
  await Ordine.inviaOrdine(phone, sent)
  const { phone: shop } = await signIn(cloud, 'gino')
  const { phone: guest } = await cloud.connect({ launcher: TOWN_LAUNCHER })
  // Each reader adds one entry, in the order customer, merchant, guest. Without a popup there is
  // no last call, so the entry stays undefined.
  const asked: (string | undefined)[] = []
  for (const reader of [phone, shop, guest]) {
    const popup = vi.spyOn(reader, 'popup').mockResolvedValue(0)
    await showNotification(reader, sent.Codice)
    asked.push(popup.mock.lastCall?.[0] && JSON.stringify(popup.mock.lastCall[0]))
  }
  const question = expect.stringMatching(/novità per l'ordine #\d{8}/) as string
  expect(asked).toEqual([question, question, undefined])
})

test('a message is shown however the phone hands it over, and waits for the first screen', async () => {
  // The alias gives the row the shape { id }, which is what idOf looks for, so the row itself can
  // serve as the payload.
  const { rows } = await cloud.sql.query<{ id: string }>('select "Codice" id from "Notifica" limit 1')
  const payload = rows[0]!
  const { phone } = await signIn(cloud)
  const shown: unknown[] = []
  const popup = (options: PopupOptions): Promise<number> => {
    // A popup without a message would add false, so the comparisons below would notice it too.
    shown.push('message' in options && options.message)
    return Promise.resolve(1)
  }
  Object.assign(phone, { popup })
  // The promise runs its function at once, so isOpen is already the real resolver when
  // showNotifications gets firstScreen.
  let isOpen = (): void => undefined
  const firstScreen = new Promise<void>((resolve) => {
    isOpen = resolve
  })
  showNotifications(phone, firstScreen)

  // The first three carry the same key: as an object, as JSON text, and nested under a second
  // additionalData. For the other three idOf finds no id, and nothing is queued.
  const messages = [
    { additionalData: { payload } },
    { additionalData: { payload: JSON.stringify(payload) } },
    { additionalData: { additionalData: payload } },
    // Not of this app, or of nothing that it can show.
    { additionalData: {} },
    { title: 'Sveglia', state: 'foreground' },
    undefined,
  ]
  for (const content of messages)
    phone.device.notification.handleEvent({ obj: 'device-notification', id: 'onClick', content })
  // Gives a popup that doesn't wait for firstScreen the time to appear, otherwise the empty list
  // would prove nothing.
  await phone.sleep(50)
  expect(shown).toEqual([])
  isOpen()
  const card = expect.stringContaining('Venerdì pizza') as string
  // Six messages went in, and three cards come out.
  await vi.waitFor(() => expect(shown).toEqual([card, card, card]), PATIENCE)

  // One that comes while the user is at something waits until he is back.
  for (const screen of [Main, Template, EmptyPage])
    phone.application.classes.register(screen.designs.at(-1)!.name, screen)
  const { stack } = Main.of(phone)!
  stack.push('Ionic.Template', {})
  stack.push('EmptyPage', {})
  await vi.waitFor(() => expect(stack.length).toBe(2), PATIENCE)
  // The first screen is open by now, so only the stack can hold this message back: onTrigger waits
  // for untilFirst, which onClick skips.
  phone.device.notification.handleEvent({
    obj: 'device-notification',
    id: 'onTrigger',
    content: messages[0],
  })
  await phone.sleep(50)
  expect(shown).toHaveLength(3)
  // One of the two pages is left, which counts as the first. The waiting message follows as the
  // fourth, although its campaign was shown before.
  stack.pop()
  await vi.waitFor(() => expect(shown).toHaveLength(4), PATIENCE)
})
