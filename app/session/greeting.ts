// Finds out at the start which town this is, who the user is and what is in his cart.

import { hasNetwork, SENZA_RETE, whileLate, whileWaiting } from '../screens/shared/messages'
import { pictureOf } from '../screens/shared/pictures'
import type { Session } from '../../runtime'
import { Appl } from '../data/tenants/appl'
import { restoreCart } from './cart'
import { reopenCheckout } from './checkout'
import { becomePerson, findPerson, keep } from './identity'
import { CONNESSIONE } from './lostConnection'
import { hasOldPage, loadNewPage } from './newVersion'
import { nameTab } from './newOrders'
import type { Claim } from './visitor'

const NEXT_TRY = 2000
/** Milliseconds between two looks whether there is a network. They cost the cloud nothing. */
const GLANCE = 250
/** Milliseconds after which an empty screen says what it waits for. */
const PATIENCE = 3000
const SCONOSCIUTA = { t: 'Questa app non è attiva.' }

/** The cloud has answered that it has no app for this launcher. */
class UnknownAppError extends Error {}

/** Finds out who the user is, what is in his cart, and which town this is if the page hasn't said so. */
export async function greet(session: Session, claim: Claim, known?: Appl): Promise<Appl> {
  // Together, so that a slow network is waited for once.
  const [app, person] = await keepTrying(session, () => {
    const answers = Promise.all([
      known ?? findTenant(session, claim),
      findPerson(session, claim),
      restoreCart(session),
      mustConnect(session),
    ])
    return known ? answers : tellIfLate(session, answers)
  })
  if (hasOldPage(session)) {
    loadNewPage(session)
    // Until then the old page does nothing more.
    return new Promise(() => undefined)
  }
  enterTown(session, app)
  becomePerson(session, person)
  // The login is only forgotten when the cloud has refused it.
  if (!person) keep(session)
  reopenCheckout(session)
  return app
}

/** From now on the session belongs to this town. */
export function enterTown(session: Session, app: Appl): void {
  const isFirst = !session.appAttiva
  session.appAttiva = app
  // This edition shows a single town, even if the tenant's record also serves an agency.
  app.MdlAgenzia = false
  session.norbexParameters!.Nome = app.Nome
  if (!isFirst) return
  nameTab(session)
  const href = pictureOf(session, 'Appl', app.Logo2)
  if (href) session.head.add({ headType: 'link', rel: 'icon', href })
}

/** Without a network the loads would only fail after half a minute. */
async function mustConnect({ sync }: Session): Promise<void> {
  if (!(await sync!.connect())) throw new Error('The cloud can’t be reached')
}

async function findTenant(session: Session, { launcher }: Claim): Promise<Appl> {
  const app = await Appl.loadByKey(session, { IDLauncher: launcher })
  if (!app) throw new UnknownAppError(`There is no app ${launcher}`)
  return app
}

/** A network that is there and says nothing fails only after half a minute. */
function tellIfLate<T>(session: Session, answers: Promise<T>): Promise<T> {
  return whileLate(session, PATIENCE, CONNESSIONE, answers, { id: 'late' })
}

/** Without a connection the user reads what the app waits for. It goes on as soon as there is one. */
export async function keepTrying<T>(session: Session, load: () => Promise<T>): Promise<T> {
  try {
    return await load()
  } catch (reason) {
    const waited = hasNetwork(session) ? CONNESSIONE : SENZA_RETE
    return whileWaiting(session, reason instanceof UnknownAppError ? SCONOSCIUTA : waited, async () => {
      for (;;) {
        // Its calls may not suit the cloud any more.
        if (hasOldPage(session)) loadNewPage(session)
        if (!session.sync?.isOffline()) await session.sleep(NEXT_TRY)
        while (session.sync?.isOffline()) await session.sleep(GLANCE)
        try {
          return await load()
        } catch (error) {
          session.dttobj.addWarning('', `The app can't open yet: ${String(error)}`)
        }
      }
    })
  }
}
