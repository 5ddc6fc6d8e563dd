// Fields that a form must have.

import type { Document } from '../../runtime'
import { isBlank } from '../library/texts'
import { translatorOf } from '../library/translation'

const CAMPO_OBBLIGATORIO = { t: 'Campo obbligatorio' }

/** Marks those that are empty. A number counts, also 0. */
export function richiedi(document: Document, columns: readonly string[]): void {
  for (const column of columns) {
    const value = document.getColumn(column)
    if (typeof value !== 'number' && isBlank(value as string | null))
      document.setError(translatorOf(document.app)(CAMPO_OBBLIGATORIO), column)
  }
}
