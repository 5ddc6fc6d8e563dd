// The least that an app can be. It has no tables, no style and no name.

import { joinCloud, launcherOf, registerDocuments, Session } from '../../runtime'
import type { Application } from '../../runtime'
import { Shelf, Store } from './shelf'

class BareSession extends Session {
  override onStart(): void {
    this.show(Shelf)
    if (this.runsLocally()) joinCloud(this, { launcher: launcherOf(this) })
  }
}

export function register(application: Application): void {
  registerDocuments(application, [Store])
  application.classes.register('Session', BareSession)
}
