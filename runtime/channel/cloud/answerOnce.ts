// Does each request of a phone only once. When the connection breaks, the phone sends its request again, maybe to
// another process or host, while the first copy still runs. All copies have the same id. The cloud stores the id with
// the answer, in the transaction that does the request.
// No transaction reaches both a company's database and the notes. There the id is stored before the request is done.

import { isRecord } from '../../../common/values'
import type { Database } from '../../database/database'
import type { Row } from '../../database/driver'
import { field, op, param, set, table } from '../../database/query'
import type { QueryToken } from '../../database/query'
import type { TableDefinition } from '../../database/schema/definition'
import { databaseForNotes } from '../../database/otherDatabases'
import { hasUnknownOutcome, UnknownOutcomeError } from '../../database/statementError'
import { Attempts } from '../../database/transactions/attempts'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { RefusedError } from './documentAccess'
import { ensureTable } from '../../database/ownTable'
import type { OwnTable } from '../../database/ownTable'

const REQUESTS: TableDefinition = {
  id: 'z_request',
  name: 'z_request',
  fields: [
    { id: 'id', name: 'id', datatype: 'vc', pk: true, notn: true },
    { id: 'answer', name: 'answer', datatype: 'j', notn: true },
    { id: 'ts', name: 'ts', datatype: 'dt', notn: true, defval: 'now' },
  ],
}

export const REQUEST_TABLE: OwnTable = {
  name: REQUESTS.name,
  creation: (database) => database.creationOf(REQUESTS),
  // A phone that was asleep may repeat a request days later.
  cleaning: { column: 'ts', days: 7 },
}

/** Phones that keep copies may repeat a request as long as they may stay away. */
const LONG_REQUEST_TABLE: OwnTable = {
  ...REQUEST_TABLE,
  cleaning: { column: 'ts', days: 30 },
}

/** Stands in a note in place of the answer, while nobody knows that. */
const BEGUN = '@s.begun'
const GONE = 410
export interface Outcome {
  readonly answer: unknown
  /** False: the database keeps nothing of the request. */
  readonly isStored: boolean
}

/**
 * Does the request as one transaction. A repetition gets the answer of the first copy. If that copy has stored nothing,
 * the repetition gets null, and no further copy will be done: the phone may then begin anew. `store`: the database that the
 * request changes.
 */
export async function answerOnce(
  session: Session,
  store: Database,
  id: string,
  request: () => Promise<Outcome>,
): Promise<unknown> {
  const notes = databaseForNotes(session, store)
  let hasBegun = false
  try {
    await ensureTable(session, notes, session.application.copies ? LONG_REQUEST_TABLE : REQUEST_TABLE)
    return await notes.exclusively(`request ${id}`, async () => {
      const known = await findNote(notes, id)
      const isElsewhere = notes !== store
      if (!known && isElsewhere) await note(notes, id, { [BEGUN]: true })
      hasBegun = true
      if (!known) return doRequest(session, store, notes, id, request)
      if (hasAnswer(known)) return known.answer
      throw new StatusError('Nobody can tell whether this was saved: load the data again', GONE)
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

/** A request that changes another database than that of the notes has a note already. */
async function doRequest(
  session: Session,
  store: Database,
  notes: Database,
  id: string,
  request: () => Promise<Outcome>,
): Promise<unknown> {
  const isElsewhere = notes !== store
  const write = isElsewhere ? complete : note
  let isStoredElsewhere = false
  const attempts = new Attempts()
  try {
    return await attempts.run(session, () =>
      attempts.transaction(notes, async () => {
        const answer = await attempts.transaction(store, async () => {
          const outcome = await request()
          if (!outcome.isStored) throw new NotStored(outcome.answer)
          return outcome.answer
        })
        isStoredElsewhere = isElsewhere
        await write(notes, id, answer)
        return answer
      }),
    )
  } catch (error) {
    // What the rights refuse is refused to every copy.
    if (error instanceof RefusedError && !isElsewhere) throw error
    try {
      // The request was stored, and only the answer to the commit was lost.
      const known = await findNote(notes, id)
      if (known && hasAnswer(known)) return known.answer
      if (isStoredElsewhere || (isElsewhere && hasUnknownOutcome(error))) throw error
      await write(notes, id, null)
    } catch (cause) {
      throw new UnknownOutcomeError(cause)
    }
    if (error instanceof NotStored) return error.answer
    throw error
  }
}

function hasAnswer({ answer }: Row): boolean {
  return !isRecord(answer) || !(BEGUN in answer)
}

async function findNote(store: Database, id: string): Promise<Row | undefined> {
  const parameters: unknown[] = []
  const query = store.createSqlStatement(
    {
      type: 's',
      select: [field('answer')],
      from: [table(REQUESTS.name)],
      where: [op('=', field('id'), param(id, 'vc'))],
    },
    parameters,
  )
  const result = await store.executeSQL(query, true, parameters)
  return store.getRows(result, { columns: new Map([['answer', { datatype: 'j' }]]) })[0]
}

/** Notes the request. Fails when there is a note already, so that no transaction does it a second time. */
async function note(store: Database, id: string, answer: unknown): Promise<void> {
  await store.write({
    type: 'i',
    table: REQUESTS.name,
    select: [set('id', param(id, 'vc')), holding(answer)],
  })
}

/** Writes the answer into the note of a request that has begun. */
async function complete(store: Database, id: string, answer: unknown): Promise<void> {
  const where = [op('=', field('id'), param(id, 'vc'))]
  await store.write({ type: 'u', table: REQUESTS.name, select: [holding(answer)], where })
}

function holding(answer: unknown): QueryToken {
  return set('answer', param(JSON.stringify(answer ?? null), 'vc'))
}
