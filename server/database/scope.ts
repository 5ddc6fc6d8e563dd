// Tells which transaction a statement belongs to.

import type { Unit } from './unit'

export interface UnitScope {
  /** The unit that the caller is part of, or was when it started. */
  current(): Unit | undefined
  /** Makes whatever the routine runs part of the unit. */
  run<T>(unit: Unit, routine: () => Promise<T>): Promise<T>
}

/** A phone has one user and one session: while a unit is open, everything belongs to it. */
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
