// The sample's own view of a shop: everybody reads it, the people of its town may rename it. The real app's phones only
// read shops.

import { Negozio as table } from '../../server/classes/DBVyk/shopTables'
import { dataClass } from '../../server/classes/ZOVIR/dataClass'
import { onCloud } from '../../server/runtime'
import type { File } from '../../server/runtime'

export class Bottega extends dataClass(table, {
  name: 'Prova.Bottega',
  cloud: {
    /** Signs in. Gives what proves it at the next connection, or null. */
    entra: onCloud<[username: string, password: string], string | null>(),
    /** The town whose shops the user may change; null for a guest. */
    town: onCloud<[], string | null>(),
    /** Bytes of a file that the cloud has got. */
    pesa: onCloud<[file: File], number>(),
  },
}) {}
