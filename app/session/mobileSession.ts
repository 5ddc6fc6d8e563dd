// The app's session for a user with a screen.

import { inBackground, widgetSheets } from '../../runtime'
import type { StylePayload } from '../../runtime'
import { AppSession } from './appSession'
import { tellOfLostConnection } from './lostConnection'
import { showNotifications } from './notifications'
import { tellOfMissedOrders } from './orderNews'
import { tellOfLastOrder } from '../screens/orders/checkout/lastOrder'
import { clearBadge, prepareShell } from './shell'
import { startApp } from './start'
import { recordUsage } from './usage'

/** Milliseconds in which the first screen gets its rows and pictures. */
const FIRST_SCREEN = 1500

export class MobileSession extends AppSession {
  override stylePayload(): StylePayload {
    const { req, ...payload } = super.stylePayload()
    return { ...payload, req: { ...req, ...widgetSheets } }
  }

  override async openApp(): Promise<void> {
    prepareShell(this)
    const firstScreen = startApp(this)
    showNotifications(this, firstScreen)
    await firstScreen
    tellOfLostConnection(this)
    inBackground(this, () => tellOfLastOrder(this))
    inBackground(this, () => tellOfMissedOrders(this))
    inBackground(this, () => this.loadOtherScreens())
    inBackground(this, () => recordUsage(this))
  }

  private async loadOtherScreens(): Promise<void> {
    // Somebody may have tapped a shop, which opens before them.
    do await this.sleep(FIRST_SCREEN)
    while (this.device.showsFirstLook)
    try {
      await this.application.classes.loadAll()
    } catch (error) {
      // Whoever opens one of them tries again.
      this.dttobj.addWarning('', `The other screens can't be loaded yet: ${String(error)}`)
    }
  }

  override onResume(): void {
    clearBadge(this)
  }
}
