// Earlier forms of the checkout, with sheets that rise from the bottom. Our own checkout
// doesn't call them: they are for a town whose app keeps the older one.

import type { TranslatableText } from '../../../../common/texts'
import { translatorOf } from '../../../../runtime'
import type { Session, StripeHandler } from '../../../../runtime'
import { formatData, inTown, startOfDay } from '../../../library/dates'
import { vlTipoConsegna } from '../../../valueLists/app'
import type { SavedCard } from '../../../data/accounts/utente'
import { VModPagameto } from '../../../data/orders/checkout/modalitaPagamento'
import { Negozio } from '../../../data/shops/negozio'
import { NegozioTipoConsegna } from '../../../data/shops/negozioTipoConsegna'
import { distanceBetween, FUORI_ZONA_APP, FUORI_ZONA_NEGOZIO, isInZone } from '../../../data/shops/zones'
import { showMessage } from '../../shared/messages'
import { showPlaced } from './lastOrder'
import { placeOrder } from './placeOrder'

const INVIATO = {
  t: 'Il tuo ordine è stato inviato con successo.<br><br>A breve riceverai una mail o una telefonata di conferma.',
}
const ERRORE = { t: "Errore nell'invio dell'ordine!" }
const TROPPO_DISTANTE = { t: "L'indirizzo di consegna è troppo distante." }
const CARTE = { t: 'Carte di credito' }
const NUOVA = { t: 'Inserisci una nuova carta' }

/** `paymentMethodId`: missing when the customer pays on delivery. When the card is refused, no order is placed. */
export async function pagaCarrelloOLD(
  session: Session,
  handler: StripeHandler,
  paymentMethodId = '',
): Promise<void> {
  const Totale = session.doDatiOrdine!.Totale ?? 0
  const answer = await placeOrder(session, handler, { Totale, carta: paymentMethodId })
  if (answer?.EsitoBool) await showPlaced(session, answer.Codice!, INVIATO)
  else await showMessage(session, answer?.Testo || ERRORE)
}

/** Checks whether the shop delivers to the customer. A shop's own zones are used instead of the town's. */
export async function checkDistance(session: Session): Promise<boolean> {
  const { doDatiOrdine: dati, appAttiva: app } = session
  if (!dati || !app || dati.TipoConsegna !== vlTipoConsegna.Domicilio) return true
  const ofShop = [...(await (dati.DoNegozio as Negozio).collZoneConsegna.load())]
  const ofTown = ofShop.length > 0 ? [] : [...(await app.collZonaConsegna.load())]
  const zones = ofShop.length > 0 ? ofShop : ofTown
  const isInside = zones.length > 0 ? isInZone(zones, dati) : distanceBetween(app, dati) <= (app.Raggio ?? 0)
  if (isInside) return true
  const refusal =
    ofShop.length > 0 ? FUORI_ZONA_NEGOZIO : ofTown.length > 0 ? FUORI_ZONA_APP : TROPPO_DISTANTE
  await showMessage(session, refusal)
  return false
}

/** Lets the customer choose a card and gives its index. The index after the last card means a new one. */
export function setPopupCreditCard(
  session: Session,
  cards: readonly SavedCard[],
): Promise<number | undefined> {
  const translate = translatorOf(session)
  const known = cards.map(({ card, inUso }, id) => ({
    id,
    text: `****-****-****-${card.last4} ${card.exp_month}/${card.exp_year}`,
    ...(inUso ? { cssClass: 'last-card' } : {}),
  }))
  const buttons = [...known, { id: cards.length, text: translate(NUOVA), icon: 'add' }]
  return session.popup({ type: 'actionsheet', title: translate(CARTE), buttons })
}

export async function showPopTipoConsegna(session: Session): Promise<void> {
  const rows = await NegozioTipoConsegna.loadCollection(session, { IDNegozio: shopOf(session), Attivo: true })
  const chosen = await pick(session, { t: 'Tipo Consegna' }, [...rows], ({ TipoConsegna }) => {
    const { n: text = '', d: icon = '' } = vlTipoConsegna.decodeValue(TipoConsegna, session) ?? {}
    return { text, icon }
  })
  if (!chosen) return
  const DescNegozioTipoConsegna = vlTipoConsegna.getText(chosen.TipoConsegna, session)
  Object.assign(session.doDatiOrdine!, { IDNegozioTipoConsegna: chosen.Codice, DescNegozioTipoConsegna })
}

export async function showPopFasciaOraria(session: Session): Promise<void> {
  const day = inTown(session.doDatiOrdine!.DataConsegna ?? Date.now())
  const isToday = day.isSame(startOfDay(), 'day')
  const rows = await Negozio.getCollFasceOrarie(session, shopOf(session), day.day(), isToday)
  const chosen = await pick(session, { t: 'Orario consegna' }, [...rows], ({ Descrizione, Dalle, Alle }) => {
    const [from, to] = [Dalle, Alle].map((time) => (time ? formatData(time, 'HH:mm') : ''))
    return { text: `${Descrizione ?? ''} | ${from}-${to}` }
  })
  if (chosen)
    Object.assign(session.doDatiOrdine!, {
      IDFasciaOraria: chosen.Codice,
      DescFasciaOraria: chosen.Descrizione,
    })
}

export async function showPopModPagamento(session: Session): Promise<void> {
  const rows = await VModPagameto.loadCollection(session, { IDApp: session.appAttiva?.Codice })
  const chosen = await pick(session, { t: 'Modalità pagamento' }, [...rows], ({ Descrizione }) => ({
    text: Descrizione ?? '',
  }))
  if (chosen)
    Object.assign(session.doDatiOrdine!, {
      IDMetodoPagamento: chosen.Codice,
      DescMetodoPagamento: chosen.Descrizione,
    })
}

async function pick<Row>(
  session: Session,
  title: TranslatableText,
  rows: readonly Row[],
  show: (row: Row) => { readonly text: string; readonly icon?: string },
): Promise<Row | undefined> {
  const buttons = rows.map((row, id) => ({ id, ...show(row) }))
  const answer = await session.popup({
    type: 'actionsheet',
    title: translatorOf(session)(title),
    buttons,
  })
  return answer === undefined ? undefined : rows[answer]
}

function shopOf({ carrello }: Session): string {
  return [...(carrello ?? [])][0]?.IDNegozio ?? ''
}
