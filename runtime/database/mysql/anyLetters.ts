// Older tables have texts in a set of letters that lacks many. The server refuses to compare them with a text that has such a
// letter, although it could say that they differ.

/** The server's codes for texts that it can't compare. */
const INCOMPARABLE: ReadonlySet<number> = new Set([1267, 1270, 1271])
/** Texts, names and places for values, of which the last count. */
const PARTS = /'(?:[^']|'')*'|"[^"]*"|`[^`]*`|\?/g
const BEYOND_ASCII = /[^\0-\x7f]/
/** Tells all letters apart, but not their cases. */
const COLLATION = 'utf8mb4_unicode_520_ci'

/**
 * The statement with an order of letters for each text that may have caused the error, so that the columns follow. Nothing
 * when that can't help.
 */
export function withAllLetters(
  sql: string,
  parameters: readonly unknown[],
  errno: number,
): string | undefined {
  if (!INCOMPARABLE.has(errno) || sql.includes(COLLATION)) return undefined
  let position = 0
  const text = sql.replaceAll(PARTS, (part) => {
    const value = part === '?' ? parameters[position++] : part.startsWith("'") ? part : undefined
    return typeof value === 'string' && BEYOND_ASCII.test(value) ? `(${part} collate ${COLLATION})` : part
  })
  return text === sql ? undefined : text
}
