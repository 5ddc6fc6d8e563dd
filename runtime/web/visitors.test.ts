// Whoever sends an HTTP request is a visitor like any other, and programs have doors of their own.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { OrdineDettaglio } from '../../app/data/orders/ordineDettaglio'
import { Utente } from '../../app/data/accounts/utente'
import { Negozio } from '../../app/data/shops/negozio'
import { Comanda } from '../../test/support/comanda'
import { comanda, riga } from '../../test/support/comanda.cloud'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { signIn } from '../../test/support/customers'
import { PATIENCE } from '../../test/support/patience'
import { placeOrders } from '../../test/support/shopOrders'
import { registerCloudParts } from '../documents/cloudPart'
import { registerDocuments } from '../documents/documentClass'
import { processAppMessage } from '../entry/messageIntake'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register(application) {
      registerDocuments(application, [Comanda])
      if (!application.isOffline()) registerCloudParts(application, [comanda, riga])
    },
  })
  await placeOrders(cloud.sql, 3)
})
afterAll(() => cloud.close())

test('an HTTP request reads nothing that its sender may not have', async () => {
  const { cloud: application } = await signIn(cloud)
  const log = vi.spyOn(application, 'log').mockReturnValue()
  const session = application.createSession('request')
  const read = vi.fn<() => void>()
  session.onCommand = async () => {
    await Utente.loadCollection(session, { Username: 'ada' })
    read()
  }
  processAppMessage(application, { sid: 'request', content: [], request: { query: { mode: 'rest' } } })
  await vi.waitFor(() => expect(application.sessionMap.has('request')).toBe(false), PATIENCE)
  expect(read).not.toHaveBeenCalled()
  expect(JSON.stringify(log.mock.calls)).toContain('only with their rights')
})

test('a class is open to programs, to phones, or to both, each as far as it says', async () => {
  const { phone, cloudSession } = await signIn(cloud, 'gino')
  const { phone: customer, cloudSession: customersSession } = await signIn(cloud)
  const numbers = async (session: typeof phone): Promise<string[]> =>
    Array.from(await Comanda.loadCollection(session, {}), ({ Numero }) => Numero ?? '').toSorted()
  await expect(numbers(phone)).rejects.toThrow('no right to load')
  expect(await Comanda.chiama(phone)).toBe('Drin!')
  expect((await Negozio.loadCollection(phone, {})).length).toBeGreaterThan(0)

  cloudSession().isWebApi = true
  customersSession().isWebApi = true
  expect(await numbers(phone)).toEqual(['1', '2', '3'])
  expect(await Comanda.daFare(phone)).toBe(1)
  await expect(Comanda.chiama(phone)).rejects.toThrow('cannot be invoked')
  await expect(Negozio.loadCollection(phone, {})).rejects.toThrow('no right to load')
  await expect(OrdineDettaglio.loadCollection(phone, {})).rejects.toThrow('no right to load')
  await expect(numbers(customer)).rejects.toThrow('no right to load')
  await expect(Comanda.daFare(customer)).rejects.toThrow('cannot be invoked')
})
