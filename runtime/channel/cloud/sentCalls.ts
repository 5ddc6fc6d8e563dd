// Runs methods of documents and their classes for a phone.

import { isRecord } from '../../../common/values'
import { DataMap } from '../../dataMaps/dataMap'
import { Collection } from '../../documents/collection'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentSchema } from '../../documents/documentSchema'
import { File } from '../../fs/file'
import { internalType } from '../../fs/location'
import type { Session } from '../../session/session'
import { findOperation } from '../../documents/cloudPart'
import { mustAllowLoad } from './allowedLoads'
import { allowedRows, isAmong, mustAllowCall } from './documentAccess'
import { forMethod } from './methodDocuments'
import { mustBeShort } from './sentCriteria'
import type { Command, CommandResult } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { deserializeObject } from '../taggedValues'

type Callable = (...args: unknown[]) => unknown

/** The method by which a class finds documents for a text. Whoever may load documents may call it. */
const SEARCH = 'search'

export async function handleRemoteCall({ sync }: SyncDO, command: Command): Promise<CommandResult> {
  const session = sync.app
  const target = await findTarget(session, command)
  const { schema } = target instanceof Document ? (target.constructor as DocumentClass) : target
  const name = String(command.met)
  const operation = findOperation(session.application, schema.className, name)
  if (operation) {
    mustAllowCall(session, schema, name, operation.by)
    return withArguments(session, command, async (args) => ({
      result: (await sync.DO.fireOnRemoteCall(target, name, args)) || (await operation.run(session, ...args)),
    }))
  }
  const method = schema.remoteMethods.get(name)
  if (!method) throw new Error(`${name} cannot be invoked remotely`)
  mustAllowCall(session, schema, name)
  const called: unknown = Reflect.get(target, name)
  if (typeof called !== 'function') throw new Error(`${name} is not a function`)
  return withArguments(session, command, async (args) => {
    const answer = await sync.DO.fireOnRemoteCall(target, name, args)
    if (answer) return { result: answer }
    const result = await (called as Callable).apply(target, method.session ? [session, ...args] : args)
    return { result: name === SEARCH ? loadable(session, schema, result) : result }
  })
}

/** The class may have found documents of everybody. The phone gets those that it could load. */
function loadable(session: Session, schema: DocumentSchema, found: unknown): unknown {
  if (!(found instanceof DataMap)) return found
  const conditions = allowedRows(session, schema, 'load')
  const rows = [...found].filter((row) => isAmong(row, conditions))
  if (rows.length === found.length) return found
  const own = found instanceof Collection ? new Collection(session, found.rowClass) : new DataMap(session)
  return Object.assign<DataMap, Partial<DataMap>>(own, { schema: found.schema, rows })
}

/** Files among the arguments are deleted after the call, unless it has moved them. */
async function withArguments<T>(
  session: Session,
  { args }: Command,
  call: (args: unknown[]) => Promise<T>,
): Promise<T> {
  const sent: unknown[] = Array.isArray(args) ? args : []
  const received = sent.map((argument) => deserializeObject(session, argument))
  try {
    return await call(await Promise.all(received.map((argument) => forMethod(session, argument))))
  } finally {
    await dropFiles(received)
  }
}

async function findTarget(
  session: Session,
  { class: className, dna, doc, met }: Command,
): Promise<Document | DocumentClass> {
  if (typeof className === 'string') {
    const found = findDocumentClass(session.application, className)
    if (!found) throw new Error('Document not found')
    return found
  }
  const isStored = typeof dna === 'string'
  if (isStored) mustBeShort([dna])
  const document = isStored
    ? await Document.loadByDNA(session, dna)
    : isRecord(doc)
      ? Document.fromJSON(session, doc)
      : null
  if (!document) throw new Error('Document not found')
  // It is only an example of what is sought, and belongs to nobody.
  if (met === SEARCH && !isStored) return document
  await mustAllowLoad(session, document)
  return isStored ? document : ((await forMethod(session, document)) as Document)
}

/** Removes the temporary files among the arguments of a call that has ended. */
async function dropFiles(args: readonly unknown[]): Promise<void> {
  const files = args
    .flat()
    .filter((argument) => argument instanceof File && argument.type === internalType.temp)
  await Promise.all((files as File[]).map((file) => file.removeIfThere()))
}
