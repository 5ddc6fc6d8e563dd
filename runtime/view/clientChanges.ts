// Takes what a user has changed in one renderer, and passes it on to the session's others. The change names its
// renderer, which ignores it.

import type { PropertyChange, ReplacedEdit } from '../../common/protocol'
import { compareValues } from '../../common/values'
import type { RemElem } from './remElem'

/** A value as a renderer sent it. */
export interface ClientEcho {
  /** The renderer's id. */
  id: string
  v: unknown
  edit: unknown
  /** The other renderers have it. What the app sets from now on replaces it. */
  isPassedOn?: boolean
  isUnfinished?: boolean
}

/** What becomes of the users' edits, by the names of the properties. */
interface Echoes {
  /** The renderers whose edits still hold. */
  clid?: Record<string, string>
  /** The edits that the app has answered with another value. */
  replaced?: Record<string, ReplacedEdit>
}

export function changeFromClient(element: RemElem, change: PropertyChange | null | undefined): void {
  // Anybody can send what a renderer sends, so the name can be anything.
  const name: unknown = change?.name
  if (!change || typeof name !== 'string' || !element.reportOf(name)) {
    const pid = element.pid ?? element.id
    element.app.dttobj.addWarning(pid, `${element.name}: change of ${JSON.stringify(name)} not allowed`)
    return
  }
  const { value, clid, edit, isEcho, dataTurn } = change
  const turn = element.dataTurn
  if (turn && dataTurn !== undefined && dataTurn !== turn.count) {
    if (!isEcho) turn.earlier.get(dataTurn)?.chgProp(element, name, value)
    return
  }
  // The element may show another record by now, which has a value of its own.
  if (isEcho && !compareValues(element.get(name), value)) return
  element.set(name, value)
  if (clid !== undefined) (element.clid ??= new Map()).set(name, { id: clid, v: value, edit })
  element.dataRow?.chgProp(element, name, value, isEcho)
}

/** `names`: the properties that are about to be sent. */
export function takeEchoes(element: RemElem, names: ReadonlySet<string>): Echoes {
  const clid: Record<string, string> = {}
  const replaced: Record<string, ReplacedEdit> = {}
  for (const [name, echo] of element.clid ?? []) {
    if (!names.has(name)) continue
    const { id, v, edit, isPassedOn, isUnfinished } = echo
    if (!isPassedOn && compareValues(element.get(name), v)) clid[name] = id
    else if (typeof edit === 'number')
      replaced[name] = { clid: id, edit, ...(isUnfinished && { isUnfinished }) }
    echo.isPassedOn = true
  }
  return {
    ...(Object.keys(clid).length > 0 && { clid }),
    ...(Object.keys(replaced).length > 0 && { replaced }),
  }
}
