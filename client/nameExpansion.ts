// Replaces short names by the full ones. Descriptions of elements use short names for properties and styles, and
// messages on the socket also for commands. The arrived records aren't changed; new ones are made.

import { inverse, transCmdMap, transPropMap, transStyleMap } from '../common/protocol'
import type { ClientCommand } from '../common/protocol'
import { isRecord } from '../common/values'
import type { ElementDescription } from './description'

const COMMANDS = inverse(transCmdMap)
const PROPERTIES = inverse(transPropMap)
const STYLES = inverse(transStyleMap)

type Names = ReadonlyMap<string, string>

/** The description with full names. Properties with short names are applied last. */
export function expandDescription(description: ElementDescription): ElementDescription {
  const expanded = expandNames(description, PROPERTIES) as ElementDescription
  expanded.events = expanded.events ? [...expanded.events] : []
  return expanded
}

export function expandCommand(command: ClientCommand): ClientCommand {
  const id = COMMANDS.get(command.id)
  if (!id) return command
  if (id !== 'updateElement' || !isRecord(command.cnt)) return { ...command, id }
  return { ...command, id, cnt: expandNames(command.cnt, PROPERTIES) }
}

function expandNames(record: Record<string, unknown>, names: Names): Record<string, unknown> {
  const given = Object.keys(record)
  const expanded: Record<string, unknown> = {}
  for (const name of given) if (!names.has(name)) expanded[name] = record[name]
  for (const name of given) {
    const full = names.get(name)
    if (full === undefined) continue
    const value = record[name]
    expanded[full] = full === 'style' && isRecord(value) ? expandNames(value, STYLES) : value
  }
  return expanded
}
