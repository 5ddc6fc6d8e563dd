// Makes the base of each data class. A class stands for one table of the app's database, and only says what the table
// doesn't.

import { columnsOf, defineSchema, documentClass, runOperation } from '../../runtime'
import type {
  CloudOperations,
  CollectionDefinition,
  ColumnsOf,
  DefaultsOf,
  Document,
  DocumentClass,
  MembersOf,
  NoOperations,
  OperationsOf,
  RelationDefinition,
  SchemaDefinition,
  Session,
  TableDefinition,
} from '../../runtime'
import { classNameOf } from './classNames'
import type { ClassName } from './classNames'

type ColumnOf<T extends TableDefinition> = T['fields'][number]['name']

/** `keys`: columns of the other class. Each names the own column with the same value. */
interface Children<T extends TableDefinition> extends Omit<CollectionDefinition, 'of' | 'keys'> {
  readonly of: ClassName
  readonly keys?: Readonly<Record<string, ColumnOf<T>>>
}

interface Relation<T extends TableDefinition> extends Omit<RelationDefinition, 'class' | 'keys'> {
  readonly class: ClassName
  /** An own column, and the column of the other class with the same value. */
  readonly keys: { readonly [Column in ColumnOf<T>]: Readonly<Record<Column, string>> }[ColumnOf<T>]
}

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

const MODEL = 'DBVyk'

/** The foreign keys of the table become relations. */
export function dataClass<const T extends TableDefinition, const A extends Additions<T>>(
  table: T,
  additions?: A,
): DataClass<T, A> {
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
  return DataClassOfTable as unknown as DataClass<T, A>
}

function relationsOf({ fields, fks = [] }: TableDefinition): RelationDefinition[] {
  const nameOf = (id: string): string => fields.find((field) => field.id === id)!.name
  return fks.map(({ name, t, refs }) => ({
    name,
    class: classNameOf(t),
    keys: Object.fromEntries(Object.entries(refs).map(([id, column]) => [nameOf(id), column])),
  }))
}
