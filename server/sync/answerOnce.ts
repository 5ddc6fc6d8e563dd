// A phone whose connection breaks sends its request again, maybe to another process or host, while the first one still
// runs. Each request has an id of its own, which stays the same when it is repeated; the cloud notes it with its answer in
// the transaction in which it does the request.

import type { Application } from '../application'
import type { Database } from '../database/database'
import type { Row } from '../database/driver'
import { UnknownOutcomeError } from '../database/statementError'
import { inBackground } from '../session/inBackground'
import type { Session } from '../session/session'
import { RefusedError } from './documentAccess'
import { ensureTable } from './ownTable'
import type { OwnTable } from './ownTable'

export const REQUEST_TABLE: OwnTable = {
  name: 'z_request',
  creation: [
    'create table z_request (id text primary key, answer json not null, ts timestamptz not null default now())',
  ],
}

const PURGE_INTERVAL = 3_600_000
/** A phone that sleeps with an unanswered request may wake up days later. */
const PURGE = `delete from z_request where ts < now() - interval '7 days'`

export interface Outcome {
  readonly answer: unknown
  /** False: nothing of the request stays in the database. */
  readonly isStored: boolean
}

/**
 * Does the request as one transaction. A repetition gets the first one's answer; where that has stored nothing it gets
 * null, and the phone may begin anew: another copy of the same request could still be on its way, and is never done.
 */
export async function answerOnce(
  session: Session,
  store: Database,
  id: string,
  request: () => Promise<Outcome>,
): Promise<unknown> {
  let hasBegun = false
  try {
    await ensureTable(session, store, REQUEST_TABLE)
    purge(session, store)
    return await store.exclusively(`request ${id}`, async () => {
      const known = await findNote(store, id)
      if (known) return known.answer
      hasBegun = true
      return doRequest(store, id, request)
    })
  } catch (error) {
    // Another copy may have done it.
    throw hasBegun ? error : new UnknownOutcomeError(error)
  }
}

/** The answer of a request that the phone gives up; null for one that has stored nothing, and never will. */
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
    // What no rule allows is refused to every copy.
    if (error instanceof RefusedError) throw error
    const isNoted = await note(store, id, null).catch((cause: unknown) => {
      throw new UnknownOutcomeError(cause)
    })
    // It was stored, and only the news of it failed.
    if (!isNoted) return (await findNote(store, id))?.answer
    if (error instanceof NotStored) return error.answer
    throw error
  }
}

async function findNote(store: Database, id: string): Promise<Row | undefined> {
  return (await store.executeSQL('select answer from z_request where id = $1', true, [id])).rows[0]
}

/** False when there is one already. */
async function note(store: Database, id: string, answer: unknown): Promise<boolean> {
  const statement = 'insert into z_request (id, answer) values ($1, $2) on conflict do nothing'
  const { affectedRows } = await store.executeSQL(statement, false, [id, JSON.stringify(answer ?? null)])
  return affectedRows > 0
}

const lastPurges = new WeakMap<Application, number>()

function purge(session: Session, store: Database): void {
  const { application } = session
  const now = performance.now()
  if (now - (lastPurges.get(application) ?? -Infinity) < PURGE_INTERVAL) return
  lastPurges.set(application, now)
  inBackground(session, () => store.executeSQL(PURGE, false))
}
