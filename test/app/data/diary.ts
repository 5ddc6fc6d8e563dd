// A second database of the sample's own. The cloud creates it beside the first one.

import type { DataModelSchema, TableDefinition } from '../../../runtime'

export const note = {
  id: 'note',
  name: 'note',
  fields: [
    { id: 'number', name: 'number', datatype: 'ai', pk: true },
    { id: 'text', name: 'text', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition

/** What stands on the counter, by the title of each sheet. */
export const sheet = {
  id: 'sheet',
  name: 'sheet',
  fields: [
    { id: 'title', name: 'title', datatype: 'vc', maxlen: 50, pk: true },
    { id: 'rows', name: 'rows', datatype: 'cl', notn: true },
  ],
} as const satisfies TableDefinition

export const diary: DataModelSchema = {
  id: 'diary',
  name: 'Diary',
  type: 'Diary',
  cs: false,
  tables: [note, sheet],
}
