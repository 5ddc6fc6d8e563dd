// Starts a renderer. The first one starts the app; any other gets what is on the screen already.

import { HOUSEKEEPING } from '../../common/hostProtocol'
import type { ClientEvent, HostRequest } from '../../common/protocol'
import { asRecord } from '../../common/values'
import { readParameters, widgetParameters } from './parameters'
import type { Session } from './session'
import { toError } from '../errors/exceptions'
import { inBackground } from '../errors/inBackground'

const HOUSEKEEPING_PAUSE = 60_000

declare module '../application/application' {
  interface Application {
    /** Shows what other sessions have done, or at this address the trace of one. Only the cloud has it. */
    openTrace?: (session: Session, address: string) => Promise<void>
  }
}

export function isStart(event: ClientEvent): boolean {
  return event.id === 'onStart' && !event.obj
}

/** All commands go to this renderer alone, up to the end of the message. `master`: the renderer isn't a guest's. */
export function startRenderer(
  session: Session,
  { content }: ClientEvent,
  request: HostRequest | undefined,
  master = false,
): void {
  const { application, queue, guests } = session
  queue.sendOnlyTo(session.cid)
  guests.pageOpened()
  if (session.runningSession) {
    if (master) guests.ownerReturned()
    else guests.join()
    showAgain(session)
  } else {
    session.runningSession = true
    session.device.setProp(asRecord(content))
    startApp(session, request)
  }
  session.sendCommands([{ id: 'setPhDevice', cnt: { device: application.phDeviceConnected } }])
}

function showAgain(session: Session): void {
  session.defineStyle()
  for (const view of session.views) {
    view.isOpen = false
    view.show()
  }
  session.head.refresh()
  session.updateTheme({})
  // The browser's history gets an entry for the app. Without one, going back would lead to a blank page.
  session.historyPush({})
  session.questions.askAgain()
  session.device.askAgain()
  if (session.feedback.enabled) session.feedback.tellRenderer()
}

function startApp(session: Session, request: HostRequest | undefined): void {
  const { application, theme } = session
  const isOffline = application.isOffline()
  if (isOffline) readParameters(session)
  Object.assign(theme, widgetParameters(application))
  inBackground(session, async () => {
    // The app starts in any case. If its tables could not be prepared, it can still say so.
    if (isOffline) await application.schemas.update(session)
    const { cmd, session: address = '' } = request?.query ?? {}
    // Only the hosting process can ask for that, and it has checked who asks.
    if (cmd === 'trace' && application.openTrace) await application.openTrace(session, address)
    else if (session.isServerSession() && session.sessionName === HOUSEKEEPING) await keepHouse(session)
    else await session.onStart?.(request)
    if (session.feedback.enabled) session.feedback.tellRenderer()
  })
}

/** Begins again after a failure. The database may only have been gone for a moment. */
async function keepHouse(session: Session): Promise<void> {
  const { application } = session
  while (application.sessionMap.has(session.id)) {
    try {
      await application.housekeeping?.(session)
      return
    } catch (error) {
      inBackground(session, () => Promise.reject(toError(error)))
      await session.sleep(HOUSEKEEPING_PAUSE)
    }
  }
}
