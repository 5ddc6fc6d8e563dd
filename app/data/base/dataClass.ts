// Makes the base of each data class. A class stands for one table of the app's database, and only says what the table
// doesn't.

import { columnsOf, defineSchema, documentClass, fieldById, findByKey, FOUND_SEVERAL } from '../../../runtime'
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
import { columnLists } from '../../tables/columnLists'
import type { ColumnName, TableName } from '../../tables/definition'
import { references } from '../../tables/references'
import type { References } from '../../tables/references'
import { classNameOf, LANGUAGE_VIEWS } from '../classNames'
import type { ClassName, ClassNameOf, NAMESPACE } from '../classNames'

type ColumnOf<T extends TableDefinition> = T['fields'][number]['name']

/** The columns of another class. Of classes that aren't named like their table, the compiler takes any name. */
type ColumnOfClass<Name> = Name extends `${typeof NAMESPACE}.${infer Table extends TableName}`
  ? ColumnName<Table>
  : string

/** `keys`: columns of the other class. Each names the own column with the same value. */
interface Children<T extends TableDefinition> extends CollectionDefinition {
  readonly of: ClassName
  readonly keys?: Readonly<Record<string, ColumnOf<T>>>
}

export interface Additions<T extends TableDefinition = TableDefinition> extends Pick<
  SchemaDefinition,
  'derived' | 'memory' | 'query' | 'optimisticLocking' | 'services' | 'apart' | 'package'
> {
  readonly collections?: Readonly<Record<string, Children<T>>>
  /** The name of the class, if it differs from the table's. */
  readonly name?: string
  /** Values of new records. */
  readonly defaults?: DefaultsOf<ColumnsOf<T>>
  /** Operations that run on the cloud, whoever calls them. Their bodies are in the class's cloud part. */
  readonly cloud?: CloudOperations
}

/** The columns that the relation of this name leads to. */
type ColumnThrough<T extends TableDefinition, Name> =
  | (NonNullable<T['fks']>[number] extends infer Key
      ? Key extends { readonly name: Name; readonly t: infer Table extends TableName }
        ? ColumnName<Table>
        : never
      : never)
  | (T['name'] extends keyof References
      ? Name extends keyof References[T['name']]
        ? References[T['name']][Name] extends readonly [string, infer Table extends TableName]
          ? ColumnName<Table>
          : never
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
      ? { readonly column: ColumnThrough<T, Relation> }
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

/** The foreign keys and references of the table become relations. */
export function dataClass<const T extends TableDefinition, const A extends Additions<T>>(
  table: T,
  additions?: A & KnownNames<T, A>,
): Listed<T, A> {
  const { name, defaults = {}, cloud = {}, ...schema }: Additions = additions ?? {}
  const Base: DocumentClass = documentClass(
    defineSchema<SchemaDefinition>({
      ...schema,
      name: name ?? classNameOf(table.name),
      model: MODEL,
      table: table.name,
      properties: columnsOf(table, defaults, columnLists[table.name as TableName]),
      relations: relationsOf(table),
      remoteMethods: {},
    }),
    cloud,
  )
  class DataClassOfTable extends Base {
    /**
     * Null when there is no such record, or when several fit. When the database or the cloud doesn't answer, this fails.
     */
    static override async loadByKey<D extends Document>(
      this: DocumentClass<D>,
      session: Session,
      key: DocumentKey<D>,
      options?: DocumentLoadOptions,
    ): Promise<D | null> {
      try {
        return await findByKey(this, session, key, options)
      } catch (error) {
        if (!(error instanceof Error) || !error.message.includes(FOUND_SEVERAL)) throw error
        session.dttobj.addWarning('', `${this.schema.className}: ${FOUND_SEVERAL}`)
        return null
      }
    }
  }
  // The function has added these members from the table and the additions, which the compiler can't see.
  return DataClassOfTable as unknown as Listed<T, A>
}

function relationsOf(table: TableDefinition): RelationDefinition[] {
  const known: Partial<Record<string, Readonly<Record<string, readonly [string, string]>>>> = references
  const relations = [
    ...(table.fks ?? []).map(({ name, t, refs }) => ({
      name,
      class: classNameOf(t) as ClassName,
      keys: Object.fromEntries(
        Object.entries(refs).map(([id, column]) => [fieldById(table, id).name, column]),
      ),
    })),
    ...Object.entries(known[table.name] ?? {}).map(([name, [column, other]]) => ({
      name,
      class: classNameOf(other) as ClassName,
      keys: { [column]: 'Codice' },
    })),
  ]
  // One can also ask for the record with its texts.
  return relations.flatMap((relation) => {
    const view = LANGUAGE_VIEWS[relation.class]
    return view ? [relation, { ...relation, class: view }] : [relation]
  })
}
