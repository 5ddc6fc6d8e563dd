// Translates an element's style from what the app writes to what the renderer of this device gets.

import { camelCase } from '../../common/texts'
import { isNull, isRecord, parseJson } from '../../common/values'
import type { Session } from './session'
import { firstStatementValue } from './styleStatements'
import type { StyleRecord } from './description'

/** A record or its JSON text. Nothing is an empty style. Null for any other text, which is CSS text. */
export function readStyle(value: unknown): StyleRecord | null {
  const record = isNull(value) || value === '' ? {} : typeof value === 'string' ? parseJson(value) : value
  if (!isRecord(record)) return null
  const entries = Object.entries(record) as [string, string | number][]
  return Object.fromEntries(entries.map(([name, entry]) => [styleName(name), entry]))
}

/** Gives a property one name, however it was written. Custom properties keep theirs. */
export function styleName(name: string): string {
  return name.startsWith('--') ? name : camelCase(name)
}

/**
 * The style for this device. The session's style map may turn "flex" into "-webkit-flex"; the theme turns "$primary"
 * into its colour.
 */
export function sentStyle(session: Session, style: StyleRecord, shortNames: boolean): StyleRecord {
  const sent: StyleRecord = {}
  for (const [name, value] of Object.entries(style))
    sent[session.findStylePropValue(name, shortNames) ?? name] = sentValue(session, value)
  return sent
}

function sentValue(session: Session, value: string | number): string | number {
  if (typeof value !== 'string') return value
  const statements = session.style.get(value) ?? themeEntry(session, value)
  return (statements && firstStatementValue(statements, session.device)) ?? value
}

/** A theme entry has its name with or without "$". */
function themeEntry(session: Session, value: string): string | null {
  const name = value.startsWith('$') ? value.slice(1) : value
  const entry = Object.hasOwn(session.theme, name) ? session.theme[name] : null
  return typeof entry === 'string' ? entry : null
}
