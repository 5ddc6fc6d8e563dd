// Parts of queries that many classes need.

import { clientRef, Collection, columnsIn, op, source, tableOf, value } from '../../../runtime'
import type {
  Document,
  DocumentClass,
  QueryObject,
  QueryToken,
  Session,
  Source,
  TableDefinition,
} from '../../../runtime'

/** The language in which the session's user reads texts. */
export function userLanguage(): QueryToken {
  return clientRef('app.utente.IDLinguaApp')
}

export function select(query: QueryObject): QueryObject {
  return { dm: 'DBVyk', type: 's', ...query }
}

/** The condition that a row belongs to the document whose collection is loaded. */
export function ofParent(column: QueryToken): QueryToken {
  return op('=', column, clientRef('this.parent.Codice'))
}

/** A query for the text of a document in the user's language. `by`: the column of the texts with the document's key. */
export function textInLanguage<const T extends TableDefinition>(
  texts: T,
  by: T['fields'][number]['name'],
): () => QueryObject {
  return () => {
    const text: Source = source(texts)
    return select({
      select: columnsIn(text),
      from: [tableOf(text)],
      where: [ofParent(text[by]!), op('=', text.IDLingua!, userLanguage())],
    })
  }
}

/** Nobody looks for more characters. The database would be busy for seconds with a text that fills a message. */
const LONGEST_SOUGHT = 100

/**
 * The condition that one of the columns contains the text. Capitals and small letters are the same, and an accent at its
 * end may be missing. "%" in the text stands for any text, and "_" for any character.
 */
export function containing(sought: string, columns: readonly QueryToken[]): QueryToken[] {
  const testo = sought.slice(0, LONGEST_SOUGHT)
  if (!testo) return []
  const texts = new Set([testo, withAccent(testo)])
  const finds = (column: QueryToken) => Array.from(texts, (text) => op('like', column, value(`%${text}%`)))
  return [op('or', ...columns.flatMap(finds))]
}

/** Italian words have their accent at the end, where many people leave it out, or type an apostrophe. */
function withAccent(testo: string): string {
  const accented = { a: 'à', e: 'è', i: 'ì', o: 'ò', u: 'ù' }
  return testo.replace(/([aeiou])['’]?$/i, (_, vowel: string) => accented[vowel.toLowerCase() as 'a'])
}

/** So many documents of a list, after those before them. */
export interface Page {
  readonly maxRows: number
  readonly offset: number
}

/** The part of a query that names a page. */
export type QueryPage = Pick<QueryObject, 'top' | 'offset'>

/** A page of a list. Without values it has all rows, from the first one on. */
export function pageOf(maxResults: number | undefined, numOffset: number | undefined): QueryPage {
  return { top: value(maxResults), offset: value(numOffset) }
}

/** The query with further conditions, and with whatever else is given. */
export function narrowed(query: QueryObject, { where = [], ...others }: QueryObject): QueryObject {
  return { ...query, ...others, where: [...(query.where ?? []), ...where] }
}

/** Loads the documents that a query of the cloud selects. Whatever it names by itself must be a column of theirs. */
export async function loadSelected<D extends Document>(
  session: Session,
  DocumentClass: DocumentClass<D>,
  query: QueryObject,
): Promise<Collection<D>> {
  const { className, columns } = DocumentClass.schema
  const lost = query.select?.find(({ alias }) => alias && !columns.has(alias))
  if (lost) throw new Error(`${className} has no column "${lost.alias}"`)
  const collection = new Collection<D>(session, DocumentClass)
  collection.query = query
  return collection.load()
}
