// Icons that categories choose from.

import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class Icona extends dataClass(tables.Icona) {}
