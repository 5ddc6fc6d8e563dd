// Reads the parameters of requests. They are sent as forms, with names like "transfer_data[amount]". Whatever the
// service refuses before it begins to work is refused here.

import { invalid } from './refusal'

/**
 * A value is either a text or a further form, for names with brackets.
 */
export interface Form extends Map<string, string | Form> {}

/**
 * Checks one value and converts it, or throws. The name is the full one, such as "created[gte]",
 * because it appears in the refusal.
 */
type Reader<T> = (value: string | Form, name: string) => T
export type Shape = Readonly<Record<string, Reader<unknown>>>
/**
 * Everything is optional, since a shape only says what may be sent. What must be there goes
 * through required().
 */
export type Values<S extends Shape> = { [Name in keyof S]?: ReturnType<S[Name]> }

/**
 * "a=1&b[c]=2" becomes a map with a as "1" and b as a map with c as "2". When a name is repeated,
 * the last value wins.
 */
export function parseForm(pairs: URLSearchParams): Form {
  const form: Form = new Map()
  for (const [name, value] of pairs) {
    // A name without any character outside brackets gives no match and is kept under the empty
    // name.
    const path = name.match(/[^[\]]+/g) ?? ['']
    let owner = form
    for (const step of path.slice(0, -1)) {
      const known = owner.get(step)
      // If a text already stands where a group is needed, the group replaces it.
      const next: Form = known instanceof Map ? known : new Map()
      owner.set(step, next)
      owner = next
    }
    owner.set(path.at(-1)!, value)
  }
  return form
}

/**
 * Goes through what was sent, not through the shape, so an unknown name is refused instead of
 * ignored. Groups come back here through group(), with their name in within.
 */
export function readParameters<S extends Shape>(shape: S, form: Form, within = ''): Values<S> {
  const values: Record<string, unknown> = {}
  for (const [name, value] of form) {
    const fullName = within ? `${within}[${name}]` : name
    // Looks only at the shape's own names. Otherwise a parameter called "constructor" would find
    // an inherited function.
    const read = Object.hasOwn(shape, name) ? shape[name] : undefined
    if (!read) throw invalid(`Received unknown parameter: ${fullName}`, 'parameter_unknown', fullName)
    values[name] = read(value, fullName)
  }
  return values as Values<S>
}

/** An empty text removes the earlier value. */
export const text: Reader<string> = (value, name) => {
  if (typeof value !== 'string') throw invalid('Invalid string', undefined, name)
  return value
}

export const whole: Reader<number> = (value, name) => {
  // Only digits with an optional minus pass, so "1.5", "1e3" and an empty text are refused before
  // Number could accept them.
  if (typeof value !== 'string' || !/^-?\d+$/.test(value))
    throw invalid(
      `Invalid integer: ${typeof value === 'string' ? value : 'hash'}`,
      'parameter_invalid_integer',
      name,
    )
  return Number(value)
}

export const flag: Reader<boolean> = (value, name) => oneOf('true', 'false')(value, name) === 'true'

export function oneOf<T extends string>(...known: T[]): Reader<T> {
  return (value, name) => {
    // A group is never equal to a text, so it is refused here without a check of its own.
    const found = known.find((choice) => choice === value)
    if (!found) throw invalid(`Invalid ${name}: must be one of ${known.join(', ')}`, undefined, name)
    return found
  }
}

/** Any names with any texts. */
export const metadata: Reader<Record<string, string>> = (value, name) => {
  if (!(value instanceof Map)) throw invalid('Invalid hash', undefined, name)
  // Each entry is read as a text, so a group inside is refused under its full name, such as
  // metadata[a].
  return Object.fromEntries([...value].map(([key, entry]) => [key, text(entry, `${name}[${key}]`)]))
}

export function group<S extends Shape>(shape: S): Reader<Values<S>> {
  return (value, name) => {
    if (!(value instanceof Map)) throw invalid('Invalid hash', undefined, name)
    return readParameters(shape, value, name)
  }
}

/** The service no longer accepts this parameter. */
export function refused(code: string, message: string): Reader<never> {
  return (_value, name) => {
    throw invalid(message, code, name)
  }
}

/**
 * An empty text counts as missing, but 0 and false are values and pass.
 */
export function required<T>(value: T | undefined, name: string): T {
  if (value === undefined || value === '')
    throw invalid(`Missing required param: ${name}.`, 'parameter_missing', name)
  return value
}
