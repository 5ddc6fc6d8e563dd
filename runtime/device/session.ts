// What a device needs of its session.

import type { ClientCommand, CookieMap } from '../../common/protocol'
import type { MessageToHost } from '../../common/hostProtocol'
import type { LanguageMap } from '../../common/texts'
import type { File } from '../fs/file'
import type { FS } from '../fs/fs'
import type { Trace } from '../trace/trace'
import type { Locale } from '../values/locale'

export interface PrintedPage {
  readonly format?: string
  readonly landscape: boolean
  readonly outputFile: File
}

export interface Session {
  readonly application: {
    readonly i18m: LanguageMap
    readonly info: Record<string, unknown>
    /** Information on a physical device that shows the app in a preview. */
    readonly phDeviceConnected: unknown
    /** Prints a page or a text into a file. Only the cloud can. */
    readonly printPage:
      | ((session: Session, source: string | File, options: PrintedPage) => Promise<unknown>)
      | null
    /** Takes what a native shell reports of the device. Only an application in its page has this. */
    onShellReport?: (session: Session, report: Readonly<Record<string, unknown>>) => void
    isOffline(): boolean
    sendToHost(message: MessageToHost): void
  }
  readonly eleMap: Map<string, object>
  readonly fs: FS
  readonly locale: Locale
  readonly theme: Record<string, unknown>
  readonly dttobj: Trace
  /** The session has ended, so nobody answers any more. */
  readonly terminating: boolean
  cookies: CookieMap
  langCode: string | undefined
  getParameter(name: string): string | undefined
  sendCommands(commands: readonly ClientCommand[]): void
  /** The same, but guests of a shared session don't get them. */
  sendToOwner(commands: readonly ClientCommand[]): void
}
