// A code with its description and its value, for lists that no table keeps.

import { defineSchema, documentClass } from '../../../runtime'

export class Generico extends documentClass(
  defineSchema({
    name: 'ZOVIR.Generico',
    memory: { Codice: { type: 'vc' }, Descrizione: { type: 'vc' }, Valore: { type: 'vc' } },
  }),
) {}
