// A code with a description and a value. It serves for lists that have no table.

import { defineSchema, documentClass } from '../../../runtime'

export class Generico extends documentClass(
  defineSchema({
    name: 'ZOVIR.Generico',
    memory: { Codice: { type: 'vc' }, Descrizione: { type: 'vc' }, Valore: { type: 'vc' } },
  }),
) {}
