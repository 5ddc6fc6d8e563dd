// The button that opens the cart. Screens that sell something have it in their bar.

import { badge, box, button } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
import { VUOTO } from '../../data/orders/checkout/checkoutChecks'
import { loadCart } from '../../session/cart'
import { Main } from '../navigation/main'
import type { Actions } from './actions'
import { ATTENDI, showMessage } from './messages'
import { whileLoading } from './waits'

export const cartButton = () =>
  box({
    className: 'cart-button',
    children: {
      btnCarrello: button({ icon: 'vyk-carrello', title: 'Carrello', clear: true }),
      cntBadge: badge({ color: 'primary', visible: false }),
    },
  })

type CartButton = ElementOf<typeof cartButton>

/** Shows the button with the number of products in the cart. Merchants have no cart. */
export function showCart(session: Session, shown: CartButton): void {
  const pieces = [...(session.carrello ?? [])].reduce((sum, { Quantita }) => sum + (Quantita ?? 0), 0)
  shown.visible = !session.esercente
  shown.cntBadge.visible = pieces > 0
  shown.cntBadge.innerText = String(pieces)
}

export async function openCarrello(session: Session, actions: Actions): Promise<void> {
  if (session.carrello?.length) return actions.open('Carrello')
  await actions.leave(async () => {
    // Another phone of the customer may have filled it.
    await whileLoading(session, ATTENDI, () => loadCart(session))
    if (session.carrello?.length) Main.push(session, 'Carrello')
    else await showMessage(session, VUOTO)
  })
}
