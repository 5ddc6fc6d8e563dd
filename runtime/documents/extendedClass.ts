// Documents in a list with columns of its own: each row has values there that belong to the list, not to the document.

import type { ColumnDefinition } from '../dataMaps/dataColumn'
import type { Document } from './document'
import type { DocumentClass } from './documentClass'
import type { DocumentSchema } from './documentSchema'

export function createExtendedClass<D extends Document>(
  documentClass: DocumentClass<D>,
  extraColumns: readonly ColumnDefinition[],
): DocumentClass<D> {
  const schema = documentClass.schema.clone()
  const Base = documentClass as unknown as DocumentClass
  class ExtendedDocument extends Base {
    static override readonly schema: DocumentSchema = schema
  }
  for (const definition of extraColumns) schema.addColumn(definition).defineClassProperty(ExtendedDocument)
  return ExtendedDocument as unknown as DocumentClass<D>
}
