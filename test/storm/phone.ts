// A phone that reaches the cloud over a real socket, without a page. A customer or the town's merchant holds it.

import { setTimeout as delay } from 'node:timers/promises'
import { Application } from '../../runtime/application/application'
import { registerDataClasses } from '../../app/data/register'
import { Utente } from '../../app/data/accounts/utente'
import { vlRuolo } from '../../app/valueLists/app'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import { claimIdentity, joinCloud } from '../../runtime'
import type { Session } from '../../runtime'
import { PHONE_PORTS } from '../../runtime/channel/phone/phoneSocket'
import { Sync } from '../../runtime/channel/sync'
import { MERCHANT } from '../../app/served/town/people'
import { PASSWORDS } from '../support/borgochiaro'
import { TOWN_LAUNCHER } from '../support/customers'

const PAUSE = 300
/** Milliseconds. Nobody may have to wait longer for an answer, whatever breaks. */
const PATIENCE = 240_000

export async function openPhone(
  origin: string,
  username: string,
  launcher = TOWN_LAUNCHER,
): Promise<Session> {
  const application = new Application({ offline: true })
  // These phones exist to lose their connections, so the warnings about that aren't shown.
  application.logWriter = () => undefined
  registerDataClasses(application)
  application.classes.register('DataMap', DataMap)
  application.createSync = (session) => new Sync(session, PHONE_PORTS)
  const phone = application.createSession()
  phone.proxy = { send() {} }
  phone.sync!.serverUrl = origin
  joinCloud(phone, { launcher })
  const [password, role] =
    username === MERCHANT ? [PASSWORDS.gino, vlRuolo.Esercente] : [PASSWORDS.ada, vlRuolo.Cliente]
  const login = await untilAnswered(() => Utente.accedi(phone, username, password, role))
  if (!login.EsitoBool) throw new Error(`${username}: ${login.Testo}`)
  claimIdentity(phone, { launcher, ...login.login })
  phone.utente = [...(await untilAnswered(() => Utente.loadCollection(phone, {})))][0]!
  return phone
}

/** Repeats the question until there is an answer, as people do. */
export async function untilAnswered<T>(ask: () => Promise<T>): Promise<T> {
  const latest = performance.now() + PATIENCE
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      if (performance.now() > latest) throw error
      await delay(PAUSE)
    }
  }
}
