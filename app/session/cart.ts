// The cart of the app's user. The cloud stores and prices it. The session has the same lines as the cloud.

import { sameKey } from '../../common/ids'
import { htmlEscape } from '../../common/texts'
import type { Session } from '../../runtime'
import { formatData, inTown } from '../library/dates'
import { translatorOf } from '../library/translation'
import { vlTipoAssemblato, vlTipoCarrello } from '../valueLists/app'
import type { DescribedOption } from '../data/catalogue/productPrice'
import type { VProdotto } from '../data/catalogue/vProdotto'
import { Carrello } from '../data/orders/cart/carrello'
import { fillLine, isToReserve } from '../data/orders/cart/cartLines'
import { NEGOZIO_CHIUSO } from '../data/shops/opening'
import type { ClosedPeriod } from '../data/shops/opening'
import { closureOn } from '../data/shops/chiusuraNegozio'
import { Negozio } from '../data/shops/negozio'
import { newCheckout } from './checkout'
import { noteStep } from './diary'

/** `options`: the chosen options with their keys. */
export interface Addition {
  readonly Quantita: number
  readonly options: readonly (DescribedOption & { readonly Codice: string | null })[]
  /** The customer's own text, for products that are only described in a document. */
  readonly TestoBundle?: string
  /** True when the customer could tick any number of options. */
  readonly Varianti?: boolean
}

export interface CartRefusal {
  /** The reason, as markup. */
  readonly text: string
  /** The customer must finish or empty his cart first. */
  readonly opensCart?: boolean
}

const CART_TO_TAKE = 'vykCartToTake'
const ALTRO_NEGOZIO = {
  t: "Completa il tuo ordine da '@nome' prima di iniziarne uno nuovo oppure svuota il carrello per cambiare negozio",
}
const C_E_PRENOTABILE = {
  t: 'Nel tuo carrello è presente un articolo "prenotabile".<br>Completa la prenotazione prima di iniziarne uno nuovo oppure svuota il carrello.',
}
const E_PRENOTABILE = {
  t: 'Questo è un prodotto di tipo "prenotabile".<br>Non è possibile aggiungere un prodotto di questa tipologia in un carrello con altri prodotti.',
}
const ERRORE = { t: 'ATTENZIONE! Si è verificato un errore' }
const CHIUSO_FINO_A = {
  t: 'Questo negozio è chiuso attualmente.<br>Potrai ordinare nuovamente dal giorno @data.',
}

/**
 * The line that was added last, until the cart was loaded again. Somebody who hears nothing adds the same once more. That
 * must not make two of it.
 */
const unanswered = new WeakMap<Session, Carrello>()

/** Must be called when a user has signed in. He gets the cart that he has filled as a guest. */
export function mustTakeCart(session: Session): void {
  session.setCookie(CART_TO_TAKE, 'true', { exdays: 1 })
}

/** The connection may have broken while the user signed in. So this is done before the cart is used again. */
async function takeCart(session: Session): Promise<void> {
  if (!session.cookies[CART_TO_TAKE]) return
  await Carrello.prendiCarrello(session)
  session.setCookie(CART_TO_TAKE, '', { exdays: 0 })
}

/** The lines stay in the order in which they were added, so that none moves while the customer changes quantities. */
export async function loadCart(session: Session): Promise<void> {
  await takeCart(session)
  session.carrello = await Carrello.loadCollection(session, {}, { orderBy: 'DataCreazione' })
  // From now on the customer sees whether it is there.
  unanswered.delete(session)
}

export async function restoreCart(session: Session): Promise<void> {
  await loadCart(session)
  await checkCart(session)
}

/** A cart of an earlier day is dropped when its shop takes no orders any more. */
export async function checkCart(session: Session): Promise<void> {
  const closed = await findClosedShop(session)
  if (!closed) return
  if (closed.Attivo)
    noteStep(session, 'deleteCarrelloNegozioChiuso() ', 'Negozio del carrello recuperato chiuso')
  else noteStep(session, 'deleteCarrelloNegozioNonAttivo() ', 'Negozio del carrello recuperato non attivo')
  await deleteCarrello(session)
}

/** The shop of the cart, if it takes no orders now. */
export async function findClosedShop(session: Session): Promise<Negozio | undefined> {
  const [first] = session.carrello ?? []
  const shop = first && (await Negozio.loadByKey(session, { Codice: first.IDNegozio }))
  if (!shop) return undefined
  return !shop.Attivo || (await closureOn(session, shop)) ? shop : undefined
}

/**
 * Whether the cart is a request for a reservation. Such a request is answered by the shop, and nothing is delivered.
 */
export function isReservation({ carrello }: Session): boolean {
  return [...(carrello ?? [])].some(isToReserve)
}

/** Empties the cart. False when the cloud hasn't done so. */
export async function deleteCarrello(session: Session): Promise<boolean> {
  const lines = session.carrello
  for (const line of lines ?? []) line.deleted = true
  const isDeleted = lines ? await lines.save() : true
  noteStep(session, 'deleteCarrello() ', isDeleted ? 'Carrello eliminato' : 'Carrello non eliminato')
  if (isDeleted) newCheckout(session)
  else for (const line of lines!) line.deleted = false
  await loadCart(session)
  return isDeleted
}

/** A shop that is closed today takes no orders for later days either. */
export function refusalWhileClosed(session: Session, { DataAl }: ClosedPeriod): string {
  const data = formatData(inTown(DataAl!).add(1, 'day'), 'DD MMMM', session.langCode ?? 'it')
  return translatorOf(session)(CHIUSO_FINO_A, { data })
}

/** Why the product can't be added to the cart. Nothing when it can. */
export async function refusalOf(session: Session, prodotto: VProdotto): Promise<CartRefusal | undefined> {
  const translate = translatorOf(session)
  const [first] = session.carrello ?? []
  if (!first) {
    const shop = await Negozio.loadByKey(session, { Codice: prodotto.IDNegozio })
    if (!shop?.Attivo) return { text: translate(NEGOZIO_CHIUSO) }
    const closure = await closureOn(session, shop)
    return closure && { text: refusalWhileClosed(session, closure) }
  }
  if (!sameKey(first.IDNegozio, prodotto.IDNegozio)) {
    const shop = await Negozio.loadByKey(session, { Codice: first.IDNegozio })
    const nome = htmlEscape(shop?.Nome)
    return { text: translate(ALTRO_NEGOZIO, { nome }), opensCart: true }
  }
  if (isToReserve(first)) return { text: translate(C_E_PRENOTABILE) }
  const isToBook = prodotto.Assemblato && prodotto.Tipo === vlTipoAssemblato.Prenotabile
  return isToBook ? { text: translate(E_PRENOTABILE) } : undefined
}

/** Adds a product to the cart. Tells why the cloud refuses. */
export function addToCarrello(
  session: Session,
  prodotto: VProdotto,
  addition: Addition,
): Promise<CartRefusal | undefined> {
  return session.cartTurns.run(() => add(session, prodotto, addition))
}

async function add(
  session: Session,
  prodotto: VProdotto,
  addition: Addition,
): Promise<CartRefusal | undefined> {
  await takeCart(session)
  const wished = newLine(session, prodotto, addition)
  const earlier = unanswered.get(session)
  const line = earlier && wishOf(earlier) === wishOf(wished) ? earlier : wished
  const save = async (): Promise<boolean> => {
    unanswered.set(session, line)
    const isStored = await line.save()
    await loadCart(session)
    return isStored
  }
  if (await save()) return undefined
  const reason = ['IDProdotto', 'Scelte', 'DescOpzioni'].map((name) => line.getError(name)).find(Boolean)
  // If only the answer was lost, the cloud can tell it now.
  if (!reason && (await save())) return undefined
  // Another phone of the customer may have changed the cart meanwhile.
  return (await refusalOf(session, prodotto)) ?? { text: reason ?? translatorOf(session)(ERRORE) }
}

function wishOf({ IDUtente, IDProdotto, Quantita, Scelte, TestoBundle }: Carrello): string {
  return JSON.stringify([IDUtente, IDProdotto, Quantita, Scelte, TestoBundle])
}

function newLine(
  session: Session,
  prodotto: VProdotto,
  { Quantita, options, TestoBundle, Varianti }: Addition,
): Carrello {
  const { utente, appAttiva, idGuest } = session
  const line = new Carrello(session)
  line.inserted = true
  line.IDApp = appAttiva?.Codice ?? null
  line.Tipo = utente?.Codice ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite
  line.IDUtente = utente?.Codice ?? idGuest ?? null
  line.Quantita = Quantita
  line.TestoBundle = TestoBundle ?? null
  line.Varianti = Varianti === true
  line.Scelte = options.map((option) => ({ IDOpzione: option.Codice ?? '', Quantita: option.Quantita }))
  fillLine(line, prodotto, options)
  return line
}
