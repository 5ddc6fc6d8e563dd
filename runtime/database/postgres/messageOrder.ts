// How far the order of stored messages is settled. A transaction holds a shared lock from before it draws its first id
// until its messages can be seen. The lock's number is an id that is lower than all that the transaction draws.
//
// The numbers of the transactions themselves wouldn't do: one that began earlier may draw its id later.

import type { MessageOrder } from '../sql/dialect'

export const MESSAGE_ORDER: MessageOrder = {
  // The transaction keeps its number, and a part that is undone forgets it together with the lock. With a lock for each message,
  // one large change would take all that the server has, also from everybody else.
  announce: (table) => {
    const kept = `'messages.after_' || ${idOf(table)}`
    const last = `(select max(id) from ${table})::text`
    const number = `coalesce(nullif(current_setting(${kept}, true), ''), ${last})`
    return `select pg_advisory_xact_lock_shared(${idOf(table)}::int, set_config(${kept}, ${number}, true)::int)`
  },
  // The locks are read after the statement has fixed which messages it sees. Whatever has a lower id than the last of
  // these is stored by now, or its lock is still there.
  settled: (table) =>
    `select last, least(last, (
       select min(objid::bigint) from pg_locks
       where locktype = 'advisory' and objsubid = 2 and classid = ${idOf(table)}
         and database = (select oid from pg_database where datname = current_database())
     )) as settled
     from (select max(id) as last from ${table}) as messages`,
}

function idOf(table: string): string {
  return `'${table.replaceAll("'", "''")}'::regclass::oid`
}
