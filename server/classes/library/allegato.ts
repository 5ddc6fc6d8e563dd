// A file with the name that people know it by.

import { defineSchema, documentClass } from '../../runtime'

export class Allegato extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Allegato',
    memory: { nomeLogico: { type: 'vc' }, nomeFisico: { type: 'vc' } },
  }),
) {}
