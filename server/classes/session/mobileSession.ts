// The session that shows the app to somebody.

import type { StylePayload } from '../../session/sessionStyle'
import { widgetSheets } from '../../view/widgets/ionic/sheets'
import { AppSession } from './appSession'
import { startApp } from './start'

export class MobileSession extends AppSession {
  override stylePayload(): StylePayload {
    const { req, ...payload } = super.stylePayload()
    return { ...payload, req: { ...req, ...widgetSheets } }
  }

  override openApp(): Promise<void> {
    return startApp(this)
  }
}
