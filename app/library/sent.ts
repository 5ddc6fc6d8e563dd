// Reads the arguments that phones send to operations. They can be anything.

import { isGuid } from '../../common/ids'

/** Longer than any column. Whatever searches or quotes what fills a message would hold up everybody. */
const LONGEST_TEXT = 4000

/**
 * Nothing but texts and plain values becomes a text. A record could be a document or a file, which would tell what its phone
 * may not know. The database leaves the sign NUL out, so that checks and limits must not see another text than it does.
 */
export function readText(value: unknown): string {
  const isPlain = ['string', 'number', 'boolean'].includes(typeof value)
  return isPlain ? String(value).slice(0, LONGEST_TEXT).replaceAll('\0', '').trim() : ''
}

export function readNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

const NOBODY = '00000000-0000-0000-0000-000000000000'

/** Reads a key that the phone has made. The database also knows it in braces, and nobody else then takes both for the same. */
export function readNewKey(value: unknown): string | undefined {
  const text = readText(value).toUpperCase()
  return isGuid(text) ? text.replaceAll(/[{}]/g, '') : undefined
}

/** Reads the key of a record. Anything else becomes a key that no record has, so nothing is found by it. */
export function readKey(value: unknown): string {
  return readNewKey(value) ?? NOBODY
}

/** Reads a whole number that isn't negative. */
export function readCount(value: unknown): number | undefined {
  const number = readNumber(value)
  return number === null ? undefined : Math.min(Math.max(0, Math.trunc(number)), Number.MAX_SAFE_INTEGER)
}
