// A customer whose network fails at the moment of sending.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../../../test/support/borgochiaro'
import { addLine, choose, findProducts, TOWN_LAUNCHER } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import { startOfDay } from '../../../library/dates'
import { loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { signIn } from '../../../session/identity'
import { vlRuolo, vlTipoConsegna } from '../../../valueLists/app'
import { Utente } from '../../../data/accounts/utente'
import { Appl } from '../../../data/tenants/appl'
import { Carrello } from './checkout'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => classes.register('Carrello', Carrello),
  })
})
afterAll(() => cloud.close())

test('whoever reads that the server gave no answer next reads what has become of the order', async () => {
  const link = await cloud.connect({ launcher: TOWN_LAUNCHER })
  const { phone } = link
  phone.application.info.launcherID = TOWN_LAUNCHER
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  await signIn(phone, () => Utente.accedi(phone, 'ada', PASSWORDS.ada, vlRuolo.Cliente))
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 10 })
  await loadCart(phone)
  newCheckout(phone)
  const choices = await choose(cloud.sql, product!.IDNegozio)
  const DataConsegna = startOfDay(choices.Giorno).toDate()
  Object.assign(phone.doDatiOrdine!, choices, { TipoConsegna: vlTipoConsegna.Domicilio, DataConsegna })

  const read: string[] = []
  let pauses = 0
  vi.spyOn(phone, 'sleep').mockImplementation(async () => {
    // The network stays away while he reads, and comes back when the phone has asked for the order some times.
    if (read.length > 1 && ++pauses === 3) link.unreachable = false
    await new Promise((resolve) => void setTimeout(resolve, 5))
  })
  vi.spyOn(phone, 'popup').mockImplementation(async (options) => {
    if (options.type !== 'alert') return null
    const message = String(options.message)
    read.push(message.replace(/[.:<].*/, ''))
    if (read.length === 1) {
      link.unreachable = true
      link.cut()
    }
    return 1
  })
  const checkout = phone.createView('Carrello', {}).show() as Carrello
  const { btnInviaOrdine } = checkout.page.footer.container
  await expect.poll(() => btnInviaOrdine.label, { timeout: PATIENCE }).toContain('€')
  void btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  await expect
    .poll(() => read, { timeout: PATIENCE })
    .toEqual([
      "Confermi l'invio dell'ordine?",
      'Nessuna risposta dal server',
      'Il tuo ultimo ordine non è partito',
    ])
})
