// Finds document classes by their names. Names arrive from outside, so nothing is found but what was registered as one.

import type { Application } from '../application/application'
import type { DocumentClass } from './documentClass'
import { DocumentSchema } from './documentSchema'

export function findDocumentClass(application: Application, name: string): DocumentClass | undefined {
  const found = application.classes.get(name)
  const isDocumentClass =
    found !== undefined && 'schema' in found && found.schema instanceof DocumentSchema && name !== 'Document'
  return isDocumentClass ? (found as unknown as DocumentClass) : undefined
}
