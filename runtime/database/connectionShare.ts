// One connection for all statements that overlap. It goes back to its driver as soon as nothing uses it any more.

import type { DriverConnection } from './driver'

interface SharedConnection {
  readonly opening: Promise<DriverConnection>
  opened?: DriverConnection
  users: number
}

export class ConnectionShare {
  private shared: SharedConnection | undefined

  constructor(private readonly connect: () => Promise<DriverConnection>) {}

  async use<T>(routine: (connection: DriverConnection) => Promise<T>): Promise<T> {
    const shared = this.current()
    shared.users++
    try {
      return await routine(await shared.opening)
    } finally {
      shared.users--
      if (shared.users === 0) this.release(shared)
    }
  }

  /** Connects ahead of the first use. */
  async open(): Promise<void> {
    await this.current().opening
  }

  /** Gives back a connection that nothing uses. */
  async close(): Promise<void> {
    const { shared } = this
    await shared?.opening.catch(() => undefined)
    // Meanwhile another user may have come and gone, and released the connection.
    if (shared && shared === this.shared && shared.users === 0) this.release(shared)
  }

  private current(): SharedConnection {
    if (this.shared && this.shared.opened?.usable !== false) return this.shared
    // A lost connection goes back with its last user; without users it goes back now.
    if (this.shared?.users === 0) this.release(this.shared)
    const opening = this.connect().then(
      (connection) => (shared.opened = connection),
      (error: unknown) => {
        // The next user tries to connect again.
        this.forget(shared)
        throw error
      },
    )
    const shared: SharedConnection = { opening, users: 0 }
    this.shared = shared
    return shared
  }

  private release(shared: SharedConnection): void {
    this.forget(shared)
    shared.opened?.release()
  }

  private forget(shared: SharedConnection): void {
    if (this.shared === shared) this.shared = undefined
  }
}
