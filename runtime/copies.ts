// The runtime's door for apps that keep copies of documents on phones. It is one of its own, because the others needn't load
// anything of that. A class's code loads and saves as always. Its save hooks run on the cloud, and on each phone for what it
// receives of others, which `isSynchronizing()` tells.
//
// A message of the cloud about a change (`sync.broadcast`) may arrive before its copy. So screens load again when the copies have
// changed, in `copiesOf(session).onChange`.
//
// One save has at most 1 MB, with all that is below the document. Pictures have to be smaller: `getPicture({ targetWidth: 1600 })`.

import { createPageEngine } from './database/sqlite/pageStore'
import { SqlitePools } from './database/sqlite/pools'
import { sqliteClass } from './database/sqlite/sqlite'

export { copiesOf, copyToPhone } from './channel/copies/copiedSide'
export { sessionFlags, syncByHttp } from './channel/copies/http/httpSync'
export type { HttpSync, HttpSyncSettings } from './channel/copies/http/httpSync'
export type { CopyState, Notice, PhoneCopies } from './channel/copies/phoneCopies'

/**
 * The kind of database that phones have. Must be called once, because all sessions share its connections. Its `schema` must lack
 * columns that are never null and that the copied class leaves out, or no copies come.
 */
export function phoneDatabase(): ReturnType<typeof sqliteClass> {
  return sqliteClass(new SqlitePools(createPageEngine()))
}
