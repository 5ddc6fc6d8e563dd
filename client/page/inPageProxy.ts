// Connects the renderer and the application side when both run in one page. Lists are passed by plain calls.

import type { ClientCommand, ClientEvent, ClientMessage } from '../../common/protocol'
import type { Client } from '../client'
import type { ApplicationChannel } from '../ports'

/** What the first script of the application side exports. */
export interface ApplicationScript {
  createApplication(): PageApplication
}

/** The application side as the page sees it. */
export interface PageApplication {
  /** Registers what a later script brings: the classes of the app. */
  addScript(script: unknown): void
  /** The page's only session, "S1". The first call makes it. It sends its commands to the channel. */
  createSession(channel: CommandChannel): object
  processAppMessage(message: ClientMessage): void
  takeFiles(query: Readonly<Record<string, string>>, files: readonly File[]): Promise<string>
}

export interface CommandChannel {
  send(sender: object, commands: ClientCommand[], cid?: string): void
  sendDTT(record: unknown): void
}

/** The connection to a development server. Pages of installed apps have none. */
export interface DevelopmentChannel {
  send(content: { request: 'offcode' | 'stop' | 'dtt'; content?: unknown }): void
}

const SESSION_ID = 'S1'

export class InPageProxy implements ApplicationChannel, CommandChannel {
  session: object | undefined

  constructor(
    private readonly client: Client,
    private readonly application: PageApplication,
    private readonly development?: DevelopmentChannel,
  ) {}

  /** Makes the session and starts the renderer, whose first list starts the session. */
  runApplication(): void {
    console.log('Create App')
    this.session = this.application.createSession(this)
    this.client.setProxy(this)
    this.client.createApp()
  }

  /** Passes a list of the session to the renderer, and any other list to the session. */
  send(sender: object | null, list: ClientCommand[] | ClientEvent[], cid?: string): void {
    if (sender !== null && sender === this.session) {
      this.client.mainFrame.processRequest(list)
      return
    }
    const message: ClientMessage = { sid: SESSION_ID, content: list }
    if (cid !== undefined) message.cid = cid
    this.application.processAppMessage(message)
  }

  sendFiles(query: Readonly<Record<string, string>>, files: readonly File[]): Promise<string> {
    return this.application.takeFiles(query, files)
  }

  stopApplication(): void {
    this.development?.send({ request: 'stop' })
  }

  sendDTT(record: unknown): void {
    this.development?.send({ request: 'dtt', content: record })
  }
}
