// Asks a customer all that his order needs, and sends it. He is asked one thing after the other.

import { inBackground, translatorOf } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { deleteCarrello, isReservation, loadCart } from '../../../session/cart'
import { hasOldPage, loadNewPage } from '../../../session/newVersion'
import { Utente } from '../../../data/accounts/utente'
import { missingInProfile, verificaDati } from '../../../data/orders/checkout/checkoutChecks'
import { findClosedShop } from '../../../data/shops/chiusuraNegozio'
import type { Negozio } from '../../../data/shops/negozio'
import { checkDestination } from '../../../data/shops/zones'
import { toCents } from '../../../library/money'
import { vlTipoConsegna } from '../../../valueLists/app'
import { Main } from '../../navigation/main'
import type { OptionsOf, ScreenName } from '../../navigation/screens'
import { openScreen } from '../../shared/actions'
import { ATTENDI, showConfirmMessage, showMessage, whileWaiting } from '../../shared/messages'
import { whileAsking, whileLeaving } from '../../shared/waits'
import { euro } from '../parts'
import type { Carrello } from './checkout'
import { forgetSending, IN_CORSO, NON_PARTITO, showPlaced, tellOfLastOrder } from './lastOrder'
import { beginSending, placeOrder } from './placeOrder'

const CONFERMI_ORDINE = { t: "Confermi l'invio dell'ordine?" }
const CONFERMI_PRENOTAZIONE = { t: 'Confermi la richiesta di prenotazione?' }
const TOTALE = { t: 'Totale' }
const SENZA_RISPOSTA = {
  t: "Nessuna risposta dal server: l'ordine potrebbe essere partito. Controlla nei tuoi ordini.",
}
const CARTA_USATA = {
  t: 'Vuoi pagare con la carta di credito (****-@last4) che hai usato per il tuo ultimo ordine?',
}
const CARTA_NUOVA = { t: 'No, inserisci nuova' }
const NEGOZIO_CHIUSO = {
  t: 'Questo negozio è chiuso attualmente.<br>Vuoi svuotare il carrello e sceglierne un altro?',
}
const ANNULLA = { t: 'Annulla' }
const SVUOTA = { t: 'Svuota il carrello' }
const CONFERMA = { t: 'Conferma' }

/** How an attempt to order ends. */
type Ending =
  /** The customer has read why, or has said no. The checkout has to show the cart as the cloud now has it. */
  | 'stays'
  /**
   * The checkout has nothing more to do. The order is placed, the cart is empty, or he was led to another screen, from which he
   * comes back. Or there was no answer: he has read that, and later hears the outcome.
   */
  | 'over'

/** For a tap on "Invia ordine". */
export async function sendOrder(checkout: Carrello): Promise<void> {
  const { app, extras } = checkout
  // The day of a reservation isn't shown, so the customer couldn't change it.
  if (isReservation(app)) checkout.leavePastDay()
  if (!(await extras.useTypedCoupon())) return
  const { DoNegozio, SubTotale } = app.doDatiOrdine!
  // A lost connection may have kept them back when the screen opened.
  if (!DoNegozio || !SubTotale) await checkout.refresh()
  await endAttempt(checkout, await askForAll(checkout))
}

/**
 * For a card that the customer has just entered or chosen. He has read that his order leaves now, and may put his phone away.
 * So a short gap in the network ends nothing. When he goes back instead, the order stays in his cart.
 */
export async function sendWithCard(checkout: Carrello, card: string): Promise<void> {
  const { app } = checkout
  beginSending(app)
  const obstacles = await whileLeaving(app, IN_CORSO, async () => {
    await checkout.refresh()
    // Another phone may have emptied the cart. Then there is no shop to ask for.
    return checkout.shop ? findObstacles(checkout) : { isClosed: false, refusal: '' }
  })
  // He hears the rest here.
  forgetSending(app)
  if (!obstacles) return showMessage(app, NON_PARTITO)
  if (!app.carrello?.length) return checkout.leaveEmpty()
  await endAttempt(checkout, await askToPay(checkout, obstacles, card))
}

/** Whoever stays sees the cart as the cloud now has it, and is led to what his order lacks. */
async function endAttempt(checkout: Carrello, ending: Ending): Promise<void> {
  if (ending !== 'stays' || !checkout.isOpen) return
  await checkout.refresh()
  if (!checkout.app.carrello?.length) return checkout.leaveEmpty()
  // The chosen one may be gone, or its points.
  await checkout.showRewards()
  checkout.leadToGap()
}

/** One question after the other. The first one that keeps the order back ends the attempt. */
async function askForAll(checkout: Carrello): Promise<Ending> {
  const { app } = checkout
  const dati = app.doDatiOrdine!
  const missing = missingChoice(app)
  if (missing) return refuse(app, missing)
  if (!app.utente?.Codice) return lead(app, 'Login', { fromCarrello: true })
  const lacking = missingInProfile(dati, app.cliente, translatorOf(app))
  if (lacking) {
    await showMessage(app, lacking)
    return lead(app, 'MieiDatiCli')
  }
  const obstacles = await whileAsking(app, IN_CORSO, () => findObstacles(checkout))
  return askToPay(checkout, obstacles)
}

/** `card`: one that he has just entered or chosen, after he had agreed to the total. */
async function askToPay(checkout: Carrello, obstacles: Obstacles, card?: string): Promise<Ending> {
  const { app } = checkout
  const dati = app.doDatiOrdine!
  if (obstacles.isClosed) return whileSending(app, () => leaveShop(app))
  if (obstacles.refusal) return refuse(app, obstacles.refusal)
  // The total may have changed since.
  const hasAgreed = card !== undefined && dati.Totale === dati.TotaleConfermato
  if (!hasAgreed && !(await confirmTotal(app))) return 'stays'
  const Totale = dati.TotaleConfermato ?? 0
  if (!dati.Carta || !Totale) return place(checkout, Totale, '')
  return card === undefined ? askForCard(checkout, Totale) : place(checkout, Totale, card)
}

/** The first thing that is missing. Empty when the order is complete. */
function missingChoice(session: Session): string {
  const { scelte, SubTotale, TipoConsegna, DoNegozio } = session.doDatiOrdine!
  const { Testo } = verificaDati(
    {
      scelte,
      subTotal: toCents(SubTotale),
      lineCount: session.carrello?.length ?? 0,
      isReservation: isReservation(session),
      OrdineMinimo: (DoNegozio as Negozio | null)?.OrdineMinimo ?? null,
      TipoConsegna,
    },
    translatorOf(session),
  )
  return Testo
}

interface Obstacles {
  /** The shop takes no orders now. */
  readonly isClosed: boolean
  /** Why it can't deliver to the customer. Empty when it can. */
  readonly refusal: string
}

/** This is checked early, so that nobody enters a card for an order that can't be placed. */
async function findObstacles({ app, shop }: Carrello): Promise<Obstacles> {
  const [closed, refusal] = await Promise.all([findClosedShop(app, shop), refusalOfPlace(app)])
  return { isClosed: closed !== undefined, refusal }
}

async function refusalOfPlace(session: Session): Promise<string> {
  const { scelte, TipoConsegna, DoNegozio } = session.doDatiOrdine!
  const shop = DoNegozio as Negozio | null
  if (!shop || TipoConsegna !== vlTipoConsegna.Domicilio) return ''
  const { appAttiva: app } = session
  const [zones, shopZones] = await Promise.all([app!.collZonaConsegna.load(), shop.collZoneConsegna.load()])
  const { Latitudine, Longitudine, Raggio } = app!
  const territory = { Latitudine, Longitudine, Raggio, zones: [...zones] }
  return checkDestination(scelte, territory, [...shopZones], translatorOf(session)).Testo
}

/** A cart at a closed shop would keep the customer from ordering elsewhere. */
async function leaveShop(session: Session): Promise<Ending> {
  if (!(await showConfirmMessage(session, NEGOZIO_CHIUSO, [ANNULLA, SVUOTA]))) return 'stays'
  if (!(await whileWaiting(session, ATTENDI, () => deleteCarrello(session))))
    throw new Error('The cart could not be emptied')
  Main.openFirst(session)
  return 'over'
}

/** Names the price, because the sums may be out of sight. */
async function confirmTotal(session: Session): Promise<boolean> {
  const translate = translatorOf(session)
  const dati = session.doDatiOrdine!
  const { Totale } = dati
  const question = isReservation(session)
    ? translate(CONFERMI_PRENOTAZIONE)
    : `${translate(CONFERMI_ORDINE)}<br><b>${translate(TOTALE)}: ${euro(Totale)}</b>`
  const isConfirmed = await whileSending(session, () => showConfirmMessage(session, question))
  if (isConfirmed) dati.TotaleConfermato = Totale
  return isConfirmed
}

/** The customer confirms his last card, or chooses another one on a further screen. */
async function askForCard(checkout: Carrello, Totale: number): Promise<Ending> {
  const { app } = checkout
  const { EsitoBool, Testo, carte } = await whileAsking(app, IN_CORSO, () => Utente.carteSalvate(app))
  if (!EsitoBool) return refuse(app, Testo)
  const known = carte.find(({ inUso }) => inUso)
  const question = translatorOf(app)(CARTA_USATA, { last4: known?.card.last4 })
  const usesKnown =
    known && (await whileSending(app, () => showConfirmMessage(app, question, [CARTA_NUOVA, CONFERMA])))
  if (usesKnown) return place(checkout, Totale, known.id)
  return lead(app, carte.length > 1 ? 'BckCarteDiCredito' : 'CartaDiCredito')
}

/** Sends the order, and tells the customer what has become of it. `carta`: empty when he pays otherwise. */
function place(checkout: Carrello, Totale: number, carta: string): Promise<Ending> {
  const { app } = checkout
  // His bank's question needs the page, too.
  return whileSending(app, async () => {
    const answer = await placeOrder(app, checkout.page.stripeHandler, { Totale, carta })
    if (!answer) return tellUnanswered(app)
    if (answer.EsitoBool) {
      await showPlaced(app, answer.Codice!)
      return 'over'
    }
    if (answer.vuoto) {
      await whileWaiting(app, IN_CORSO, () => loadCart(app))
      await checkout.leaveEmpty(answer.Testo)
      return 'over'
    }
    if (answer.scelta) app.doDatiOrdine!.leave(answer.scelta)
    return refuse(app, answer.Testo)
  })
}

/** Nobody knows yet whether the order was placed. */
async function tellUnanswered(session: Session): Promise<Ending> {
  if (hasOldPage(session)) {
    // The cloud may not understand what the old page sends. The new one tells what has become of the order.
    loadNewPage(session)
    return 'over'
  }
  session.dttobj.addException('', new Error(SENZA_RISPOSTA.t))
  await showMessage(session, SENZA_RISPOSTA)
  // Only now, or he would read the certain news first and find this guess below it.
  inBackground(session, () => tellOfLastOrder(session))
  return 'over'
}

/** Meanwhile the customer can't go back, and hears nothing of an order that he has sent before. */
async function whileSending<T>(session: Session, work: () => Promise<T>): Promise<T> {
  session.isSending = true
  try {
    return await work()
  } finally {
    session.isSending = false
  }
}

async function refuse(session: Session, text: string): Promise<Ending> {
  await showMessage(session, text)
  return 'stays'
}

/** He comes back to the checkout from there. */
async function lead<Name extends ScreenName>(
  session: Session,
  name: Name,
  ...options: OptionsOf<Name>
): Promise<Ending> {
  await openScreen(session, name, ...options)
  return 'over'
}
