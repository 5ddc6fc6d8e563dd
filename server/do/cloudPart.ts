// What a data class does on the cloud alone: who may have its documents, and the bodies of the operations that it
// declares with `onCloud`. The phone's bundle holds only the declarations.

import type { Session } from '../session/session'
import type { AllowedRows } from '../sync/access'
import type { Document } from './document'
import type { SavePhase, SaveStep } from './documentSaving'
import type { ValidationReason } from './validation'

declare const signature: unique symbol

/** An operation of a class that the phone may call and the cloud runs. */
export interface CloudMethod<Args extends unknown[], Result> {
  readonly [signature]?: (...args: Args) => Result
}

export function onCloud<Args extends unknown[], Result>(): CloudMethod<Args, Result> {
  return {}
}

type Methods = Readonly<Record<string, CloudMethod<never, unknown>>>

export type CloudStatics<M> = {
  [Name in keyof M]: M[Name] extends CloudMethod<infer Args, infer Result>
    ? (session: Session, ...args: Args) => Promise<Result>
    : never
}

/** What a phone sends is still to be read. */
type Sent<Args extends unknown[]> = { [I in keyof Args]: unknown }

type Bodies<M> = {
  [Name in keyof M]: M[Name] extends CloudMethod<infer Args, infer Result>
    ? {
        /** "everybody", or what the caller must be known by: "user". */
        readonly by: string
        readonly run: (session: Session, ...args: Sent<Args>) => Result | Promise<Result>
      }
    : never
}

export interface CloudPart<M = Methods, D = Document> {
  readonly className: string
  /** These run after the class's own hooks. */
  readonly onValidate?: (document: D, reason: ValidationReason) => unknown
  readonly onSave?: (document: D, phase: SavePhase, step: SaveStep) => unknown
  readonly load?: AllowedRows
  readonly save?: AllowedRows
  readonly call?: Bodies<M>
}

export function cloudPart<M extends Methods, D extends Document>(
  {
    schema,
  }: {
    readonly schema: { readonly className: string }
    readonly cloud: M
    readonly prototype: D
  },
  part: Omit<CloudPart<M, D>, 'className' | 'call'> &
    (keyof M extends never ? unknown : { readonly call: Bodies<M> }),
): CloudPart {
  return { className: schema.className, ...part } as unknown as CloudPart
}
