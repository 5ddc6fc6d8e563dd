// Decides which events may reach an object. Nothing else stands between what a renderer sends and the app's code.

import type { ClientEvent } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import { RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import { View } from '../view/view'
import type { Session } from './session'
import { PHONE_EVENTS, SESSION_EVENTS } from './sessionEvents'
import { TEST_EVENTS } from './tests'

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

/** With these a list asks for the rows that somebody is about to see, and tells their places. It asks once. */
const ROW_REQUESTS: ReadonlySet<unknown> = new Set(['onNextPage', 'onMissingRecord', 'firstRec', 'lastRec'])

/** Only uploads cause these events. A renderer that sends one has no files for it. */
const NOT_FROM_RENDERERS: ReadonlySet<string> = new Set(['onUpload'])

/** What a guest that may only read still says about the whole session. The device is its owner's. */
const READER_EVENTS: ReadonlySet<string> = new Set([
  'callLine',
  'callSignal',
  'defineStyle',
  'onDisconnectingGuest',
  'onUpdateElementError',
])

/** Whether the event may reach the target. A refusal leaves a warning, unless the renderer expected it. */
export function isAllowed(session: Session, target: object, event: ClientEvent): boolean {
  // Each renderer reports its device and answers questions by itself, so nobody needs to hear of it.
  if (isOwnersAlone(session, target, event)) return false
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
  if (target === session && TEST_EVENTS.has(id)) return session.testAuto
  if (target === session)
    return SESSION_EVENTS.has(id) && (session.application.isOffline() || !PHONE_EVENTS.has(id))
  if (obj?.startsWith('device-')) return id.endsWith('CB') || id.startsWith('on') || DEVICE_EVENTS.has(id)
  if (target instanceof View) return id === 'close'
  if (!(target instanceof RemElem) || NOT_FROM_RENDERERS.has(id)) return false
  return id.startsWith('on') || ELEMENT_EVENTS.has(id)
}

/** Whether a guest that may only read would answer or report in the owner's place. */
function isOwnersAlone(session: Session, target: object, { obj, id }: ClientEvent): boolean {
  if (!session.guests.isReader()) return false
  return target === session ? !READER_EVENTS.has(id) : obj?.startsWith('device-') === true
}

/** Why the element refuses the event in its present state. Nothing when it doesn't. */
function stateRefusal(target: object, id: string, content: unknown): string | null {
  if (!(target instanceof RemElem)) return null
  const isReader = target.app.guests.isReader()
  const isOpen = !target.disabled && !target.readOnly && !isReader
  const isChange = id === 'chgProp' || id === 'chgData'
  const report = target.reportOf(changedProperty(id, content))
  // When the user opens or closes an element, its event comes while the element is still hidden, or is hidden again.
  const isAppearance =
    target.reportOf('visible') !== undefined &&
    (id === 'onVisibilityChange' || (isRecord(content) && content.name === 'visible'))
  // The app may have hidden the list just then. Without an answer its rows would end there once it is back.
  const isForRows =
    ROW_REQUESTS.has(isChange ? changedProperty(id, content) : id) && (target.dataMap?.count ?? 0) > 0
  const needsSight =
    !isAppearance && !isForRows && (isChange || (id.startsWith('on') && id !== 'onEndAnimation'))
  const isInput = id === 'onChange' || id === 'onInput' || report === 'input'
  const isRefused =
    (needsSight && !target.canTell()) ||
    (isInput && !isOpen) ||
    (CLICKS.has(id) && (target.disabled || hasOtherLabel(target, content))) ||
    (id === 'chgData' && !report) ||
    (isChange && isReader)
  return isRefused ? 'skipped because element is disabled, read only, not visible or has changed' : null
}

/** A button does what its label said when the user tapped it, or nothing. */
function hasOtherLabel(target: RemElem, content: unknown): boolean {
  if (!isRecord(content) || typeof content.label !== 'string') return false
  return content.label !== plainText(target.get('label') ?? '')
}

/** The rows of a list count as one property. */
function changedProperty(id: string, content: unknown): unknown {
  if (id === 'chgData') return 'rows'
  return id === 'chgProp' && isRecord(content) ? content.name : undefined
}
