// The frame of the app's data classes: each stands for one table of the app's database and bears its name.

import { columnsOf, defineSchema, documentClass } from '../../runtime'
import type {
  CloudMethod,
  CloudStatics,
  ColumnsOf,
  Document,
  DocumentClass,
  MembersOf,
  RelationDefinition,
  SchemaDefinition,
  Session,
  TableDefinition,
} from '../../runtime'

type Frame = 'name' | 'model' | 'table' | 'properties'
interface Own extends Omit<SchemaDefinition, Frame | 'remoteMethods'> {
  readonly name?: string
  /** Operations that a phone calls and the cloud runs. */
  readonly cloud?: Readonly<Record<string, CloudMethod<never, unknown>>>
}
type CloudOf<S extends Own> = S['cloud'] extends object ? S['cloud'] : {}
export type DataClass<T extends TableDefinition, S extends Own> = DocumentClass<
  Document & MembersOf<SchemaOf<T> & S>
> &
  CloudStatics<CloudOf<S>> & { readonly cloud: CloudOf<S> }
type SchemaOf<T extends TableDefinition> = { name: string; properties: ColumnsOf<T> }

/** Tables whose class has another name. */
const CLASS_NAMES: Readonly<Record<string, string>> = { App: 'Appl', LogTable: 'Log' }

function className(table: string): string {
  return `ZOVIR.${CLASS_NAMES[table] ?? table}`
}

/** `own`: what the table doesn't tell. Its foreign keys are relations already. */
export function dataClass<const T extends TableDefinition, const S extends Own>(
  table: T,
  own?: S,
): DataClass<T, S> {
  const schema: SchemaDefinition = {
    ...own,
    name: own?.name ?? className(table.name),
    model: 'DBVyk',
    table: table.name,
    properties: columnsOf(table),
    relations: [...relationsOf(table), ...(own?.relations ?? [])],
  }
  const methods = own?.cloud ?? {}
  const Base = documentClass(defineSchema({ ...schema, remoteMethods: {} }))
  class DataClassOfTable extends Base {
    static readonly cloud = methods
  }
  for (const name of Object.keys(methods))
    Object.defineProperty(DataClassOfTable, name, {
      value(this: DocumentClass, session: Session, ...args: unknown[]) {
        return session.runsLocally()
          ? this.rfc(session, name, args)
          : session.application.cloudParts
              .get(this.schema.className)!
              .call![name]!.run(session, ...(args as never))
      },
    })
  return DataClassOfTable as unknown as DataClass<T, S>
}

function relationsOf({ fields, fks = [] }: TableDefinition): RelationDefinition[] {
  const nameOf = (id: string): string => fields.find((field) => field.id === id)!.name
  return fks.map(({ name, t, refs }) => ({
    name,
    class: className(t),
    keys: Object.fromEntries(Object.entries(refs).map(([id, column]) => [nameOf(id), column])),
  }))
}
