// The texts of errors as apps get them.

import { isRecord } from '../../common/values'

/** Errors can't cross the border between two windows, their texts can. */
export function errorText(error: unknown): string {
  return isRecord(error) && typeof error.message === 'string' ? error.message : String(error)
}
