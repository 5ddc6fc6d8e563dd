// A second database of the sample's own. The cloud creates it beside the first one.

import type { DataModelSchema, TableDefinition } from '../../runtime'

export const nota = {
  id: 'nota',
  name: 'nota',
  fields: [
    { id: 'numero', name: 'numero', datatype: 'ai', pk: true },
    { id: 'testo', name: 'testo', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition

/** What stands on the counter, by the name of each sheet. */
export const foglio = {
  id: 'foglio',
  name: 'foglio',
  fields: [
    { id: 'nome', name: 'nome', datatype: 'vc', maxlen: 50, pk: true },
    { id: 'righe', name: 'righe', datatype: 'cl', notn: true },
  ],
} as const satisfies TableDefinition

export const diario: DataModelSchema = {
  id: 'diario',
  name: 'Diario',
  type: 'Diario',
  cs: false,
  tables: [nota, foglio],
}
