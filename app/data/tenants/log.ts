// The app's diary. It tells what went wrong, and other things worth knowing.

import { onCloud } from '../../../runtime'
import * as tables from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'

export class Log extends dataClass(tables.LogTable, {
  cloud: {
    /** Writes an entry of the app on a phone. */
    scriviLog: onCloud<[oggetto: string, descrizione: string], void>(),
  },
}) {}
