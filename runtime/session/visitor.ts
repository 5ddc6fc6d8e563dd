// What the cloud knows of whoever uses a session.

/**
 * The things by which the cloud knows a visitor, each with the type of its value, or of a list for whoever works on several
 * sites. The app names them: `declare module './visitor' { interface VisitorFacts { user: string } }`
 */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface VisitorFacts {}

export type Fact = keyof VisitorFacts

/** A visitor. Somebody unknown has no facts. */
export type Visitor = Readonly<Partial<VisitorFacts>>
