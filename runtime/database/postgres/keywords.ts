// Words that are quoted when they serve as names. PostgreSQL would accept many of them without quotes.

const WORDS = `
abort absolute access action add admin after aggregate all also alter always analyse analyze and any array as asc
assertion assignment asymmetric at attribute authorization backward before begin between bigint binary bit boolean
both by cache called cascade cascaded case cast catalog chain char character characteristics check checkpoint class
close cluster coalesce collate collation column comment comments commit committed concurrently configuration
connection constraint constraints content continue conversion copy cost create cross csv current current_catalog
current_date current_role current_schema current_time current_timestamp current_user cursor cycle data database day
deallocate dec decimal declare default defaults deferrable deferred definer delete delimiter delimiters desc
dictionary disable discard distinct do document domain double drop each else enable encoding end enum escape event
except exclude excluding exclusive execute exists explain extension external extract false family fetch filter first
float following for force foreign forward freeze from full function functions global grant granted greatest group
handler having header hold hour identity if ilike immediate immutable implicit in including increment index indexes
inherit inherits initially inline inner inout input insensitive insert instead int integer intersect interval into
invoker is isnull isolation join key label language large last lateral lc_collate lc_ctype leading leakproof least
left level like limit listen load local localtime localtimestamp location lock mapping match materialized maxvalue
minute minvalue mode month move name names national natural nchar next no none not nothing notify notnull nowait null
nullif nulls numeric objects of off offset oids on only operator option options or order ordinality out outer over
overlaps overlay owned owner parser partial partition passing password placing plans position preceding precision
prepare prepared preserve primary prior privileges procedural procedure program quote range read real reassign recheck
recursive ref references refresh reindex relative release rename repeatable replace replica reset restart restrict
returning returns revoke right role rollback row rows rule savepoint schema scroll search second security select
sequence sequences serializable server session session_user set setof share show similar simple smallint snapshot some
stable standalone start statement statistics stdin stdout storage strict strip substring symmetric sysid system table
tables tablespaces temp template temporary text then time timestamp to trailing transaction treat trigger trim true
truncate trusted type types unbounded uncommitted unencrypted union unique unknown unlisten unlogged until update user
using vacuum valid validate validator value varchar variadic varying verbose version view views volatile when where
whitespace window with within without work wrapper write xml xmlattributes xmlconcat xmlelement xmlexists xmlforest
xmlparse xmlpi xmlroot xmlserialize year yes zone`

/**
 * The set holds upper case only, so a name must be put in upper case before it is looked up:
 * `has('ORDER')` is true, `has('order')` is false. The list is one text with spaces and line
 * breaks between the words, and `\s+` treats both alike, so words can be added or wrapped
 * anywhere. The text begins with a line break. Without `trim` the split would give an empty string
 * as its first word, and an empty name would count as a keyword. A word that is listed twice does
 * no harm, since a set keeps it once.
 */
export const KEYWORDS: ReadonlySet<string> = new Set(WORDS.trim().toUpperCase().split(/\s+/))
