// The checkout of the cart, with what the customer has chosen there. His choices outlast the page. The cloud decides
// again whether they are possible when he sends the order.

import { isRecord } from '../../common/values'
import type { Session } from '../../runtime'
import { DatiOrdine } from '../data/orders/checkout/datiOrdine'
import { forgetState, keepState, keptState } from './keptState'

/** What the cloud answers again. */
const ANSWERS = new Set([
  'DoNegozio',
  'SubTotale',
  'ImportoCoupon',
  'CostoConsegna',
  'Totale',
  'TotaleConfermato',
  'IDCoupon',
  'DescCoupon',
  'NumeroOrdine',
])
/** These can be long. They are only remembered where there is room for them. */
const LONG_TEXTS = new Set(['NotaOrdine', 'NotaAltriProdotti', 'MessaggioRegalo'])

export function newCheckout(session: Session): void {
  begin(session, new DatiOrdine(session))
  forgetState(session, 'vykCheckout')
}

/** Opens the checkout as the customer left it before the page was loaded again. */
export function reopenCheckout(session: Session): void {
  const kept = session.carrello?.length ? keptState(session, 'vykCheckout') : undefined
  if (isRecord(kept)) begin(session, DatiOrdine.fromJSON(session, kept))
  else newCheckout(session)
}

/** Must be called after somebody has signed in, because nobody else gets the choices back. */
export function keepCheckout(session: Session): void {
  const values = Object.entries(session.doDatiOrdine?.intoJSON() ?? {}).filter(([name]) => !ANSWERS.has(name))
  if (keepState(session, 'vykCheckout', Object.fromEntries(values))) return
  const short = values.filter(([name]) => !LONG_TEXTS.has(name))
  keepState(session, 'vykCheckout', Object.fromEntries(short))
}

function begin(session: Session, dati: DatiOrdine): void {
  session.doDatiOrdine = dati
  dati.onChange = () => {
    if (session.doDatiOrdine === dati) keepCheckout(session)
  }
}
