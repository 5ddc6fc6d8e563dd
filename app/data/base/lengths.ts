// Finds texts that are too long for their columns. The database would refuse some without saying which one it was, and keep
// the others, with which strangers could fill its disk.

import type { Document } from '../../../runtime'

export const TESTO_LUNGO = { t: 'Testo troppo lungo: al massimo @n caratteri.' }

/** For columns without a length of their own. Nobody types a longer address or message. */
const LONGEST = 2000

/** Each such column that has changed, with the number of characters that fit. */
export function longTexts(document: Document): [column: string, most: number][] {
  return document.schema.properties.flatMap(({ name, datatype, maxlength }) => {
    const hasChanged = document.inserted || document.originalValues?.has(name)
    const value = datatype === 'vc' && hasChanged ? document.getColumn(name) : null
    const most = maxlength || LONGEST
    return typeof value === 'string' && value.length > most ? [[name, most]] : []
  })
}
