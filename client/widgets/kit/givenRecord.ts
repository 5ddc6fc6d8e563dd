import { isRecord, parseJson } from '../../../common/values'

/** Settings that come as a record or as its JSON. A text that can't be read gives none. */
export function givenRecord(given: unknown): Record<string, unknown> | undefined {
  const record = typeof given === 'string' ? parseJson(given) : given
  if (isRecord(record)) return record
  if (given) console.warn('The settings of a widget are no record:', given)
  return undefined
}

/** The same for a list of records. */
export function givenRecords(given: unknown): Record<string, unknown>[] {
  const list = typeof given === 'string' ? parseJson(given) : given
  if (Array.isArray(list)) return list.filter(isRecord)
  if (given) console.warn('The choices of a widget are no list:', given)
  return []
}
