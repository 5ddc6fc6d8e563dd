// What the native shell does for the app: it locks the phone's orientation, colours its status bar, sets the number on
// the app's icon, and registers for push messages. A browser can do little of this.

import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'

/** Milliseconds in which the first screen appears. Only then does the phone ask whether messages may be shown. */
const ASKING_DELAY = 2000

export function prepareShell(session: Session): void {
  const { device, theme } = session
  if (!device.isInsideShell()) return
  device.lockOrientation('portrait')
  device.statusBar.setBackgroundColor(theme.dark)
  clearBadge(session)
}

/** Removes the number on the icon, because the user sees the app now. */
export function clearBadge({ device }: Session): void {
  if (device.isInsideShell()) device.notification.setBadge(0)
}

/** From now on this phone gets the push messages of its present user. */
export function registerPhone(session: Session): void {
  if (!session.device.isInsideShell()) return
  inBackground(session, async () => {
    await session.sleep(ASKING_DELAY)
    try {
      await session.utente?.setToken(session.appAttiva?.SenderID ?? null)
    } catch (error) {
      // The user may refuse. He needn't read about that again.
      session.dttobj.addWarning('', `No push messages: ${String(error)}`)
    }
  })
}
