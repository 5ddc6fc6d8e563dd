// What lies on the shop's counter, for everybody who looks at it.

import { dataClass } from '../../app/data/base/dataClass'
import { Negozio as table } from '../../app/tables/shopTables'
import { onCloud } from '../../runtime'
import type { File } from '../../runtime'

export class Banco extends dataClass(table, {
  name: 'Prova.Banco',
  cloud: {
    /** The sheets by their names, each as JSON. */
    leggi: onCloud<[], Record<string, string>>(),
    scrivi: onCloud<[nome: string, righe: string], boolean>(),
    /** Keeps a picture, and gives its address. */
    conserva: onCloud<[picture: File], string>(),
  },
}) {}
