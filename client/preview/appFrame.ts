// The frame that shows the app. Both pages have the same origin, so tools reach the renderer in it directly.

import type { Client } from '../client'

/** Milliseconds between two looks at the frame. */
const INTERVAL = 100

type Listener = (client: Client) => void

export class AppFrame {
  private readonly onOpened: Listener[] = []
  private readonly onStarted: Listener[] = []
  private opened: Client | undefined
  private started: Client | undefined

  constructor(readonly node: HTMLIFrameElement) {
    setInterval(() => this.look(), INTERVAL)
  }

  get window(): Window & typeof globalThis & { Client?: Client } {
    return this.node.contentWindow as Window & typeof globalThis
  }

  /** The renderer. Missing while the frame loads. */
  get client(): Client | undefined {
    try {
      const { Client: client } = this.window
      return client?.mainFrame && client
    } catch {
      // The app has opened an address of another origin.
      return undefined
    }
  }

  /** Each time that the frame has loaded, and has a renderer. */
  whenOpen(listener: Listener): void {
    this.onOpened.push(listener)
    if (this.opened) listener(this.opened)
  }

  /** Each time that the frame has loaded, and shows the first screen. */
  whenStarted(listener: Listener): void {
    this.onStarted.push(listener)
    if (this.started) listener(this.started)
  }

  private look(): void {
    const { client } = this
    if (!client) return
    if (client !== this.opened) {
      this.opened = client
      this.started = undefined
      for (const listener of this.onOpened) listener(client)
    }
    if (client !== this.started && client.mainFrame.appStarted) {
      this.started = client
      for (const listener of this.onStarted) listener(client)
    }
  }
}
