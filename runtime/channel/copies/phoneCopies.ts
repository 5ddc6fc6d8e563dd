// The phone's half of copies: what apps, and the documents that they load and save, ask of them. The page `README.md` has the
// cases. `phone/copyStore.ts` has what is stored, and `phone/copyExchanges.ts` keeps it in step with the cloud.

import { generateUID24 } from '../../../common/ids'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import { Collection } from '../../documents/collection'
import { hasKeys } from '../../documents/dna'
import type { Document } from '../../documents/document'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { openDataStore } from '../messages/storedMessages'
import { fitting } from '../phone/messageLength'
import type { SyncDO } from '../syncDO'
import { CONFLICT } from './copyKeeper'
import type { Package } from './copyKeeper'
import { changeOf, readOwn } from './ownJson'
import { CopyExchanges } from './phone/copyExchanges'
import { CopyLog } from './phone/copyLog'
import { claimOf, isOnline } from './phone/copyOwner'
import { findPlace, isAnyWaiting } from './phone/copyPlace'
import type { Place } from './phone/copyPlace'
import { CopyStore } from './phone/copyStore'
import type { Step } from './phone/copyStore'
import { compareData } from './phone/dataComparison'
import type { ComparisonOptions } from './phone/dataComparison'
import { concernsCloud } from './phone/outbox'
import { minimizeChanges } from './phone/minimizedChanges'
import { ReceivedHooks } from './phone/receivedHooks'
import { SentChanges } from './phone/sentChanges'
import type { Answer } from './phone/sentChanges'
import { isUnshared, shareOut } from './phone/unshared'

/** What a user still has to hear of one of his changes. */
export interface Notice {
  readonly uid: string
  /** As he has changed them. What was refused can be saved again, say when a fault of the cloud has been mended. */
  readonly documents: readonly Document[]
  /** Why the cloud has refused the change. Without it, the change is stored. */
  readonly refused?: string | undefined
  /** What others have written into the same properties meanwhile, by the names of document and property. */
  readonly meanwhile: Readonly<Record<string, Readonly<Record<string, unknown>>>>
}

export interface CopyState {
  /** Changes that the cloud doesn't have yet. */
  readonly waiting: number
  /** Whether all copies are there. */
  readonly isComplete: boolean
}

export class PhoneCopies {
  /** Milliseconds that somebody who saves waits for the cloud. After that he hears later if it refuses. */
  patience = 4000
  /** The copies have changed, or something has become of a change. */
  onChange?(): unknown
  private readonly session: Session
  private readonly log: CopyLog
  private readonly hooks: ReceivedHooks
  private readonly store: CopyStore
  private readonly changes: SentChanges
  private readonly exchanges: CopyExchanges

  /** `model`: the name of the database in which they are. */
  constructor(
    private readonly plugin: SyncDO,
    model: string,
  ) {
    this.session = plugin.sync.app
    this.log = new CopyLog(plugin)
    this.hooks = new ReceivedHooks(
      this.session,
      () => openDataStore(this.session, model)!.apart(),
      (document) => this.keepOfHook(document),
    )
    this.store = new CopyStore(plugin, model, this.hooks)
    this.changes = new SentChanges(this.store, this.log)
    this.exchanges = new CopyExchanges(this.store, this.changes, this.log, () => this.onChange?.())
  }

  /** Gets what has changed, and sends what waits. */
  exchange(): Promise<void> {
    return this.exchanges.make()
  }

  /** Starts an exchange that nobody waits for. */
  start(): void {
    this.exchanges.start()
  }

  /** There is a connection again, the cloud has news, or somebody else has signed in. */
  hear(isOwn = false): void {
    this.exchanges.hear(isOwn)
    // Whoever has just signed out leaves nothing. A browser that keeps nothing has no copies.
    if (!isOnline(this.plugin))
      this.plugin.sync.run(() => this.store.transaction(async () => undefined).catch(() => undefined))
  }

  /** Whether documents of the class are read here. Otherwise they are on the cloud alone. */
  keeps(className: string): Promise<boolean> {
    return this.isHere([className])
  }

  /**
   * Whether these documents are saved here. Otherwise they are on the cloud alone. Fails when they can't be here, and the app
   * doesn't share all of them: the cloud would get them.
   */
  async takes(documents: readonly Document[]): Promise<boolean> {
    const hasUnshared = documents.some(isUnshared)
    if (hasUnshared) await this.arrive()
    const names = new Set(documents.map(({ schema }) => schema.className))
    const isHere = this.canStore(documents) && (await this.isHere([...names], documents))
    if (hasUnshared && !isHere)
      throw new StatusError('The phone doesn’t keep the documents of this user now', CONFLICT)
    return isHere
  }

  /** Waits until the cloud has said what the user may have here, if that doesn't take too long. */
  async arrive(): Promise<void> {
    if (isOnline(this.plugin) && (await this.find(async ({ owner }) => owner, 'unknown')) === 'unknown')
      await this.catchUp()
  }

  /** What the phone says now of its user. */
  claim(): Promise<string> {
    return claimOf(this.plugin)
  }

  /**
   * Stores the changes here. Gives the cloud's answer, or nothing when there is none soon: the changes then leave later.
   * `trees`: each document with those below it, if they are saved with it. `claim`: whose they were when that began.
   */
  async save(
    trees: readonly (readonly Document[])[],
    isList: boolean,
    claim: string,
  ): Promise<Answer | undefined> {
    // Otherwise he would hear only when he has a network that it can't leave.
    fitting(this.plugin.sync.ports, trees.flat().filter(concernsCloud).map(changeOf))
    const uid = generateUID24()
    const outer = this.openTransaction()
    let answer: Promise<Answer | undefined> | undefined
    const isStored = await this.store
      .write(async (step) => {
        const { owner, progress, outbox, rows } = step
        // Without a network, somebody of whom the cloud doesn't know yet may keep something here.
        const isHis = owner === 'user' || (progress.claim === '' && !trees.flat().some(concernsCloud))
        if (!isHis || (await this.claim()) !== claim) return false
        const { sent, isNew } = await shareOut(step, trees)
        if (sent.length > 0) {
          // The cloud hears of it only after that transaction.
          if (!outer && isOnline(this.plugin)) answer = this.changes.answerTo(uid, this.patience)
          await outbox.add(progress.user, uid, sent, isList, { isNew })
        }
        for (const document of trees.flat()) await rows.apply(changeOf(document))
        return true
      }, outer)
      .catch(async (error: unknown) => {
        // The database may have stored it, and have failed only then.
        if (outer || !(await this.store.transaction(({ outbox }) => outbox.has(uid)))) throw error
        return true
      })
    // It would become a change of his.
    if (!isStored) throw new StatusError('Somebody else has signed in meanwhile', CONFLICT)
    this.start()
    return answer
  }

  /** Notes a change that is being stored here, in its transaction. */
  async note(document: Document): Promise<void> {
    const store = document.dataStore!
    await this.store.join(store, async (step) => {
      const { sent, isNew } = await shareOut(step, [[document]])
      if (sent.length > 0) await step.outbox.add(step.progress.user, generateUID24(), sent, false, { isNew })
    })
    store.afterCommit(() => this.start())
  }

  state(): Promise<CopyState> {
    return this.store.transaction(async ({ owner, progress, outbox }) => {
      const isKnown = owner === 'user' || owner === 'everybody'
      const waiting = isKnown ? await outbox.waitingNames(progress.user) : []
      const isComplete = isKnown && progress.position > 0 && progress.toLoad.length === 0
      return { waiting: waiting.length, isComplete }
    })
  }

  /** What the user hasn't heard yet. */
  async notices(): Promise<Notice[]> {
    const entries = await this.store.transaction(async ({ owner, progress, outbox }) =>
      owner === 'user' ? outbox.settled(progress.user) : [],
    )
    return entries.map(({ uid, body: { changed, refused, meanwhile = {} } }) => ({
      uid,
      refused,
      meanwhile,
      documents: Object.entries(changed)
        .flatMap(([dna, json]) => (this.store.isCopied(dna) ? readOwn(this.session, json) : []))
        .filter((document) => document.isModified(0)),
    }))
  }

  /** Sends what waits of these documents, which would go over a later change that passes it. */
  async sendWaiting(documents: readonly Document[]): Promise<void> {
    // What belongs to an open transaction can't leave before its end.
    if (this.openTransaction()) return
    if (await this.find((step) => isAnyWaiting(step, documents), false)) await this.exchange()
  }

  /** Gets what has just changed on the cloud, if that doesn't take too long. */
  async catchUp(): Promise<void> {
    // The copies can only be written after that transaction.
    if (this.openTransaction()) return
    const { clock } = this.plugin.sync.ports
    await within(
      this.patience,
      this.exchange().catch(() => undefined),
      undefined,
      clock,
    )
  }

  wasTold(uid: string): Promise<void> {
    return this.store.transaction(({ outbox }) => outbox.remove({ uid }))
  }

  /**
   * Makes one change of several that follow each other in the same document, so that less has to leave. Gives how many have
   * gone of each class.
   */
  minimizeVariations(): Promise<Record<string, number>> {
    return this.store.transaction(({ progress: { user }, outbox }) => minimizeChanges(outbox, user))
  }

  /**
   * What the phone would have to insert, update and delete to have what the cloud has. For those who look for an error: an
   * exchange does all that by itself.
   */
  async compareData(className: string): Promise<Collection> {
    const { session, plugin } = this
    const contentClass = this.store.classes.get(className)!
    const options: ComparisonOptions = { class: contentClass }
    let next: string | undefined = new contentClass(session).getDNA()
    while (next !== undefined) {
      const { documents, last }: Package = await this.exchanges.ask({ id: 'resyncClass', dna: next })
      const received = new Collection(session, contentClass)
      for (const json of documents) received.add(readOwn(this.session, json))
      received.partial = last !== undefined
      await compareData(session, received, plugin.sync.maxMessages, options)
      next = last
    }
    return options.dataDiff!
  }

  /** Loads all copies of the class anew, or of all classes. Those that are there stay until then. */
  async reload(className?: string): Promise<void> {
    const names = className === undefined ? [...this.store.classes.keys()] : [className]
    this.log.isManual = true
    await this.store.transaction((step) => step.loadAnew(names))
    await this.exchange()
  }

  /** Stores what a hook has made of a document that has come, and tells the cloud. */
  private async keepOfHook(document: Document): Promise<void> {
    await this.store.write(async (step) => {
      const { progress, outbox, rows } = step
      await rows.keepOwn(document)
      if (concernsCloud(document))
        await outbox.add(progress.user, generateUID24(), [document], false, { isOfHook: true })
      await rows.apply(changeOf(document))
    })
    this.start()
  }

  /**
   * The session's database while a transaction of the app is open. What is loaded and saved then has to be part of that one,
   * which nobody else can outwait.
   */
  private openTransaction(): Database | undefined {
    const [first] = this.store.classes.values()
    const database = first && new first(this.session).dataStore
    return database?.isInTransaction() ? database : undefined
  }

  private async isHere(names: readonly string[], changed?: readonly Document[]): Promise<boolean> {
    this.hooks.begin()
    const place = await this.find<Place>((step) => findPlace(step, names, changed), 'undecided')
    if (place === 'undecided') this.hear()
    if (typeof place === 'object') throw new StatusError(`No right to change ${place.forbidden}`, FORBIDDEN)
    return place === 'phone'
  }

  /**
   * Keys that the cloud counts aren't known here, documents with the same key can't be told apart, and those of two databases
   * can't be stored together.
   */
  private canStore(documents: readonly Document[]): boolean {
    const names = new Set(documents.map((document) => document.getDNA()))
    if (names.size === 0 || names.size < documents.length || !documents.every(hasKeys)) return false
    return documents.every(({ schema }) => schema.datamodel === this.store.model)
  }

  /** What the copies tell now. `otherwise`: in a browser that keeps nothing, and has no copies. */
  private find<T>(look: (step: Step) => Promise<T>, otherwise: T): Promise<T> {
    return this.store.transaction(look, this.openTransaction()).catch(() => otherwise)
  }
}
