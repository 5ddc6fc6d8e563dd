// A renderer starts: the first one starts the app, any other gets what is on the screen already.

import type { ClientEvent, HostRequest } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { readParameters } from './parameters'
import type { Session } from './session'
import { inBackground } from './inBackground'

export function isStart(event: ClientEvent): boolean {
  return event.id === 'onStart' && !event.obj
}

/** All commands up to the end of the message go to this renderer alone. `master`: it isn't a guest. */
export function startRenderer(
  session: Session,
  { content }: ClientEvent,
  request: HostRequest | undefined,
  master = false,
): void {
  const { application, queue, guests } = session
  queue.sendOnlyTo(session.cid)
  if (session.runningSession) {
    if (!master) guests.join()
    showAgain(session)
  } else {
    session.runningSession = true
    session.device.setProp(isRecord(content) ? content : {})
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
  // Without an entry of its own, going back would lead to a blank page.
  session.historyPush({})
  session.questions.askAgain()
}

function startApp(session: Session, request: HostRequest | undefined): void {
  const { application, theme } = session
  const isOffline = application.isOffline()
  if (isOffline) readParameters(session)
  const { gmapKey = '', mapsScriptUrl, stripeScriptUrl, facebookScriptUrl } = application.params
  // The renderer gets them with the style; its widgets load the scripts when they are first shown.
  Object.assign(theme, { gmapKey: `key=${gmapKey}`, mapsScriptUrl, stripeScriptUrl, facebookScriptUrl })
  inBackground(session, async () => {
    // Whatever comes of it: an app whose tables could not be prepared can still say so.
    if (isOffline) await application.schemas.update(session)
    await session.onStart?.(request)
  })
}
