// Replaces short names of properties by the full ones, and those of commands in messages on the socket. The arrived
// records aren't changed; new ones are made.

import { inverse, transCmdMap, transPropMap } from '../../common/protocol'
import type { ClientCommand } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { PropertySet } from '../element/description'

const COMMANDS = inverse(transCmdMap)
const PROPERTIES = inverse(transPropMap)

export function expandCommand(command: ClientCommand): ClientCommand {
  const id = COMMANDS.get(command.id)
  if (!id) return command
  if (id !== 'updateElement' || !isRecord(command.cnt)) return { ...command, id }
  return { ...command, id, cnt: expandNames(command.cnt) }
}

/** The properties under their full names. Those with short names come last. */
export function expandNames<T extends PropertySet>(given: T): T {
  const expanded: PropertySet = {}
  for (const name in given) if (!PROPERTIES.has(name)) expanded[name] = given[name]
  for (const name in given) {
    const full = PROPERTIES.get(name)
    if (full !== undefined) expanded[full] = given[name]
  }
  return expanded as T
}
