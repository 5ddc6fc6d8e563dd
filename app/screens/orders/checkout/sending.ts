// Asks a customer all that his order needs, and sends it. He is asked one thing after the other.

import type { TranslatableText } from '../../../../common/texts'
import { inBackground, translatorOf } from '../../../../runtime'
import type { Session, StripeHandler } from '../../../../runtime'
import { deleteCarrello, isReservation, loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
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
import { ATTENDI, showConfirmMessage, showMessage, whileWaiting } from '../../shared/messages'
import { whileAsking } from '../../shared/waits'
import { euro } from '../parts'
import { IN_CORSO, showPlaced, tellOfLastOrder } from './lastOrder'
import { placeOrder } from './placeOrder'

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
export type Ending =
  /** The customer has read why, or has said no. The checkout has to show the cart as the cloud now has it. */
  | 'stays'
  /** He was led to another screen, and comes back from there. */
  | 'led'
  /** The order is placed, or his cart is empty. Or there was no answer: he has read that, and later hears the outcome. */
  | 'over'

/** Asks one thing after the other. The first one that keeps the order back ends the attempt. */
export async function sendOrder(session: Session, handler: StripeHandler): Promise<Ending> {
  const dati = session.doDatiOrdine!
  const missing = missingChoice(session)
  if (missing) return refuse(session, missing)
  if (!session.utente?.Codice) return lead(session, 'Login', { fromCarrello: true })
  const lacking = missingInProfile(dati, session.cliente, translatorOf(session))
  if (lacking) {
    await showMessage(session, lacking)
    return lead(session, 'MieiDatiCli')
  }
  const [refusal, closed] = await whileAsking(session, IN_CORSO, () =>
    Promise.all([refusalOfPlace(session), findClosedShop(session, [...session.carrello!][0]!.IDNegozio)]),
  )
  if (closed) return whileSending(session, () => leaveShop(session))
  if (refusal) return refuse(session, refusal)
  if (!(await confirmTotal(session))) return 'stays'
  return dati.Carta && dati.Totale ? askForCard(session, handler) : place(session, handler, '')
}

/** For a card that the customer has just entered or chosen. Before that he was asked the rest, which the cloud checks again. */
export async function sendWithCard(session: Session, handler: StripeHandler, card: string): Promise<Ending> {
  const { Totale, TotaleConfermato } = session.doDatiOrdine!
  // The price may have changed meanwhile.
  if (Totale !== TotaleConfermato && !(await confirmTotal(session))) return 'stays'
  return place(session, handler, card)
}

/** For a cart with nothing left in it. */
export async function leaveCheckout(session: Session, reason: TranslatableText | string): Promise<void> {
  newCheckout(session)
  await showMessage(session, reason)
  Main.leave(session, 'Carrello')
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

/** This is checked early, so that nobody enters a card for a place without delivery. */
async function refusalOfPlace(session: Session): Promise<string> {
  const { scelte, TipoConsegna, DoNegozio } = session.doDatiOrdine!
  if (TipoConsegna !== vlTipoConsegna.Domicilio) return ''
  const { appAttiva: app } = session
  const [zones, shopZones] = await Promise.all([
    app!.collZonaConsegna.load(),
    (DoNegozio as Negozio).collZoneConsegna.load(),
  ])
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
async function askForCard(session: Session, handler: StripeHandler): Promise<Ending> {
  const { EsitoBool, Testo, carte } = await whileAsking(session, IN_CORSO, () => Utente.carteSalvate(session))
  if (!EsitoBool) return refuse(session, Testo)
  const known = carte.find(({ inUso }) => inUso)
  const question = translatorOf(session)(CARTA_USATA, { last4: known?.card.last4 })
  const usesKnown =
    known &&
    (await whileSending(session, () => showConfirmMessage(session, question, [CARTA_NUOVA, CONFERMA])))
  if (usesKnown) return place(session, handler, known.id)
  return lead(session, carte.length > 1 ? 'BckCarteDiCredito' : 'CartaDiCredito')
}

/** Sends the order, and tells the customer what has become of it. */
function place(session: Session, handler: StripeHandler, card: string): Promise<Ending> {
  return whileSending(session, async () => {
    const answer = await placeOrder(session, handler, card)
    if (!answer) return tellUnanswered(session)
    if (answer.EsitoBool) {
      await showPlaced(session, answer.Codice!)
      return 'over'
    }
    if (answer.vuoto) {
      await whileWaiting(session, IN_CORSO, () => loadCart(session))
      await leaveCheckout(session, answer.Testo)
      return 'over'
    }
    if (answer.scelta) session.doDatiOrdine!.leave(answer.scelta)
    return refuse(session, answer.Testo)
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

function lead<Name extends ScreenName>(session: Session, name: Name, ...options: OptionsOf<Name>): Ending {
  Main.push(session, name, ...options)
  return 'led'
}
