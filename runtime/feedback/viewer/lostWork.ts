// What the trace viewer says of somebody who has lost his line in the middle of his work. He asks what has become of it, and the
// operations alone don't say what his phone has missed. Only the app knows which of them matter.

import type { TraceItem } from '../../trace/items'

export interface LostWork {
  /** Whether somebody who has missed the outcome of this operation may need help. */
  matters(operation: string): boolean
  /** `items`: of all sessions of a visit. Nothing when the user knows it himself. */
  fateOf(items: readonly TraceItem[]): Fate | undefined
}

export interface Fate {
  readonly sentence: string
  /** Something went wrong. He hasn't only changed his mind. */
  readonly isProblem: boolean
}

declare module '../../application/application' {
  interface Application {
    lostWork?: LostWork
  }
}
