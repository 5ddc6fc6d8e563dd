// Literals for databases that know two kinds of texts.

import { quoteString } from './sqlValues'

const BEYOND_ASCII = /[^\0-\x7f]/

/**
 * Without the letter before it the text would lose all signs that the server's code page lacks. With it a plain column would be
 * converted for the comparison, and no index of it could be used. So keys and the like go without.
 */
export function quoteNational(text: string): string {
  return `${BEYOND_ASCII.test(text) ? 'N' : ''}${quoteString(text)}`
}
