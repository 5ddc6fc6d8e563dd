// Tells which transaction a statement belongs to, or more generally which work a caller.

import type { Unit } from './unit'

export interface Scope<Work> {
  /** What the caller is part of, or was when it started. */
  current(): Work | undefined
  /** Makes whatever the routine runs part of the work. */
  run<T>(work: Work, routine: () => Promise<T>): Promise<T>
}

export type UnitScope = Scope<Unit>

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
