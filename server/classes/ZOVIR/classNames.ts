// The names of the app's data classes. They stand apart from the classes, which name each other in circles.

import type { TableName } from '../DBVyk/definition'

export const NAMESPACE = 'ZOVIR'

/** Tables whose class has another name. */
const RENAMED = { App: 'Appl', LogTable: 'Log' } as const

type Renamed = typeof RENAMED

type ViewName =
  | 'VBanner'
  | 'VCategoria'
  | 'VCategoriaNegozio'
  | 'VCategoriaOpzioni'
  | 'VCategoriaProdotto'
  | 'VCoupon'
  | 'VFasceOrarie'
  | 'VModPagameto'
  | 'VNews'
  | 'VNotifica'
  | 'VOfferta'
  | 'VOpzione'
  | 'VPremio'
  | 'VProdotto'

/** Of a class that shows a master with its texts in the user's language. */
export type ViewClassName = `${typeof NAMESPACE}.${ViewName}`

export type ClassName =
  | `${typeof NAMESPACE}.${Exclude<TableName, keyof Renamed> | Renamed[keyof Renamed]}`
  | ViewClassName

export function classNameOf(table: string): string {
  return `${NAMESPACE}.${table in RENAMED ? RENAMED[table as keyof Renamed] : table}`
}
