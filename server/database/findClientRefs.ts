// Finds the references of a query to values of the screen or session.

import type { QueryObject, QueryToken } from './query'

export function getClientRefs(query: QueryObject): QueryToken[] {
  const { select, where, group, having, order, custom, from, top, offset, union, subquery } = query
  const joins = from?.flatMap(({ p }) => p ?? [])
  const tokens = [select, joins, where, group, having, order, custom, top, offset].flatMap(
    (part) => part ?? [],
  )
  const queries = [union, subquery].flatMap((part) => part ?? [])
  return [...tokens.flatMap(refsOfToken), ...queries.flatMap(getClientRefs)]
}

function refsOfToken(token: QueryToken): QueryToken[] {
  const own = token.clientRef ? [token] : []
  const nested = token.subquery ? getClientRefs(token.subquery) : []
  return [...own, ...(token.p ?? []).flatMap(refsOfToken), ...nested]
}
