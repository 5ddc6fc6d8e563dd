// Keeps what phones ask for from filling the memory of this process while it waits for its turn. All phones share one limit.
// Whoever has most waiting is cut off first, so it isn't somebody who asks as people do.

import type { Application } from '../../application/application'
import type { Sync } from '../sync'
import type { SyncMessage } from '../types'

/** Characters that may wait. What they say can take twenty times as many bytes. */
const MOST = 8_000_000

interface Asked {
  length: number
  readonly messages: Set<SyncMessage>
}

const ofApplications = new WeakMap<Application, UnansweredCommands>()

export function unansweredCommands(application: Application): UnansweredCommands {
  const known = ofApplications.get(application) ?? new UnansweredCommands()
  ofApplications.set(application, known)
  return known
}

class UnansweredCommands {
  private readonly phones = new Map<Sync, Asked>()
  private all = 0

  /** Gives a function to call when the command has been answered. */
  add(phone: Sync, message: SyncMessage): () => void {
    const length = JSON.stringify(message.cmd)?.length ?? 0
    const asked = this.phones.get(phone) ?? { length: 0, messages: new Set() }
    this.phones.set(phone, asked)
    asked.messages.add(message)
    asked.length += length
    this.all += length
    while (this.all > MOST) this.cutLargest()
    return () => {
      if (!asked.messages.delete(message)) return
      asked.length -= length
      this.all -= length
      if (asked.messages.size === 0) this.phones.delete(phone)
    }
  }

  private cutLargest(): void {
    const [phone, asked] = [...this.phones].reduce((most, other) =>
      other[1].length > most[1].length ? other : most,
    )
    phone.warn('A phone was cut: too much of what it has asked for is waiting')
    this.phones.delete(phone)
    this.all -= asked.length
    // Those that wait for a place would keep their content until then.
    for (const message of asked.messages) delete message.cmd
    asked.messages.clear()
    phone.run(() => phone.disconnect())
  }
}
