// What visitors may do with carts and orders. Orders are only placed, read and changed through operations.

import { cloudPart } from '../../../runtime'
import type { CloudPart, Session } from '../../../runtime'
import { readCount, readKey, readText } from '../../library/sent'
import { openOrder } from './openOrder.cloud'
import { OPEN_STATES, IN_PROGRESS, listOpenOrders, listOrders, listSortedOrders } from './orderLists.cloud'
import { cercaInviato, inviaOrdine } from './checkout/inviaOrdine.cloud'
import { VModPagameto } from './checkout/modalitaPagamento'
import { numberSaved } from './checkout/orderNumber.cloud'
import { Ordine } from './ordine'
import { OrdineNegozio } from './ordineNegozio'
import { cambiaStato, followState } from './ordineNegozio.cloud'
import { calcolaTotali } from './checkout/prepareOrder.cloud'
import { readOrderChoices } from './checkout/orderRequest'
import { ORDINE_AL_NEGOZIO, PRENOTAZIONE_AL_NEGOZIO, RISPOSTA_AL_CLIENTE } from './notices/orderMails'
import type { OrderMail } from './notices/orderMails'
import { mailBodyForShop } from './notices/mailForShop.cloud'
import { printReceipt } from './notices/receipt.cloud'

/** `openStates`: the states that count as open. */
const listWith =
  (openStates: readonly string[]) =>
  (session: Session, ...sent: unknown[]) => {
    // What the caller sent arrives as `unknown`, in this order. A `dataConsegna` that is no `Date`
    // is dropped rather than refused, and only a literal `true` in `bFilter` passes on
    // `openStates`; `'true'` or 1 leaves `states` undefined.
    const [dataConsegna, numOrdine, maxResults, numOffset, bFilter] = sent
    return listOrders(session, {
      dataConsegna: dataConsegna instanceof Date ? dataConsegna : undefined,
      numOrdine: readText(numOrdine),
      maxResults: readCount(maxResults),
      numOffset: readCount(numOffset),
      states: bFilter === true ? openStates : undefined,
    })
  }

/**
 * Fixes the mail and leaves the two keys to the caller, so one handler serves the three `getHtml…`
 * calls below.
 */
const bodyOf = (mail: OrderMail) => (session: Session, codOrdine: unknown, codNegozio: unknown) =>
  mailBodyForShop(session, readKey(codOrdine), readKey(codNegozio), mail)

/**
 * In `call`, `by` names who may call an operation and `run` receives the session, then the sent
 * values. These are unchecked, so each wrapper passes them through a `read…` function first.
 * `inviaOrdine` is handed over directly and gets them raw. The two order classes have no `load`,
 * which keeps reading to the listed operations.
 */
export const orderRights: readonly CloudPart[] = [
  cloudPart(Ordine, {
    onSave: numberSaved,
    call: {
      calcolaTotali: {
        by: 'everybody',
        // Totals are open to everybody, while sending the order takes a customer.
        run: (session, scelte) => calcolaTotali(session, readOrderChoices(scelte)),
      },
      inviaOrdine: { by: 'customer', run: inviaOrdine },
      cercaInviato: { by: 'customer', run: (session, codice) => cercaInviato(session, readKey(codice)) },
      getOrdiniWhere: { by: 'user', run: listWith(OPEN_STATES) },
      getOrdiniWhereSub: { by: 'user', run: listWith(IN_PROGRESS) },
      getOrdiniAperti: {
        by: 'shop',
        // The caller sends just a count. Whose orders are listed can depend on nothing else he
        // sends.
        run: (session, maxResults) => listOpenOrders(session, readCount(maxResults)),
      },
      getOrdiniWherePrepare: {
        by: 'user',
        // Unlike `listWith`, this takes no date, number or state, but the wanted order as text,
        // before count and offset.
        run: (session, strOrderBy, maxResults, numOffset) =>
          listSortedOrders(session, readText(strOrderBy), readCount(maxResults), readCount(numOffset)),
      },
      getHtmlOrdine: { by: 'shop', run: bodyOf(ORDINE_AL_NEGOZIO) },
      getHtmlOrdinePrenotazione: { by: 'shop', run: bodyOf(PRENOTAZIONE_AL_NEGOZIO) },
      getHtmlEsitoPrenotazione: { by: 'shop', run: bodyOf(RISPOSTA_AL_CLIENTE) },
      apri: { by: 'user', run: (session, codice) => openOrder(session, readKey(codice)) },
    },
  }),
  cloudPart(OrdineNegozio, {
    onSave: followState,
    call: {
      cambiaStato: {
        by: 'shop',
        // The last three values are all read as text, so swapping two of them would raise no type
        // error here.
        run: (session, codice, stato, messaggio, visto) =>
          cambiaStato(session, readKey(codice), readText(stato), readText(messaggio), readText(visto)),
      },
      getTestoScontrinoNew: {
        by: 'shop',
        // Order first, then shop, as in `bodyOf`. Both are keys, so the compiler wouldn't notice
        // an exchange.
        run: (session, codOrdine, codNegozio) =>
          printReceipt(session, readKey(codOrdine), readKey(codNegozio)),
      },
    },
  }),
  cloudPart(VModPagameto, { load: 'everybody' }),
]
