// Counts the records in a message. Making documents of them, or writing documents as records, takes far longer than
// counting. The rows of a data map are lists in a list, and count, too.

import { isRecord } from '../../common/values'

/** Whether the value contains more records than `most`, at any depth. */
export function hasMoreRecords(value: unknown, most: number): boolean {
  const left = [value]
  let count = 0
  while (left.length > 0 && count <= most) {
    const next = left.pop()
    const isList = Array.isArray(next)
    if (!isList && !isRecord(next)) continue
    if (!isList) count++
    // Nearly all values are plain.
    for (const item of isList ? next : Object.values(next)) {
      if (typeof item !== 'object') continue
      left.push(item)
      if (isList && Array.isArray(item)) count++
    }
  }
  return count > most
}
