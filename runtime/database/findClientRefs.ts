// Finds the references of a query to values of the screen or session.

import type { QueryObject, QueryToken } from './query'

export function getClientRefs(query: QueryObject): QueryToken[] {
  const found: QueryToken[] = []
  searchQuery(query, found)
  return found
}

// Every load searches its query several times, and most have hundreds of tokens and no reference. So the search makes no
// lists on its way.

function searchQuery(query: QueryObject, found: QueryToken[]): void {
  const { select, where, group, having, order, custom, from, top, offset, union, subquery } = query
  searchTokens(select, found)
  if (from) for (const { p } of from) searchTokens(p, found)
  for (const part of [where, group, having, order, custom]) searchTokens(part, found)
  if (top) searchToken(top, found)
  if (offset) searchToken(offset, found)
  if (union) searchQuery(union, found)
  if (subquery) searchQuery(subquery, found)
}

function searchTokens(tokens: readonly QueryToken[] | undefined, found: QueryToken[]): void {
  if (tokens) for (const token of tokens) searchToken(token, found)
}

function searchToken(token: QueryToken, found: QueryToken[]): void {
  if (token.clientRef) found.push(token)
  searchTokens(token.p, found)
  if (token.subquery) searchQuery(token.subquery, found)
}
