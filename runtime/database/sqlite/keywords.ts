// Words that can serve as names only in quotes.

const WORDS = `
abort action add after all alter analyze and as asc attach autoincrement before begin between by cascade case cast check
collate column commit conflict constraint create cross current_date current_time current_timestamp database default
deferrable deferred delete desc detach distinct drop each else end escape except exclusive exists explain fail for
foreign from full glob group having if ignore immediate in index indexed initially inner insert instead intersect into is
isnull join key left like limit match natural no not notnull null of offset on or order outer plan pragma primary query
raise recursive references regexp reindex release rename replace restrict right rollback row savepoint select set table
temp temporary then to transaction trigger union unique update using vacuum values view virtual when where with without`

/**
 * A set compares exactly, so a name must be in upper case before it is looked up: "ORDER" is
 * found, "order" is not. The list begins with a line break, and without `trim` the split would add
 * an empty text as its first entry.
 */
export const KEYWORDS: ReadonlySet<string> = new Set(WORDS.trim().toUpperCase().split(/\s+/))
