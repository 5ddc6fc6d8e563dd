// The way to the cart, in the bars of the screens that sell.

import { button } from '../../../runtime'
import type { Design, Session } from '../../../runtime'
import { Main } from '../navigation/main'

export const cartButton = () => button({ icon: 'vyk-carrello', title: 'Carrello' })

type CartButton = ReturnType<typeof cartButton> extends Design<infer Button> ? Button : never

/** Shown while there is something in the cart, with how much it is. */
export function showCart(session: Session, shown: CartButton): void {
  const pieces = [...(session.carrello ?? [])].reduce((sum, { Quantita }) => sum + (Quantita ?? 0), 0)
  shown.visible = pieces > 0
  shown.label = String(pieces)
  shown.onClick = () => Main.push(session, 'Carrello')
}
