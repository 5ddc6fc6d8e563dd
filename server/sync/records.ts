// How much a message holds. Making documents of its records, or records of documents, takes far longer than this.

import { isRecord } from '../../common/values'

/** Whether there are more than that many records in the value, however deep. */
export function hasMoreRecords(value: unknown, most: number): boolean {
  const left = [value]
  let count = 0
  while (left.length > 0 && count <= most) {
    const next = left.pop()
    if (isRecord(next)) count++
    if (isRecord(next) || Array.isArray(next)) for (const item of Object.values(next)) left.push(item)
  }
  return count > most
}
