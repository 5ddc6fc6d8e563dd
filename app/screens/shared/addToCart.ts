// Puts a product into the cart, and then asks the customer where to go on.

import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { addToCarrello, refusalOf } from '../../session/cartAddition'
import type { Addition, CartRefusal } from '../../session/cartAddition'
import { untilDone } from '../../session/untilDone'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { Main } from '../navigation/main'
import { ATTENDI, showMessage, showToast } from './messages'
import { whileSaving } from './waits'

const AGGIUNTO = { t: 'Prodotto aggiunto al carrello' }
const CONTINUA = { t: 'Continua la spesa' }
const VAI = { t: 'Vai al Carrello' }

const GO_ON = 1
const TO_CART = 3

interface Adding {
  readonly work: Promise<CartRefusal | undefined>
  /** Who hears how it ends. */
  hearer?: symbol
}

/** What each session is putting into the cart, by what it is. */
const running = new WeakMap<Session, Map<string, Adding>>()

export async function putIntoCart(session: Session, prodotto: VProdotto, addition: Addition): Promise<void> {
  const screen = Main.of(session)?.stack.top
  const adding = add(session, prodotto, addition)
  const hearer = Symbol('A tap')
  adding.hearer = hearer
  const refusal = await whileSaving(session, ATTENDI, () => adding.work).catch((error: unknown) => {
    if (adding.hearer === hearer) throw error
  })
  if (adding.hearer !== hearer) return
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

/** Somebody who has gone back while the network was silent adds the same once more. That must not make two of it. */
function add(session: Session, prodotto: VProdotto, addition: Addition): Adding {
  const all = running.get(session) ?? new Map<string, Adding>()
  running.set(session, all)
  const wish = JSON.stringify([prodotto.Codice, addition])
  const known = all.get(wish)
  if (known) return known
  const work = untilDone(session, async () => {
    return refusalOf(session, prodotto) ?? addToCarrello(session, prodotto, addition)
  }).finally(() => all.delete(wish))
  const adding = { work }
  all.set(wish, adding)
  return adding
}
