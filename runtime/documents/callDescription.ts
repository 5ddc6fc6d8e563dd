// What programs outside have to know of an operation. The compiler knows it already, but they can't ask that.

import type { DataType } from '../values/convert'
import type { Caller } from './rights'

/** The type of a value: that of a column, or one or many documents of a class. */
export type SentType = DataType | { readonly document: string } | { readonly list: string }

export interface CallDescription {
  /** The arguments by their names, in their order. */
  readonly takes?: Readonly<Record<string, SentType>>
  /** Missing: it gives nothing. */
  readonly returns?: SentType
  /** Who may call a method of the documents. Operations on the cloud say that themselves. */
  readonly by?: Caller
}
