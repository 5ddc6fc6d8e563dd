// Starts the app: opens its screens for the user, and those of a guest when the cloud has ended his login.

import { version } from '../../package.json'
import { showMessage } from '../screens/shared/messages'
import { rowsOfPage } from '../screens/catalogue/homeRows'
import type { PageRows } from '../screens/catalogue/homeRows'
import { loadOnlyShop } from '../screens/catalogue/shopRows'
import { Main } from '../screens/navigation/main'
import { isListed } from '../screens/screens'
import { inBackground, joinCloud, translatorOf } from '../../runtime'
import type { Session } from '../../runtime'
import { formatData } from '../library/dates'
import { setNorbexParameters } from '../library/parametri'
import type { Appl } from '../data/tenants/appl'
import { enterTown, greet, keepTrying } from './greeting'
import { becomePerson, hasNewerLogin, isRenewing, keep, rememberedClaim, signOut } from './identity'
import { loadTexts, speak } from './language'
import { OTHER_LANGUAGE } from './firstLookCookies'
import { keptScreens, reopenScreens } from './openScreens'
import { ORDERS_CHANGED, showOrderNews } from './orderNews'
import { registerPhone } from './shell'
import { LOGIN_ENDED } from './visitor'
import type { Claim } from './visitor'

/** The version of the package with the letter of a trial release, which npm sets apart by a dash. */
const VERSION = version.replace('-', '')
const NAME = 'Lunaverde'
/** Milliseconds after which the app doesn't wait for the texts of a language. The connection opens meanwhile. */
const TEXTS_TIME = 1000
const PASSWORD_CAMBIATA = { t: 'La tua password è stata modificata: effettua di nuovo il login.' }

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
  if (page) await openHomeAtOnce(session, claim, page)
  else await openKeptScreens(session, claim)
  registerPhone(session)
  if (isRefused) inBackground(session, () => showMessage(session, PASSWORD_CAMBIATA))
}

/** The home screen is built below the page's look while the cloud says who the user is. */
async function openHomeAtOnce(session: Session, claim: Claim, { app, home }: PageRows): Promise<void> {
  session.greeted = greet(session, claim, app)
  enterTown(session, app)
  becomePerson(session, undefined)
  session.homeRows = home
  Main.openFirst(session, { animate: false })
  await session.greeted
  session.greeted = null
  Main.hideItems(session)
}

/** Opens the first screen, and above it those that were open when the page was last left. */
async function openKeptScreens(session: Session, claim: Claim): Promise<void> {
  const app = await greet(session, claim)
  const screens = keptScreens(session)
  await openFirstScreen(session, app)
  await reopenScreens(session, screens, async (screen) => {
    // Here on the cloud, the names come from a cookie that anybody can write.
    if (!session.runsLocally() && !(await isListed(screen.name))) throw new Error('There is no such screen')
    Main.reopen(session, screen)
  })
}

async function endLogin(session: Session, app: Appl): Promise<void> {
  if (await isRenewing(session)) return
  // The next guest reads the town's language.
  const news = translatorOf(session)(PASSWORD_CAMBIATA)
  session.isLoginOver = true
  try {
    // Signing out would end the newer login, too.
    if (await hasNewerLogin(session)) return session.reloadPage()
    await signOut(session)
  } finally {
    session.isLoginOver = false
  }
  Main.hideItems(session)
  // One of the screens that close now would stay over the first one.
  session.questions.closeAll()
  await openFirstScreen(session, app)
  await showMessage(session, news)
}

/** Opens the home screen, or the shop of a tenant that has only one. */
async function openFirstScreen(session: Session, { MonoNegozio }: Appl): Promise<void> {
  if (MonoNegozio) session.negozioAttivo = (await keepTrying(session, () => loadOnlyShop(session))) ?? null
  Main.openFirst(session, { animate: false })
}
