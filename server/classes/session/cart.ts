// The cart of whoever uses the app. The cloud keeps and prices it; the session has it as the cloud has it.

import { sameKey } from '../../../common/ids'
import type { Session } from '../../runtime'
import { decodeHTML } from '../library/texts'
import { vlTipoAssemblato, vlTipoCarrello } from '../valueLists/app'
import type { OpzioneDescritta } from '../ZOVIR/catalogue/prezzoProdotto'
import type { VProdotto } from '../ZOVIR/catalogue/vProdotto'
import { Carrello } from '../ZOVIR/orders/carrello'
import { DatiOrdine } from '../ZOVIR/orders/datiOrdine'
import { calcolaRiga, compilaRiga, isPrenotabile } from '../ZOVIR/orders/righeCarrello'
import { Negozio } from '../ZOVIR/shops/negozio'

/** `opzioni`: those that the customer has chosen, with their keys. */
export interface Aggiunta {
  readonly Quantita: number
  readonly opzioni: readonly (OpzioneDescritta & { readonly Codice: string | null })[]
  /** About a product that only a document describes. */
  readonly TestoBundle?: string
}

const ALTRO_NEGOZIO = (name: string): string =>
  `Completa il tuo ordine da '${name}' prima di iniziarne uno nuovo oppure svuota il carrello per cambiare negozio`
const C_E_PRENOTABILE =
  'Nel tuo carrello è presente un articolo "prenotabile".<br>Completa la prenotazione prima di iniziarne uno nuovo oppure svuota il carrello.'
const E_PRENOTABILE =
  'Questo è un prodotto di tipo "prenotabile".<br>Non è possibile aggiungere un prodotto di questa tipologia in un carrello con altri prodotti.'

export async function loadCart(session: Session): Promise<void> {
  session.carrello = await Carrello.loadCollection(session, {})
}

export function newCheckout(session: Session): void {
  session.doDatiOrdine = new DatiOrdine(session)
}

/** Why the product can't go into the cart; empty when it can. */
export async function refusalOf(session: Session, prodotto: VProdotto): Promise<string> {
  const [first] = session.carrello ?? []
  if (!first) return ''
  if (!sameKey(first.IDNegozio, prodotto.IDNegozio)) {
    const shop = await Negozio.loadByKey(session, { Codice: first.IDNegozio })
    return ALTRO_NEGOZIO(decodeHTML(shop?.Nome ?? ''))
  }
  if (isPrenotabile(first)) return C_E_PRENOTABILE
  return prodotto.Assemblato && prodotto.Tipo === vlTipoAssemblato.Prenotabile ? E_PRENOTABILE : ''
}

/** False when the cloud doesn't take it. A simple product has one line, whatever its quantity. */
export async function addToCarrello(
  session: Session,
  prodotto: VProdotto,
  { Quantita, opzioni, TestoBundle }: Aggiunta,
): Promise<boolean> {
  const isSimple = !prodotto.Assemblato && !prodotto.FilePdf
  const known = [...(session.carrello ?? [])].find(({ IDProdotto }) => sameKey(IDProdotto, prodotto.Codice))
  const riga = isSimple && known ? known : newLine(session)
  riga.Quantita = (riga.Quantita ?? 0) + Quantita
  if (riga.inserted) {
    riga.TestoBundle = TestoBundle ?? null
    riga.Scelte = opzioni.map((opzione) => ({ IDOpzione: opzione.Codice ?? '', Quantita: opzione.Quantita }))
    compilaRiga(riga, prodotto, opzioni)
  } else calcolaRiga(riga)
  const isStored = await riga.save()
  await loadCart(session)
  return isStored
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
