// The profile of a merchant, who works for one shop.

import * as tables from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'

export class Esercente extends dataClass(tables.Esercente) {}
