// A file with the name that people see.

import { defineSchema, documentClass } from '../../runtime'

export class Allegato extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Allegato',
    memory: { nomeLogico: { type: 'vc' }, nomeFisico: { type: 'vc' } },
  }),
) {}
