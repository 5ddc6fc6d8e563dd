// Takes everything that renderers send, and HTTP requests that the hosting process passes on. It finds the session, takes
// the cookies and passes the rest on.

import { msgTypeMap } from '../../common/hostProtocol'
import type { ClientEvent, ClientMessage, CookieMap } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { Application } from '../application/application'
import { handleEvents } from '../session/eventHandling'
import { handleRestRequest, handleWebApiRequest, isForwarded } from '../web/restRequests'
import type { Session } from '../session/session'
import { isStart } from '../session/start'
import { handleUpload } from '../web/uploads'

export function processAppMessage(application: Application, received: ClientMessage): void {
  application.observer.markObservers()
  const message = { ...received, content: readEvents(received.content) }
  const { sid, request } = message
  const isRest = request?.query?.mode === 'rest'
  // A phone sends files here and asks all else on its channel. The answer to another request would end its session.
  const known = application.sessionMap.get(sid)
  const isUpload = request?.query?.msgType !== undefined && (known || !isForwarded(request))
  if (isRest && (known?.servesPhone || isUpload)) {
    handleUpload(application, sid, request)
    return
  }
  const session = findSession(application, message, isRest)
  if (!session) return
  if (message.serverSession !== undefined) {
    session.isSS = true
    session.sessionName ||= message.serverSession
  }
  const [first] = message.content
  // Later messages still carry the cookies of the start. The app may have changed them since, so they are ignored.
  // Those of a guest's browser say nothing of the session's owner.
  if (message.master !== false && (!first || isStart(first)))
    takeCookies(session, first?.cookies ?? message.cookies)
  session.dttobj.beginRequest(message.content)
  if (request?.remoteAddress) session.device.ipAddress = request.remoteAddress
  if (isRest || request?.asked) session.answersRequests = true
  if (isRest) handleRestRequest(session, request)
  else if (request?.asked) handleWebApiRequest(session, request)
  else handleEvents(session, message)
}

/** Anybody can send anything. What isn't an event is dropped. */
function readEvents(content: unknown): ClientEvent[] {
  return Array.isArray(content) ? content.filter(isEvent) : []
}

function isEvent(value: unknown): value is ClientEvent {
  return isRecord(value) && typeof value.id === 'string' && ['string', 'undefined'].includes(typeof value.obj)
}

/** Only a start or an HTTP request opens a new session. */
function findSession(
  application: Application,
  { sid, content, request }: ClientMessage,
  isRest: boolean,
): Session | null {
  const known = application.sessionMap.get(sid)
  if (known) return known
  if (isRest || request?.asked || content.slice(0, 1).some(isStart)) return application.createSession(sid)
  // The renderer talks to a session that has ended or was lost with its process. It has to start again.
  if (!application.isOffline()) application.sendToHost({ type: msgTypeMap.deleteSession, sid })
  return null
}

/** The first cookies also hold what the native shell says of the device and of itself. */
function takeCookies(session: Session, received: CookieMap | undefined): void {
  if (!received) return
  if (Object.keys(session.cookies).length > 0) {
    Object.assign(session.cookies, received)
    return
  }
  const { $device: device, ...cookies } = received
  session.cookies = cookies
  if (isRecord(device)) session.device.takeFields(device)
  // On the cloud this information belongs to all sessions, and anybody can send cookies: they don't count there.
  const { application } = session
  if (application.isOffline() && isRecord(cookies.$info)) Object.assign(application.info, cookies.$info)
}
