// Shows an offer or a message of the town as a card over the open screen.

import { htmlEscape } from '../../../common/texts'
import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { loadCurrent } from '../../data/promotions/current'
import { VNotifica } from '../../data/promotions/notifica'
import { VOfferta } from '../../data/promotions/offerta'
import { Ordine } from '../../data/orders/ordine'
import { Main } from '../navigation/main'
import { awaitsOrder } from '../orders/checkout/lastOrder'
import { showConfirmMessage } from '../shared/messages'
import { followLink } from '../shared/followLink'
import type { Collegamento } from '../shared/followLink'
import { pictureOf } from '../shared/pictures'

interface Card extends Collegamento {
  readonly Titolo: string | null
  readonly Descrizione: string | null
  readonly Immagine: string | null
}

const VISUALIZZA = { t: 'Visualizza' }
const CHIUDI = { t: 'Chiudi' }
const ORDINE = { t: "Ci sono novità per l'ordine #@numero." }
const VIEW = 0
const LONGEST_TEXT = 100
const SHORTENED = 40

/** The latest offer that is on, once for each start of the app. News of an order come first. */
export async function showOffer(session: Session): Promise<void> {
  if (session.bOffertaLetta || awaitsOrder(session)) return
  const latest = await latestOffer(session)
  if (!latest || session.bOffertaLetta) return
  session.bOffertaLetta = true
  await showCard(session, 'Offerta', latest, true)
}

/** Nobody has asked for it, so nobody reads that it can't come. */
async function latestOffer(session: Session): Promise<VOfferta | undefined> {
  try {
    return [...(await loadCurrent(session, VOfferta, { Attiva: true }))].at(-1)
  } catch (error) {
    session.dttobj.addWarning('', `The offer can't be shown: ${String(error)}`)
    return undefined
  }
}

/**
 * `Codice`: the key of the campaign, or of the order that the message is about. `unasked`: the user hasn't tapped the
 * message.
 */
export async function showNotification(session: Session, Codice: string, unasked = false): Promise<void> {
  const card = await VNotifica.apri(session, Codice)
  if (card) return showCard(session, 'Notifica', card, unasked)
  const ordine = session.utente?.Codice ? await Ordine.apri(session, Codice) : null
  if (ordine) await offerOrder(session, ordine)
  else session.dttobj.addWarning('', 'Notifica non trovata')
}

/** The message may also have come while the user was at something else, so he is asked. */
async function offerOrder(session: Session, objOrd: Ordine): Promise<void> {
  const question = translatorOf(session)(ORDINE, { numero: objOrd.Numero })
  if (await showConfirmMessage(session, question, [CHIUDI, VISUALIZZA]))
    Main.push(session, 'ThankYouPage', { objOrd, bMyOrder: true })
}

async function showCard(
  session: Session,
  kind: 'Offerta' | 'Notifica',
  card: Card,
  unasked: boolean,
): Promise<void> {
  const translate = translatorOf(session)
  const picture = pictureOf(session, kind, card.Immagine)
  const text = card.Descrizione ?? ''
  const shortened = text.length > LONGEST_TEXT ? `${text.slice(0, SHORTENED)}...` : text
  const answer = await session.popup({
    type: 'alert',
    style: 'promotion-card',
    message: [
      picture && `<img src="${htmlEscape(picture)}" alt="">`,
      card.Titolo && `<h6>${htmlEscape(card.Titolo)}</h6>`,
      shortened && `<p>${htmlEscape(shortened)}</p>`,
    ]
      .filter(Boolean)
      .join(''),
    buttons: [translate(VISUALIZZA), translate(CHIUDI)],
    unasked,
  })
  if (answer === VIEW) await followLink(session, card)
}
