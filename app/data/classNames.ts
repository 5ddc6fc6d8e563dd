// The names of the app's data classes. They stand apart from the classes, which name each other in circles.

import type * as classes from './classes'

export const NAMESPACE = 'ZOVIR'

export type ClassName = `${typeof NAMESPACE}.${keyof typeof classes}`

/** Tables whose class has another name. */
const RENAMED = new Map([
  ['App', 'Appl'],
  ['LogTable', 'Log'],
])

export function classNameOf(table: string): string {
  return `${NAMESPACE}.${RENAMED.get(table) ?? table}`
}
