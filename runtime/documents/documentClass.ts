// Makes the class that a data class derives from: `class Negozio extends documentClass(schema)`. Its documents have a
// member for each property and each collection of the schema.

import type { Application } from '../application/application'
import type { RowSet } from '../dataMaps/rowSet'
import type { DataRow } from '../dataMaps/dataRow'
import type { Session } from '../session/session'
import { Collection } from './collection'
import { Document } from './document'
import type { DocumentSchema, MembersOf, SchemaDefinition } from './documentSchema'

export { findDocumentClass } from './documentClasses'

type Statics = Omit<typeof Document, 'prototype'>

/** Values for members of a document. A name that the class doesn't have doesn't compile. */
export type ValuesOf<D extends Document> = { readonly [Name in keyof D]?: unknown }

/** A class of documents, the general one included. */
export type DocumentClass<D extends Document = Document> = Statics & {
  new (owner: RowSet | Session, data?: DataRow | ValuesOf<D>): D
  readonly prototype: D
}

type BaseOf<S extends SchemaDefinition> = S['base'] extends { class: DocumentClass<infer B> } ? B : Document

export function documentClass<S extends SchemaDefinition>(
  schema: DocumentSchema<S>,
): DocumentClass<BaseOf<S> & MembersOf<S>> {
  const Base: typeof Document = schema.definition.base?.class ?? Document
  class DocumentOfSchema extends Base {
    static override readonly schema: DocumentSchema = schema
  }
  for (const property of schema.ownProperties) property.defineClassProperty(DocumentOfSchema)
  for (const { name } of schema.collections.slice(Base.schema.collections.length)) {
    if (name in DocumentOfSchema.prototype)
      throw new Error(`No collection can have the name "${name}": documents have their own use for it`)
    Object.defineProperty(DocumentOfSchema.prototype, name, {
      get(this: Document) {
        return this.getColl(name)
      },
      set(this: Document, collection: Collection | undefined) {
        this.setColl(name, collection)
      },
      enumerable: true,
    })
  }
  return DocumentOfSchema as unknown as DocumentClass<BaseOf<S> & MembersOf<S>>
}

/** Makes the classes known by their names, and with them what all documents need. */
export function registerDocuments(application: Application, classes: readonly DocumentClass[]): void {
  application.classes.register('Document', Document)
  application.classes.register('Collection', Collection)
  for (const registered of classes) application.classes.register(registered.schema.className, registered)
}
