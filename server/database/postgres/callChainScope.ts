// On the cloud many call chains run at once, also within one session. Each carries its own transactions with it.

import { AsyncLocalStorage } from 'node:async_hooks'
import type { UnitScope } from '../scope'
import type { Unit } from '../unit'

/** A chain may be part of units of several databases. */
interface Link {
  readonly scope: UnitScope
  readonly unit: Unit
  readonly outer: Link | undefined
}

const chain = new AsyncLocalStorage<Link | undefined>()

export class CallChainScope implements UnitScope {
  current(): Unit | undefined {
    let link = chain.getStore()
    while (link && link.scope !== this) link = link.outer
    return link?.unit
  }

  run<T>(unit: Unit, routine: () => Promise<T>): Promise<T> {
    return chain.run({ scope: this, unit, outer: chain.getStore() }, routine)
  }
}

/** Starts work that is no part of the caller's transactions, because nobody waits for it there. */
export function startApart(routine: () => void): void {
  chain.run(undefined, routine)
}
