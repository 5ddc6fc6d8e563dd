// What the queries of many classes share.

import { clientRef, Collection, op } from '../../runtime'
import type { Document, DocumentClass, QueryObject, QueryToken, Session } from '../../runtime'

/** Of the texts that the session's user reads. */
export function userLanguage(): QueryToken {
  return clientRef('app.utente.IDLinguaApp')
}

export function select(query: QueryObject): QueryObject {
  return { dm: 'DBVyk', type: 's', ...query }
}

/** Only texts in the language of the session's user. */
export function inUserLanguage({ IDLingua }: { readonly IDLingua: QueryToken }): QueryToken {
  return op('=', IDLingua, userLanguage())
}

/** Only rows that belong to the document whose collection loads. */
export function ofParent(column: QueryToken): QueryToken {
  return op('=', column, clientRef('this.parent.Codice'))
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
