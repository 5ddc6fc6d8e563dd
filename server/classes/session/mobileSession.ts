// The session that shows the app to somebody.

import { AppSession } from './appSession'
import { startApp } from './start'

export class MobileSession extends AppSession {
  override openApp(): Promise<void> {
    return startApp(this)
  }
}
