// Copies of the cloud's documents on a phone, with which its user goes on working without a network. What he changes
// waits in an outbox. Copies, outbox and position are in one database, and each step is one transaction, so that the
// phone can be switched off at any moment. `model.test.ts` shows why each rule is needed.

import { generateUID24 } from '../../../common/ids'
import { isNull, isRecord } from '../../../common/values'
import type { Database } from '../../database/database'
import { dataMapLists } from '../../values/runtime'
import { Collection } from '../../documents/collection'
import { loadByDNA } from '../../documents/dna'
import { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import { lendStore } from '../../documents/lentStores'
import { StatusError } from '../../errors/statusError'
import {
  BOOKKEEPING_ROW,
  deleteStoredMessage,
  getLastSynchronization,
  loadMessages,
  storeMessage,
  updateStoredMessage,
} from '../messages/storedMessages'
import type { SyncDO } from '../syncDO'
import type { SyncMessage } from '../types'
import type { Changes } from './copyKeeper'

const PACKAGE = 100
/** The copies aren't complete yet. */
const NO_POSITION = 0
const YEAR = 365 * 86_400
const TOO_MANY = 429
const SENT = { skipStatus: false, skipType: false, skipOriginals: false, skipNulls: false, childLevel: 0 }

/** A change that waits for the cloud, or one that the cloud has refused and that its user hasn't heard of yet. */
interface Entry {
  readonly dna: string
  readonly doc: Record<string, unknown>
  readonly refused?: string
}

interface Position {
  readonly id: number
  readonly user: string
}

export class PhoneCopies {
  private running: Promise<void> | undefined

  /** `user`: who is signed in. Nobody gets the copies or sends the changes of somebody else. */
  constructor(
    private readonly plugin: SyncDO,
    private readonly classes: readonly DocumentClass[],
    private readonly user: () => string,
  ) {}

  private get store(): Database {
    const { dataStore } = this.plugin
    if (!dataStore) throw new Error('The phone has no database for copies')
    return dataStore
  }

  /** Stores the document on the phone, and notes that the cloud must hear of it. False when it isn't valid. */
  async save(document: Document): Promise<boolean> {
    const { plugin, store } = this
    const body: Entry = { dna: document.getDNA(), doc: document.intoJSON(SENT) }
    try {
      await store.transaction(async () => {
        if (!(await document.save({ remote: false, dataStore: store, childLevel: 0 }))) throw new NotValid()
        const message = { class: plugin.id, ttl: YEAR, uid: generateUID24(), sender: this.user(), body }
        await storeMessage(plugin.sync, { ...message, dataStore: store })
      })
      return true
    } catch (error) {
      if (error instanceof NotValid) return false
      throw error
    }
  }

  /** Sends what waits, and then gets what has changed. One exchange runs at a time. */
  exchange(): Promise<void> {
    this.running ??= this.run().finally(() => (this.running = undefined))
    return this.running
  }

  /** What the cloud has refused, until its user was told. */
  async refusals(): Promise<{ uid: string; text: string; doc: Entry['doc'] }[]> {
    const own = await this.entries()
    return own.flatMap(({ uid, body }) => {
      const { refused, doc } = body as Entry
      return refused === undefined ? [] : [{ uid: uid!, text: refused, doc }]
    })
  }

  wasTold(uid: string): Promise<void> {
    return deleteStoredMessage(this.plugin.sync, { uid, class: this.plugin.id })
  }

  private async run(): Promise<void> {
    await this.forgetOthers()
    for (;;) {
      const [next] = await this.waiting()
      if (!next) break
      await this.send(next)
    }
    for (let hasMore = true; hasMore;) {
      const from = await this.position()
      const news = (await this.plugin.sendCommand({ id: 'changes', from })) as Changes
      if (news.isLost || from === undefined) {
        await this.loadAll(news.position)
        continue
      }
      await this.store.transaction(async () => {
        for (const dna of news.gone) await this.remove(dna)
        for (const json of news.documents) await this.put(json)
        await this.setPosition(news.position)
      })
      ;({ hasMore } = news)
    }
  }

  /** Removes the copies of whoever used the phone before. What he has changed waits until he comes back. */
  private async forgetOthers(): Promise<void> {
    const known = await this.bookkeeping()
    if (!known || known.user === this.user()) return
    const { store } = this
    await store.transaction(async () => {
      for (const { schema } of this.classes)
        await store.executeSQL(`delete from ${store.quote(schema.dmCode!)}`, false)
      await this.setPosition(NO_POSITION)
    })
  }

  private async send(entry: SyncMessage): Promise<void> {
    const { plugin, store } = this
    const { sync } = plugin
    const { id, uid } = entry
    const { dna, doc } = entry.body as Entry
    let answer: unknown
    let refused = ''
    try {
      answer = await plugin.sendCommand({ id: 'remoteSave', opts: { childLevel: 0 }, doc, key: uid })
      if (isNull(answer)) {
        // An earlier copy was refused, and the answer with the reason is lost. A new request will tell the reason.
        await updateStoredMessage(sync, { class: plugin.id, id, uid: generateUID24() })
        return
      }
      refused = Document.fromJSON(sync.app, answer, { source: 'own' }).getDocErrors()
    } catch (error) {
      // A cloud that can't answer now has refused nothing.
      if (!(error instanceof StatusError) || error.status >= 500 || error.status === TOO_MANY) throw error
      refused = error.message
    }
    const now = refused ? await this.loadFromCloud(dna) : answer
    await store.transaction(async () => {
      if (refused) await updateStoredMessage(sync, { class: plugin.id, id, body: { dna, doc, refused } })
      else await deleteStoredMessage(sync, { class: plugin.id, uid })
      if (now) await this.put(now)
      else await this.remove(dna)
    })
  }

  private async loadFromCloud(dna: string): Promise<unknown> {
    const document = await loadByDNA(this.plugin.sync.app, dna, { skipLoad: true })
    const isThere = await document.load({ childLevel: 0, reload: true, remote: true })
    return isThere ? document.intoJSON(SENT) : undefined
  }

  /** Only at the end the phone has a position. Until then the next exchange begins anew. */
  private async loadAll(position: number): Promise<void> {
    const { app } = this.plugin.sync
    // From now on the copies belong to this user, also when the load is broken off.
    await this.setPosition(NO_POSITION)
    for (const content of this.classes) {
      const there = new Set<string>()
      const documents = new Collection(app, content)
      documents.remote = true
      documents.dataPagingMode = dataMapLists.dataPagingModes.keyset
      documents.dataPageSize = PACKAGE
      documents.orderBy = content.schema.keys.map(({ name }) => name)
      await documents.load()
      for (let start = 0; start < documents.length; await documents.loadNextPage()) {
        const page = documents.rows.slice(start).filter((document) => document !== undefined)
        start = documents.length
        await this.store.transaction(async () => {
          for (const document of page) {
            there.add(document.getDNA())
            await this.put(document.intoJSON(SENT))
          }
        })
      }
      const copies = new Collection(app, content)
      copies.remote = false
      await copies.load()
      await this.store.transaction(async () => {
        for (const copy of copies) if (!there.has(copy.getDNA())) await this.remove(copy.getDNA())
      })
    }
    await this.setPosition(position)
  }

  /** Writes the cloud's document. What still waits in the outbox stays on top of it. */
  private async put(json: unknown): Promise<void> {
    const { app } = this.plugin.sync
    const dna = Document.fromJSON(app, json, { source: 'own' }).getDNA()
    const merged = { ...(json as Entry['doc']) }
    for (const { body } of await this.waiting()) {
      const { dna: changed, doc } = body as Entry
      if (changed !== dna) continue
      if (doc['@s.deleted'] === true) return
      for (const key of Object.keys(doc)) if (key.startsWith('@o.')) merged[key.slice(3)] = doc[key.slice(3)]
    }
    const document = Document.fromJSON(app, merged, { source: 'own' })
    // A loaded document that counts as new takes the place of the stored one.
    document.loaded = true
    document.deleted = false
    document.inserted = true
    await lendStore(document, this.store, () => document.savePhisically())
  }

  private async remove(dna: string): Promise<void> {
    const isWaiting = (await this.waiting()).some(({ body }) => (body as Entry).dna === dna)
    if (isWaiting) return
    const document = await loadByDNA(this.plugin.sync.app, dna, { skipLoad: true })
    document.deleted = true
    await lendStore(document, this.store, () => document.savePhisically())
  }

  private async waiting(): Promise<SyncMessage[]> {
    return (await this.entries()).filter(({ body }) => (body as Entry).refused === undefined)
  }

  private async entries(): Promise<SyncMessage[]> {
    const { sync, id } = this.plugin
    const all = await loadMessages(sync, id, { fromId: BOOKKEEPING_ROW + 1 })
    return all.filter(({ sender }) => sender === this.user())
  }

  private async position(): Promise<number | undefined> {
    return (await this.bookkeeping())?.id || undefined
  }

  private async bookkeeping(): Promise<Position | undefined> {
    const { id } = await getLastSynchronization(this.plugin.sync, this.plugin.id)
    return isRecord(id) ? (id as unknown as Position) : undefined
  }

  private async setPosition(id: number): Promise<void> {
    const body: Position = { id, user: this.user() }
    const { sync, id: handler } = this.plugin
    await updateStoredMessage(sync, { class: handler, id: BOOKKEEPING_ROW, ts: new Date(), body })
  }
}

class NotValid extends Error {}
