// Sets of widgets that only some screens use. The first of those screens loads them.

import type { Client } from '../widget'

const CARDS = ['StripeButton', 'StripeHandler', 'StripeInput']

export function installLater({ widgets }: Client): void {
  widgets.registerLater(CARDS, () => import('./stripe/install').then(({ installCards }) => installCards))
  widgets.registerLater(['Gmap'], () => import('./gmap/install').then(({ installMaps }) => installMaps))
  widgets.others = (name) => import('./others').then(({ setOf }) => setOf(name))
}
