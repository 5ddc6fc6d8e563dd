// What a phone may do with the documents of a class. What the phone says is only a claim; these records and the database
// decide.

import type { AskedAddress } from '../../common/protocol'
import type { Session } from '../session/session'
import type { Fact } from '../session/visitor'
import type { CallDescription } from './callDescription'

/**
 * Rows in which each of these columns has the visitor's own value of that fact, or one of its values where it is a list. An empty
 * list refuses him, as if he lacked the fact. Whoever only has no rows at present needs one with a value that no row has.
 */
export type OwnRows<Column extends string = string> = { readonly [C in Column]?: Fact }

/**
 * The rows that a visitor may reach. A fact: all of them, if he has it. "parent": only children of a document that he may load
 * or save, such as the lines of an order. A list holds alternatives, of which one is enough: `['office', { Family: 'family' }]`.
 */
export type AllowedRows<Column extends string = string> =
  | 'parent'
  | SomeRows<Column>
  | readonly SomeRows<Column>[]

export type SomeRows<Column extends string = string> = Caller | OwnRows<Column>

/**
 * What a phone may write. Stored properties that aren't named keep the database's values. Those in memory stay empty.
 */
export interface AllowedChanges<Column extends string = string> {
  /** Also after the change: whoever hands a client over to a colleague needs an operation. */
  readonly rows: AllowedRows<Column>
  readonly columns: 'all' | readonly Column[]
}

/** Who may call something: everybody, or visitors who have this fact. */
export type Caller = 'everybody' | Fact

/** What a visitor may do. Everything that isn't named is refused. */
export interface Rights<Column extends string = string> {
  readonly load?: AllowedRows<Column>
  /**
   * Whoever saves gets the stored document back, so he must be allowed to load it, too. What strangers may only send, such as
   * wishes to the kitchen, is taken by an operation of the class.
   */
  readonly insert?: AllowedChanges<Column>
  readonly update?: AllowedChanges<Column>
  /** Hooks see the document as it is stored, whatever the phone says of it. */
  readonly delete?: AllowedRows<Column>
  /** Which methods of the class phones may call, of those that its schema declares as remote. */
  readonly methods?: Readonly<Record<string, Caller>>
}

/** What programs may do that ask over the web API. Phones get nothing of it, and programs nothing that is for phones. */
export interface WebApiPart<Column extends string = string, Operation extends string = string> extends Omit<
  Rights<Column>,
  'methods'
> {
  /** Which operations and methods of the class they may call, if the visitor may. */
  readonly call?: { readonly [Name in Operation]?: CallDescription }
  /** Sees each request before it is done. What it throws is the answer. */
  onRequest?(session: Session, request: AskedAddress): unknown
  /** Sees each answer before it leaves, and may give another one. */
  onAnswer?(session: Session, answer: WebApiAnswer): WebApiAnswer | Promise<WebApiAnswer>
}

export interface WebApiAnswer {
  readonly status: number
  /** A record is sent as JSON. */
  readonly body?: object | string
  readonly headers?: Readonly<Record<string, string>>
}
