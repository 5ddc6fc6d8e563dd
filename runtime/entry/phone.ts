// The application side in the phone's page. This is the first script that the page loads. The app's own scripts follow.

import type { ClientMessage } from '../../common/protocol'
import { isFailure } from '../../common/pageErrors'
import { isRecord } from '../../common/values'
import { Application } from '../application/application'
import { PHONE_PORTS } from '../channel/phone/phoneSocket'
import { Sync } from '../channel/sync'
import { DataMap } from '../dataMaps/dataMap'
import { LocalDriver } from '../fs/browser/localDriver'
import type { RendererProxy } from '../session/neighbours'
import type { Session } from '../session/session'
import { takeChosenFiles } from '../web/uploads'
import { processAppMessage } from './messageIntake'

// Scripts from a development server aren't bundled with this one. They find their base classes here.
export { Session } from '../session/session'
export * from '../view/design'

export function createApplication(): PhoneApplication {
  return new PhoneApplication()
}

/** What a script of the app exports. */
export interface AppScript {
  /** Registers the classes that the script brings. */
  register(application: Application): void
}

class PhoneApplication {
  private readonly application = new Application({ offline: true })

  constructor() {
    const { application } = this
    application.fileDriver = new LocalDriver()
    application.resourceOrigin = location.origin
    application.createSync = (session) => new Sync(session, PHONE_PORTS)
    application.classes.register('DataMap', DataMap)
    application.loadFeedbackDesk = async () => (await import('../feedback/desk')).askForTickets
    // Errors that none of these handlers takes are reported by the browser.
    window.addEventListener('error', (event) => {
      if (isFailure(event.message)) application.handleException(event.error ?? event.message)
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
