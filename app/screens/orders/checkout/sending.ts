// Sends the order, and repeats that until the outcome is known.

import type { TranslatableText } from '../../../../common/texts'
import { generateUID36, sameKey } from '../../../../common/ids'
import { inBackground, translatorOf } from '../../../../runtime'
import type { Session, StripeHandler } from '../../../../runtime'
import { deleteCarrello, isReservation, loadCart } from '../../../session/cart'
import { newCheckout } from '../../../session/checkout'
import { hasOldPage, loadNewPage } from '../../../session/newVersion'
import { untilAnswered } from '../../../session/untilDone'
import { Utente } from '../../../data/accounts/utente'
import { ALTRA_CARTA, missingInProfile, verificaDati } from '../../../data/orders/checkout/checkoutChecks'
import { Ordine } from '../../../data/orders/ordine'
import type { OrderRequest, OrderAnswer } from '../../../data/orders/checkout/orderRequest'
import { findClosedShop } from '../../../data/shops/chiusuraNegozio'
import type { Negozio } from '../../../data/shops/negozio'
import { checkDestination } from '../../../data/shops/zones'
import { refusal } from '../../../library/esitoFx'
import { toCents } from '../../../library/money'
import { vlTipoConsegna } from '../../../valueLists/app'
import { Main } from '../../navigation/main'
import type { OptionsOf, ScreenName } from '../../navigation/screens'
import { ATTENDI, showConfirmMessage, showMessage, whileWaiting } from '../../shared/messages'
import { whileAsking, whileLeaving, whileSaving } from '../../shared/waits'
import { euro } from '../parts'
import {
  forgetSending,
  IN_CORSO,
  NON_PARTITO,
  rememberSending,
  showPlaced,
  tellOfLastOrder,
} from './lastOrder'

const CONFERMI_ORDINE = { t: "Confermi l'invio dell'ordine?" }
const CONFERMI_PRENOTAZIONE = { t: 'Confermi la richiesta di prenotazione?' }
const TOTALE = { t: 'Totale' }
const SENZA_RISPOSTA = {
  t: "Nessuna risposta dal server: l'ordine potrebbe essere partito. Controlla nei tuoi ordini.",
}

/** The card service's own sentence gives advice, too, which would stand there twice. */
const UNCONFIRMED = 'payment_intent_authentication_failure'
const NON_CONFERMATO = { t: 'La tua banca non ha confermato il pagamento.' }
/** The card service can't be reached from the phone. */
const UNHEARD = 'api_connection_error'
/** So often the bank may ask while the network loses its answers. */
const MOST_QUESTIONS = 5
/** Milliseconds until the cloud is asked what the bank knows. */
const PAUSE = 500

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

/**
 * `carta`: a card that the customer has just entered for this order. False when the checkout has to show the cart as the
 * cloud now has it. True when the order was placed or nothing is left in the cart, and also when the cloud can't be
 * reached: he has read that, and later learns what has become of the order.
 */
export async function sendOrder(session: Session, handler: StripeHandler, carta?: string): Promise<boolean> {
  const problem = missing(session)
  if (problem) return refuse(session, problem)
  if (!session.utente?.Codice) return lead(session, 'Login', { fromCarrello: true })
  const lacking = missingInProfile(session.doDatiOrdine!, session.cliente, translatorOf(session))
  if (lacking) {
    await showMessage(session, lacking)
    return lead(session, 'MieiDatiCli')
  }
  const check = (): Promise<[string, Negozio | undefined]> =>
    Promise.all([refusalOfPlace(session), findClosedShop(session, [...session.carrello!][0]!.IDNegozio)])
  // Whoever has entered his card has read that his order leaves now. So a short gap in the network ends nothing.
  const found = await (carta === undefined
    ? whileAsking(session, IN_CORSO, check)
    : whileLeaving(session, IN_CORSO, check))
  // The customer hears the rest here.
  if (carta !== undefined) forgetSending(session)
  if (!found) {
    await showMessage(session, NON_PARTITO)
    return true
  }
  const [refusal, closed] = found
  session.isSending = true
  if (closed) return leaveShop(session)
  if (refusal) return refuse(session, refusal)
  const dati = session.doDatiOrdine!
  const { Carta, Totale } = dati
  // While he entered his card, the price may have changed.
  const isConfirmed = carta !== undefined && Totale === dati.TotaleConfermato
  if (!isConfirmed && !(await showConfirmMessage(session, questionOf(session)))) return false
  dati.TotaleConfermato = Totale
  const card = Carta && Totale ? (carta ?? (await cardInUse(session))) : ''
  if (card === undefined) return false
  if (typeof card === 'object') return lead(session, card.screen)
  return tellOutcome(session, await placeOrder(session, handler, card))
}

/** Without an answer, nobody knows yet whether the order was placed. The result is that of `sendOrder`. */
async function tellOutcome(session: Session, answer: OrderAnswer | undefined): Promise<boolean> {
  if (answer?.EsitoBool) {
    await showPlaced(session, answer.Codice!)
    return true
  }
  if (answer) {
    if (answer.vuoto) {
      await whileWaiting(session, IN_CORSO, () => loadCart(session))
      await leaveCheckout(session, answer.Testo)
      return true
    }
    if (answer.scelta) session.doDatiOrdine!.leave(answer.scelta)
    return refuse(session, answer.Testo)
  }
  if (hasOldPage(session)) {
    // The cloud may not understand what the old page sends. The new one tells what has become of the order.
    loadNewPage(session)
    return false
  }
  session.isSending = false
  session.dttobj.addException('', new Error(SENZA_RISPOSTA.t))
  await showMessage(session, SENZA_RISPOSTA)
  // Only now, or he would read the certain news first and find this guess below it.
  inBackground(session, () => tellOfLastOrder(session))
  return true
}

/** From now on the customer hears what becomes of his order, also when the page is loaded again. */
export function beginSending(session: Session): OrderRequest {
  const request = requestOf(session)
  rememberSending(session, request.Codice)
  return request
}

/** `carta`: empty when the customer doesn't pay by card. Nothing when the cloud doesn't answer in time. */
export async function placeOrder(
  session: Session,
  handler: StripeHandler,
  carta: string,
): Promise<OrderAnswer | undefined> {
  const translate = translatorOf(session)
  const request = { ...beginSending(session), carta }
  const send = (): Promise<OrderAnswer | undefined> =>
    whileWaiting(session, IN_CORSO, () => untilAnswered(session, () => Ordine.inviaOrdine(session, request)))
  let answer = await send()
  // When the order can't be stored at once, its money is let go. Then the bank asks anew.
  for (let questions = 1; answer?.clientSecret; questions++) {
    const { clientSecret } = answer
    const { error } = await whileSaving(session, IN_CORSO, () => handler.handleCardPayment(clientSecret))
    // The customer may have agreed, and the network has lost that. The cloud finds out.
    const isUnheard = error?.type === UNHEARD && questions < MOST_QUESTIONS
    if (isUnheard) await session.sleep(PAUSE)
    const reason = error?.code === UNCONFIRMED ? translate(NON_CONFERMATO) : error?.message
    answer = error && !isUnheard ? refusal(reason + translate(ALTRA_CARTA)) : await send()
  }
  if (answer && !answer.EsitoBool) forgetSending(session)
  return answer
}

/** Names the price, because the sums may be out of sight. */
function questionOf(session: Session): string {
  const translate = translatorOf(session)
  if (isReservation(session)) return translate(CONFERMI_PRENOTAZIONE)
  const { Totale } = session.doDatiOrdine!
  return `${translate(CONFERMI_ORDINE)}<br><b>${translate(TOTALE)}: ${euro(Totale)}</b>`
}

async function refuse(session: Session, text: TranslatableText | string): Promise<false> {
  await showMessage(session, text)
  return false
}

/** Leads the customer to another screen. The order waits until he returns. */
function lead<Name extends ScreenName>(session: Session, name: Name, ...options: OptionsOf<Name>): false {
  Main.push(session, name, ...options)
  return false
}

/** For a cart with nothing left in it. */
export async function leaveCheckout(session: Session, reason: TranslatableText | string): Promise<void> {
  newCheckout(session)
  await showMessage(session, reason)
  Main.leave(session, 'Carrello')
}

/** A cart at a closed shop would keep the customer from ordering elsewhere. */
async function leaveShop(session: Session): Promise<boolean> {
  if (!(await showConfirmMessage(session, NEGOZIO_CHIUSO, [ANNULLA, SVUOTA]))) return false
  if (!(await whileWaiting(session, ATTENDI, () => deleteCarrello(session))))
    throw new Error('The cart could not be emptied')
  Main.openFirst(session)
  return true
}

/** The first thing that is missing. Empty when the order is complete. */
function missing(session: Session): string {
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

/**
 * The card to pay with. The customer confirms his last one, or chooses another on a further screen. Nothing when the
 * card service doesn't answer.
 */
async function cardInUse(
  session: Session,
): Promise<string | { readonly screen: 'CartaDiCredito' | 'BckCarteDiCredito' } | undefined> {
  // Nothing has left yet, so the phone's button still leads back.
  session.isSending = false
  const { EsitoBool, Testo, carte } = await whileAsking(session, IN_CORSO, () => Utente.carteSalvate(session))
  session.isSending = true
  if (!EsitoBool) {
    await showMessage(session, Testo)
    return undefined
  }
  const known = carte.find(({ inUso }) => inUso)
  const question = translatorOf(session)(CARTA_USATA, { last4: known?.card.last4 })
  if (known && (await showConfirmMessage(session, question, [CARTA_NUOVA, CONFERMA]))) return known.id
  return { screen: carte.length > 1 ? 'BckCarteDiCredito' : 'CartaDiCredito' }
}

/**
 * The key stays the same until the order is placed, even if the customer changes the order meanwhile. Then the next try
 * uses the money that is already reserved. Another tab may have placed the order: its lines are gone from the cart, and
 * what is there now is the next order.
 */
function requestOf({ doDatiOrdine, carrello, norbexParameters }: Session): OrderRequest {
  const dati = doDatiOrdine!
  const righe = Array.from(carrello!, ({ Codice, Quantita }) => ({ Codice: Codice!, Quantita: Quantita! }))
  if (!righe.some(({ Codice }) => sameKey(Codice, dati.RigaOrdine)))
    Object.assign(dati, { CodiceOrdine: generateUID36(), RigaOrdine: righe[0]?.Codice })
  return {
    Codice: dati.CodiceOrdine!,
    scelte: dati.scelte,
    righe,
    Totale: dati.Totale ?? 0,
    VersioneApp: norbexParameters?.Version ?? '',
  }
}
