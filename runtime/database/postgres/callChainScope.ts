// On the cloud many call chains run at once, also within one session. Each has its own transactions.

import { AsyncLocalStorage } from 'node:async_hooks'
import type { Application } from '../../application/application'
import type { Scope } from '../transactions/scope'

/** A chain may be part of transactions in several databases, and of saves. */
interface Link {
  readonly scope: object
  readonly work: unknown
  readonly outer: Link | undefined
}

const chain = new AsyncLocalStorage<Link | undefined>()

export class CallChainScope<Work> implements Scope<Work> {
  current(): Work | undefined {
    let link = chain.getStore()
    while (link && link.scope !== this) link = link.outer
    return link?.work as Work | undefined
  }

  run<T>(work: Work, routine: () => Promise<T>): Promise<T> {
    return chain.run({ scope: this, work, outer: chain.getStore() }, routine)
  }
}

/** Has the application tell its call chains apart. */
export function separateCallChains(application: Application): void {
  application.startApart = startApart
  application.listSaves = new CallChainScope()
}

/** Starts work outside the caller's transactions, because the caller doesn't wait for it. */
export function startApart(routine: () => void): void {
  chain.run(undefined, routine)
}
