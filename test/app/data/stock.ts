// The database of the sample's store, which belongs to somebody else.

import type { DataModelSchema, TableDefinition } from '../../../runtime'

export const articolo = {
  id: 'articolo',
  name: 'articolo',
  fields: [
    { id: 'nome', name: 'nome', datatype: 'vc', pk: true },
    { id: 'scorta', name: 'scorta', datatype: 'i' },
  ],
} as const satisfies TableDefinition

export const magazzino: DataModelSchema = {
  id: 'magazzino',
  name: 'Magazzino',
  type: 'Magazzino',
  cs: false,
  tables: [articolo],
}
