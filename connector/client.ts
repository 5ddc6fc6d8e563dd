// A process of the cloud that asks, and what it has opened here. When it ends, or the line to it, all of that is closed.

import type { DriverConnection } from '../runtime/database/driver'
import type { File } from '../runtime/fs/file'

export class Client {
  hasEnded = false
  readonly connections = new Map<string, DriverConnection>()
  readonly files = new Map<string, File>()
  /** Counterparts of the cloud's objects, by plugin and number. */
  readonly instances = new Map<string, unknown>()

  /** Never fails. Open transactions are rolled back. */
  end(): void {
    this.hasEnded = true
    for (const connection of this.connections.values()) connection.release()
    for (const file of this.files.values()) file.close().catch(() => undefined)
    this.connections.clear()
    this.files.clear()
    this.instances.clear()
  }
}

/** What was opened for the cloud is gone. */
export class ClosedError extends Error {
  readonly closed = true
}
