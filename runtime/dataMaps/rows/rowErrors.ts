// Errors of a row and its columns, and the elements that show them.

import type { DataRow } from '../dataRow'

/**
 * Stays empty: setError creates a separate map at the first column error.
 */
export const NO_ERRORS: ReadonlyMap<string, string> = new Map()

export function setError(row: DataRow, text: string, column?: string): void {
  // Setting the same text again neither redraws nor fires a second error event.
  if (row.getError(column) === text) return
  if (column === undefined) row.rowError = text
  else if (text === '') row.intProps.columnsErrors?.delete(column)
  else (row.intProps.columnsErrors ??= new Map()).set(column, text)
  row.updateElement()
  // Clearing an error redraws the element, but isn't reported.
  if (text === '') return
  row.datamap?.fireOnError(new Error(text), {
    source: 'validation',
    row,
    ...(column === undefined ? {} : { column }),
  })
}

export function clearErrors(row: DataRow): void {
  row.setError('')
  // A Map allows deleting the current key during its walk.
  for (const column of row.columnsErrors.keys()) row.setError('', column)
}
