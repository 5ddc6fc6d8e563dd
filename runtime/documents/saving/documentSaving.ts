// Writes a document with its children, in phases inside one transaction, with the hooks of each phase.

import type { Database } from '../../database/database'
import type { QueryObject } from '../../database/query'
import { allDone } from '../allDone'
import { isLeftAlone } from '../changes/documentState'
import { childCollections } from '../tree/childCollections'
import type { Document } from '../document'
import type { DocumentPlugin } from '../documentPlugin'
import type { DocumentSchema } from '../documentSchema'
import { documentsOf } from '../documents'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'

export interface DocumentSaveOptions {
  /** Levels of children that are saved, too. A phone sends all that it has loaded of them, also when nobody has changed it. */
  childLevel?: number
  /** False: the document is saved without being validated again. */
  revalidate?: boolean
  remote?: boolean
  /** The documents still count as changed afterwards, because the caller's transaction may yet fail. */
  skipResetState?: boolean
  /** Database for this save alone. */
  dataStore?: Database | undefined
}

/**
 * The phases in their order. In each of them a parent comes before its children, except when they are deleted. In the
 * first phase a hook may still complete the documents; the last phase still knows what was changed.
 */
export const SAVE_PHASES = ['beforeSave', 'inserting', 'updating', 'deleting', 'afterSave'] as const
export type SavePhase = (typeof SAVE_PHASES)[number]

export interface SaveStep {
  /** The hook sets it to save nothing at all. */
  cancel: boolean
  /** The hook sets it to leave this document out of the phase. */
  skip: boolean
}

/**
 * What a phase writes, in the order in which it leaves. The database keeps that order, so a child needn't wait until its
 * parent is written.
 */
type Writes = Promise<void>[]

/** Fails when a hook stops the save. */
export async function runPhases(document: Document, childLevel: number): Promise<void> {
  for (const phase of SAVE_PHASES) {
    const writes: Writes = []
    const answer = runPhase(document, phase, childLevel, writes)
    // A failed write explains all that has failed after it.
    if (!(await answer.finally(() => allDone(writes, (write) => write)))) throw new Refusal()
  }
}

async function runPhase(
  document: Document,
  phase: SavePhase,
  childLevel: number,
  writes: Writes,
): Promise<boolean> {
  const saveOwn = async () =>
    isLeftAlone(document) || (phase === 'afterSave' ? finish(document) : savePhase(document, phase, writes))
  const saveChildren = async () => {
    if (childLevel <= 0) return true
    const children = childrenToSave(document)
    const answers = await allDone(children, (child) => runPhase(child, phase, childLevel - 1, writes))
    return answers.every(Boolean)
  }
  const [first, second] = phase === 'deleting' ? [saveChildren, saveOwn] : [saveOwn, saveChildren]
  return (await first()) && second()
}

/** Children that belong to the document. Those that it only shows are saved with their own parent. */
function childrenToSave(document: Document): Document[] {
  const children = childCollections(document).flatMap(([collection]) =>
    [...collection].filter((row) => row.collection === collection),
  )
  // What is new below a deleted document would stay without it.
  if (document.deleted) for (const child of children) if (child.inserted) child.deleted = true
  return children
}

async function savePhase(document: Document, phase: SavePhase, writes: Writes): Promise<boolean> {
  const step: SaveStep = { cancel: false, skip: false }
  await runHook(document, phase, step)
  // The hook may have drawn the number of a new document, which is a part of its children's keys.
  if (phase === 'beforeSave' && document.inserted) document.reconnectFK(0)
  if (step.cancel) return false
  if (step.skip || phaseOf(document) !== phase) return true
  if (!document.inserted) await pluginOf(document)?.prepareVariation?.(document)
  const write = document.savePhisically()
  if (needsAnswer(document.schema)) await write
  write.catch(() => undefined)
  writes.push(write)
  return true
}

/** The database gives the key that children need, or the document has rows in several tables, of which one follows the other. */
function needsAnswer({ baseMD, keys }: DocumentSchema): boolean {
  return baseMD !== undefined || keys.some(({ datatype }) => datatype === 'ai')
}

async function runHook(document: Document, phase: SavePhase, step: SaveStep): Promise<void> {
  const documents = documentsOf(document.app.application)
  const part = documents.cloudParts.get(document.schema.className)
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
  const plugin = pluginOf(document)
  const topics = await plugin?.addVariation?.(document)
  const step: SaveStep = { cancel: false, skip: false }
  await runHook(document, 'afterSave', step)
  if (step.cancel) return false
  const isSource = document.isSynchronizing() || !document.app.runsLocally()
  if (plugin?.notifyDocUpdates && topics && isSource) document.notifyDocUpdate({ allSessions: true, topics })
  return true
}

function pluginOf({ app }: Document): DocumentPlugin | undefined {
  return app.sync?.DO
}

/** Writes the document's row, and for a class that extends others its rows in their tables. */
export async function savePhisically(document: Document): Promise<void> {
  const { dataStore: store } = document
  if (!document.isModified(0)) return
  const { deleted, inserted, updated, intProps } = document
  if (intProps.isGone && !deleted && !inserted && !updated) throw new Error('This record was deleted')
  const chain: DocumentSchema[] = []
  for (let schema: DocumentSchema | undefined = document.schema; schema; schema = schema.baseMD)
    chain.push(schema)
  // Rows of the extending table refer to those of the base table, so the base is written first and deleted last.
  for (const schema of document.deleted ? chain : chain.reverse()) {
    if (!schema.datamodel || !schema.dmCode) continue
    if (!store) throw new Error(`${schema.className} has no database to save to`)
    const query = getStatement(document, schema, store)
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
  const { app, intProps } = document
  const { affectedRows, insertId } = await store.write(query)
  const counter = schema.keys.find(({ datatype }) => datatype === 'ai')
  if (query.counter && counter && insertId !== undefined) {
    document.setValue(counter.name, insertId)
    document.reconnectFK(ALL_LEVELS)
  }
  if (query.type === 'u' && affectedRows !== 1 && (intProps.isGone || !app.runsLocally()))
    throw new Error(`${affectedRows || 'No'} records have been updated`)
}
