// Lists of the back office mark rows in this field: the time bands that a shop serves, or a row that somebody is changing. It
// is never stored.

export const MARK = { Edit: { type: 'b' } } as const
