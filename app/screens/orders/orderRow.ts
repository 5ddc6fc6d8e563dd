// An order in a list, for the customer or for the shop.

import { box, icon, item, label, text, translatorOf } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
import { formatData } from '../../library/dates'
import { vlStatoOrdine } from '../../valueLists/app'
import type { Ordine } from '../../data/orders/ordine'
import { isOfReservation } from '../../data/orders/orderState'
import { euro, showState } from './parts'

const APPENA_ARRIVATO = { t: 'Appena arrivato' }

const grey = () => text({ className: 'd-block font-13 quiet' })

export const orderRow = () =>
  item({
    type: 'button',
    wrapText: true,
    className: 'order-line',
    children: {
      icon: icon({ icon: 'vyk-cartellinoeuro' }),
      label: label({
        children: {
          txtNumOrdine: text({ textColor: 'primary', className: 'd-block font-weight-semibold' }),
          txtDataOrdine: grey(),
          txtConsegna: grey(),
        },
      }),
      right: box({
        className: 'text-right',
        children: {
          txtTotale: text({ className: 'd-block' }),
          txtStato: text({ className: 'd-block font-13 font-weight-semibold' }),
        },
      }),
    },
  })

/** The customer only sees the state of reservations. The shop sees that of all its orders. */
export function showOrderRow(
  session: Session,
  row: ElementOf<typeof orderRow>,
  ordine: Ordine,
  /** When and how the shop delivers it, and the icon for that. */
  consegna?: { readonly text: string; readonly icon: string },
): void {
  const { icon: kind, label: texts, right } = row
  const isMerchant = session.esercente !== null
  const stato = isMerchant ? ordine.StatoNegozio : ordine.StatoAttuale
  const isToBook = isOfReservation(stato)
  const { Numero, DataOrdine, Totale, NomeDestinatario, CognomeDestinatario } = ordine
  if (consegna) kind.icon = consegna.icon
  const isNew = session.newOrders.has(ordine.Codice ?? '')
  texts.txtNumOrdine.innerText = `#${Numero}${isNew ? ` · ${translatorOf(session)(APPENA_ARRIVATO)}` : ''}`
  row.toggleClass('just-in', isNew)
  const recipient = [NomeDestinatario, CognomeDestinatario].filter(Boolean).join(' ')
  texts.txtDataOrdine.innerText = consegna ? recipient : formatData(DataOrdine!, 'DD/MM/YYYY HH:mm')
  // A rider who comes back finds the order by the name.
  texts.txtConsegna.visible = isMerchant
  texts.txtConsegna.innerText = consegna?.text ?? recipient
  right.txtTotale.innerText = isToBook && !Totale ? '' : euro(Totale)
  right.txtStato.visible = isToBook || isMerchant
  showState(right.txtStato, stato ?? vlStatoOrdine.Nuovo)
}
