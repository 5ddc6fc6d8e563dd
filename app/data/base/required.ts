// Checks the required fields of a form.

import type { TranslatableText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { translatorOf } from '../../../runtime'
import type { Document } from '../../../runtime'
import { isBlank } from '../../library/texts'

export const CAMPO_OBBLIGATORIO = { t: 'Campo obbligatorio' }

/** Gives each empty field this text as its error. A 0 isn't empty. */
export function requireColumns(
  document: Document,
  columns: readonly string[],
  text: TranslatableText = CAMPO_OBBLIGATORIO,
): void {
  for (const column of columns) {
    const value = document.getColumn(column)
    if (isNull(value) || (typeof value === 'string' && isBlank(value)))
      document.setError(translatorOf(document.app)(text), column)
  }
}
