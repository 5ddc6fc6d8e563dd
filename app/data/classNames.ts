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

/** Classes whose records a further class shows with their texts in the user's language. */
export const LANGUAGE_VIEWS: { readonly [Name in ClassName]?: ClassName } = {
  'ZOVIR.Banner': 'ZOVIR.VBanner',
  'ZOVIR.Categoria': 'ZOVIR.VCategoria',
  'ZOVIR.CategoriaNegozio': 'ZOVIR.VCategoriaNegozio',
  'ZOVIR.CategoriaOpzione': 'ZOVIR.VCategoriaOpzioni',
  'ZOVIR.CategoriaProdotto': 'ZOVIR.VCategoriaProdotto',
  'ZOVIR.Coupon': 'ZOVIR.VCoupon',
  'ZOVIR.FasciaOraria': 'ZOVIR.VFasceOrarie',
  'ZOVIR.ModalitaPagamento': 'ZOVIR.VModPagameto',
  'ZOVIR.News': 'ZOVIR.VNews',
  'ZOVIR.Notifica': 'ZOVIR.VNotifica',
  'ZOVIR.Offerta': 'ZOVIR.VOfferta',
  'ZOVIR.Opzione': 'ZOVIR.VOpzione',
  'ZOVIR.Premio': 'ZOVIR.VPremio',
  'ZOVIR.Prodotto': 'ZOVIR.VProdotto',
}
