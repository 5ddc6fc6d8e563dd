// The names of the app's data classes. They stand apart from the classes, which name each other in circles.

import type * as classes from './classes'

export const NAMESPACE = 'ZOVIR'

export type ClassName = `${typeof NAMESPACE}.${keyof typeof classes}`

/** Tables whose class has another name. */
const RENAMED = { App: 'Appl', LogTable: 'Log' } as const

type Renamed = typeof RENAMED

/** The class of a table. */
export type ClassNameOf<Table extends string> = `${typeof NAMESPACE}.${Table extends keyof Renamed
  ? Renamed[Table]
  : Table}`

export function classNameOf<Table extends string>(table: Table): ClassNameOf<Table> {
  const name = Object.hasOwn(RENAMED, table) ? RENAMED[table as string as keyof Renamed] : table
  return `${NAMESPACE}.${name}` as ClassNameOf<Table>
}
