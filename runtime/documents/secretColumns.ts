// Tells which properties of a class never leave the cloud.

import type { Application } from '../application/application'
import { findDocumentClass } from './documentClasses'
import type { DocumentProperty } from './documentProperty'
import type { DocumentSchema } from './documentSchema'

/** A property read from a related document is secret if the column is secret there. */
export function isSecret(
  application: Application,
  schema: DocumentSchema,
  { relatedDoc, dmCode }: DocumentProperty,
): boolean {
  const related = schema.relatedDocs.find(({ name }) => name === relatedDoc)
  const table = related ? findDocumentClass(application, related.class)?.schema.dmCode : schema.dmCode
  return application.secretColumns.get(table ?? '')?.has(dmCode ?? '') ?? false
}
