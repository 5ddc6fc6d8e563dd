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

export const diario: DataModelSchema = {
  id: 'diario',
  name: 'Diario',
  type: 'Diario',
  cs: false,
  tables: [nota],
}
