// Words with which customers find shops.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class Tag extends dataClass(tables.Tag) {}

export class NegozioTag extends dataClass(tables.NegozioTag) {}
