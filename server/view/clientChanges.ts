// Takes what a user has changed in one renderer, and passes it on to the session's others. The change names its
// renderer, which ignores it.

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
  // Anybody can send what a renderer sends, so the name can be anything.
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

/** For each property, the renderer whose edit still holds. Each edit is named once. */
export function takeEchoes(element: RemElem): Record<string, string> | null {
  if (!element.clid) return null
  const standing = [...element.clid].filter(([name, echo]) => compareValues(element.get(name), echo.v))
  delete element.clid
  return standing.length === 0
    ? null
    : Object.fromEntries(standing.map(([name, echo]) => [name, echo.id] as const))
}
