// Who a phone is and what it may do on the cloud. The phone only claims; these tables and the database decide.

/**
 * What the cloud knows a visitor by: "user", "profile", "role", "guest" … with their values. A guest has no "user".
 * Whoever isn't known has nothing in it.
 */
export type Visitor = ReadonlyMap<string, string | number>

/** Column to what the visitor is known by: only rows that hold its value are the visitor's own. */
export type OwnRows = Readonly<Record<string, string>>

/** "parent": only as children of a document that the phone may load or save, such as the lines of an order. */
export type AllowedRows = 'everybody' | 'parent' | OwnRows

/** What a phone may do with the documents of a class. What isn't named is refused. */
export interface ClassAccess {
  load?: AllowedRows
  save?: AllowedRows
  /** Methods, each for "everybody" or for those who are known by what is named: "user". */
  call?: Readonly<Record<string, string>>
}

export type AccessTable = ReadonlyMap<string, ClassAccess>
