// The cart of the app's user. The cloud stores and prices it. The session has the same lines as the cloud.

import { sameKey } from '../../../common/ids'
import { htmlEscape } from '../../../common/texts'
import type { Session } from '../../runtime'
import { formatData, inTown } from '../library/dates'
import { decodeHTML } from '../library/texts'
import { translatorOf } from '../library/translation'
import { vlTipoAssemblato, vlTipoCarrello } from '../valueLists/app'
import type { OpzioneDescritta } from '../ZOVIR/catalogue/prezzoProdotto'
import type { VProdotto } from '../ZOVIR/catalogue/vProdotto'
import { Carrello } from '../ZOVIR/orders/carrello'
import { calcolaRiga, compilaRiga, isPrenotabile } from '../ZOVIR/orders/righeCarrello'
import { chiusuraInCorso } from '../ZOVIR/shops/apertura'
import type { ChiusuraNegozio } from '../ZOVIR/shops/chiusuraNegozio'
import { Negozio } from '../ZOVIR/shops/negozio'
import { newCheckout } from './checkout'
import { noteStep } from './diary'

/** `opzioni`: the chosen options with their keys. */
export interface Aggiunta {
  readonly Quantita: number
  readonly opzioni: readonly (OpzioneDescritta & { readonly Codice: string | null })[]
  /** The customer's own text, for products that are only described in a document. */
  readonly TestoBundle?: string
  /** True when the customer could tick any number of options. */
  readonly Varianti?: boolean
}

export interface Rifiuto {
  /** The reason, as markup. */
  readonly testo: string
  /** The customer must finish or empty his cart first. */
  readonly apreCarrello?: boolean
}

const ALTRO_NEGOZIO = {
  t: "Completa il tuo ordine da '@nome' prima di iniziarne uno nuovo oppure svuota il carrello per cambiare negozio",
}
const C_E_PRENOTABILE = {
  t: 'Nel tuo carrello è presente un articolo "prenotabile".<br>Completa la prenotazione prima di iniziarne uno nuovo oppure svuota il carrello.',
}
const E_PRENOTABILE = {
  t: 'Questo è un prodotto di tipo "prenotabile".<br>Non è possibile aggiungere un prodotto di questa tipologia in un carrello con altri prodotti.',
}
const NEGOZIO_CHIUSO = {
  t: 'Questo negozio è chiuso attualmente.<br>Potrai ordinare nuovamente dal giorno @data.',
}

/** The lines stay in the order in which they were added, so that none moves while the customer changes quantities. */
export async function loadCart(session: Session): Promise<void> {
  session.carrello = await Carrello.loadCollection(session, {}, { orderBy: 'DataCreazione' })
}

export async function restoreCart(session: Session): Promise<void> {
  await loadCart(session)
  await checkCart(session)
}

/** A cart of an earlier day is dropped when its shop takes no orders any more. */
export async function checkCart(session: Session): Promise<void> {
  const [first] = session.carrello ?? []
  const shop = first && (await Negozio.loadByKey(session, { Codice: first.IDNegozio }))
  if (!shop) return
  if (!shop.Attivo)
    noteStep(session, 'deleteCarrelloNegozioNonAttivo() ', 'Negozio del carrello recuperato non attivo')
  else if (await closureOf(session, shop))
    noteStep(session, 'deleteCarrelloNegozioChiuso() ', 'Negozio del carrello recuperato chiuso')
  else return
  await deleteCarrello(session)
}

/**
 * Whether the cart is a request for a reservation. Such a request is answered by the shop, and nothing is delivered.
 */
export function isReservation({ carrello }: Session): boolean {
  return [...(carrello ?? [])].some(isPrenotabile)
}

/** Empties the cart. False when the cloud hasn't done so. */
export async function deleteCarrello(session: Session): Promise<boolean> {
  const righe = session.carrello
  for (const riga of righe ?? []) riga.deleted = true
  const isDeleted = righe ? await righe.save() : true
  noteStep(session, 'deleteCarrello() ', isDeleted ? 'Carrello eliminato' : 'Carrello non eliminato')
  newCheckout(session)
  await loadCart(session)
  return isDeleted
}

/** Why the product can't be added to the cart. Nothing when it can. */
export async function refusalOf(session: Session, prodotto: VProdotto): Promise<Rifiuto | undefined> {
  const translate = translatorOf(session)
  const [first] = session.carrello ?? []
  if (!first) {
    const shop = await Negozio.loadByKey(session, { Codice: prodotto.IDNegozio })
    const closure = shop && (await closureOf(session, shop))
    if (!closure) return undefined
    const data = formatData(inTown(closure.DataAl!).add(1, 'day'), 'DD MMMM', session.langCode ?? 'it')
    return { testo: translate(NEGOZIO_CHIUSO, { data }) }
  }
  if (!sameKey(first.IDNegozio, prodotto.IDNegozio)) {
    const shop = await Negozio.loadByKey(session, { Codice: first.IDNegozio })
    const nome = htmlEscape(decodeHTML(shop?.Nome ?? ''))
    return { testo: translate(ALTRO_NEGOZIO, { nome }), apreCarrello: true }
  }
  if (isPrenotabile(first)) return { testo: translate(C_E_PRENOTABILE) }
  const isToBook = prodotto.Assemblato && prodotto.Tipo === vlTipoAssemblato.Prenotabile
  return isToBook ? { testo: translate(E_PRENOTABILE) } : undefined
}

/**
 * Adds a product to the cart. False when the cloud refuses. A product without options only has one line, whatever its
 * quantity.
 */
export async function addToCarrello(
  session: Session,
  prodotto: VProdotto,
  { Quantita, opzioni, TestoBundle, Varianti }: Aggiunta,
): Promise<boolean> {
  const isSimple = !prodotto.Assemblato && !prodotto.FilePdf
  const known = [...(session.carrello ?? [])].find(({ IDProdotto }) => sameKey(IDProdotto, prodotto.Codice))
  const riga = isSimple && known ? known : newLine(session)
  riga.Quantita = (riga.Quantita ?? 0) + Quantita
  if (riga.inserted) {
    riga.TestoBundle = TestoBundle ?? null
    riga.Varianti = Varianti === true
    riga.Scelte = opzioni.map((opzione) => ({ IDOpzione: opzione.Codice ?? '', Quantita: opzione.Quantita }))
    compilaRiga(riga, prodotto, opzioni)
  } else calcolaRiga(riga)
  const isStored = await riga.save()
  await loadCart(session)
  return isStored
}

async function closureOf(session: Session, shop: Negozio): Promise<ChiusuraNegozio | undefined> {
  if (!session.appAttiva?.MdlChiusura) return undefined
  return chiusuraInCorso([...(await shop.collChiusureAttive.load())])
}

function newLine(session: Session): Carrello {
  const { utente, appAttiva, idGuest } = session
  const riga = new Carrello(session)
  riga.inserted = true
  riga.IDApp = appAttiva?.Codice ?? null
  riga.Tipo = utente?.Codice ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite
  riga.IDUtente = utente?.Codice ?? idGuest ?? null
  return riga
}
