// What the queries of many classes share.

import { clientRef, Collection, columnsIn, op, source, tableOf, value } from '../../runtime'
import type {
  Document,
  DocumentClass,
  QueryObject,
  QueryToken,
  Session,
  Source,
  TableDefinition,
} from '../../runtime'

/** Of the texts that the session's user reads. */
export function userLanguage(): QueryToken {
  return clientRef('app.utente.IDLinguaApp')
}

export function select(query: QueryObject): QueryObject {
  return { dm: 'DBVyk', type: 's', ...query }
}

/** Only rows that belong to the document whose collection loads. */
export function ofParent(column: QueryToken): QueryToken {
  return op('=', column, clientRef('this.parent.Codice'))
}

/** The text of the document whose collection loads, in the user's language. `by`: the column with the document's key. */
export function testoInLingua<const T extends TableDefinition>(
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

/** One of the columns has the text in it, in whatever letters; "%" and "_" stand for any text and any sign. */
export function contiene(testo: string, columns: readonly QueryToken[]): QueryToken[] {
  return testo ? [op('or', ...columns.map((column) => op('like', column, value(`%${testo}%`))))] : []
}

/** Nothing for all rows, and for the first one. */
export function pagina(
  maxResults: number | undefined,
  numOffset: number | undefined,
): Pick<QueryObject, 'top' | 'offset'> {
  return { top: value(maxResults), offset: value(numOffset) }
}

/** Under further conditions, and with whatever else a list says. */
export function narrowed(query: QueryObject, { where = [], ...others }: QueryObject): QueryObject {
  return { ...query, ...others, where: [...(query.where ?? []), ...where] }
}

/** The documents that a query of the cloud's own selects. */
export async function loadSelected<D extends Document>(
  session: Session,
  DocumentClass: DocumentClass<D>,
  query: QueryObject,
): Promise<Collection<D>> {
  const collection = new Collection<D>(session, DocumentClass)
  collection.query = query
  return collection.load()
}
