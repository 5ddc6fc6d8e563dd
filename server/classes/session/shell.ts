// What the native shell does for the app: how the phone is held, the colour of its bar, the number on the app's icon, and
// the push messages that reach it. A browser has none of it.

import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'

/** Milliseconds in which the first screen comes up, before the phone asks whether messages may be shown. */
const ASKING_DELAY = 2000

export function prepareShell(session: Session): void {
  const { device, theme } = session
  if (!device.isInsideShell()) return
  device.lockOrientation('portrait')
  device.statusBar.setBackgroundColor(theme.dark)
  clearBadge(session)
}

/** Whoever has the app before him has seen what is new. */
export function clearBadge({ device }: Session): void {
  if (device.isInsideShell()) device.notification.setBadge(0)
}

/** From now on this phone gets the messages for whoever uses it. */
export function registerPhone(session: Session): void {
  if (!session.device.isInsideShell()) return
  inBackground(session, async () => {
    await session.sleep(ASKING_DELAY)
    try {
      await session.utente?.setToken(session.appAttiva?.SenderID ?? null)
    } catch (error) {
      // The user may refuse, and need not hear of it again.
      session.dttobj.addWarning('', `No push messages: ${String(error)}`)
    }
  })
}
