// What a data class does on the cloud alone: who may have and change its documents, and the bodies of the operations that
// it declares with `onCloud` or `readOnCloud`. Only the cloud's entry loads these records, so nothing of them reaches a phone.

import type { Application } from '../application/application'
import type { Session } from '../session/session'
import type { Collection } from './collection'
import type { Document } from './document'
import { documentsOf } from './documents'
import type { Caller, Rights, WebApiPart } from './rights'
import type { SavePhase, SaveStep } from './saving/documentSaving'
import type { ValidationReason } from './saving/validation'

declare const signature: unique symbol

/** An operation of a class that runs on the cloud, whoever calls it. */
export interface CloudOperation<Args extends unknown[] = never, Result = unknown> {
  readonly [signature]?: (...args: Args) => Result
  readonly onlyReads?: boolean
}

export type CloudOperations = Readonly<Record<string, CloudOperation>>
// oxlint-disable-next-line typescript/no-empty-object-type
export type NoOperations = {}

declare const listed: unique symbol

/**
 * Stands for a collection of these documents as the result of an operation. Classes name each other in circles, so that
 * the compiler can only look at them when somebody calls.
 */
export interface ListOf<D> {
  readonly [listed]: D
}

type ResultOf<Result> = [Result] extends [ListOf<infer D extends Document>] ? Collection<D> : Result

/**
 * Declares an operation by its arguments and its result. Its body stands in the class's cloud part. Whoever waits longer than 30
 * seconds for it gets an error, though the cloud goes on: `session.sync.DO.commandTimeout` sets another time. Open pages of an
 * earlier version don't send a new argument.
 */
export function onCloud<Args extends unknown[], Result>(): CloudOperation<Args, Result> {
  return {}
}

/** Declares one that changes nothing, at least not again. A phone repeats it when its connection was lost. */
export function readOnCloud<Args extends unknown[], Result>(): CloudOperation<Args, Result> {
  return { onlyReads: true }
}

/** The operations as the class offers them. */
export type OperationsOf<O> = {
  [Name in keyof O]: O[Name] extends CloudOperation<infer Args, infer Result>
    ? (session: Session, ...args: Args) => Promise<ResultOf<Result>>
    : never
}

/** Arguments that a phone has sent: what they are has to be read first. */
type Sent<Args extends unknown[]> = { [I in keyof Args]: unknown }

interface Body<Args extends unknown[], Result> {
  readonly by: Caller
  run(session: Session, ...args: Sent<Args>): ResultOf<Result> | Promise<ResultOf<Result>>
}

type BodiesOf<O> = {
  readonly [Name in keyof O]: O[Name] extends CloudOperation<infer Args, infer Result>
    ? Body<Args, Result>
    : never
}

export interface CloudHooks<D> {
  /** These hooks run after those of the class. */
  onValidate?(document: D, reason: ValidationReason): unknown
  /**
   * Called in every phase for every document: also in "inserting" for one that is only updated, as `document.inserted` tells, and for
   * children that nobody has changed. Whoever notes who has written a document asks `document.isModified(0)` first. What a phone changes
   * is kept from others until its save has ended, so that `getOriginalValue` gives what is replaced. No hook may wait for another
   * session that changes the same. Whoever adds up other rows, counts in the record above, or changes an amount in an operation, takes a
   * lock and only then reads them (``await document.dataStore!.lock(`order ${code}`)``).
   *
   * When others have the lock, the save is undone, and its hooks run again. What can't be undone, such as a mail, belongs into
   * `document.dataStore!.afterCommit(…)`.
   */
  onSave?(document: D, phase: SavePhase, step: SaveStep): unknown
}

export interface CloudPart extends Rights, CloudHooks<Document> {
  readonly className: string
  readonly call?: Readonly<Record<string, Body<unknown[], unknown>>>
  /** Opens the class to the web API. */
  readonly webApi?: WebApiPart
}

/** A data class as its cloud part sees it. */
interface DeclaredClass<D, O, Column extends string> {
  readonly schema: { readonly className: string; readonly allowRemoteCall: boolean }
  readonly prototype: D
  readonly cloud?: O
  readonly columnNames?: Column
}

type Parts<D, O, Column extends string> = Rights<Column> &
  CloudHooks<D> & {
    readonly webApi?: WebApiPart<Column, Extract<keyof O, string>>
  } & (keyof O extends never ? { readonly call?: undefined } : { readonly call: BodiesOf<O> })

export function cloudPart<
  D extends Document,
  Column extends string,
  O extends CloudOperations = NoOperations,
>({ schema }: DeclaredClass<D, O, Column>, part: Parts<NoInfer<D>, O, NoInfer<Column>>): CloudPart {
  const hasRights = Object.keys(part).some((name) => name !== 'onValidate' && name !== 'onSave')
  if (hasRights && !schema.allowRemoteCall)
    throw new Error(
      `${schema.className} is closed to phones and programs: its rights need "remoteMethods: {}" in its schema`,
    )
  // The hooks only ever get documents of this class.
  return { className: schema.className, ...(part as Omit<CloudPart, 'className'>) }
}

export function registerCloudParts(application: Application, parts: readonly CloudPart[]): void {
  const { cloudParts } = documentsOf(application)
  for (const part of parts) {
    if (cloudParts.has(part.className)) throw new Error(`${part.className} has two cloud parts`)
    cloudParts.set(part.className, part)
  }
}

/** Runs an operation for the session whose code asks for it; rights are the business of those who ask from outside. */
export async function runOperation(
  session: Session,
  className: string,
  name: string,
  args: readonly unknown[],
): Promise<unknown> {
  const body = findOperation(session.application, className, name)
  if (!body) throw new Error(`${className} has no operation ${name} here`)
  return body.run(session, ...args)
}

export function findOperation(
  application: Application,
  className: string,
  name: string,
): Body<unknown[], unknown> | undefined {
  const call = documentsOf(application).cloudParts.get(className)?.call
  return call && Object.hasOwn(call, name) ? call[name] : undefined
}
