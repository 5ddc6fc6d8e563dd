// The profile of a customer.

import * as tables from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'

export class Cliente extends dataClass(tables.Cliente) {}
