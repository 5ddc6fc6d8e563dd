// Handles the events of one message in order. When a handler throws, the other events are dropped. A handler that goes
// on in later turns doesn't hold them up.

import { msgTypeMap } from '../../common/hostProtocol'
import type { ClientEvent, ClientMessage } from '../../common/protocol'
import { RemElem } from '../view/remElem'
import { isAllowed } from './eventChecks'
import { mustLog, toError } from '../errors/exceptions'
import type { FailureOptions } from '../errors/exceptions'
import type { Session } from './session'
import { SESSION_EVENTS } from './sessionEvents'
import { isStart, startRenderer } from './start'
import { tellTest } from './tests'
import { inBackground } from '../errors/inBackground'

/** A target of events: an element, a screen, or a plugin of the device. */
interface EventTarget {
  handleEvent(event: ClientEvent): unknown
}

export function handleEvents(session: Session, { content, cid, request, master }: ClientMessage): void {
  const { application, dttobj } = session
  const [first, ...others] = content
  application.session = session
  session.cid = cid
  try {
    if (first && isStart(first)) {
      dttobj.setRequestName('App.onStart')
      // A renderer that starts has no style yet. It asks for it next.
      session.styleDefined = false
      startRenderer(session, first, request && { ...request, cookies: session.cookies }, master)
      processRequest(session, others)
    } else if (first?.id === 'onTerminate' && !first.obj) {
      pageClosed(session)
      processRequest(session, others)
    } else {
      processRequest(session, content)
    }
  } catch (thrown) {
    reportFailure(session, thrown)
  } finally {
    session.cid = undefined
    session.queue.sendToAll()
    dttobj.endRequest()
    application.session = null
  }
}

function processRequest(session: Session, events: readonly ClientEvent[]): void {
  session.activateSessionTimeout()
  for (const event of events) {
    const leftField = event.id === 'chgProp' && session.leftFields.get(event.obj ?? '')
    if (!event.obj) handleSessionEvent(session, event)
    else if (session.eleMap.has(event.obj)) handleTargetEvent(session, event, session.eleMap.get(event.obj)!)
    else if (leftField) handleTargetEvent(session, event, leftField)
    else for (const node of session.getElementsByPid(event.obj)) handleTargetEvent(session, event, node)
  }
}

/** The page is going away. On the cloud its session stays, because the page may come back. */
function pageClosed(session: Session): void {
  const { application } = session
  session.guests.pageClosed()
  application.phDeviceConnected = undefined
  if (!application.isOffline()) return
  session.dttobj.setRequestName('App.terminate')
  inBackground(session, () => session.terminate({ skipClose: true }))
}

function handleSessionEvent(session: Session, event: ClientEvent): void {
  if (!isAllowed(session, session, event)) return
  session.dttobj.setRequestName(`App.${event.id}`)
  letRun(session, SESSION_EVENTS.get(event.id)?.(session, event.content))
}

function handleTargetEvent(session: Session, event: ClientEvent, target: object): void {
  if (!isAllowed(session, target, event)) return
  if (target instanceof RemElem) {
    if (event.id === 'onClick') logClick(session, target)
    session.dttobj.setRequestName(`${target.name}.${event.id}`)
  }
  const { name = '', pid = '' } = target as { name?: string; pid?: string }
  const leave = session.dttobj.enter(`${name}.${event.id}`, pid)
  const result = (target as EventTarget).handleEvent(event)
  if (result instanceof Promise) inBackground(session, () => result.finally(leave))
  else leave()
  // The other renderers of the session must show this change, too. Each recognises its own event and ignores it.
  if (event.bc === true && target instanceof RemElem)
    session.sendCommands([{ obj: target.id, id: event.id, content: event.content }], true)
}

/** Nobody waits for a handler that goes on. Its failure goes to the handler for uncaught errors. */
function letRun(session: Session, result: unknown): void {
  if (result instanceof Promise) inBackground(session, () => result)
}

function logClick({ analytics }: Session, { pid = '', name = '', view }: RemElem): void {
  const event = { eleId: pid, eleName: name, eleType: 'element', eventName: 'analytics_click' } as const
  analytics?.logEvent({ ...event, parentViewId: view.pid ?? '' })
}

function reportFailure(session: Session, thrown: unknown): void {
  const error = toError(thrown)
  const { application, dttobj, analytics } = session
  const data = { sid: session.logId, stack: error.stack }
  if (mustLog(error)) application.log('WARN', `App exception: ${error.message}`, undefined, data)
  dttobj.addException('', error)
  analytics?.logException(error)
  tellTest(session, error)
  inBackground(session, () => askApp(session, error))
}

async function askApp(session: Session, exception: Error): Promise<void> {
  const options: FailureOptions = { exception }
  const { application, id: sid } = session
  try {
    await session.onError?.(options)
  } catch (error) {
    application.log('WARN', `OnError app exception: ${toError(error).message}`)
  }
  if (!options.terminate) return
  application.log('INFO', 'Session terminated by the user due to session exception')
  if (application.isOffline()) session.sendCommands([{ id: 'terminate' }])
  else if (application.parentType === 'ide')
    application.sendToHost({ type: 'closeApp', err: exception.message, stack: exception.stack })
  else application.sendToHost({ type: msgTypeMap.deleteSession, sid })
}
