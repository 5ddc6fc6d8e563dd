// Widgets that only some screens have: the first of those loads them.

import type { Client } from '../widget'

export function installLater({ widgets }: Client): void {
  widgets.registerLater(['Gmap'], () => import('./gmap/install').then(({ installMaps }) => installMaps))
}
