// The app's own diary of what went wrong or is worth knowing.

import { onCloud } from '../../../runtime'
import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class Log extends dataClass(tables.LogTable, {
  cloud: {
    /** An entry of the app on a phone. */
    scriviLog: onCloud<[oggetto: string, descrizione: string], void>(),
  },
}) {}
