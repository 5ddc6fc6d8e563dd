// Tells to which transaction, or to which other piece of work, a caller belongs.

import type { Unit } from './unit'

export interface Scope<Work> {
  /** The work that the caller belongs to, or belonged to when it started. */
  current(): Work | undefined
  /** Makes whatever the routine runs part of the work. */
  run<T>(work: Work, routine: () => Promise<T>): Promise<T>
}

export type UnitScope = Scope<Unit>

/** A phone has one user and one session. While a transaction is open, every statement belongs to it. */
export class SingleScope implements UnitScope {
  private readonly running: Unit[] = []

  current(): Unit | undefined {
    return this.running.findLast((unit) => unit.isOpen)
  }

  async run<T>(unit: Unit, routine: () => Promise<T>): Promise<T> {
    this.running.push(unit)
    try {
      return await routine()
    } finally {
      this.running.splice(this.running.indexOf(unit), 1)
    }
  }
}
