// Arguments of operations as a phone sends them: they may be anything.

import { isGuid } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'

export function readText(value: unknown): string {
  return isNull(value) ? '' : plainText(value).trim()
}

export function readNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

const NOBODY = '00000000-0000-0000-0000-000000000000'

/** The key of a record. What has not the form of one becomes the key of none, so that nothing is found by it. */
export function readKey(value: unknown): string {
  const text = readText(value).toUpperCase()
  return isGuid(text) ? text : NOBODY
}

/** A whole number from 0 on. */
export function readCount(value: unknown): number | undefined {
  const number = readNumber(value)
  return number === null ? undefined : Math.min(Math.max(0, Math.trunc(number)), Number.MAX_SAFE_INTEGER)
}
