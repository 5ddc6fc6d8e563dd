// Starts the app: it finds out the town and the user, and shows the first screen. Without a connection it says so, and
// goes on as soon as there is one.

import { version } from '../../package.json'
import { hasNetwork, SENZA_RETE, showMessage, whileLate, whileWaiting } from '../screens/shared/messages'
import { pictureOf } from '../screens/shared/pictures'
import { rowsOfPage } from '../screens/catalogue/homeRows'
import { Main } from '../screens/navigation/main'
import { isListed } from '../screens/screens'
import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { formatData } from '../library/dates'
import { setNorbexParameters } from '../library/parametri'
import { Appl } from '../data/tenants/appl'
import { Negozio } from '../data/shops/negozio'
import { checkCart, loadCart } from './cart'
import { reopenCheckout } from './checkout'
import { joinCloud } from './cloudChannel'
import { becomePerson, findPerson, hasNewerLogin, keep, rememberedClaim, signOut } from './identity'
import { loadTexts, speak } from './language'
import { CONNESSIONE } from './lostConnection'
import { OTHER_LANGUAGE } from './firstLookCookies'
import { hasOldPage, loadNewPage } from './newVersion'
import { nameTab } from './newOrders'
import { keptScreens, reopenScreens } from './openScreens'
import { ORDERS_CHANGED, showOrderNews } from './orderNews'
import { registerPhone } from './shell'
import { LOGIN_ENDED } from './visitor'
import type { Claim } from './visitor'

/** The version of the package with the letter of a trial release, which npm sets apart by a dash. */
const VERSION = version.replace('-', '')
const NAME = 'Lunaverde'
const NEXT_TRY = 2000
/** Milliseconds after which the app doesn't wait for the texts of a language. The connection opens meanwhile. */
const TEXTS_TIME = 1000
/** Milliseconds after which an empty screen says what it waits for. */
const PATIENCE = 3000
const PASSWORD_CAMBIATA = { t: 'La tua password è stata modificata: effettua di nuovo il login.' }

const SCONOSCIUTA = { t: 'Questa app non è attiva.' }

/** The cloud has answered that it has no app for this launcher. */
class UnknownAppError extends Error {}

export async function startApp(session: Session): Promise<void> {
  setNorbexParameters(session, NAME, VERSION)
  session.sessionName = `(S)-app ${formatData(new Date(), 'DD/MM/YY - HH:mm')}`
  const claim = rememberedClaim(session)
  let isRefused = false
  joinCloud(session, claim)
  session.sync!.onMessage = ({ type, ordine, isNew }) => {
    if (type === ORDERS_CHANGED) showOrderNews(session, ordine, isNew === true)
    if (type !== LOGIN_ENDED) return undefined
    if (session.utente?.Codice && session.appAttiva) return endLogin(session, session.appAttiva)
    // The user hasn't been greeted yet since the app has started. He will be as a guest, and reads why in place of an offer.
    keep(session)
    isRefused = true
    session.bOffertaLetta = true
    return undefined
  }
  // Somebody who reads another language than strangers also reads in it what the start waits for.
  const language = session.cookies[OTHER_LANGUAGE]
  if (typeof language === 'string' && language) {
    await Promise.race([loadTexts(session, language), session.sleep(TEXTS_TIME)])
    speak(session, language)
  }
  const page = rowsOfPage(session)
  if (page) {
    // The home screen is built below the page's look while the cloud says who the user is.
    session.greeted = greet(session, claim, page.app)
    enterTown(session, page.app)
    becomePerson(session, undefined)
    session.homeRows = page.home
    Main.openFirst(session, { animate: false })
    await session.greeted
    session.greeted = null
    Main.hideItems(session)
  } else {
    const app = await greet(session, claim)
    const screens = keptScreens(session)
    await openFirstScreen(session, app)
    await reopenScreens(session, screens, async (screen) => {
      // Here on the cloud, the names come from a cookie that anybody can write.
      if (!session.runsLocally() && !(await isListed(screen.name))) throw new Error('There is no such screen')
      Main.reopen(session, screen)
    })
  }
  registerPhone(session)
  if (isRefused) inBackground(session, () => showMessage(session, PASSWORD_CAMBIATA))
}

/** Finds out who the user is, what is in his cart, and which town this is if the page hasn't said so. */
async function greet(session: Session, claim: Claim, known?: Appl): Promise<Appl> {
  // Together, so that a slow network is waited for once.
  const [app, person] = await keepTrying(session, () => {
    const answers = Promise.all([
      known ?? findTenant(session, claim),
      findPerson(session, claim),
      loadCart(session),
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
  await keepTrying(session, () => checkCart(session))
  reopenCheckout(session)
  return app
}

function enterTown(session: Session, app: Appl): void {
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

async function endLogin(session: Session, app: Appl): Promise<void> {
  session.isLoginOver = true
  try {
    // Signing out would end the newer login, too.
    if (await hasNewerLogin(session)) return session.reloadPage()
    await signOut(session)
  } finally {
    session.isLoginOver = false
  }
  Main.hideItems(session)
  await openFirstScreen(session, app)
  await showMessage(session, PASSWORD_CAMBIATA)
}

/** Opens the home screen, or the shop of a tenant that has only one. */
async function openFirstScreen(session: Session, { Codice: IDApp, MonoNegozio }: Appl): Promise<void> {
  if (MonoNegozio) {
    const shops = await keepTrying(session, () => Negozio.loadCollection(session, { IDApp, Attivo: true }))
    session.negozioAttivo = [...shops][0] ?? null
    await session.endFirstLook()
  }
  Main.openFirst(session, { animate: false })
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

async function keepTrying<T>(session: Session, load: () => Promise<T>): Promise<T> {
  try {
    return await load()
  } catch (reason) {
    const waited = hasNetwork(session) ? CONNESSIONE : SENZA_RETE
    return whileWaiting(session, reason instanceof UnknownAppError ? SCONOSCIUTA : waited, async () => {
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
