// Makes the base of each data class. A class stands for one table of the app's database, and only says what the table
// doesn't.

import { columnsOf, defineSchema, documentClass, findByKey, runOperation } from '../../../runtime'
import type {
  CloudOperations,
  CollectionDefinition,
  ColumnsOf,
  DefaultsOf,
  Document,
  DocumentClass,
  DocumentKey,
  DocumentLoadOptions,
  MembersOf,
  NoOperations,
  OperationsOf,
  RelationDefinition,
  SchemaDefinition,
  Session,
  TableDefinition,
} from '../../../runtime'
import type { ColumnName, TableName } from '../../tables/definition'
import { classNameOf } from '../classNames'
import type { ClassName, ClassNameOf, NAMESPACE } from '../classNames'

type ColumnOf<T extends TableDefinition> = T['fields'][number]['name']

/** The columns of another class. Of classes that aren't named like their table, the compiler takes any name. */
type ColumnOfClass<Name> = Name extends `${typeof NAMESPACE}.${infer Table extends TableName}`
  ? ColumnName<Table>
  : string

/** A column, and the one of the other table with the same value. */
type Match<Column extends string, Other extends string> = {
  readonly [C in Column]: Readonly<Record<C, Other>>
}[Column]

/** `keys`: columns of the other class. Each names the own column with the same value. */
interface Children<T extends TableDefinition> extends CollectionDefinition {
  readonly of: ClassName
  readonly keys?: Readonly<Record<string, ColumnOf<T>>>
}

/** `keys`: an own column, and the column of the other class with the same value. */
type Relation<T extends TableDefinition> = {
  readonly [Class in ClassName]: Omit<RelationDefinition, 'class' | 'keys'> & {
    readonly class: Class
    readonly keys: Match<ColumnOf<T>, ColumnOfClass<Class>>
  }
}[ClassName]

export interface Additions<T extends TableDefinition = TableDefinition> extends Pick<
  SchemaDefinition,
  'derived' | 'memory' | 'query' | 'optimisticLocking'
> {
  readonly collections?: Readonly<Record<string, Children<T>>>
  /** Further relations. Those of the table's foreign keys needn't be listed. */
  readonly relations?: readonly Relation<T>[]
  /** The name of the class, if it differs from the table's. */
  readonly name?: string
  /** Values of new records. */
  readonly defaults?: DefaultsOf<ColumnsOf<T>>
  /** Operations that run on the cloud, whoever calls them. Their bodies are in the class's cloud part. */
  readonly cloud?: CloudOperations
}

/** The columns that the relation of this name leads to. */
type ColumnThrough<T extends TableDefinition, A extends Additions, Name> =
  | (NonNullable<T['fks']>[number] extends infer Key
      ? Key extends { readonly name: Name; readonly t: infer Table extends TableName }
        ? ColumnName<Table>
        : never
      : never)
  | (NonNullable<A['relations']>[number] extends infer Known
      ? Known extends { readonly name: Name; readonly class: infer Class }
        ? ColumnOfClass<Class>
        : never
      : never)

/** What the compiler shows in place of a type that nothing fits. */
interface Mistake<Text extends string> {
  readonly mistake: Text
}

/** Lets no other columns pass. */
type NoOthers<Given, Column, Owner extends string> = {
  readonly [Other in Exclude<keyof Given, Column>]: Mistake<`${Owner} has no column "${Other & string}"`>
}

/** Lets no name pass that neither the table nor the additions know. */
type KnownNames<T extends TableDefinition, A extends Additions> = {
  readonly [
    Unknown in Exclude<keyof A, keyof Additions>
  ]: Mistake<`Data classes have no "${Unknown & string}"`>
} & {
  readonly defaults?: NoOthers<A['defaults'], keyof ColumnsOf<T>, T['name']>
  readonly collections?: {
    readonly [Name in keyof A['collections']]: A['collections'][Name] extends {
      readonly of: infer Of extends ClassName
      readonly keys: infer Keys
    }
      ? { readonly keys: NoOthers<Keys, ColumnOfClass<Of>, Of> }
      : unknown
  }
  readonly derived?: {
    readonly [Name in keyof A['derived']]: A['derived'][Name] extends { readonly relation: infer Relation }
      ? { readonly column: ColumnThrough<T, A, Relation> }
      : never
  }
}

type SchemaOf<T extends TableDefinition> = { readonly name: string; readonly properties: ColumnsOf<T> }

type OperationsIn<A extends Additions> = A['cloud'] extends CloudOperations ? A['cloud'] : NoOperations

export type DataClass<T extends TableDefinition, A extends Additions> = DocumentClass<
  Document & MembersOf<SchemaOf<T> & A>
> &
  OperationsOf<OperationsIn<A>> & {
    readonly cloud: OperationsIn<A>
    /** Only for the compiler. Rights can name these columns and values in memory. */
    readonly columnNames?: Extract<keyof ColumnsOf<T> | keyof A['memory'], string>
  }

/** Others find a class by the list. For one that the list lacks, the compiler shows this text. */
type Listed<T extends TableDefinition, A extends Additions> = A extends { readonly name: string }
  ? DataClass<T, A>
  : ClassNameOf<T['name']> extends ClassName
    ? DataClass<T, A>
    : `${ClassNameOf<T['name']>} is missing in the list app/data/classes.ts`

const MODEL = 'DBVyk'

/** The foreign keys of the table become relations. */
export function dataClass<const T extends TableDefinition, const A extends Additions<T>>(
  table: T,
  additions?: A & KnownNames<T, A>,
): Listed<T, A> {
  const { name, defaults = {}, cloud = {}, relations = [], ...schema }: Additions = additions ?? {}
  const own = new Set(relations.map((relation) => relation.name))
  const Base = documentClass(
    defineSchema<SchemaDefinition>({
      ...schema,
      name: name ?? classNameOf(table.name),
      model: MODEL,
      table: table.name,
      properties: columnsOf(table, defaults),
      relations: [...relations, ...relationsOf(table).filter((relation) => !own.has(relation.name))],
      remoteMethods: {},
    }),
  )
  class DataClassOfTable extends Base {
    static readonly cloud = cloud

    /** Null only when there is no such record. When the database or the cloud doesn't answer, this fails. */
    static override loadByKey<D extends Document>(
      this: DocumentClass<D>,
      session: Session,
      key: DocumentKey<D>,
      options?: DocumentLoadOptions,
    ): Promise<D | null> {
      return findByKey(this, session, key, options)
    }
  }
  for (const operation of Object.keys(cloud))
    Object.defineProperty(DataClassOfTable, operation, {
      value(this: DocumentClass, session: Session, ...args: unknown[]) {
        const { className } = this.schema
        return session.asksCloud
          ? this.rfc(session, operation, args)
          : runOperation(session, className, operation, args)
      },
    })
  // The function has added these members from the table and the additions, which the compiler can't see.
  return DataClassOfTable as unknown as Listed<T, A>
}

function relationsOf({ name: table, fields, fks = [] }: TableDefinition): RelationDefinition[] {
  const nameOf = (id: string): string => {
    const field = fields.find((field) => field.id === id)
    if (!field) throw new Error(`${table} has no column with the id "${id}"`)
    return field.name
  }
  return fks.map(({ name, t, refs }) => ({
    name,
    class: classNameOf(t),
    keys: Object.fromEntries(Object.entries(refs).map(([id, column]) => [nameOf(id), column])),
  }))
}
