// Style values that depend on the device: "$ua=safari:-webkit-flex;flex" gives the first text on Safari and the
// second elsewhere. The style map and the theme of a session hold such lists.

import { camelCase, escapeRegExp, replaceNames, unCamelCase } from '../../common/texts'

/** What conditions can ask for: any property of the session's device object. */
export type DeviceConditions = object

/** The value of one statement, or null when its condition doesn't hold on the device. */
function getStatementValue(statement: string, device: DeviceConditions): string | null {
  const [condition = '', ...rest] = statement.split(':')
  const value = rest.join(':')
  const [reference = '', match = ''] = condition.split('=')
  if (!statement.includes(':') || !condition.includes('=')) return statement.trim()
  const property = String(Reflect.get(device, reference.trim().slice(1)) ?? '')
  const applies =
    reference.trim() === '$ua' ? matchesAgent(property, match.trim()) : property === match.trim()
  return applies ? value.trim() : null
}

/** Addresses, quoted texts and custom properties, which stay as they are written. */
const AS_WRITTEN = /(url\([^)]*\)|"[^"]*"|'[^']*'|--[\w-]+)/i

/** What stands between two ";". Addresses and quoted texts may hold some, too. */
const STATEMENT = /(?:url\([^)]*\)|"[^"]*"|'[^']*'|[^;])+/gi

/** The first value of the list that applies, in the dashed lower-case form of style sheets, or null. */
export function firstStatementValue(statements: string, device: DeviceConditions): string | null {
  for (const [statement] of statements.replaceAll('\n', '').matchAll(STATEMENT)) {
    const value = getStatementValue(statement, device)
    if (value) return value.split(AS_WRITTEN).map(toDashed).join('')
  }
  return null
}

/** Every second piece is one that stays as it is. */
function toDashed(piece: string, at: number): string {
  return at % 2 === 1 ? piece : unCamelCase(piece)
}

/** Replaces "$" followed by a name of the map, as a whole word, by the value that applies on the device. */
export function replaceParameters(
  text: string,
  statements: ReadonlyMap<string, string>,
  device: DeviceConditions,
): string {
  return replaceNames(text, '$', applicableValues(statements, device), '\\b')
}

/**
 * Replaces the names themselves, dashed or in camel case, where they stand free: between blanks, "=", quotes, ";"
 * or ":". A "$" before the name goes with it.
 */
export function replaceNoDollarParams(
  text: string,
  statements: ReadonlyMap<string, string>,
  device: DeviceConditions,
): string {
  const values = new Map<string, string>()
  for (const [name, value] of Object.entries(applicableValues(statements, device))) {
    values.set(unCamelCase(name), value)
    values.set(camelCase(unCamelCase(name)), value)
  }
  if (values.size === 0) return text
  const names = [...values.keys()].sort((a, b) => b.length - a.length).map(escapeRegExp)
  // Safari 16.0 can't look behind.
  const free = new RegExp(`([$ =";:])(${names.join('|')})(?=[ =";:])`, 'g')
  return text.replace(
    free,
    (_match, before: string, name: string) => (before === '$' ? '' : before) + (values.get(name) ?? name),
  )
}

/** The record with "$" names in its keys replaced by the theme's values. */
export function replaceKeys<T>(
  record: Record<string, T>,
  theme: Readonly<Record<string, unknown>>,
): Record<string, T> {
  return Object.fromEntries(
    Object.entries(record).map(([key, value]) => [replaceNames(key, '$', theme), value]),
  )
}

function applicableValues(
  statements: ReadonlyMap<string, string>,
  device: DeviceConditions,
): Record<string, string> {
  const values: Record<string, string> = {}
  for (const [name, list] of statements) {
    const value = firstStatementValue(list, device)
    if (value !== null) values[name] = value
  }
  return values
}

/** "safari" matches any agent that contains it; "ie9-11", "-11" and "9-" match by the agent's first number alone. */
function matchesAgent(agent: string, match: string): boolean {
  if (!agent) return false
  const dash = match.indexOf('-')
  if (dash < 0) return agent.includes(match)
  const firstDigit = match.search(/\d/)
  if (firstDigit < 0) return false
  const lower = firstDigit < dash ? Number.parseInt(match.slice(firstDigit, dash), 10) : 0
  const upper = dash === match.length - 1 ? 9999 : Number.parseInt(match.slice(dash + 1), 10)
  const version = Number.parseInt(agent.slice(Math.max(agent.search(/\d/), 0)), 10)
  return lower <= version && version <= upper
}
