// The cart of whoever uses the app. The cloud keeps it; the session has it as the cloud has it.

import type { Session } from '../../runtime'
import { Carrello } from '../ZOVIR/orders/carrello'
import { DatiOrdine } from '../ZOVIR/orders/datiOrdine'

export async function loadCart(session: Session): Promise<void> {
  session.carrello = await Carrello.loadCollection(session, {})
}

export function newCheckout(session: Session): void {
  session.doDatiOrdine = new DatiOrdine(session)
}
