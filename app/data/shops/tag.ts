// Words with which customers find shops.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'

export class Tag extends dataClass(tables.Tag, { memory: MARK }) {}

export class NegozioTag extends dataClass(tables.NegozioTag) {}
