// What a document class is made of. Each class states it once: its properties, the documents that it holds and those
// that it refers to, and what a phone may ask of it. The types of the class come from the same record.

import { DataSchema } from '../dataMaps/dataSchema'
import type { QueryObject } from '../database/query'
import type { TableDefinition } from '../database/schema/definition'
import type { DataType } from '../values/convert'
import type { ListOperations } from '../values/valueList'
import type { Collection } from './collection'
import type { Document } from './document'
import type { DocumentClass } from './documentClass'
import { DocumentProperty } from './documentProperty'
import type { PropertyDefinition } from './documentProperty'

/**
 * The app's classes by their names, which give collections their types. The app extends this interface where it
 * registers its classes.
 */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface DocumentClasses {}

/** Names of own properties, each with the key property of the other class that has the same value. */
export type KeyPairs = Readonly<Record<string, string>>

export interface SchemaDefinition {
  /**
   * Name under which the class is registered: "ZOVIR.Negozio". It stays when the class itself gets another one: phones that are in use,
   * or have changes waiting, still send it, and the cloud would refuse them.
   */
  readonly name: string
  /** Data model and table that keep the documents; without them they live in memory. */
  readonly model?: string
  readonly table?: string
  /** The table's namespace on a server. */
  readonly tableSchema?: string
  /** Columns of the table. */
  readonly properties?: Readonly<Record<string, PropertyDefinition>>
  /**
   * Properties that are read from the table of a related document, and never written. Where phones keep copies, they have only
   * those of related documents that their user may load.
   */
  readonly derived?: Readonly<Record<string, DerivedDefinition>>
  /** Properties that are never stored. They travel between phone and cloud. */
  readonly memory?: Readonly<Record<string, PropertyDefinition>>
  readonly collections?: Readonly<Record<string, CollectionDefinition>>
  readonly relations?: readonly RelationDefinition[]
  /** Loads the documents in place of the table's plain select. */
  readonly query?: () => QueryObject
  /** What a phone may call, besides loading, saving and searching. Without this it may do nothing at all. */
  readonly remoteMethods?: Readonly<Record<string, RemoteMethod>>
  readonly services?: readonly DocumentService[]
  /** Columns that phone and cloud each have for themselves, where phones keep copies. They go when somebody else signs in. */
  readonly apart?: readonly string[]
  /** On the cloud an update only reaches a record that nobody has changed meanwhile. */
  readonly optimisticLocking?: boolean
  /** Library that the class comes from. */
  readonly package?: string
  /** A class that this one extends with a table of its own. */
  readonly base?: BaseDefinition
}

export interface DerivedDefinition extends PropertyDefinition {
  readonly type: DataType
  /** Name of the relation that leads to the other table. */
  readonly relation: string
  readonly column: string
  /** The class that declares the relation, when it isn't this one. */
  readonly relationClass?: string
}

export interface CollectionDefinition {
  /** Class of its documents. */
  readonly of: string
  /** Properties of the child, each with the one of the parent that has the same value. */
  readonly keys?: KeyPairs
  readonly orderBy?: string
  /**
   * Loads the collection in place of the select for all children with those keys. "this.parent" stands for the parent.
   */
  readonly query?: () => QueryObject
}

export interface RelationDefinition {
  readonly name: string
  readonly class: string
  readonly keys: KeyPairs
}

export interface BaseDefinition {
  readonly class: DocumentClass
  /** Key columns of the base's table, each with the column of this class's table that has the same value. */
  readonly keys: KeyPairs
}

export interface RemoteMethod {
  /** The method takes the session as its first argument. */
  readonly session?: boolean
}

export const ServiceTypes = { synchronization: 'synchronization', webAPI: 'webAPI' } as const
export type DocumentService = keyof typeof ServiceTypes

/** A collection of children as a schema knows it. */
export interface CollDefinition {
  readonly name: string
  readonly index: number
  readonly contentType: string
  /** Properties of the child and, at the same places, those of the parent. */
  readonly fks: readonly string[]
  readonly pks: readonly string[]
  readonly orderBy?: string | undefined
  readonly query?: (() => QueryObject) | undefined
}

export interface RelatedDocDefinition {
  readonly name: string
  readonly class: string
  /** Own properties and, at the same places, the keys of the related class. */
  readonly fks: readonly string[]
  readonly pks: readonly string[]
}

export class DocumentSchema<S extends SchemaDefinition = SchemaDefinition> extends DataSchema {
  declare columns: Map<string, DocumentProperty>
  readonly className: string
  readonly datamodel: string | undefined
  /** The table. */
  readonly dmCode: string | undefined
  readonly dmSchema: string | undefined
  /** Schema of the class that this one extends. Its properties come first. */
  readonly baseMD: DocumentSchema | undefined
  readonly fieldMap: KeyPairs
  readonly properties: readonly DocumentProperty[]
  /** The properties of the class itself, without those of its base. */
  readonly ownProperties: readonly DocumentProperty[]
  readonly keys: readonly DocumentProperty[]
  readonly collections: readonly CollDefinition[]
  readonly relatedDocs: readonly RelatedDocDefinition[]
  readonly services: readonly DocumentService[]
  readonly apart: ReadonlySet<string>
  readonly optimisticLocking: boolean
  readonly package: string | undefined
  /** A phone may load, save and call the documents. */
  readonly allowRemoteCall: boolean
  readonly remoteMethods: ReadonlyMap<string, RemoteMethod>

  constructor(readonly definition: S) {
    super()
    const { base, properties = {}, derived = {}, memory = {}, collections = {}, relations = [] } = definition
    this.className = definition.name
    this.datamodel = definition.model
    this.dmCode = definition.table
    this.dmSchema = definition.tableSchema
    this.baseMD = base?.class.schema
    this.fieldMap = base?.keys ?? {}
    const own = relations.map(({ name, class: related, keys }) => ({
      name,
      class: related,
      fks: Object.keys(keys),
      pks: Object.values(keys),
    }))
    this.relatedDocs = [...own, ...(this.baseMD?.relatedDocs ?? [])]
    const isStored = definition.table !== undefined
    this.properties = [
      ...(this.baseMD?.properties ?? []),
      ...Object.entries(properties).map(([name, property]) => this.createProperty(name, property, isStored)),
      ...Object.entries(derived).map(([name, property]) => this.createDerived(name, property)),
      ...Object.entries(memory).map(([name, property]) => this.createProperty(name, property, false)),
    ]
    for (const property of this.properties) this.columns.set(property.name, property)
    if (this.columns.size < this.properties.length)
      throw new Error(`${this.className} declares a property twice`)
    this.ownProperties = this.properties.slice(this.baseMD?.properties.length ?? 0)
    this.ownProperties.forEach((property) => (property.index = this.properties.indexOf(property)))
    this.keys = this.properties.filter(({ pk }) => pk)
    this.collections = [
      ...(this.baseMD?.collections ?? []),
      ...Object.entries(collections).map(([name, { of, keys = {}, orderBy, query }]) => ({
        name,
        contentType: of,
        fks: Object.keys(keys),
        pks: Object.values(keys),
        orderBy,
        query,
      })),
    ].map((collection, index) => ({ ...collection, index }))
    this.services = definition.services ?? []
    this.apart = new Set([...(this.baseMD?.apart ?? []), ...(definition.apart ?? [])])
    this.optimisticLocking = definition.optimisticLocking ?? false
    this.package = definition.package
    this.allowRemoteCall = definition.remoteMethods !== undefined
    this.remoteMethods = new Map(Object.entries({ search: {}, ...definition.remoteMethods }))
  }

  /** Whether some properties are read through related documents. */
  get hasRelated(): boolean {
    return this.definition.derived !== undefined || this.baseMD?.hasRelated === true
  }

  /** A schema that takes further columns. They are no properties of the documents. */
  override clone(): DocumentSchema<S> {
    const copy = Object.create(DocumentSchema.prototype) as DocumentSchema<S>
    return Object.assign(copy, this, { columns: new Map(this.columns) })
  }

  /** Whether copies on phones have the property. */
  isCopied(property: DocumentProperty): boolean {
    return property.isMaster() && !this.apart.has(property.name)
  }

  getPropDefinition(property: string | number): DocumentProperty | undefined {
    return typeof property === 'number' ? this.properties[property] : this.columns.get(property)
  }

  getCollDefinition(collection: string | number): CollDefinition | undefined {
    return typeof collection === 'number'
      ? this.collections[collection]
      : this.collections.find(({ name }) => name === collection)
  }

  private createProperty(name: string, definition: PropertyDefinition, isStored: boolean): DocumentProperty {
    const property = new DocumentProperty(this, { name, ...definition })
    property.fk = this.relatedDocs.some(({ fks }) => fks.includes(name))
    if (!isStored) return property
    property.unbound = false
    property.dmCode = definition.column ?? name
    return property
  }

  private createDerived(name: string, definition: DerivedDefinition): DocumentProperty {
    const { relation, relationClass, column } = definition
    if (!relationClass && !this.definition.relations?.some((known) => known.name === relation))
      throw new Error(`${this.className} reads ${name} through ${relation}, which it doesn't declare`)
    const property = new DocumentProperty(this, { name, ...definition })
    property.dmCode = column
    property.relatedDoc = relation
    property.relatedCls = relationClass
    return property
  }
}

export function defineSchema<const S extends SchemaDefinition>(definition: S): DocumentSchema<S> {
  return new DocumentSchema(definition)
}

export type ColumnsOf<T extends TableDefinition> = {
  readonly [F in T['fields'][number] as F['name']]: { readonly type: F['datatype'] }
}

/** Length of a GUID as text. A new record draws such a key by itself. */
const GUID_LENGTH = 36

/**
 * The columns of a table as properties. `defaults`: values of new records. The others take those of the table. `lists`: for
 * columns that hold the values of one.
 */
export function columnsOf<const T extends TableDefinition>(
  { fields }: T,
  defaults: Readonly<Record<string, unknown>> = {},
  lists: Readonly<Record<string, ListOperations>> = {},
): ColumnsOf<T> {
  const properties = fields.map(({ name, datatype, maxlen, scale, pk, notn, defval }) => {
    const isGuid = pk === true && datatype === 'id'
    const property: PropertyDefinition = {
      type: datatype,
      length: maxlen ?? (isGuid ? GUID_LENGTH : undefined),
      scale,
      key: pk,
      required: notn,
      default: Object.hasOwn(defaults, name) ? defaults[name] : defval,
      ...(lists[name] && { valueList: lists[name] }),
    }
    return [name, property] as const
  })
  return Object.fromEntries(properties) as ColumnsOf<T>
}

// --- Types of a class's members ---

interface ValueTypes {
  i: number
  ai: number
  f: number
  d: number
  c: string
  vc: string
  cl: string
  id: string
  b: boolean
  da: Date
  ti: Date
  dt: Date
  bl: Uint8Array
  j: unknown
}

type NamedDocument<Name> = Name extends keyof DocumentClasses ? DocumentClasses[Name] : Document

type ValueOf<P extends PropertyDefinition> = P['document'] extends string
  ? NamedDocument<P['document']> | null
  : P['type'] extends DataType
    ? ValueTypes[P['type']] | null
    : unknown

/** The default of a date or time may name the moment in which the record is made. */
type DefaultOf<P extends PropertyDefinition> = P['type'] extends 'da' | 'ti' | 'dt'
  ? Date | 'now' | 'today' | 'time'
  : P['type'] extends DataType
    ? ValueTypes[P['type']] | null
    : unknown

export type DefaultsOf<Part extends Readonly<Record<string, PropertyDefinition>>> = {
  readonly [N in keyof Part]?: DefaultOf<Part[N]>
}

type PropertiesOf<Part> =
  Part extends Readonly<Record<string, PropertyDefinition>>
    ? { -readonly [N in keyof Part]: ValueOf<Part[N]> }
    : unknown

type CollectionsOf<Part> =
  Part extends Readonly<Record<string, CollectionDefinition>>
    ? { -readonly [N in keyof Part]: Collection<NamedDocument<Part[N]['of']>> }
    : unknown

/** What the documents of a schema have besides what all documents have. */
export type MembersOf<S extends SchemaDefinition> = PropertiesOf<S['properties']> &
  PropertiesOf<S['derived']> &
  PropertiesOf<S['memory']> &
  CollectionsOf<S['collections']>
