// The application side in the phone's page: the first script that the page loads. The app's own scripts follow.

import type { ClientMessage } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { Application } from '../../runtime/application/application'
import { describeApplication } from '../describeApplication'
import { defineDBVyk } from '../tables/dbVyk'
import { createPageEngine } from '../../runtime/database/sqlite/pageStore'
import { SqlitePools } from '../../runtime/database/sqlite/pools'
import { sqliteClass } from '../../runtime/database/sqlite/sqlite'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import { LocalDriver } from '../../runtime/fs/browser/localDriver'
import type { RendererProxy } from '../../runtime/session/neighbours'
import type { Session } from '../../runtime/session/session'
import { takeChosenFiles } from '../../runtime/web/uploads'
import { Sync } from '../../runtime/channel/sync'
import { processAppMessage } from '../../runtime/entry/messageIntake'

// Scripts from a development server aren't bundled with this one. They find their base classes here.
export { Session } from '../../runtime/session/session'
export * from '../../runtime/view/design'

/** What a script of the app exports. */
export interface AppScript {
  /** Registers the classes that the script brings. */
  register(application: Application): void
}

export function createApplication(): PhoneApplication {
  return new PhoneApplication()
}

export class PhoneApplication {
  private readonly application = new Application({ offline: true })

  constructor() {
    const { application } = this
    application.fileDriver = new LocalDriver()
    application.resourceOrigin = location.origin
    const engine = createPageEngine()
    application.classes.register('DBVyk', defineDBVyk(sqliteClass(new SqlitePools(engine))))
    describeApplication(application)
    application.createSync = (session) => new Sync(session)
    application.classes.register('DataMap', DataMap)
    // Errors that none of these handlers takes are reported by the browser.
    window.addEventListener('error', (event) => {
      application.handleException(event.error ?? event.message)
      event.preventDefault()
    })
    window.addEventListener('unhandledrejection', (event) => {
      application.handleException(event.reason)
      event.preventDefault()
    })
  }

  addScript(script: unknown): void {
    if (!isRecord(script) || typeof script.register !== 'function')
      throw new Error('A script of the app exports no "register"')
    ;(script as unknown as AppScript).register(this.application)
  }

  createSession(proxy: RendererProxy): Session {
    const session = this.application.createSession()
    session.proxy = proxy
    return session
  }

  processAppMessage(message: ClientMessage): void {
    processAppMessage(this.application, message)
  }

  takeFiles(query: Readonly<Record<string, string>>, files: readonly File[]): Promise<string> {
    return takeChosenFiles(this.application.createSession(), query, files)
  }
}
