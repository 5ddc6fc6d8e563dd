// Languages, and those that a tenant's app offers.

import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class Lingua extends dataClass(tables.Lingua) {}

export class AppLingua extends dataClass(tables.AppLingua, { defaults: { Attivo: true } }) {}
