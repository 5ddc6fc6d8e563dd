// The texts of a tenant's app in one language: conditions, contacts, and the first sentences of its mails.

import * as tables from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'
import { inUserLanguage } from '../base/texts'

export class AppTesto extends inUserLanguage(dataClass(tables.AppTesto)) {}
