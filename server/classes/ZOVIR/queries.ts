// What the queries of many classes share.

import { clientRef, field, op } from '../../database/query'
import type { QueryToken } from '../../database/query'
import type { TableDefinition } from '../../database/schema/definition'

/** All columns of a table. `alias`: as in the query, where several tables take part. */
export function allColumns({ fields }: TableDefinition, alias = ''): QueryToken[] {
  return fields.map(({ name }) => field(name, alias))
}

/** The columns with these names. */
export function columns(alias: string, ...names: string[]): QueryToken[] {
  return names.map((name) => field(name, alias))
}

/** Only texts in the language of the session's user. */
export function inUserLanguage(alias = ''): QueryToken {
  return op('=', field('IDLingua', alias), clientRef('app.utente.IDLinguaApp'))
}

/** Only rows that belong to the document whose collection loads. */
export function ofParent(column: string, alias = ''): QueryToken {
  return op('=', field(column, alias), clientRef('this.parent.Codice'))
}
