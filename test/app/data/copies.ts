// Documents of which phones keep copies. With them people look through the shops without a network, and rename those of their
// town.

import { defineSchema, documentClass } from '../../../runtime'
import { kind, rowsOf, shop } from './tables'

export class CopiedShop extends documentClass(
  defineSchema({ name: 'Bottega.CopiedShop', ...rowsOf(shop), services: ['synchronization'] }),
) {}

export class Kind extends documentClass(
  defineSchema({ name: 'Bottega.Kind', ...rowsOf(kind), services: ['synchronization'] }),
) {}
