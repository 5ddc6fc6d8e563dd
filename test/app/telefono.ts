// The telephone of the sample's shops.

import { dataClass } from '../../app/data/base/dataClass'
import { Negozio as table } from '../../app/tables/shopTables'
import { onCloud } from '../../runtime'

export class Telefono extends dataClass(table, {
  name: 'Prova.Telefono',
  cloud: {
    /** Lets a customer call the shop. */
    chiama: onCloud<[shop: string], string>(),
    /** Lets a merchant answer for his shop. Null for everybody else. */
    rispondi: onCloud<[], string | null>(),
  },
}) {}
