// The app's session for a user with a screen.

import { inBackground } from '../../session/inBackground'
import type { StylePayload } from '../../session/sessionStyle'
import { widgetSheets } from '../../view/widgets/ionic/sheets'
import { AppSession } from './appSession'
import { tellOfLostConnection } from './lostConnection'
import { showNotifications } from './notifications'
import { tellOfLastOrder } from '../screens/orders/checkout/lastOrder'
import { clearBadge, prepareShell } from './shell'
import { startApp } from './start'

export class MobileSession extends AppSession {
  override stylePayload(): StylePayload {
    const { req, ...payload } = super.stylePayload()
    // Spread last, so a widget sheet replaces an entry of the same name from the base class.
    return { ...payload, req: { ...req, ...widgetSheets } }
  }

  override async openApp(): Promise<void> {
    prepareShell(this)
    const firstScreen = startApp(this)
    // Runs before the await, so that a message tapped while the start still waits for a connection
    // finds its handler, which then holds back until this promise resolves.
    showNotifications(this, firstScreen)
    await firstScreen
    tellOfLostConnection(this)
    // Reached only if the start succeeded; openApp resolves without waiting for it.
    inBackground(this, () => tellOfLastOrder(this))
  }

  /**
   * The start clears the badge just once, so coming back to the running app has to do it again.
   */
  override onResume(): void {
    clearBadge(this)
  }
}
