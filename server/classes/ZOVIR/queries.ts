// What the queries of many classes share.

import { clientRef, op } from '../../runtime'
import type { QueryObject, QueryToken } from '../../runtime'

export function select(query: QueryObject): QueryObject {
  return { dm: 'DBVyk', type: 's', ...query }
}

/** Only texts in the language of the session's user. */
export function inUserLanguage({ IDLingua }: { readonly IDLingua: QueryToken }): QueryToken {
  return op('=', IDLingua, clientRef('app.utente.IDLinguaApp'))
}

/** Only rows that belong to the document whose collection loads. */
export function ofParent(column: QueryToken): QueryToken {
  return op('=', column, clientRef('this.parent.Codice'))
}
