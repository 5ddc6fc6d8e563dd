// Puts a product into the cart, and then asks the customer where to go on.

import type { Session } from '../../../runtime'
import { translatorOf } from '../../library/translation'
import { addToCarrello, refusalOf } from '../../session/cartAddition'
import type { Addition, CartRefusal } from '../../session/cartAddition'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { Main } from '../navigation/main'
import { untilDone } from '../../session/untilDone'
import { ATTENDI, showMessage, showToast } from './messages'
import { whileSaving } from './waits'

const AGGIUNTO = { t: 'Prodotto aggiunto al carrello' }
const CONTINUA = { t: 'Continua la spesa' }
const VAI = { t: 'Vai al Carrello' }

const GO_ON = 1
const TO_CART = 3

export async function putIntoCart(session: Session, prodotto: VProdotto, addition: Addition): Promise<void> {
  const screen = Main.of(session)?.stack.top
  const add = async (): Promise<CartRefusal | undefined> =>
    (await refusalOf(session, prodotto)) ?? addToCarrello(session, prodotto, addition)
  const refusal = await whileSaving(session, ATTENDI, () => untilDone(session, add))
  const hasLeft = Main.of(session)?.stack.top !== screen
  if (refusal) {
    await showMessage(session, refusal.text)
    if (refusal.opensCart && !hasLeft) Main.push(session, 'Carrello')
    return
  }
  if (hasLeft) return showToast(session, AGGIUNTO)
  const translate = translatorOf(session)
  const answer = await session.popup({
    type: 'alert',
    message: `<h6 style='font-weight:bold'>${translate(AGGIUNTO)}</h6>`,
    buttons: [
      { id: GO_ON, text: translate(CONTINUA), destructive: true },
      { id: TO_CART, text: translate(VAI) },
    ],
  })
  if (answer === GO_ON) Main.pop(session, 'ProdottiList')
  if (answer === TO_CART) Main.push(session, 'Carrello', { remove: 1 })
}
