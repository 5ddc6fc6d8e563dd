// Who a phone is and what it may do with the documents of a class. The phone only claims; these records and the database
// decide.

/**
 * What the cloud knows a visitor by, each with the type of its value. The app names them:
 * `declare module '../../sync/access' { interface VisitorFacts { user: string } }`
 */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface VisitorFacts {}

export type Fact = keyof VisitorFacts

/** Whoever isn't known has nothing in it. */
export type Visitor = Readonly<Partial<VisitorFacts>>

/** Only rows in which each of the columns holds what the visitor is known by. */
export type OwnRows<Column extends string = string> = { readonly [C in Column]?: Fact }

/**
 * "parent": only as children of a document that the phone may load or save, such as the lines of an order. Of several
 * alternatives one is enough.
 */
export type AllowedRows<Column extends string = string> =
  | 'everybody'
  | 'parent'
  | OwnRows<Column>
  | readonly OwnRows<Column>[]

/** What a phone may write. Other properties stay as the database has them, those in memory stay empty. */
export interface AllowedChanges<Column extends string = string> {
  readonly rows: AllowedRows<Column>
  readonly columns: 'all' | readonly Column[]
}

/** Anybody, or whoever is known by that. */
export type Caller = 'everybody' | Fact

/** What isn't named is refused. */
export interface Rights<Column extends string = string> {
  readonly load?: AllowedRows<Column>
  readonly insert?: AllowedChanges<Column>
  readonly update?: AllowedChanges<Column>
  readonly delete?: AllowedRows<Column>
  /** Methods of the class itself that its schema declares as remote. */
  readonly methods?: Readonly<Record<string, Caller>>
}
