// Small helpers for plain values.

import { compareArrayBuffers } from './buffers'
import type { Bytes } from './buffers'

/** A deep copy of plain data. Functions are shared; an object's class is not carried over. */
export function cloneObject<T>(value: T): T {
  if (value === null || typeof value !== 'object') return value
  if (value instanceof Date) return new Date(value.getTime()) as T
  if (Array.isArray(value)) return value.map((item: unknown) => cloneObject(item)) as T
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, cloneObject(item as unknown)]),
  ) as T
}

/** A text is read as JSON, an invalid one as an empty record; any other value comes back as it is. */
export function parseObject(value: unknown): unknown {
  if (typeof value !== 'string') return value
  const parsed = parseJson(value)
  return parsed === undefined ? {} : parsed
}

/** The value that the text holds as JSON. Nothing for any other text. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) as unknown
  } catch {
    return undefined
  }
}

export function isNull(value: unknown): value is null | undefined {
  return value === null || value === undefined
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** For what others have sent: anything else counts as an empty record. */
export function asRecord(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : {}
}

/** For what others have sent: anything but a whole number from zero up counts as `otherwise`. */
export function wholeNumber(value: unknown, otherwise: number): number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : otherwise
}

/** A whole number of so many digits that the last ones may be others. */
export function isRounded(value: unknown): boolean {
  return Number.isInteger(value) && !Number.isSafeInteger(value)
}

/**
 * Whether two column values count as equal. "Never set" and null differ; dates compare by their point in time,
 * bytes by content, other records by their JSON text.
 */
export function compareValues(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (a instanceof Date && b instanceof Date) return a.getTime() === b.getTime()
  if (isBuffer(a) && isBuffer(b)) return compareArrayBuffers(a, b)
  return JSON.stringify(a) === JSON.stringify(b)
}

/** Also one of another window, which has classes of its own: the development page shows the app in a frame. */
export function isBuffer(value: unknown): value is Bytes {
  return ArrayBuffer.isView(value) || Object.prototype.toString.call(value) === '[object ArrayBuffer]'
}
