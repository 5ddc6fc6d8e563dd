// Signing in with the login of the social network, which a stand-in confirms.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { StandIn } from '../../../tools/standIns/standIn'
import { Utente } from './utente'

const APP_ID = '123'
const PEOPLE: Readonly<Record<string, { app: string; email?: string; name: string }>> = {
  new: { app: APP_ID, email: 'Nina@Town.test', name: 'Nina Neri' },
  known: { app: APP_ID, email: 'ada@borgochiaro.test', name: 'Ada' },
  merchant: { app: APP_ID, email: 'gino@borgochiaro.test', name: 'Gino' },
  namesake: { app: APP_ID, email: 'other@town.test', name: 'ADA' },
  silent: { app: APP_ID, name: 'No Address' },
  stolen: { app: '999', email: 'nina@town.test', name: 'Nina Neri' },
}

let cloud: AppCloud
let network: StandIn

beforeAll(async () => {
  network = await new StandIn(({ path, query }) => {
    const token = query.get(path === '/debug_token' ? 'input_token' : 'access_token') ?? ''
    const person = PEOPLE[token]
    if (path === '/debug_token' && query.get('access_token') !== `${APP_ID}|secret`) return { status: 400 }
    if (path === '/debug_token')
      return {
        status: 200,
        body: { data: { is_valid: Boolean(person), app_id: person?.app, user_id: token } },
      }
    const { name, email } = person!
    const [first_name, last_name = 'Rossi'] = name.split(' ')
    return { status: 200, body: { id: token, name, email, first_name, last_name } }
  }).start()
  cloud = await openAppCloud({
    install: installTown,
    services: { FACEBOOK_URL: network.origin, FACEBOOK_SECRET: 'secret' },
  })
  await cloud.sql.query('update "App" set "FacebookID" = $1', [APP_ID])
  await cloud.sql.query(`update "Utente" set "Email" = "Username" || '@borgochiaro.test'`)
})
afterAll(async () => {
  await cloud.close()
  await network.stop()
})

test('the network says who somebody is; strangers get an account, customers keep theirs', async () => {
  const signIn = async (token: string) => {
    const { phone } = await cloud.connect({ launcher })
    const { EsitoBool, Testo, login } = await Utente.accediFacebook(phone, token)
    return [EsitoBool, Testo, login?.username]
  }
  const failure = [false, 'Si è verificato un errore inatteso', undefined]
  // However many fail behind the same address.
  const invented = Array.from({ length: 12 }, (_, i) => `invented ${i}`)
  for (const token of ['', 'stolen', ...invented]) expect(await signIn(token)).toEqual(failure)
  expect((await signIn('silent'))[1]).toContain('non ha un indirizzo email')
  expect(await signIn('merchant')).toEqual([
    false,
    'Il login tramite facebook è abilitato solo per i clienti',
    undefined,
  ])
  expect((await signIn('namesake'))[1]).toContain('<b>ada</b> è un username già utilizzato.')
  expect(await signIn('new')).toEqual([true, expect.stringContaining('con successo'), 'nina neri'])
  expect(await signIn('new')).toEqual([true, '', 'nina neri'])
  expect(await signIn('known')).toEqual([true, '', 'ada'])
  const { rows } = await cloud.sql.query(`select "Username" from "Utente" where "TipoLogin" = 2 order by 1`)
  expect(rows).toEqual([{ Username: 'ada' }, { Username: 'nina neri' }])
})
