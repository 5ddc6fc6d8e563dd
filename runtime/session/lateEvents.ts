// Brings what a user does to the record that he sees, also where a list has been sorted or loaded while that was on its way.

import type { ClientEvent } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { RemElem } from '../view/remElem'
import { findSeen } from '../view/seenRecords'
import { ROW_REQUESTS } from './eventChecks'
import type { Session } from './session'

/** Fields of an event's content that name elements. */
const ELEMENT_FIELDS = [
  'target',
  'targetElement',
  'relatedTarget',
  'draggedElementId',
  'dropzoneId',
  'elementEnterId',
  'elementLeaveId',
  'resizedElementId',
  'nextElementID',
] as const

/** Those that somebody holds while lists may change. */
const HELD_FIELDS: ReadonlySet<string> = new Set(['draggedElementId', 'resizedElementId'])

/** The event as it has to be handled now. Undefined when nothing shows the record any more that it was meant for. */
export function presentEvent(session: Session, event: ClientEvent): ClientEvent | undefined {
  const { obj = '', recordTurn, heldTurn, content } = event
  const element = session.eleMap.get(obj)
  if (typeof recordTurn !== 'number' || !(element instanceof RemElem) || !isOfRecord(element, event))
    return event
  const found = findSeen(element, recordTurn)
  const moved = isRecord(content) ? findMoved(session, content, recordTurn, heldTurn) : {}
  if (found === element && Object.keys(moved).length === 0) return event
  const passed = element.passOn(event)
  if (passed && found && !Object.values(moved).includes(undefined)) {
    const present = isRecord(passed.content) ? { ...passed.content, ...moved } : passed.content
    return { ...passed, obj: found.id, content: present }
  }
  if (event.warn !== false)
    session.dttobj.addWarning(
      element.pid ?? obj,
      `${element.name}: ${event.id} skipped because its row has gone`,
    )
  return undefined
}

/** Whether it tells of the record. The page tells other things of its element, such as how far that is scrolled. */
function isOfRecord(element: RemElem, { id, content }: ClientEvent): boolean {
  if (id !== 'chgProp') return id.startsWith('on') && id !== 'onEndAnimation' && !ROW_REQUESTS.has(id)
  if (!isRecord(content) || element.reportOf(content.name) !== 'input') return false
  // Fields that show a column name the turn themselves, and know nothing of a choice that has begun before it.
  return !element.dataTurn || element.dataTurn.count === content.dataTurn
}

/** The fields whose elements show another record by now, with the present ones. */
function findMoved(
  session: Session,
  content: Record<string, unknown>,
  turn: number,
  heldTurn: unknown = turn,
): Record<string, string | undefined> {
  const moved: Record<string, string | undefined> = {}
  for (const field of ELEMENT_FIELDS) {
    const named = session.eleMap.get(String(content[field]))
    if (!(named instanceof RemElem)) continue
    const found = findSeen(named, HELD_FIELDS.has(field) ? Number(heldTurn) : turn)
    if (found !== named) moved[field] = found?.id
  }
  return moved
}
