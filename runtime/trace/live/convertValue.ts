// Turns values into what a trace shows of them.

import { isBuffer, isRecord } from '../../../common/values'

const LONGEST_TEXT = 255

/**
 * `depth` falls by one with each array or object entered, so from 3 four levels are opened and the
 * fifth shows as '{...}' or 'Array(n)'. `above` holds only the enclosing objects: one that merely
 * occurs twice side by side is shown twice.
 */
export function convertValue(value: unknown, depth = 3, above: readonly unknown[] = []): unknown {
  if (value === undefined) return '[undefined]'
  if (typeof value === 'function') return 'function'
  // JSON.stringify, which turns the request into text, throws on a bigint.
  if (typeof value === 'bigint') return String(value)
  if (typeof value === 'string')
    return value.length > LONGEST_TEXT ? `${value.slice(0, LONGEST_TEXT)}...` : value
  if (value instanceof Date) return new Date(value)
  if (isBuffer(value)) return `ArrayBuffer(${value.byteLength})`
  if (Array.isArray(value))
    return depth < 0 ? `Array(${value.length})` : value.map((item) => convertValue(item, depth - 1, above))
  if (!isRecord(value)) return value
  if (typeof value.getDebugInfo === 'function')
    return (value.getDebugInfo as (depth: number) => unknown)(depth)
  if (above.includes(value)) return '[Circular reference]'
  if (depth < 0) return '{...}'
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, convertValue(item, depth - 1, [...above, value])]),
  )
}
