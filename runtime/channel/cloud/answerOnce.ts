// Does each request of a phone only once. When the connection breaks, the phone sends its request again, maybe to
// another process or host, while the first copy still runs. All copies have the same id. The cloud stores the id with
// the answer, in the transaction that does the request.

import type { Database } from '../../database/database'
import type { Row } from '../../database/driver'
import { UnknownOutcomeError } from '../../database/statementError'
import type { Session } from '../../session/session'
import { RefusedError } from './documentAccess'
import { ensureTable } from '../../database/ownTable'
import type { OwnTable } from '../../database/ownTable'

export const REQUEST_TABLE: OwnTable = {
  name: 'z_request',
  creation: [
    'create table z_request (id text primary key, answer json not null, ts timestamptz not null default now())',
  ],
  // A phone that was asleep may repeat a request days later.
  cleaning: `delete from z_request where ts < now() - interval '7 days'`,
}

/** Phones that keep copies may repeat a request as long as they may stay away. */
const LONG_REQUEST_TABLE: OwnTable = {
  ...REQUEST_TABLE,
  cleaning: `delete from z_request where ts < now() - interval '30 days'`,
}

export interface Outcome {
  readonly answer: unknown
  /** False: the database keeps nothing of the request. */
  readonly isStored: boolean
}

/**
 * Does the request as one transaction. A repetition gets the answer of the first copy. If that copy has stored nothing,
 * the repetition gets null, and no further copy will be done: the phone may then begin anew.
 */
export async function answerOnce(
  session: Session,
  store: Database,
  id: string,
  request: () => Promise<Outcome>,
): Promise<unknown> {
  let hasBegun = false
  try {
    await ensureTable(session, store, session.application.copies ? LONG_REQUEST_TABLE : REQUEST_TABLE)
    return await store.exclusively(`request ${id}`, async () => {
      const known = await findNote(store, id)
      if (known) return known.answer
      hasBegun = true
      return doRequest(store, id, request)
    })
  } catch (error) {
    // Another copy may have done the request.
    throw hasBegun ? error : new UnknownOutcomeError(error)
  }
}

/** The answer to a request that the phone gives up. Null for one that hasn't stored anything and never will. */
export function answerOrForget(session: Session, store: Database, id: string): Promise<unknown> {
  return answerOnce(session, store, id, async () => ({ answer: null, isStored: true }))
}

/** Undoes the transaction, but the request has its answer. */
class NotStored extends Error {
  constructor(readonly answer: unknown) {
    super('The request has stored nothing')
  }
}

async function doRequest(store: Database, id: string, request: () => Promise<Outcome>): Promise<unknown> {
  try {
    return await store.transaction(async () => {
      const { answer, isStored } = await request()
      if (!isStored) throw new NotStored(answer)
      await note(store, id, answer)
      return answer
    })
  } catch (error) {
    // What the rights refuse is refused to every copy.
    if (error instanceof RefusedError) throw error
    const isNoted = await note(store, id, null).catch((cause: unknown) => {
      throw new UnknownOutcomeError(cause)
    })
    // The request was stored, and only the answer to the commit was lost.
    if (!isNoted) return (await findNote(store, id))?.answer
    if (error instanceof NotStored) return error.answer
    throw error
  }
}

async function findNote(store: Database, id: string): Promise<Row | undefined> {
  return (await store.executeSQL('select answer from z_request where id = $1', true, [id])).rows[0]
}

/** Notes the request. False when there is a note already. */
async function note(store: Database, id: string, answer: unknown): Promise<boolean> {
  const statement = 'insert into z_request (id, answer) values ($1, $2) on conflict do nothing'
  const { affectedRows } = await store.executeSQL(statement, false, [id, JSON.stringify(answer ?? null)])
  return affectedRows > 0
}
