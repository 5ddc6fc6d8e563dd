// Which screens come back when the phone's page is loaded again.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { signIn } from '../../test/support/customers'
import { Indirizzo } from '../data/accounts/indirizzo'
import { Utente } from '../data/accounts/utente'
import { Negozio } from '../data/shops/negozio'
import { keepScreens, keptScreens, reopenScreens } from './openScreens'
import type { OpenScreen } from '../../runtime'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('all come back up to the first that lived only in the page, or whose record is gone; none for somebody else', async () => {
  const { phone } = await signIn(cloud)
  const [obj] = await Negozio.loadCollection(phone, { Nome: 'Da Gino' })
  // Its key is in no row, so the screen can be remembered but its shop can't be loaded again.
  const gone = new Negozio(phone, { Codice: crypto.randomUUID() })
  const reopened = async (...screens: OpenScreen[]): Promise<unknown[]> => {
    // Home goes below the others because keptScreens leaves out the first screen that was kept.
    keepScreens(phone, [{ name: 'Home', options: {} }, ...screens])
    const open: unknown[] = []
    await reopenScreens(phone, keptScreens(phone), ({ name, options }) => {
      // A reloaded shop is another object than `obj`, so its name stands for it in the comparison.
      const shop = options.obj instanceof Negozio && options.obj.Nome
      open.push([name, shop || options])
    })
    return open
  }
  const list = { name: 'NegoziLista', options: { strSearch: 'pizza' } }
  const shop = { name: 'Negozio', options: { obj } }
  const both = [
    ['NegoziLista', { strSearch: 'pizza' }],
    ['Negozio', 'Da Gino'],
  ]
  expect(await reopened(list, shop)).toEqual(both)
  const map = { name: 'GoogleMaps', options: { objIndirizzo: new Indirizzo(phone) } }
  // What stops the map stops all above it: the second list could be reopened by itself, but stays
  // away too.
  expect(await reopened(list, shop, map, list)).toEqual(both)
  // Here the key is kept and loading it fails. That failure is held back until the two screens
  // below are open.
  expect(await reopened(list, shop, { name: 'Negozio', options: { obj: gone } }, list)).toEqual(both)
  // One screen would be left once the first is dropped, so the empty result comes from the new
  // user.
  keepScreens(phone, [shop, list])
  phone.utente = new Utente(phone)
  expect(keptScreens(phone)).toEqual([])
})
