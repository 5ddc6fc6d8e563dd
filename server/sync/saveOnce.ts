// Saves of a phone whose connection may break at any moment: each is stored once, and none counts as lost that is stored.

import { isNull } from '../../common/values'
import type { Document } from '../do/document'
import type { DocumentJson, JsonOptions } from '../do/documentJson'
import { StoredDocuments } from './storedDocuments'
import { InterruptedError } from './syncCmd'
import type { Command } from './syncCmd'
import type { SyncDO } from './syncDO'

/** Begins the names under which JSON has the values before the changes. */
const ORIGINAL = '@o.'
/** How often a save is sent when the connection is lost each time. */
const ATTEMPTS = 5
/** Milliseconds between two looks whether the phone can connect again. */
const CONNECT_PAUSE = 500

/** A document without its children. */
const OWN: JsonOptions = {
  skipStatus: false,
  skipType: false,
  skipOriginals: false,
  skipNulls: false,
  childLevel: 0,
}

interface Save {
  /** They are stored together or not at all. */
  readonly changed: readonly Document[]
  /** Whether some of it was sent before and never answered. */
  readonly isRepeated: boolean
  /** Whether the cloud answered that it could not store. */
  readonly hasFailed: (answer: unknown) => boolean
}

/** Each changed document with its record on the cloud; null for one that is deleted there. */
type StoredChanges = ReadonlyMap<Document, Document | null>

/** The cloud's answer, or what was found stored without one. */
type Outcome = { answer: unknown; stored?: undefined } | { answer?: undefined; stored: StoredChanges }

/** As they were sent, without an answer ever since. The user may try again later, also with more changes. */
const unanswered = new WeakMap<Document, DocumentJson>()

/**
 * What an unanswered save has stored after all is neither new nor changed any more; what the user has changed since then
 * is. Tells whether there was such a save.
 */
export async function takeStored(changed: readonly Document[]): Promise<boolean> {
  const repeated = changed.filter((document) => unanswered.has(document))
  const records = new StoredDocuments()
  // All are looked up before the first is touched, since a connection may break again.
  const found = new Map<Document, Document>()
  for (const document of repeated.filter((each) => hasKey(each) && !each.deleted)) {
    const stored = await records.find(document)
    if (stored && holdsChanges(stored, document.inserted, unanswered.get(document)!))
      found.set(document, stored)
  }
  for (const [document, stored] of found) {
    continueFrom(document, stored, unanswered.get(document)!)
    unanswered.delete(document)
  }
  return repeated.length > 0
}

function continueFrom(document: Document, stored: Document, sent: DocumentJson): void {
  const current = document.intoJSON(OWN)
  document.stopEvents()
  document.inserted = false
  document.loaded = true
  for (const name of storedProperties(document)) {
    const value = stored.getColumn(name)
    // The cloud may have added to what the user left as it was.
    if (current[name] === sent[name]) document.assignValue(name, value)
    document.setOriginalValue(name, value)
  }
  document.startEvents()
}

/** With what the cloud has added. */
export function takeValues(changes: StoredChanges = new Map()): void {
  for (const [document, stored] of changes) {
    if (!stored) continue
    for (const name of storedProperties(document)) document.assignValue(name, stored.getColumn(name))
    document.markAsChanged()
  }
}

function storedProperties({ schema }: Document): string[] {
  return schema.properties.filter((property) => property.isMaster()).map(({ name }) => name)
}

/**
 * Sends a save until it has been answered. Without an answer it may have been stored all the same, so it is looked up
 * before it is sent again, and once more when the cloud then refuses it: the first one may still have been on its way.
 */
export async function saveOnce(plugin: SyncDO, command: Command, save: Save): Promise<Outcome> {
  const { changed, hasFailed } = save
  const sent = new Map(changed.map((document) => [document, document.intoJSON(OWN)]))
  let mayBeStored = save.isRepeated && changed.every((document) => unanswered.has(document))
  for (let attempt = 1; ; attempt++) {
    try {
      let stored = mayBeStored ? await findStored(sent) : null
      const answer = stored ? undefined : await plugin.sendCommand(command)
      if (!stored && mayBeStored && hasFailed(answer)) stored = await findStored(sent)
      for (const document of changed) unanswered.delete(document)
      return stored ? { stored } : { answer }
    } catch (error) {
      if (!(error instanceof InterruptedError)) throw error
      // Where nothing tells whether it is stored, a second time could store it twice.
      if (!changed.some(hasKey)) throw error
      for (const [document, json] of sent) unanswered.set(document, json)
      if (attempt === ATTEMPTS || !(await reconnected(plugin))) throw error
      mayBeStored = true
    }
  }
}

/** False when that takes longer than a command may. */
async function reconnected({ sync, commandTimeout }: SyncDO): Promise<boolean> {
  const { clock } = sync.ports
  let isTimeUp = false
  const timer = clock.start(commandTimeout, () => (isTimeUp = true))
  try {
    while (!(await sync.connect())) {
      if (!sync.enabled || isTimeUp) return false
      await new Promise<void>((resolve) => clock.start(CONNECT_PAUSE, resolve))
    }
    return true
  } finally {
    clock.stop(timer)
  }
}

export function changedDocuments(document: Document): Document[] {
  return document.getAllDocuments().filter((part) => part.isModified(0))
}

/** A key that only the database gives isn't known before the answer. */
function hasKey(document: Document): boolean {
  return !document.getPKs().some(isNull)
}

/** Null when not all of it is stored. */
async function findStored(sent: ReadonlyMap<Document, DocumentJson>): Promise<StoredChanges | null> {
  const records = new StoredDocuments()
  const found = new Map<Document, Document | null>()
  for (const [document, json] of sent) {
    if (!hasKey(document)) continue
    const stored = await records.find(document)
    const isDone = json['@s.deleted'] ? !stored : stored && holdsChanges(stored, json['@s.inserted'], json)
    if (!isDone) return null
    found.set(document, stored)
  }
  return found
}

/** A new document may have been completed by the cloud: that it is there is enough. */
function holdsChanges(stored: Document, isNew: unknown, sent: DocumentJson): boolean {
  if (isNew) return true
  const record = stored.intoJSON(OWN)
  const changed = Object.keys(sent).filter((key) => key.startsWith(ORIGINAL))
  return changed.every((key) => {
    const name = key.slice(ORIGINAL.length)
    return record[name] === sent[name]
  })
}
