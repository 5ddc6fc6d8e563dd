// The classes that are open to the web API, as programs see them.

import type { Application } from '../../application/application'
import { findDocumentClass } from '../../documents/documentClasses'
import type { CallDescription } from '../../documents/callDescription'
import { findOperation } from '../../documents/cloudPart'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentProperty } from '../../documents/documentProperty'
import type { CollDefinition } from '../../documents/documentSchema'
import { documentsOf } from '../../documents/documents'
import type { WebApiPart } from '../../documents/rights'
import { isSecret } from '../../documents/secretColumns'
import { serviceError } from './serviceErrors'

/** The namespace of the service itself, and of classes that have none. */
export const SERVICE = 'odata'

type Calls = Readonly<Record<string, CallDescription>>

export class OpenClass {
  /** The name of its set: that of the class without its namespace. */
  readonly name: string
  /** All properties but the secret ones. */
  readonly properties: ReadonlyMap<string, DocumentProperty>

  constructor(
    private readonly application: Application,
    readonly documentClass: DocumentClass,
    readonly rights: WebApiPart,
  ) {
    const { schema } = documentClass
    this.name = schema.className.split('.').at(-1)!
    const shown = schema.properties.filter(
      (property) => property.datatype && !property.objectType && !isSecret(application, schema, property),
    )
    this.properties = new Map(shown.map((property) => [property.name, property]))
  }

  /** Some classes only show as the children of others. */
  get isSet(): boolean {
    return this.rights.load !== 'parent'
  }

  get keys(): readonly DocumentProperty[] {
    return this.documentClass.schema.keys
  }

  /** What runs on the cloud for the class itself. */
  get operations(): Calls {
    return this.callsWhere((name) =>
      findOperation(this.application, this.documentClass.schema.className, name),
    )
  }

  /** What runs for one document. */
  get methods(): Calls {
    return this.callsWhere((name) => !Object.hasOwn(this.operations, name))
  }

  /** Whether programs may give the property a value, in new documents or later. */
  mayWrite({ name, dmCode, relatedDoc }: DocumentProperty, when: 'insert' | 'update'): boolean {
    const { rows, columns = [] } = this.rights[when] ?? {}
    if (!dmCode || relatedDoc) return false
    // These columns make a new document the visitor's own.
    const isOwning = [rows].flat().some((own) => typeof own === 'object' && name in own)
    return columns === 'all' || columns.includes(name) || (when === 'insert' && isOwning)
  }

  private callsWhere(isWanted: (name: string) => unknown): Calls {
    return Object.fromEntries(
      Object.entries(this.rights.call ?? {}).filter(([name]) => isWanted(name)),
    ) as Calls
  }

  /** The class of a document that a program sends: this one, or one that extends it and that the body names. */
  classOf({ '@odata.type': type }: Readonly<Record<string, unknown>>): OpenClass {
    const { className } = this.documentClass.schema
    const name = typeof type === 'string' ? type.replace(/^#/, '') : className
    if (name === typeName(className) || name === className) return this
    const named = describedClass(this.application, name.replace(`${SERVICE}.`, ''))
    if (!(named?.documentClass.prototype instanceof this.documentClass))
      throw serviceError(
        'notValid',
        named ? `Class ${name} not extend ${className}` : `Class ${name} not found`,
      )
    return named
  }

  find(name: string): DocumentProperty {
    const property = this.properties.get(name)
    if (!property) throw serviceError('unknownProperty', name)
    return property
  }

  /** A property by which the database can search and sort. */
  findColumn(name: string): DocumentProperty {
    const property = this.find(name)
    if (!property.dmCode) throw serviceError('notImplemented', name)
    return property
  }

  /** The lists of children that are open, too. */
  get children(): ReadonlyMap<string, OpenClass> {
    return new Map(
      this.documentClass.schema.collections.flatMap(({ name, contentType }: CollDefinition) => {
        const child = openClasses(this.application).get(contentType)
        return child ? [[name, child] as const] : []
      }),
    )
  }
}

const known = new WeakMap<Application, ReadonlyMap<string, OpenClass>>()

/** By the names of the classes. */
export function openClasses(application: Application): ReadonlyMap<string, OpenClass> {
  let classes = known.get(application)
  if (!classes) {
    classes = new Map(
      [...documentsOf(application).cloudParts.values()].flatMap(({ className, webApi }) => {
        const documentClass = webApi && findDocumentClass(application, className)
        return documentClass ? [[className, new OpenClass(application, documentClass, webApi)] as const] : []
      }),
    )
    known.set(application, classes)
  }
  return classes
}

/** Operations may take and give documents of classes that are closed otherwise. */
export function describedClass(application: Application, name: string): OpenClass | undefined {
  const open = openClasses(application).get(name)
  const documentClass = findDocumentClass(application, name)
  return open ?? (documentClass && new OpenClass(application, documentClass, {}))
}

export function typeName(className: string): string {
  return className.includes('.') ? className : `${SERVICE}.${className}`
}

export function findSet(application: Application, name: string): OpenClass {
  const found = [...openClasses(application).values()].find((open) => open.isSet && open.name === name)
  if (!found) throw serviceError('disabledService', name)
  return found
}
