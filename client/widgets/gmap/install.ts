// The map.

import '../kit/shared'
import type { Client } from '../../widget'
import { MapWidget } from './map'

/**
 * A client can build elements of class Gmap once this has run.
 */
export function installMaps({ widgets }: Client): void {
  widgets.register('Gmap', MapWidget)
}
