// The copied documents in the phone's database, within one transaction. What their user has changed stays on top of what
// the cloud sends, until the cloud has it.

import { isNull } from '../../../../common/values'
import type { Database } from '../../../database/database'
import { loadByDNA, parseDNA } from '../../../documents/dna'
import type { Document } from '../../../documents/document'
import type { DocumentSchema } from '../../../documents/documentSchema'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { lendStore } from '../../../documents/lentStores'
import type { Session } from '../../../session/session'
import { isSame, namesIn, readOwn } from '../ownJson'
import type { Entry } from './outbox'
import { hasSaveHook } from './receivedHooks'
import type { ReceivedHooks } from './receivedHooks'
import { StaleCopies } from './staleCopies'

/**
 * What the user has changed, and the cloud doesn't know yet. `names`: only changes of these documents. It is asked when
 * somebody needs it, because changes may hold pictures.
 */
export type WaitingChanges = (names?: readonly string[]) => Promise<readonly Entry[]>

export interface CopiesUnderWay {
  readonly hooks?: ReceivedHooks
  /**
   * The classes that are being loaded as a whole; `isAnew`: while old copies of them are still there. Their hooks run for
   * later changes only.
   */
  readonly toLoad?: readonly { readonly class: string; readonly isAnew?: boolean }[]
  /** The names of the documents that only the phone has. */
  readonly unshared?: Set<string>
}

export class CopiedRows {
  /**
   * The changes that lie on top of what the cloud has sent here. For each, what others had written into the same
   * properties, by document.
   */
  readonly meanwhile = new Map<Entry, Record<string, DocumentJson>>()
  /**
   * What hooks have made of documents in which others have changed the same since. They run again for that, and nobody loses
   * what he has written.
   */
  readonly outdated = new Set<Entry>()
  private readonly loading: Set<string>
  private readonly marked: ReadonlySet<string>
  private readonly unshared: Set<string>
  private readonly stale: StaleCopies

  constructor(
    private readonly session: Session,
    private readonly store: Database,
    private readonly waiting: WaitingChanges,
    private readonly underWay: CopiesUnderWay = {},
  ) {
    const { toLoad = [], unshared = new Set() } = underWay
    this.unshared = unshared
    this.stale = new StaleCopies(session, store)
    this.loading = new Set(toLoad.map((task) => task.class))
    this.marked = new Set(toLoad.filter(({ isAnew }) => isAnew).map((task) => task.class))
  }

  /** The names of the documents that the user has changed. */
  async changedNames(): Promise<string[]> {
    return (await this.waiting()).flatMap(({ body }) => namesIn(this.session, body.changed))
  }

  /** Takes back what the user has changed, for somebody else. Gives the names of the documents, which have to come again. */
  async hideChanges(): Promise<string[]> {
    for (const { body } of (await this.waiting()).toReversed())
      for (const change of Object.values(body.changed)) await this.takeBack(change)
    return this.changedNames()
  }

  /** Takes away what only the phone has. */
  async takeUnshared(): Promise<Document[]> {
    const own: Document[] = []
    for (const dna of this.unshared) {
      this.unshared.delete(dna)
      const stored = await this.find(await loadByDNA(this.session, dna, { skipLoad: true }))
      if (!stored) continue
      await this.delete(dna)
      stored.intProps.inserted = true
      own.push(stored)
    }
    return own
  }

  /** Puts it back. */
  async putUnshared(own: Readonly<Record<string, DocumentJson>>): Promise<void> {
    for (const [dna, json] of Object.entries(own)) {
      await this.apply(json)
      this.unshared.add(dna)
    }
  }

  /**
   * Shows again what the user has inserted and deleted in these classes. His other changes are put on top of the cloud's
   * documents when those come.
   */
  async showChanges(classNames: readonly string[]): Promise<void> {
    const own = new Set<string>()
    const changes = (await this.waiting()).flatMap(({ body }) => Object.entries(body.changed))
    for (const [dna, change] of changes) {
      if (!classNames.includes(parseDNA(dna).className)) continue
      if (change['@s.inserted'] === true && isComplete(readOwn(this.session, change))) own.add(dna)
      if (change['@s.deleted'] === true) await this.delete(dna)
      else if (own.has(dna)) await this.apply(change)
    }
  }

  /**
   * Writes the cloud's document. `isOwn`: the phone's own hooks have caused it, and don't run for it. `ofHooks`: names of
   * documents that only hooks of phones have changed.
   */
  async put(
    json: unknown,
    { isOwn = false, ofHooks = [] }: { isOwn?: boolean; ofHooks?: readonly string[] } = {},
  ): Promise<void> {
    const document = readOwn(this.session, json)
    this.unshared.delete(document.getDNA())
    const changes = await this.changesOf(document.getDNA())
    if (changes.some(([, change]) => change['@s.deleted'] === true)) return
    const known = new Set<string>()
    for (const [entry, change] of changes) this.putOnTop(document, entry, change, known)
    const { schema, values } = document
    const isTold = this.session.sync?.DO.notifyDocUpdates === true
    const isHeard = !isOwn && this.hasListener(document)
    const stored = schema.apart.size > 0 || isTold || isHeard ? await this.find(document) : undefined
    // What only the phone has of it stays.
    if (stored) for (const name of schema.apart) document.assignValue(name, stored.getColumn(name), false)
    // The cloud leaves out what is null, and what is secret.
    for (const property of schema.properties)
      if (property.isMaster() && values[property.name] === undefined)
        document.assignValue(property.name, property.nullable ? null : '', false)
    // It gets no defaults, as a new one would.
    document.intProps.inserted = true
    document.deleted = false
    await this.write(document)
    if (this.marked.has(schema.className)) await this.stale.unmark(document)
    if (!isTold && !isHeard) return
    markChanges(document, stored)
    if (isTold) this.tell(document)
    if (isHeard && document.isModified(0))
      await this.underWay.hooks!.note(this.store, document, ofHooks.includes(document.getDNA()))
  }

  /** The document as it is stored here. */
  private async find(document: Document): Promise<Document | undefined> {
    const stored = await loadByDNA(this.session, document.getDNA(), { skipLoad: true })
    const options = { childLevel: 0, reload: true, remote: false, dataStore: this.store }
    return (await stored.load(options)) ? stored : undefined
  }

  /** Whoever shows the document takes its new values, as soon as they are stored. */
  private tell(document: Document): void {
    if (document.isModified(0)) this.store.afterCommit(() => document.notifyDocUpdate({ topics: '*' }))
  }

  /** Whether save hooks run for what others have changed in the document. */
  private hasListener(document: Document): boolean {
    const { hooks } = this.underWay
    return hooks !== undefined && hasSaveHook(document.class) && !this.loading.has(document.schema.className)
  }

  /** Writes what the user has changed. */
  async apply(change: DocumentJson): Promise<void> {
    await this.write(readOwn(this.session, change))
  }

  /** Takes out of a hook's change what the phone's user has written since the hook began. */
  async keepOwn(document: Document): Promise<void> {
    const dna = document.getDNA()
    const stored = await this.find(document)
    const own = (await this.waiting([dna])).flatMap<DocumentJson>(({ body }) =>
      body.isOfHook ? [] : (body.changed[dna] ?? []),
    )
    for (const [name, before] of document.originalValues ?? []) {
      const isOwn = own.some((change) => change['@s.inserted'] === true || `@o.${name}` in change)
      if (stored && (!isOwn || isSame(stored.getColumn(name), before))) continue
      document.assignValue(name, before, false)
      document.setOriginalValue(name, before)
    }
  }

  /** The document becomes what it was before the change. */
  async takeBack(change: DocumentJson): Promise<void> {
    const [, former] = namesIn(this.session, { [readOwn(this.session, change).getDNA()]: change })
    // The cloud may have sent it once more under the key that it had.
    if (former !== undefined) await this.delete(former)
    await this.apply(reversed(change))
  }

  /** The cloud has no such document for this user. */
  async remove(dna: string): Promise<void> {
    if (this.unshared.has(dna)) return
    if ((await this.changesOf(dna)).some(([, change]) => change['@s.inserted'] === true)) return
    const named = await loadByDNA(this.session, dna, { skipLoad: true })
    const stored = this.hasListener(named) ? await this.find(named) : undefined
    const document = await this.delete(dna)
    if (this.session.sync?.DO.notifyDocUpdates) this.tell(document)
    if (!stored) return
    stored.deleted = true
    await this.underWay.hooks!.note(this.store, stored)
  }

  private async delete(dna: string): Promise<Document> {
    const document = await loadByDNA(this.session, dna, { skipLoad: true })
    document.deleted = true
    await this.write(document)
    return document
  }

  /** Removes all copies of the class. What only the phone has couldn't come again. */
  async clear(schema: DocumentSchema): Promise<void> {
    await this.mark(schema)
    await this.stale.sweep(schema)
    await this.underWay.hooks?.forget(this.store, schema)
    this.loading.add(schema.className)
  }

  /** All copies of the class have to come again. What only the phone has can't. */
  async mark(schema: DocumentSchema): Promise<void> {
    await this.stale.mark(schema)
    for (const dna of this.unshared)
      if (parseDNA(dna).className === schema.className)
        await this.stale.unmark(await loadByDNA(this.session, dna, { skipLoad: true }))
  }

  /** All of them have come that the cloud still has. */
  sweep(schema: DocumentSchema): Promise<void> {
    return this.stale.sweep(schema)
  }

  private putOnTop(document: Document, entry: Entry, json: DocumentJson, known: Set<string>): void {
    const change = readOwn(this.session, json)
    const names = [...(change.originalValues?.keys() ?? [])]
    const found: DocumentJson = {}
    for (const name of names) {
      const [now, before, own] = [
        document.getColumn(name),
        change.getOriginalValue(name),
        change.getColumn(name),
      ]
      // A later change of the same property begins with what the first one has left.
      if (!known.has(name) && !isSame(now, before) && !isSame(now, own)) found[name] = now ?? null
    }
    const isConflict = Object.keys(found).length > 0
    if (isConflict && entry.body.isOfHook) {
      this.outdated.add(entry)
      return
    }
    for (const name of names) {
      known.add(name)
      document.assignValue(name, change.getColumn(name), false)
    }
    if (isConflict) this.meanwhile.get(entry)![document.getDNA()] = found
  }

  /** What the user has changed in the document, and the cloud doesn't know yet. */
  private async changesOf(dna: string): Promise<(readonly [Entry, DocumentJson])[]> {
    const found = (await this.waiting([dna])).map((entry) => [entry, entry.body.changed[dna]!] as const)
    for (const [entry] of found)
      if (!this.meanwhile.has(entry)) this.meanwhile.set(entry, { ...entry.body.meanwhile })
    return found
  }

  private async write(document: Document): Promise<void> {
    // A new document takes the place of one that is there already.
    if (document.inserted) document.loaded = true
    await lendStore(document, this.store, () => document.savePhisically())
    document.deleteFromCache()
  }
}

/** A newer version of the app may require more than the one that has written the document. What becomes of it the cloud says. */
function isComplete(document: Document): boolean {
  return document.schema.properties.every(
    (property) =>
      property.nullable ||
      !property.isMaster() ||
      !isNull(document.getColumn(property.name) ?? property.default),
  )
}

/** The document counts as changed from what was stored before, or as new. */
function markChanges(document: Document, before: Document | undefined): void {
  document.intProps.inserted = before === undefined
  for (const { name } of document.schema.properties)
    if (before && !isSame(before.getColumn(name), document.getColumn(name)))
      document.setOriginalValue(name, before.getColumn(name))
}

/** The change that takes this one back. */
function reversed(change: DocumentJson): DocumentJson {
  const { '@s.inserted': inserted, '@s.deleted': deleted } = change
  const values = Object.entries(change).map(([key, value]) => {
    const other = key.startsWith('@o.') ? key.slice(3) : `@o.${key}`
    return [key, other in change ? change[other] : value]
  })
  return { ...Object.fromEntries(values), '@s.inserted': deleted === true, '@s.deleted': inserted === true }
}
