import { isRecord, parseJson } from '../../../common/values'

/** Settings that come as a record or as its JSON. A text that can't be read gives none. */
export function givenRecord(given: unknown): Record<string, unknown> | undefined {
  const record = typeof given === 'string' ? parseJson(given) : given
  if (isRecord(record)) return record
  if (given) console.warn('The settings of a widget are no record:', given)
  return undefined
}
