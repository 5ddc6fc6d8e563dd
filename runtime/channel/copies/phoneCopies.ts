// The phone's half of copies: what apps, and the documents that they load and save, ask of them. `copyStore.ts` has what is
// stored on the phone, `copyOwner.ts` tells whose that is, and `copyExchanges.ts` keeps it in step with the cloud.
// `model.test.ts` shows why each rule is needed.

import { generateUID24 } from '../../../common/ids'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { openDataStore } from '../messages/storedMessages'
import { fitting } from '../phone/messageLength'
import type { SyncDO } from '../syncDO'
import { CopyExchanges } from './copyExchanges'
import { CONFLICT } from './copyKeeper'
import type { Package } from './copyKeeper'
import { CopyLog } from './copyLog'
import { CopyOwner, isOnline } from './copyOwner'
import { CopyStore, NOTHING } from './copyStore'
import { compareData } from './dataComparison'
import type { ComparisonOptions } from './dataComparison'
import { concernsCloud } from './outbox'
import { changeOf, readOwn } from './ownJson'
import { ReceivedHooks } from './receivedHooks'
import { SentChanges } from './sentChanges'
import type { Answer } from './sentChanges'
import { namesOf, shareOut } from './unshared'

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
  private readonly owner: CopyOwner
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
    this.owner = new CopyOwner(this.store)
    this.changes = new SentChanges(this.store, this.log)
    this.exchanges = new CopyExchanges(this.store, this.owner, this.changes, this.log, () =>
      this.onChange?.(),
    )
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
    // A browser that keeps nothing has no copies.
    if (!isOnline(this.plugin)) this.plugin.sync.run(() => this.owner.progress().catch(() => NOTHING))
  }

  /**
   * Whether documents of the class are read here, or these of them changed. Otherwise they are on the cloud alone. `isOwn`: the
   * app doesn't share all that is saved with them.
   */
  async keeps(name: string, changed: readonly Document[] = [], isOwn = false): Promise<boolean> {
    this.hooks.begin()
    const outer = this.openTransaction()
    const progress = await this.owner.progress(outer).catch(() => NOTHING)
    const { scopes, writable, toLoad, user } = progress
    if (this.store.isFull && isOnline(this.plugin) && !isOwn) return this.isAnyWaiting(user, changed, outer)
    const owner = await this.owner.of(progress)
    const isHere = owner === 'user' || (owner !== 'otherTab' && !isOnline(this.plugin) && name in scopes)
    if (!isHere) {
      // The cloud has to say first what he may have.
      if (owner !== 'otherTab') this.hear()
      return false
    }
    if (!(name in scopes)) return false
    if (changed.some(concernsCloud) && !writable.includes(name)) {
      // Otherwise he would wait for a network, and be refused then.
      if (!isOnline(this.plugin) || isOwn) throw new StatusError(`No right to change ${name}`, FORBIDDEN)
      return false
    }
    const isComplete = !toLoad.some((task) => task.class === name)
    return isComplete || isOwn || !isOnline(this.plugin) || this.isAnyWaiting(user, changed, outer)
  }

  /** Waits until the cloud has said what the user may have here, if that doesn't take too long. */
  async arrive(): Promise<void> {
    const progress = await this.owner.progress(this.openTransaction()).catch(() => NOTHING)
    if (isOnline(this.plugin) && (await this.owner.of(progress)) !== 'user') await this.catchUp()
  }

  /** What the phone says now of its user. */
  claim(): Promise<string> {
    return this.owner.claim()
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
        const { progress, outbox } = step
        if ((await this.claim()) !== claim) return false
        const { sent, isNew } = await shareOut(step, trees)
        // Without a network, somebody of whom the cloud doesn't know yet may keep something here.
        if ((await this.owner.of(progress)) !== 'user' && (sent.length > 0 || progress.claim !== ''))
          return false
        if (sent.length > 0) {
          // The cloud hears of it only after that transaction.
          if (!outer && isOnline(this.plugin)) answer = this.changes.answerTo(uid, this.patience)
          await outbox.add(progress.user, uid, sent, isList, { isNew })
        }
        const rows = step.rowsOf()
        for (const document of trees.flat()) await rows.apply(changeOf(document))
        await step.keepUnshared()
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
    await this.store.transaction(async (step) => {
      const { sent, isNew } = await shareOut(step, [[document]])
      if (sent.length > 0) await step.outbox.add(step.progress.user, generateUID24(), sent, false, { isNew })
      await step.keepUnshared()
    }, store)
    store.afterCommit(() => this.start())
  }

  async state(): Promise<CopyState> {
    const progress = await this.owner.progress()
    const owner = await this.owner.of(progress)
    const isKnown = owner === 'user' || (owner === 'nobody' && !isOnline(this.plugin))
    const waiting = isKnown
      ? await this.store.transaction(({ outbox }) => outbox.waitingNames(progress.user))
      : []
    const isComplete = isKnown && progress.position > 0 && progress.toLoad.length === 0
    return { waiting: waiting.length, isComplete }
  }

  /** What the user hasn't heard yet. */
  async notices(): Promise<Notice[]> {
    const entries = await this.store.transaction(async ({ progress, outbox }) =>
      (await this.owner.of(progress)) === 'user' ? outbox.settled(progress.user) : [],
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
    const { user } = await this.owner.progress().catch(() => NOTHING)
    if (await this.isAnyWaiting(user, documents, undefined)) await this.exchange()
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
    return this.store.transaction(({ progress: { user }, outbox }) => outbox.minimize(user))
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
    await this.store.transaction(async (step) => step.advance({ toLoad: await step.loadAnew(names) }))
    await this.exchange()
  }

  /** Stores what a hook has made of a document that has come, and tells the cloud. */
  private async keepOfHook(document: Document): Promise<void> {
    await this.store.write(async (step) => {
      const { progress, outbox } = step
      const rows = step.rowsOf()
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

  /** What waits here would go over a later change that passes it. Of what only the phone has, the cloud knows nothing. */
  private async isAnyWaiting(
    user: string,
    documents: readonly Document[],
    outer: Database | undefined,
  ): Promise<boolean> {
    if (documents.length === 0) return false
    const names = new Set(documents.flatMap(namesOf))
    return this.store.transaction(async ({ outbox, unshared }) => {
      const waiting = (await outbox.waitingNames(user)).flat()
      return [...unshared, ...waiting].some((dna) => names.has(dna))
    }, outer)
  }
}
