// Events from the renderer and the native shell that concern the whole session. Only what stands in this table can be
// called from outside. The app's other hooks are called by the runtime alone.

import type { PropertyChange } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import { toError } from '../errors/exceptions'
import { takeShellParameter } from './parameters'
import type { Session } from './session'
import { beginTest, tellTest, TEST_EVENTS } from './tests'

type SessionEvent = (session: Session, content: unknown) => unknown

export const SESSION_EVENTS: ReadonlyMap<string, SessionEvent> = new Map<string, SessionEvent>([
  ['defineStyle', (session) => session.defineStyle()],
  ['popupBoxReturn', (session, content) => session.popupBoxReturn(asRecord(content))],
  ['chgProp', ({ guests }, content) => guests.ownerChanged(asRecord(content) as unknown as PropertyChange)],
  ['callLine', ({ calls }, content) => calls.lineChanged(content)],
  ['callSignal', ({ calls }, content) => calls.said(content)],
  ['closeAllGuests', ({ guests }) => guests.closeAll()],
  ['onDisconnectingGuest', ({ guests }) => guests.left()],
  ['handleChangedAppParamOffline', takeShellParameter],
  ['onResize', (session, content) => session.onResize(content)],
  ['onHistoryPop', (session, content) => session.onHistoryPop?.(content)],
  ['onPause', pause],
  ['onResume', resume],
  ['onVisibilityChange', changeVisibility],
  ['onCommand', command],
  ['onUpdateElementError', reportRendererError],
  ['onChangeViewport', changeViewport],
  ['onSetDeviceProperties', ({ device }, content) => device.setProp(asRecord(asRecord(content).properties))],
  ['serverSessionCB', ({ application }, content) => application.serverSessions.serverSessionCB(content)],
  ['setTestAuto', beginTest],
  ...TEST_EVENTS,
  ['isFeedbackEnabled', ({ feedback }) => feedback.tellRenderer()],
  ['feedbackCommand', ({ feedback }, content) => feedback.feedbackCommand(content)],
])

/** Only the native shell around the phone's page sends these. */
export const PHONE_EVENTS: ReadonlySet<string> = new Set(['handleChangedAppParamOffline'])

function command(session: Session, content: unknown): unknown {
  const { query } = asRecord(content)
  // Another page may send more than texts under names.
  return session.onCommand?.({ query: texts(query), body: query, files: [] })
}

function pause(session: Session, content: unknown): unknown {
  const result = session.onPause?.(content)
  session.analytics?.onPause()
  // A browser's page that has lost the focus may still be watched. It tells by itself when nobody sees it.
  if (session.device.isInsideShell()) session.sync?.onPause()
  return result
}

function resume(session: Session, content: unknown): unknown {
  const result = session.onResume?.(content)
  session.analytics?.onResume()
  session.sync?.onResume()
  return result
}

function changeVisibility({ sync, analytics }: Session, content: unknown): void {
  const isHidden = asRecord(content).isHidden === true
  for (const part of [sync, analytics])
    if (isHidden) part?.onPause()
    else part?.onResume()
}

/** A command has failed in the renderer, or a script of its page. */
function reportRendererError(session: Session, content: unknown): void {
  const { dttobj, analytics } = session
  const { message, stack } = asRecord(asRecord(content).error)
  const error = new Error(text(message) ?? 'Unknown error of the renderer')
  error.stack = text(stack) ?? ''
  dttobj.addException('', toError(error))
  tellTest(session, error, true)
  analytics?.logException(error, { uncought: true, client: true })
}

function changeViewport(session: Session, content: unknown): void {
  const { devicetype, orientation, origin, physical } = asRecord(content)
  session.device.setViewport(text(devicetype), text(orientation), text(origin), physical === true)
  // The page may have replaced the layout that showed the video call, so it shows the call again.
  if (!session.application.isOffline()) session.sendCommands([{ id: 'restoreCall' }])
}

function texts(value: unknown): Record<string, string> {
  return Object.fromEntries(
    Object.entries(asRecord(value)).map(([name, entry]) => [name, plainText(entry ?? '')]),
  )
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}
