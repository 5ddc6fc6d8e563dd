// Saves a document with its children: validated first, then written in phases inside one transaction. What fails leaves
// the database and the documents as they were, so that the same save can be tried again.

import type { Database } from '../database/database'
import type { QueryObject } from '../database/query'
import { keepChanges, whenUndone } from '../data/undoneSaves'
import { toError } from '../session/exceptions'
import { allDone } from './allDone'
import { childCollections } from './childCollections'
import { lendStore } from './dataStores'
import type { Document } from './document'
import { documentPlugin } from './documentPlugin'
import type { DocumentPlugin } from './documentPlugin'
import type { DocumentSchema } from './documentSchema'
import { keepEdits } from './edits'
import { ALL_LEVELS } from './levels'
import { Refusal } from './refusal'

export interface DocumentSaveOptions {
  /** Levels of children that are saved, too. */
  childLevel?: number
  /** False: as it is. */
  revalidate?: boolean
  remote?: boolean
  /** The documents still count as changed afterwards. For a caller whose own transaction may yet fail. */
  skipResetState?: boolean
  /** Database for this save alone. */
  dataStore?: Database | undefined
}

/**
 * In this order. In all phases a parent comes before its children, except when they are deleted. In the first one a
 * hook may still complete the tree; the last one still sees what was changed.
 */
const SAVE_PHASES = ['beforeSave', 'inserting', 'updating', 'deleting', 'afterSave'] as const
export type SavePhase = (typeof SAVE_PHASES)[number]

export interface SaveStep {
  /** Set by the hook: nothing at all is saved. */
  cancel: boolean
  /** Set by the hook: this document isn't written in this phase. */
  skip: boolean
}

export async function save(document: Document, given: DocumentSaveOptions): Promise<boolean> {
  const { dataStore, remote = document.remote, ...options } = given
  const { childLevel = ALL_LEVELS, revalidate = true, skipResetState = false } = options
  if (document.isSaving(0)) {
    const text = `${document.getDNA()}: not saved because another save was still in progress`
    document.app.dttobj.addWarning('', text)
    return false
  }
  const { intProps } = document
  let restoreEdits: (() => void) | undefined
  intProps.savingLevel = childLevel
  try {
    const isSaved = await lendStore(document, dataStore, async () => {
      if (revalidate && !(await document.validate({ reason: 'save', childLevel }))) return false
      if (!remote) return saveLocally(document, childLevel, skipResetState)
      const plugin = documentPlugin(document.app)
      restoreEdits = keepEdits(document.getAllDocuments())
      return plugin.remoteSave(document, { ...options, childLevel, revalidate, skipResetState })
    })
    if (isSaved && !skipResetState) document.setOriginal({ childLevel, updateRelatedProperties: true })
    return isSaved
  } catch (thrown) {
    const error = toError(thrown)
    document.app.dttobj.addException('', error)
    document.setError(error.message)
    return false
  } finally {
    intProps.savingLevel = undefined
    restoreEdits?.()
  }
}

/** Whether a running save reaches this many levels below the document. */
export function isSaving(document: Document, childLevel: number): boolean {
  const { savingLevel = -1 } = document.intProps
  return savingLevel >= childLevel || document.parent?.isSaving(childLevel + 1) === true
}

async function saveLocally(document: Document, childLevel: number, isPart: boolean): Promise<boolean> {
  const { dataStore: store, app } = document
  const run = async (): Promise<void> => {
    for (const phase of SAVE_PHASES) if (!(await runPhase(document, phase, childLevel))) throw new Refusal()
    if (store && !isPart) keepChanges(store, document.getAllDocuments(childLevel))
  }
  try {
    if (!store) await run()
    // Inside somebody else's transaction a save that fails must not take the rest with it, unless he says he does.
    else await (isPart ? store.transaction(run) : app.application.documents.openSaves.run(app, store, run))
    return true
  } catch (thrown) {
    if (thrown instanceof Refusal) return false
    throw thrown
  }
}

async function runPhase(document: Document, phase: SavePhase, childLevel: number): Promise<boolean> {
  const saveOwn = () => (phase === 'afterSave' ? finish(document) : savePhase(document, phase))
  const saveChildren = async () => {
    if (childLevel <= 0) return true
    const children = childrenToSave(document)
    const answers = await allDone(children, (child) => runPhase(child, phase, childLevel - 1))
    return answers.every(Boolean)
  }
  const [first, second] = phase === 'deleting' ? [saveChildren, saveOwn] : [saveOwn, saveChildren]
  return (await first()) && second()
}

/** The children that belong to the document. Those that it only shows are saved where they belong. */
function childrenToSave(document: Document): Document[] {
  const children = childCollections(document).flatMap(([collection]) =>
    [...collection].filter((row) => row.collection === collection),
  )
  // What belongs to a document that never was is never written either.
  if (document.inserted && document.deleted)
    for (const child of children) if (child.inserted) child.deleted = true
  return children
}

async function savePhase(document: Document, phase: SavePhase): Promise<boolean> {
  const step: SaveStep = { cancel: false, skip: false }
  await runHook(document, phase, step)
  if (step.cancel) return false
  if (!step.skip && phaseOf(document) === phase) await document.savePhisically()
  return true
}

async function runHook(document: Document, phase: SavePhase, step: SaveStep): Promise<void> {
  const { cloudParts, documents } = document.app.application
  const part = cloudParts.get(document.schema.className)
  if (!document.onSave && !part?.onSave) return
  await documents.openSaves.hooks.run(async () => {
    await document.onSave?.(phase, step)
    await part?.onSave?.(document, phase, step)
  })
}

/** The phase in which the document is written. */
function phaseOf(document: Document): SavePhase | undefined {
  if (!document.isModified(0)) return undefined
  return document.deleted ? 'deleting' : document.inserted ? 'inserting' : 'updating'
}

async function finish(document: Document): Promise<boolean> {
  const plugin: DocumentPlugin | undefined = document.app.sync?.DO
  const topics = await plugin?.addVariation?.(document)
  const step: SaveStep = { cancel: false, skip: false }
  await runHook(document, 'afterSave', step)
  if (step.cancel) return false
  const isSource = document.isSynchronizing() || !document.app.runsLocally()
  if (plugin?.notifyDocUpdates && topics && isSource) document.notifyDocUpdate({ allSessions: true, topics })
  return true
}

/** Writes the document's row, and for a class that extends others its rows in their tables. */
export async function savePhisically(document: Document): Promise<void> {
  const { dataStore: store } = document
  if (!document.isModified(0) || !store) return
  const chain: DocumentSchema[] = []
  for (let schema: DocumentSchema | undefined = document.schema; schema; schema = schema.baseMD)
    chain.push(schema)
  // The table of the base is referred to by the others.
  for (const schema of document.deleted ? chain : chain.reverse()) {
    const query = schema.datamodel && schema.dmCode ? getStatement(document, schema, store) : null
    if (query) await write(document, schema, query, store)
  }
}

function getStatement(document: Document, schema: DocumentSchema, store: Database): QueryObject | null {
  if (document.deleted) return document.getDeleteQuery(store, schema)
  return document.inserted ? document.getInsertQuery(store, schema) : document.getUpdateQuery(store, schema)
}

async function write(
  document: Document,
  schema: DocumentSchema,
  query: QueryObject,
  store: Database,
): Promise<void> {
  const parameters: unknown[] = []
  const text = store.createSqlStatement(query, parameters)
  const { affectedRows, insertId } = await store.executeSQL(text, false, parameters)
  const counter = schema.keys.find(({ datatype }) => datatype === 'ai')
  if (query.counter && counter && insertId !== undefined) {
    const before = document.getColumn(counter.name)
    // Another insert may get the number then.
    whenUndone(store, () => document.setValue(counter.name, before, false))
    document.setValue(counter.name, insertId)
    document.reconnectFK(0)
  }
  if (query.type === 'u' && affectedRows !== 1 && !document.app.runsLocally())
    throw new Error(`${affectedRows || 'No'} records have been updated`)
}
