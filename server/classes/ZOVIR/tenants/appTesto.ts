// The texts of a tenant's app in one language: conditions, contacts, and the first sentences of its mails.

import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class AppTesto extends dataClass(tables.AppTesto) {}
