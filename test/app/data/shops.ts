// The shops, as the cloud has them.

import { defineSchema, documentClass } from '../../../runtime'
import { rowsOf, shop } from './tables'

export class Shop extends documentClass(defineSchema({ name: 'Bottega.Shop', ...rowsOf(shop) })) {}
