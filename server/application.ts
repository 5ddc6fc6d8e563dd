// Everything that belongs to one running application and not to one session of it. It is passed in, never global,
// so that a phone's half and a cloud's half can run side by side in one process.

import type { LanguageMap } from '../common/texts'
import { ClassRegistry } from './classRegistry'
import { makeExceptionHandler } from './session/exceptions'
import type { ExceptionHandler } from './session/exceptions'
import { writeToConsole } from './session/log'
import type { LogLevel, LogWriter } from './session/log'
import type { Session } from './session/session'

/** Where the application side runs. */
export interface Platform {
  /** True in the phone's page, false on the cloud server. */
  readonly offline: boolean
}

/** What the app says of itself, with what the native shell adds at its start. */
export interface ApplicationInfo {
  appName: string
  launcherID?: string
  launcherName?: string
  [name: string]: unknown
}

export class Application {
  readonly classes = new ClassRegistry()
  readonly sessionMap = new Map<string, Session>()
  /** The session whose renderer message is being handled, if any. */
  session: Session | null = null
  /** App parameters, from the launcher or the hosting process. */
  params: Record<string, string> = {}
  readonly info: ApplicationInfo = { appName: '' }
  /** The app's name as the hosting process gives it; every log entry carries it. */
  name = ''
  readonly i18m: LanguageMap = { languages: new Map() }
  /** Takes log entries in place of the console, once a hosting process is there. */
  logWriter: LogWriter | null = null
  readonly handleException: ExceptionHandler = makeExceptionHandler(this)

  constructor(readonly platform: Platform) {}

  isOffline(): boolean {
    return this.platform.offline
  }

  log(level: LogLevel, message: string, sender?: string, data?: Record<string, unknown>): void {
    const entry = { level, message, sender, data: { ...data, app: this.name } }
    if (this.logWriter) this.logWriter(entry)
    else writeToConsole(entry, this.isOffline())
  }
}
