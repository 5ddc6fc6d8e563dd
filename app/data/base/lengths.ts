// Finds texts that are too long for their columns. The database would refuse them without saying which one it was.

import type { Document } from '../../../runtime'

export const TESTO_LUNGO = { t: 'Testo troppo lungo: al massimo @n caratteri.' }

/** Each such column, with the number of characters that fit. */
export function longTexts(document: Document): [column: string, most: number][] {
  return document.schema.properties.flatMap(({ name, datatype, maxlength }) => {
    const value = datatype === 'vc' && maxlength ? document.getColumn(name) : null
    return typeof value === 'string' && value.length > maxlength! ? [[name, maxlength!]] : []
  })
}
