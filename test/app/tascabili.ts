// The sample's classes of which phones keep copies. With them its user looks through the shops without a network, and renames
// those of his town. The kinds of shops are only there to read.

import { CategoriaNegozioLingua, Negozio } from '../../app/tables/shopTables'
import { dataClass } from '../../app/data/base/dataClass'

export class Insegna extends dataClass(Negozio, {
  name: 'Prova.Insegna',
  services: ['synchronization'],
}) {}

export class Genere extends dataClass(CategoriaNegozioLingua, {
  name: 'Prova.Genere',
  services: ['synchronization'],
}) {}
