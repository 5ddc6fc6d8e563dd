// Locks by name, as a database server has them.

import { setTimeout as pause } from 'node:timers/promises'

export class NamedTurns {
  private readonly owners = new Map<string, object>()

  /** False when somebody else still has the lock after so many milliseconds. */
  async take(name: string, owner: object, patience: number): Promise<boolean> {
    const latest = performance.now() + patience
    while ((this.owners.get(name) ?? owner) !== owner) {
      if (performance.now() >= latest) return false
      await pause(5)
    }
    this.owners.set(name, owner)
    return true
  }

  free(name: string, owner: object): void {
    if (this.owners.get(name) === owner) this.owners.delete(name)
  }

  /** `start`: only names that begin so. */
  freeAll(owner: object, start = ''): void {
    for (const name of this.owners.keys()) if (name.startsWith(start)) this.free(name, owner)
  }
}
