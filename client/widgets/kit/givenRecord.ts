import { isRecord } from '../../../common/values'

/** Settings that come as a record or as its JSON. A text that can't be read gives none. */
export function givenRecord(given: unknown): Record<string, unknown> | undefined {
  const record = typeof given === 'string' ? parse(given) : given
  return isRecord(record) ? record : undefined
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    if (text) console.warn('The settings of a widget are not JSON:', text)
    return undefined
  }
}
