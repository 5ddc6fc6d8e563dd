// Makes the class that a data class derives from: `class Negozio extends documentClass(schema)`. Its documents have a
// member for each property and each collection of the schema.

import type { Application } from '../application/application'
import type { RowSet } from '../dataMaps/rowSet'
import type { DataRow } from '../dataMaps/dataRow'
import type { Session } from '../session/session'
import { runOperation } from './cloudPart'
import type { CloudOperations, NoOperations, OperationsOf } from './cloudPart'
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

/** What the compiler knows of a class besides its documents. */
interface Declared<S extends SchemaDefinition, O> {
  readonly cloud: O
  /** Only for the compiler. Rights can name these columns and values in memory. */
  readonly columnNames?: Extract<keyof S['properties'] | keyof S['memory'], string>
}

/** `cloud`: operations that run on the cloud, whoever calls them. Their bodies are in the class's cloud part. */
export function documentClass<S extends SchemaDefinition, O extends CloudOperations = NoOperations>(
  schema: DocumentSchema<S>,
  cloud?: O,
): DocumentClass<BaseOf<S> & MembersOf<S>> & OperationsOf<O> & Declared<S, O> {
  const Base: typeof Document = schema.definition.base?.class ?? Document
  class DocumentOfSchema extends Base {
    static override readonly schema: DocumentSchema = schema
    static readonly cloud = cloud ?? {}
  }
  for (const operation of Object.keys(cloud ?? {}))
    Object.defineProperty(DocumentOfSchema, operation, {
      value(this: DocumentClass, session: Session, ...args: unknown[]) {
        return this.isRemoteFor(session)
          ? this.rfc(session, operation, args)
          : runOperation(session, this.schema.className, operation, args)
      },
    })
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
  return DocumentOfSchema as unknown as ReturnType<typeof documentClass<S, O>>
}

/** Makes the classes known by their names, and with them what all documents need. */
export function registerDocuments(application: Application, classes: readonly DocumentClass[]): void {
  application.classes.register('Document', Document)
  application.classes.register('Collection', Collection)
  for (const registered of classes) application.classes.register(registered.schema.className, registered)
}
