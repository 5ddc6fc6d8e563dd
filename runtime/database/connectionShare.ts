// One connection for all statements that overlap. It goes back to its driver as soon as nothing uses it any more.

import type { DriverConnection } from './driver'

interface SharedConnection {
  readonly opening: Promise<DriverConnection>
  opened?: DriverConnection
  /** When it was opened. */
  since?: number
  users: number
}

export class ConnectionShare {
  private shared: SharedConnection | undefined

  constructor(
    private readonly connect: () => Promise<DriverConnection>,
    /**
     * Milliseconds after which nobody joins those who use it. The next ones wait for another connection, as everybody else
     * does: whoever always has some statements running would otherwise keep it for ever.
     */
    private readonly longest = Infinity,
  ) {}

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
    if (this.shared && this.shared.opened?.usable !== false && !this.isUsedUp(this.shared)) return this.shared
    // A lost connection goes back with its last user; without users it goes back now.
    if (this.shared?.users === 0) this.release(this.shared)
    const opening = this.connect().then(
      (connection) => {
        shared.since = performance.now()
        return (shared.opened = connection)
      },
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

  private isUsedUp({ users, since = Infinity }: SharedConnection): boolean {
    return users > 0 && performance.now() - since > this.longest
  }

  private release(shared: SharedConnection): void {
    this.forget(shared)
    shared.opened?.release()
  }

  private forget(shared: SharedConnection): void {
    if (this.shared === shared) this.shared = undefined
  }
}
