// Sets of widgets that only some screens use. The first of those screens loads them.

import type { Client } from '../widget'
import { CardHandler } from './stripe/handler'

const CARDS = ['StripeButton', 'StripeInput']

export function installLater({ widgets }: Client): void {
  // It shows nothing, and the checkout would wait for it.
  widgets.register('StripeHandler', CardHandler)
  widgets.registerLater(CARDS, () => import('./stripe/install').then(({ installCards }) => installCards))
  widgets.registerLater(['Gmap'], () => import('./gmap/install').then(({ installMaps }) => installMaps))
  widgets.others = (name) => import('./others').then(({ setOf }) => setOf(name))
}
