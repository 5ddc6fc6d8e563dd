// The phone's half of copies. It exchanges changes with the cloud whenever there is a connection: `copyStore.ts` has what is
// stored on the phone, and `sentChanges.ts` sends what its user has changed. `model.test.ts` shows why each rule is needed.

import type { Timer } from '../../../common/clock'
import { generateUID24 } from '../../../common/ids'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import { toError } from '../../errors/exceptions'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'
import { openDataStore, openMessages } from '../messages/storedMessages'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import type { CopiedRows } from './copiedRows'
import { compareData } from './dataComparison'
import type { ComparisonOptions } from './dataComparison'
import { getDataStoreHash } from './dataStoreHash'
import { CONFLICT } from './copyKeeper'
import type { Changes, Copies, Package, Standing } from './copyKeeper'
import { CopyLog } from './copyLog'
import { CopyStore, NOTHING, readProgress } from './copyStore'
import type { Progress, Step, Task } from './copyStore'
import { concernsCloud, isWaiting, Outbox } from './outbox'
import type { Entry } from './outbox'
import { changeOf, readOwn } from './ownJson'
import { ReceivedHooks } from './receivedHooks'
import { SentChanges } from './sentChanges'
import type { Answer } from './sentChanges'
import { strangerTo } from './signedOut'

/** Documents that are written in one transaction while a class is loaded. Each commit costs more than their way here. */
const WRITTEN_TOGETHER = 1000
const MOST_RENEWED = 100
const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 60_000
/** Milliseconds after which changes that are being stored can be told. Whoever stores them may take long. */
const UNSETTLED_PAUSE = 5000

/** What a user still has to hear of one of his changes. */
export interface Notice {
  readonly uid: string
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
  private readonly store: CopyStore
  private readonly log: CopyLog
  private readonly hooks: ReceivedHooks
  private readonly changes: SentChanges
  private running: Promise<void> | undefined
  private isAsked = false
  /** What this tab said of its user when it last made the copies his. */
  private settled: string | undefined
  /** Whether the cloud may have changes that the phone hasn't asked for. */
  private hasNews = true
  private isSending = false
  /** Whether the cloud has answered changes of the phone since. */
  private hasSent = false
  /** Whether `onChange` has something to hear. */
  private hasChanged = false
  private failures = 0
  /** The phone couldn't store what it should have. Until it can, its copies aren't up to date. */
  private isFull = false
  private retry: Timer | undefined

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
  }

  /** Gets what has changed, and sends what waits. One exchange runs at a time. */
  exchange(): Promise<void> {
    this.hasNews = true
    return this.goOn()
  }

  /** Starts an exchange that nobody waits for. */
  start(): void {
    const { sync } = this.plugin
    if (this.isConnected()) sync.run(() => this.goOn().catch((error: unknown) => this.pause(error)))
  }

  /** There is a connection again, the cloud has news, or somebody else has signed in. */
  hear(isOwn = false): void {
    // After its last change the phone asks by itself.
    if (isOwn && this.isSending) return
    this.hasNews = true
    if (this.isConnected()) this.start()
    // A browser that keeps nothing has no copies.
    else this.plugin.sync.run(() => this.current().catch(() => NOTHING))
  }

  /**
   * Whether documents of the class are read here, or these of them changed. Otherwise they are on the cloud alone.
   */
  async keeps(name: string, changed: readonly Document[] = []): Promise<boolean> {
    this.hooks.begin()
    const outer = this.openTransaction()
    const { claim, scopes, writable, toLoad, user } = await this.current(outer).catch(() => NOTHING)
    if (this.isFull && this.isConnected()) return this.isAnyWaiting(user, changed, outer)
    const now = await this.claim()
    if (claim !== now) {
      if (this.areOfOtherTab({ claim }, now)) return false
      // Somebody else has signed in, and the cloud hasn't said yet what he may have.
      if (this.isConnected()) {
        this.hear()
        return false
      }
    }
    if (!(name in scopes)) return false
    if (changed.some(concernsCloud) && !writable.includes(name)) {
      // Otherwise he would wait for a network, and be refused then.
      if (!this.isConnected()) throw new StatusError(`No right to change ${name}`, FORBIDDEN)
      return false
    }
    const isComplete = !toLoad.some((task) => task.class === name)
    return isComplete || !this.isConnected() || this.isAnyWaiting(user, changed, outer)
  }

  /**
   * Stores the changes here. Gives the cloud's answer, or nothing when there is none soon: the changes then leave later.
   * `trees`: each document with those below it, if they are saved with it.
   */
  async save(trees: readonly (readonly Document[])[], isList = false): Promise<Answer | undefined> {
    const uid = generateUID24()
    const documents = trees.flat()
    const sent = trees.filter((tree) => tree.some(concernsCloud)).flat()
    const outer = this.openTransaction()
    // The cloud hears of it only after that transaction.
    const isAnswered = !outer && this.isConnected() && sent.length > 0
    const answer = isAnswered ? this.changes.answerTo(uid, this.patience) : undefined
    const claim = await this.claim()
    const isStored = await this.write(async (step) => {
      const { progress, outbox } = step
      if (sent.length > 0 && progress.claim !== claim) return false
      const kept = documents.filter((document) => !sent.includes(document)).map(changeOf)
      const { changed } = sent.length > 0 ? await outbox.add(progress.user, uid, sent, isList) : {}
      const rows = await step.rowsOf()
      for (const change of [...kept, ...Object.values(changed ?? {})]) await rows.apply(change)
      return true
    }, outer).catch(async (error: unknown) => {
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
    if (!concernsCloud(document)) return
    const store = document.dataStore!
    const messages = openMessages(this.plugin.sync, this.plugin.id, store)
    const { user } = await readProgress(messages)
    await new Outbox(messages).add(user, generateUID24(), [document], false)
    store.afterCommit(() => this.start())
  }

  async state(): Promise<CopyState> {
    const { claim, user, position, toLoad } = await this.current()
    // Somebody else may have signed in, and the cloud hasn't said yet who he is.
    const isKnown = claim === (await this.claim()) || (claim === '' && !this.isConnected())
    const waiting = isKnown ? await this.store.transaction(({ outbox }) => outbox.waiting(user)) : []
    return { waiting: waiting.length, isComplete: isKnown && position > 0 && toLoad.length === 0 }
  }

  /** What the user hasn't heard yet. */
  async notices(): Promise<Notice[]> {
    const current = await this.claim()
    const entries = await this.store.transaction(async ({ progress: { user, claim }, outbox }) =>
      // Somebody else may have signed in, and the cloud hasn't said yet who he is.
      claim === current
        ? (await outbox.entries()).filter((entry) => entry.user === user && !isWaiting(entry))
        : [],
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
    const { user } = await this.current().catch(() => NOTHING)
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
   * exchange does all that by itself. The keys of the class must have the same order on both sides, as identifiers have.
   */
  async compareData(className: string): Promise<Collection> {
    const { session, plugin } = this
    const contentClass = this.store.classes.get(className)!
    const options: ComparisonOptions = { class: contentClass }
    let next: string | undefined = new contentClass(session).getDNA()
    while (next !== undefined) {
      const { documents, last }: Package = await this.ask({ id: 'resyncClass', dna: next })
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

  private goOn(): Promise<void> {
    this.hooks.begin()
    this.isAsked = true
    this.running ??= this.run()
    return this.running
  }

  private async run(): Promise<void> {
    try {
      // Somebody may ask while the last step finds nothing left to do.
      while (this.isAsked) {
        this.isAsked = false
        while (await this.takeStep());
      }
      this.failures = 0
      this.log.ended()
    } catch (error) {
      this.log.ended(error)
      throw error
    } finally {
      this.running = undefined
      if (this.hasChanged) this.plugin.sync.run(() => this.onChange?.())
      this.hasChanged = false
    }
  }

  /** There is a connection, but the cloud can't answer. */
  private pause(error: unknown): void {
    const { sync } = this.plugin
    sync.warn(`The copies wait: ${toError(error).message}`)
    this.startLater(Math.min(FIRST_PAUSE * 2 ** this.failures++, LONGEST_PAUSE))
  }

  private startLater(pause: number): void {
    const { clock } = this.plugin.sync.ports
    clock.stop(this.retry)
    this.retry = clock.start(pause, () => {
      this.hasNews = true
      this.start()
    })
  }

  /** False when there is nothing left to do. */
  private async takeStep(): Promise<boolean> {
    const before = this.store.step
    const claim = await this.claim()
    // What isn't committed yet must not leave.
    const { progress, entry } = await this.store.transaction(async ({ progress: known, outbox }) => {
      const isNext =
        !this.hasNews && known.claim !== '' && known.toRenew.length === 0 && !this.areOfOtherTab(known, claim)
      const [first] = isNext ? await outbox.waiting(known.user) : []
      if (first && !first.body.isSent) await outbox.update(first, { isSent: true })
      return { progress: known, entry: first }
    })
    // Another tab has taken one, and may have changed the copies.
    if (progress.step !== (before ?? progress.step)) this.hasChanged = true
    this.store.step = progress.step
    if (this.areOfOtherTab(progress, claim)) return false
    // After somebody has signed out without a network, or in another tab, nobody knows whose copies these are.
    if (this.hasNews || progress.claim === '') await this.askForChanges(progress)
    // What others have written meanwhile has to be known before a change goes over it.
    else if (progress.toRenew.length > 0) await this.renew(progress)
    else if (entry) await this.send(entry)
    // The cloud may have made more of the changes than the phone has sent. After a day without a network there are many, so it
    // is asked once for all of them.
    else if (this.hasSent) this.hasNews = true
    else if (progress.toLoad[0]) await this.loadPackage(progress, progress.toLoad[0])
    else return false
    return true
  }

  private async askForChanges(progress: Progress): Promise<void> {
    const [claim, tables] = await Promise.all([
      this.claim(),
      getDataStoreHash(this.session, [...this.store.classes.keys()]),
    ])
    // Whoever tells of news from now on means later ones.
    this.hasNews = false
    this.hasSent = false
    const { log } = this
    log.asked()
    try {
      const news = await this.ask<Changes>({ id: 'changes', from: progress.position })
      // Nobody may read them as his own who has signed in, or out, meanwhile.
      if ((await this.claim()) !== claim) {
        this.hasNews = true
        return
      }
      this.hasNews ||= news.hasMore
      if (news.isUnsettled) this.startLater(UNSETTLED_PAUSE)
      const started = log.now()
      const isTaken = await this.advance(progress, async (step) => {
        const { progress: known } = step
        const standing = await step.takeStanding(news)
        const rows = await step.rowsOf(news.user)
        const next = { ...known, ...standing, claim, tables, position: news.position }
        await this.put(rows, news)
        if (!news.isLost && tables === known.tables) return next
        const old = Object.keys(news.scopes).filter((name) => news.scopes[name] === known.scopes[name])
        // Changes leave before all copies have come, and must not go over what others have written.
        const toRenew = [...next.toRenew, ...rows.changedNames()]
        return { ...next, toRenew, toLoad: await step.loadAnew(old, next) }
      })
      // The other tab's step may have been one that brought nothing new.
      if (isTaken) this.settled = claim
      else this.hasNews = true
      log.changed(started, news)
    } catch (error) {
      this.hasNews = true
      throw error
    }
  }

  private async renew(progress: Progress): Promise<void> {
    const dnas = progress.toRenew.slice(0, MOST_RENEWED)
    const current = await this.ask<Copies & Standing>({ id: 'currentCopies', dnas })
    if (this.isOther(progress, current)) return
    await this.advance(progress, async (step) => {
      await this.put(await step.rowsOf(), current)
      return { toRenew: step.progress.toRenew.filter((dna) => !dnas.includes(dna)) }
    })
  }

  private async loadPackage(progress: Progress, task: Task): Promise<void> {
    const contentClass = this.store.classes.get(task.class)!
    const documents: unknown[] = []
    const { log } = this
    log.begun(task.class, task.after !== undefined)
    let next: string | undefined = task.after ?? new contentClass(this.session).getDNA()
    do {
      const asked = log.now()
      const found: Package = await this.ask({ id: 'resyncClass', dna: next })
      if (this.isOther(progress, found)) return
      documents.push(...found.documents)
      next = found.last
      log.received(task.class, found.documents.length, asked)
      // Whoever saves something now doesn't wait for all of it.
    } while (next !== undefined && documents.length < WRITTEN_TOGETHER && !this.changes.isAnybodyWaiting)
    const started = log.now()
    await this.advance(progress, async (step) => {
      const rows = await step.rowsOf()
      await this.put(rows, { documents, gone: [] })
      const others = step.progress.toLoad.slice(1)
      if (next !== undefined) return { toLoad: [{ ...task, after: next }, ...others] }
      if (task.isAnew) await rows.sweep(contentClass.schema)
      return { toLoad: others }
    })
    log.written(task.class, started, next === undefined)
  }

  /** The question for changes will tell who has signed in meanwhile. */
  private isOther({ user, scopes }: Progress, now: Standing): boolean {
    const isSame = user === now.user && JSON.stringify(scopes) === JSON.stringify(now.scopes)
    if (!isSame) this.hasNews = true
    return !isSame
  }

  private async put(
    rows: CopiedRows,
    { documents, gone, ofHooks = [] }: Copies & Pick<Changes, 'ofHooks'>,
  ): Promise<void> {
    if (documents.length + gone.length > 0) this.hasChanged = true
    for (const dna of gone) await rows.remove(dna)
    // Somebody may be scrolling.
    const pieces = this.session.application.longWork.begin(this.session)
    for (const json of documents) {
      if (pieces.isOver()) await pieces.next()
      await rows.put(json, { ofHooks })
    }
  }

  /** Stores what a hook has made of a document that has come, and tells the cloud. */
  private async keepOfHook(document: Document): Promise<void> {
    await this.write(async (step) => {
      const { progress, outbox } = step
      const rows = await step.rowsOf()
      await rows.keepOwn(document)
      if (concernsCloud(document))
        await outbox.add(progress.user, generateUID24(), [document], false, { isOfHook: true })
      await rows.apply(changeOf(document))
    })
    this.start()
  }

  private async send(entry: Entry): Promise<void> {
    let isSettled = false
    this.isSending = true
    // Whether hooks or people have changed the document since, only the notes tell.
    if (entry.body.isOfHook) this.hasNews = true
    try {
      isSettled = await this.changes.send(entry)
    } finally {
      this.isSending = false
      if (isSettled) this.hasSent = this.hasChanged = true
      else this.hasNews = true
    }
  }

  private async ask<T>(command: Command): Promise<T> {
    return (await this.plugin.sendCommand({ ...command, model: this.store.model })) as T
  }

  /** What the phone says of its user. */
  private claim(): Promise<string> {
    const { DOHash: _tables, ...claim } = this.plugin.sync.connectOptions
    return computeHash(claim)
  }

  private isConnected(): boolean {
    return this.plugin.sync.connectionStatus === 'connected'
  }

  /**
   * Another tab has signed somebody else in since this one has. If both went on to make the copies those of their own user,
   * neither would ever have all of them.
   */
  private areOfOtherTab({ claim }: Pick<Progress, 'claim'>, now: string): boolean {
    return claim !== '' && claim !== now && this.settled === now
  }

  /** How far the copies are. When somebody has signed out without a network, only what everybody may have is left. */
  private async current(outer?: Database): Promise<Progress> {
    return this.store.transaction(async (step) => {
      const { progress } = step
      // While this waited for its turn, somebody may have signed in.
      const claim = await this.claim()
      const isKnown = progress.claim === claim || progress.claim === ''
      if (isKnown || this.isConnected() || this.areOfOtherTab(progress, claim)) return progress
      const left = { ...(await step.takeStanding(strangerTo(progress))), claim: '' }
      await step.advance(left)
      this.hasChanged = true
      return { ...progress, ...left }
    }, outer)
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

  /** Takes a step that began with this progress. False, and nothing happens, when another tab has taken one meanwhile. */
  private advance(from: Progress, work: (step: Step) => Promise<Partial<Progress>>): Promise<boolean> {
    return this.write(async (step) => {
      if (step.progress.step !== from.step) return false
      const next = await work(step)
      await step.advance(next)
      if (next.toLoad && next.toLoad.length !== from.toLoad.length) this.hasChanged = true
      return true
    })
  }

  /** What waits here would go over a later change that passes it. */
  private async isAnyWaiting(
    user: string,
    documents: readonly Document[],
    outer: Database | undefined,
  ): Promise<boolean> {
    if (documents.length === 0) return false
    const names = new Set(documents.map((document) => document.getDNA()))
    const entries = await this.store.transaction(({ outbox }) => outbox.waiting(user), outer)
    return entries.some(({ body }) => Object.keys(body.changed).some((dna) => names.has(dna)))
  }

  /** A transaction that fails when the phone has no space left. */
  private async write<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    try {
      const result = await this.store.transaction(work, given)
      this.isFull = false
      return result
    } catch (error) {
      this.isFull = true
      this.startLater(LONGEST_PAUSE)
      throw error
    }
  }
}
