// Sends the order, as often as it takes to know what became of it.

import type { TranslatableText } from '../../../../../common/texts'
import { generateUID36 } from '../../../../../common/ids'
import { inBackground } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { isReservation } from '../../../session/cart'
import { Utente } from '../../../ZOVIR/accounts/utente'
import { mancaNelProfilo, verificaDati } from '../../../ZOVIR/orders/controlliOrdine'
import { Ordine } from '../../../ZOVIR/orders/ordine'
import type { RichiestaOrdine, RispostaOrdine } from '../../../ZOVIR/orders/scelteOrdine'
import type { StripeHandler } from '../../../../view/widgets/stripe'
import type { Negozio } from '../../../ZOVIR/shops/negozio'
import { controllaDestinazione } from '../../../ZOVIR/shops/zone'
import { toCents } from '../../../library/money'
import { translatorOf } from '../../../library/translation'
import { vlTipoConsegna } from '../../../valueLists/app'
import { Main } from '../../navigation/main'
import type { OptionsOf, ScreenName } from '../../navigation/screens'
import { showConfirmMessage, showMessage, whileWaiting } from '../../shared/messages'
import {
  forgetSending,
  IN_CORSO,
  rememberSending,
  showPlaced,
  tellOfLastOrder,
  untilAnswered,
} from './lastOrder'

const CONFERMI_ORDINE = { t: "Confermi l'invio dell'ordine?" }
const CONFERMI_PRENOTAZIONE = { t: 'Confermi la richiesta di prenotazione?' }
const SENZA_RISPOSTA = {
  t: "Nessuna risposta dal server: l'ordine potrebbe essere partito. Controlla nei tuoi ordini.",
}

const CARTA_USATA = (last4: string): string =>
  `Vuoi pagare con la carta di credito (****-${last4}) che hai usato per il tuo ultimo ordine?`
const CARTA_NUOVA = { t: 'No, inserisci nuova' }
const CONFERMA = { t: 'Conferma' }
const ALTRA_CARTA = "<br>Prova con un'altra carta o scegli un altro metodo di pagamento"

/** `carta`: a new one, which the customer has just entered for this order. False while there is no order. */
export async function sendOrder(session: Session, handler: StripeHandler, carta?: string): Promise<boolean> {
  const problem = missing(session)
  if (problem) return refuse(session, problem)
  if (!session.utente?.Codice) return lead(session, 'Login', { fromCarrello: true })
  const lacking = mancaNelProfilo(session.doDatiOrdine!, session.cliente, translatorOf(session))
  if (lacking) {
    await showMessage(session, lacking)
    return lead(session, 'MieiDatiCli')
  }
  const refusal = await whileWaiting(session, IN_CORSO, () => refusalOfPlace(session))
  if (refusal) return refuse(session, refusal)
  const question = isReservation(session) ? CONFERMI_PRENOTAZIONE : CONFERMI_ORDINE
  if (!carta && !(await showConfirmMessage(session, question))) return false
  const { Carta, Totale } = session.doDatiOrdine!
  const card = Carta && Totale ? (carta ?? (await cardInUse(session))) : ''
  if (card === undefined) return false
  if (typeof card === 'object') return lead(session, card.screen)
  const answer = await placeOrder(session, handler, card)
  if (answer?.EsitoBool) {
    await showPlaced(session, answer.Codice!)
    return true
  }
  if (!answer) inBackground(session, () => tellOfLastOrder(session))
  return refuse(session, answer?.Testo ?? SENZA_RISPOSTA)
}

/** `carta`: empty where none is charged. Nothing when the cloud stays silent for too long. */
export async function placeOrder(
  session: Session,
  handler: StripeHandler,
  carta: string,
): Promise<RispostaOrdine | undefined> {
  const send = (): Promise<RispostaOrdine | undefined> => {
    const request = { ...requestOf(session), carta }
    return whileWaiting(session, IN_CORSO, () =>
      untilAnswered(session, () => Ordine.inviaOrdine(session, request)),
    )
  }
  rememberSending(session, requestOf(session).Codice)
  let answer = await send()
  if (answer?.clientSecret) {
    const { error } = await handler.handleCardPayment(answer.clientSecret)
    answer = error ? { EsitoBool: false, Testo: error.message + ALTRA_CARTA } : await send()
  }
  if (answer && !answer.EsitoBool) forgetSending(session)
  return answer
}

async function refuse(session: Session, text: TranslatableText | string): Promise<false> {
  await showMessage(session, text)
  return false
}

/** The order waits until the customer comes back from there. */
function lead<Name extends ScreenName>(session: Session, name: Name, ...options: OptionsOf<Name>): false {
  Main.push(session, name, ...options)
  return false
}

/** The first thing that an order still needs. Empty when there is all of it. */
function missing(session: Session): string {
  const { scelte, SubTotale, TipoConsegna, DoNegozio } = session.doDatiOrdine!
  const { Testo } = verificaDati(
    {
      scelte,
      subTotale: toCents(SubTotale),
      righe: session.carrello?.length ?? 0,
      prenotazione: isReservation(session),
      OrdineMinimo: (DoNegozio as Negozio | null)?.OrdineMinimo ?? null,
      TipoConsegna,
    },
    translatorOf(session),
  )
  return Testo
}

/** Before anybody enters a card for a place where nobody delivers. */
async function refusalOfPlace(session: Session): Promise<string> {
  const { scelte, TipoConsegna, DoNegozio } = session.doDatiOrdine!
  if (TipoConsegna !== vlTipoConsegna.Domicilio) return ''
  const { appAttiva: app } = session
  const [zone, zoneNegozio] = await Promise.all([
    app!.collZonaConsegna.load(),
    (DoNegozio as Negozio).collZoneConsegna.load(),
  ])
  const { Latitudine, Longitudine, Raggio } = app!
  const territorio = { Latitudine, Longitudine, Raggio, zone: [...zone] }
  return controllaDestinazione(scelte, territorio, [...zoneNegozio], translatorOf(session)).Testo
}

/**
 * The customer's last one, if he wants to pay with it again, or the screen where he finds another one. Nothing when the
 * card service can't tell now.
 */
async function cardInUse(
  session: Session,
): Promise<string | { readonly screen: 'CartaDiCredito' | 'BckCarteDiCredito' } | undefined> {
  const { EsitoBool, Testo, carte } = await whileWaiting(session, IN_CORSO, () =>
    Utente.carteSalvate(session),
  )
  if (!EsitoBool) {
    await showMessage(session, Testo)
    return undefined
  }
  const known = carte.find(({ inUso }) => inUso)
  const question = CARTA_USATA(known?.card.last4 ?? '')
  if (known && (await showConfirmMessage(session, question, [CARTA_NUOVA, CONFERMA]))) return known.id
  return { screen: carte.length > 1 ? 'BckCarteDiCredito' : 'CartaDiCredito' }
}

/** With the same key until the order is placed, also when the customer changes it meanwhile. */
function requestOf({ doDatiOrdine, carrello, norbexParameters }: Session): RichiestaOrdine {
  const dati = doDatiOrdine!
  dati.CodiceOrdine ??= generateUID36()
  return {
    Codice: dati.CodiceOrdine,
    scelte: dati.scelte,
    righe: Array.from(carrello!, ({ Codice, Quantita }) => ({ Codice: Codice!, Quantita: Quantita! })),
    Totale: dati.Totale ?? 0,
    VersioneApp: norbexParameters?.Version ?? '',
  }
}
