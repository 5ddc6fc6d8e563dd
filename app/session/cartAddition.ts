// Adds products to the cart of the app's user, and tells why one can't be added.

import { sameKey } from '../../common/ids'
import { htmlEscape } from '../../common/texts'
import { isTooMuch, translatorOf } from '../../runtime'
import type { Session } from '../../runtime'
import { vlTipoAssemblato, vlTipoCarrello } from '../valueLists/app'
import type { DescribedOption } from '../data/catalogue/productPrice'
import type { VProdotto } from '../data/catalogue/vProdotto'
import { Carrello } from '../data/orders/cart/carrello'
import { fillLine, isToReserve } from '../data/orders/cart/cartLines'
import { loadCart, takeCart } from './cart'
import { TROPPI_TENTATIVI } from '../library/esitoFx'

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

/** What each session has added last, and its cart of that moment. */
const lastAdded = new WeakMap<Session, { readonly line: Carrello; readonly cart: Session['carrello'] }>()
/** Lines of which the phone hasn't heard yet whether they are stored. When the network is back, it adds the same once more. */
const unheard = new WeakMap<Addition, Carrello>()

/** Why the product doesn't go with what is in the cart. Whether it can be ordered now is told by the cloud. */
export function refusalOf(session: Session, prodotto: VProdotto): CartRefusal | undefined {
  const translate = translatorOf(session)
  const [first] = session.carrello ?? []
  if (!first) return undefined
  if (!sameKey(first.IDNegozio, prodotto.IDNegozio)) {
    const nome = htmlEscape(first.NomeNegozio)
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
  return session.userTurns.run(() => add(session, prodotto, addition))
}

async function add(
  session: Session,
  prodotto: VProdotto,
  addition: Addition,
): Promise<CartRefusal | undefined> {
  await takeCart(session)
  const line = unseenLine(session, newLine(session, prodotto, addition), unheard.get(addition))
  const save = async (): Promise<boolean> => {
    lastAdded.set(session, { line, cart: session.carrello })
    unheard.set(addition, line)
    // The cloud may have stored it before, and only the cart couldn't be loaded.
    const isStored = !line.inserted || (await line.save())
    await loadCart(session)
    unheard.delete(addition)
    return isStored
  }
  if (await save()) return undefined
  const reason = ['IDProdotto', 'Scelte', 'DescOpzioni'].map((name) => line.getError(name)).find(Boolean)
  // If only the answer was lost, the cloud can tell it now.
  if (!reason && (await save())) return undefined
  const other = isTooMuch(line.saveError()) ? { t: TROPPI_TENTATIVI } : ERRORE
  // Another phone of the customer may have changed the cart meanwhile.
  return refusalOf(session, prodotto) ?? { text: reason ?? translatorOf(session)(other) }
}

/**
 * Somebody who hears nothing adds the same once more. That must not make two of it, so he gets the same line until the cart
 * has been loaded again and shows whether it is there.
 */
function unseenLine(session: Session, wished: Carrello, known?: Carrello): Carrello {
  const last = lastAdded.get(session)
  const line = known ?? (last?.cart === session.carrello ? last?.line : undefined)
  return line && wishOf(line) === wishOf(wished) ? line : wished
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
