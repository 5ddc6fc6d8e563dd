// Which events may reach what. This is the only barrier between what a renderer sends and the app's code.

import type { ClientEvent } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import { View } from '../view/view'
import type { Session } from './session'
import { PHONE_EVENTS, SESSION_EVENTS } from './sessionEvents'

const ELEMENT_EVENTS: ReadonlySet<string> = new Set([
  'cb',
  'chgProp',
  'chgData',
  'animateSwipeMenu',
  'endAnimation',
  'close',
])
const DEVICE_EVENTS: ReadonlySet<string> = new Set(['setProp', 'startGuests'])
const CLICKS: ReadonlySet<string> = new Set(['onClick', 'onDblclick'])
/** The user changes these only on an element that is open for input. */
const INPUT_PROPERTIES: ReadonlySet<unknown> = new Set(['value', 'disabled', 'readOnly'])

/** Whether the event may reach the target. A refusal leaves a warning, unless the renderer expected it. */
export function isAllowed(session: Session, target: object, event: ClientEvent): boolean {
  const refusal = isKnown(session, target, event)
    ? stateRefusal(target, event.id, event.content)
    : 'not allowed'
  if (refusal && event.warn !== false) {
    const node = target instanceof TreeNode ? target : null
    session.dttobj.addWarning(node?.pid ?? node?.id ?? '', `${node?.name || 'App'}: ${event.id} ${refusal}`)
  }
  return !refusal
}

function isKnown(session: Session, target: object, { obj, id }: ClientEvent): boolean {
  if (target === session)
    return SESSION_EVENTS.has(id) && (session.application.isOffline() || !PHONE_EVENTS.has(id))
  if (obj?.startsWith('device-')) return id.endsWith('CB') || id.startsWith('on') || DEVICE_EVENTS.has(id)
  if (target instanceof View) return id === 'close'
  return target instanceof RemElem && (id.startsWith('on') || ELEMENT_EVENTS.has(id))
}

/** Why the element's state refuses an event that it knows; nothing when it doesn't. */
function stateRefusal(target: object, id: string, content: unknown): string | null {
  if (!(target instanceof RemElem)) return null
  const isReader = target.app.guests.isReader()
  const isOpen = !target.disabled && !target.readOnly && !isReader
  const isChange = id === 'chgProp' || id === 'chgData'
  const property = id === 'chgProp' && isRecord(content) ? content.name : undefined
  const isRefused =
    ((isChange || (id.startsWith('on') && id !== 'onEndAnimation')) && !target.isVisible()) ||
    (CLICKS.has(id) && target.disabled) ||
    ((id === 'onChange' || id === 'onInput') && !isOpen) ||
    (!isOpen && INPUT_PROPERTIES.has(property)) ||
    (isReader && (id === 'chgData' || property === 'checked'))
  return isRefused ? 'skipped because element is disabled, read only or not visible' : null
}
