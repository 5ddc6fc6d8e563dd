// What a user changed in one renderer: it is taken over, and sent on to the session's other renderers marked with the
// one it came from, which leaves its own edit alone.

import type { PropertyChange } from '../../common/protocol'
import { compareValues } from '../../common/values'
import type { RemElem } from './remElem'

/** A value as a renderer sent it. */
export interface ClientEcho {
  /** The renderer's id. */
  id: string
  v: unknown
}

export function changeFromClient(element: RemElem, change: PropertyChange | null | undefined): void {
  // Anybody can send what a renderer sends: the name can be anything.
  const name: unknown = change?.name
  if (!change || typeof name !== 'string' || !element.reportOf(name)) {
    const pid = element.pid ?? element.id
    element.app.dttobj.addWarning(pid, `${element.name}: change of ${JSON.stringify(name)} not allowed`)
    return
  }
  const { value, clid } = change
  element.set(name, value)
  if (clid) (element.clid ??= new Map()).set(name, { id: clid, v: value })
  element.dataRow?.chgProp(element, name, value)
}

/** The renderers whose edits still hold, by property; each edit is marked once. */
export function takeEchoes(element: RemElem): Record<string, string> | null {
  if (!element.clid) return null
  const standing = [...element.clid].filter(([name, echo]) => compareValues(element.get(name), echo.v))
  delete element.clid
  return standing.length === 0
    ? null
    : Object.fromEntries(standing.map(([name, echo]) => [name, echo.id] as const))
}
