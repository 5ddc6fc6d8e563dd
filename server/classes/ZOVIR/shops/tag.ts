// Words with which customers find shops.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class Tag extends dataClass(tables.Tag) {}

export class NegozioTag extends dataClass(tables.NegozioTag) {}
