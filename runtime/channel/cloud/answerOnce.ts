// Does each request of a phone only once. When the connection breaks, the phone sends its request again, maybe to
// another process or host, while the first copy still runs. All copies have the same id. The cloud stores the id with
// the answer, in the transaction that does the request.

import type { Database } from '../../database/database'
import type { Row } from '../../database/driver'
import { field, op, param, set, table } from '../../database/query'
import type { TableDefinition } from '../../database/schema/definition'
import { UnknownOutcomeError } from '../../database/statementError'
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
    try {
      // The request was stored, and only the answer to the commit was lost.
      const known = await findNote(store, id)
      if (known) return known.answer
      await note(store, id, null)
    } catch (cause) {
      throw new UnknownOutcomeError(cause)
    }
    if (error instanceof NotStored) return error.answer
    throw error
  }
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
  const select = [set('id', param(id, 'vc')), set('answer', param(JSON.stringify(answer ?? null), 'vc'))]
  await store.write({ type: 'i', table: REQUESTS.name, select })
}
