// The sample's own class for shops. Everybody can read them, and people of their town can rename them. Phones of the
// real app can only read shops.

import { Negozio as table } from '../../app/tables/shopTables'
import { dataClass } from '../../app/data/base/dataClass'
import { onCloud } from '../../runtime'
import type { File } from '../../runtime'

export class Bottega extends dataClass(table, {
  name: 'Prova.Bottega',
  cloud: {
    /** Signs somebody in. Gives a key for the next connection, or null. */
    entra: onCloud<[username: string, password: string], string | null>(),
    /** The town whose shops the user may change; null for a guest. */
    town: onCloud<[], string | null>(),
    /** The number of bytes of a file that the cloud has received. */
    pesa: onCloud<[file: File], number>(),
  },
}) {}
