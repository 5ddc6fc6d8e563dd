// Starts the app: it finds out the town and the user, and shows the first screen. Without a connection it says so, and
// goes on as soon as there is one.

import { showMessage, whileWaiting } from '../screens/shared/messages'
import { Main } from '../screens/navigation/main'
import type { Session } from '../../runtime'
import { setNorbexParameters } from '../library/parametri'
import { Appl } from '../ZOVIR/tenants/appl'
import { Negozio } from '../ZOVIR/shops/negozio'
import { checkCart, loadCart } from './cart'
import { reopenCheckout } from './checkout'
import { joinCloud } from './cloudChannel'
import { becomePerson, findPerson, keep, rememberedClaim, signOut } from './identity'
import { CONNESSIONE } from './lostConnection'
import { hasOldPage, loadNewPage } from './newVersion'
import { keptScreens, reopenScreens } from './openScreens'
import { ORDERS_CHANGED, showOrderNews } from './orderNews'
import { registerPhone } from './shell'
import { LOGIN_ENDED } from './visitor'
import type { Claim } from './visitor'

const VERSION = '1.0.80b'
const NAME = 'Lunaverde'
const NEXT_TRY = 2000
const PASSWORD_CAMBIATA = { t: 'La tua password è stata modificata: effettua di nuovo il login.' }

export async function startApp(session: Session): Promise<void> {
  setNorbexParameters(session, NAME, VERSION)
  const claim = rememberedClaim(session)
  joinCloud(session, claim)
  session.sync!.onMessage = ({ type, ordine }) => {
    if (type === ORDERS_CHANGED) showOrderNews(session, ordine)
    return type === LOGIN_ENDED ? endLogin(session) : undefined
  }
  // Together, so that a slow line is waited for once.
  const [app, person] = await untilItWorks(session, () =>
    Promise.all([findTenant(session, claim), findPerson(session, claim), loadCart(session)]),
  )
  if (hasOldPage(session)) {
    loadNewPage(session)
    return
  }
  session.appAttiva = app
  // This edition shows a single town, even if the tenant's record also serves an agency.
  app.MdlAgenzia = false
  session.norbexParameters!.Nome = app.Nome
  becomePerson(session, person)
  // The login is only forgotten when the cloud has refused it.
  if (!person) keep(session)
  await untilItWorks(session, () => checkCart(session))
  reopenCheckout(session)
  const screens = keptScreens(session)
  await openFirstScreen(session, app)
  await reopenScreens(session, screens, (screen) => Main.reopen(session, screen))
  registerPhone(session)
}

async function endLogin(session: Session): Promise<void> {
  const { utente, appAttiva } = session
  // The user hasn't been greeted yet since the app has started.
  if (!utente?.Codice || !appAttiva) return
  await signOut(session)
  Main.hideItems(session)
  await openFirstScreen(session, appAttiva)
  await showMessage(session, PASSWORD_CAMBIATA)
}

/** Opens the home screen, or the shop of a tenant that has only one. */
export async function openFirstScreen(session: Session, { Codice: IDApp, MonoNegozio }: Appl): Promise<void> {
  if (MonoNegozio) {
    const shops = await untilItWorks(session, () => Negozio.loadCollection(session, { IDApp, Attivo: true }))
    session.negozioAttivo = [...shops][0] ?? null
    await session.endFirstLook()
  }
  Main.openFirst(session, { animate: false })
}

async function findTenant(session: Session, { launcher }: Claim): Promise<Appl> {
  const app = await Appl.loadByKey(session, { IDLauncher: launcher })
  if (!app) throw new Error(`There is no app ${launcher}`)
  return app
}

async function untilItWorks<T>(session: Session, load: () => Promise<T>): Promise<T> {
  try {
    return await load()
  } catch {
    return whileWaiting(session, CONNESSIONE, async () => {
      for (;;) {
        // Its calls may not suit the cloud any more.
        if (hasOldPage(session)) loadNewPage(session)
        await session.sleep(NEXT_TRY)
        try {
          return await load()
        } catch (error) {
          session.dttobj.addWarning('', `The app can't open yet: ${String(error)}`)
        }
      }
    })
  }
}
