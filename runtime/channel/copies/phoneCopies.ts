// The phone's half of copies. It exchanges changes with the cloud whenever there is a connection. Copies, outbox and
// progress are in one database, and each step is one transaction, so that the phone can be switched off at any moment.
// `model.test.ts` shows why each rule is needed.

import { generateUID24 } from '../../../common/ids'
import { isNull, isRecord } from '../../../common/values'
import type { Database } from '../../database/database'
import { Collection } from '../../documents/collection'
import { parseDNA } from '../../documents/dna'
import { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentJson } from '../../documents/json/documentJson'
import { toError } from '../../errors/exceptions'
import { StatusError } from '../../errors/statusError'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'
import type { Timer } from '../clock'
import { BOOKKEEPING_ROW } from '../messages/messageStore'
import type { MessageStore } from '../messages/messageStore'
import { openMessages } from '../messages/storedMessages'
import { InterruptedError } from '../phone/askedCommands'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { CopiedRows } from './copiedRows'
import { compareData } from './dataComparison'
import type { ComparisonOptions } from './dataComparison'
import { getDataStoreHash } from './dataStoreHash'
import { CONFLICT, copiedClasses } from './copyKeeper'
import type { Changes, Copies, Package, Standing } from './copyKeeper'
import { CopyLog } from './copyLog'
import { changeOf, commandOf, concernsCloud, isWaiting, Outbox, outcomeCommandOf } from './outbox'
import type { Entry } from './outbox'
import { seal, strangerTo, unseal } from './signedOut'

/** Documents that are written in one transaction while a class is loaded. Each commit costs more than their way here. */
const WRITTEN_TOGETHER = 1000
const MOST_RENEWED = 100
/** After so many failures without a reason, the cloud counts as having refused a change. */
const MOST_FAILURES = 3
const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 60_000
/** Milliseconds after which changes that are being stored can be told. Whoever stores them may take long. */
const UNSETTLED_PAUSE = 5000
const FORBIDDEN = 403
const TOO_MANY = 429
const SERVER_FAILURE = 500

/** How far the copies are. It is stored beside them. */
interface Progress extends Standing {
  /** Grows with each step. Another tab of the app may have taken one in between. */
  readonly step: number
  /** The last note of the cloud that the copies know. */
  readonly position: number
  /** What the phone said of its user then, as a hash. Nobody else may read the copies. */
  readonly claim: string
  /** Stands for the columns of the phone's tables. A newer version of the app may have more. */
  readonly tables: string
  readonly toLoad: readonly Task[]
  /** Names of documents whose copies may be wrong. */
  readonly toRenew: readonly string[]
}

/** A class of which not all copies are there yet. */
interface Task {
  readonly class: string
  /** The last document that has come. */
  readonly after?: string
  /** Old copies are still there. */
  readonly isAnew?: boolean
}

const NOTHING: Progress = {
  step: 0,
  position: 0,
  user: '',
  claim: '',
  tables: '',
  scopes: {},
  forAll: [],
  writable: [],
  toLoad: [],
  toRenew: [],
}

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

/** The cloud's answer to a change: the documents as they are now, or with their errors. */
interface Answer {
  readonly documents: Readonly<Record<string, DocumentJson>>
  readonly isStored: boolean
}

interface Waiter {
  isTaken?: boolean
  resolve(answer: Answer | undefined): void
  reject(error: unknown): void
}

/** The phone's database within one transaction. */
interface Step {
  readonly progress: Progress
  readonly outbox: Outbox
  /** The copies as the phone's user has them. */
  readonly rows: CopiedRows
  readonly rowsOf: (user: string) => Promise<CopiedRows>
  readonly advance: (next: Partial<Progress>) => Promise<void>
}

export class PhoneCopies {
  /** Milliseconds that somebody who saves waits for the cloud. After that he hears later if it refuses. */
  patience = 4000
  /** The copies have changed, or something has become of a change. */
  onChange?(): unknown
  private readonly session: Session
  private readonly classes: ReadonlyMap<string, DocumentClass>
  private readonly log: CopyLog
  private running: Promise<void> | undefined
  private isAsked = false
  /** The last step that this tab knows of. */
  private step: number | undefined
  /** What this tab said of its user when it last made the copies his. */
  private settled: string | undefined
  /** Whether the cloud may have changes that the phone hasn't asked for. */
  private hasNews = true
  /** Whether the cloud has answered changes of the phone since. */
  private hasSent = false
  /** Whether `onChange` has something to hear. */
  private hasChanged = false
  private failures = 0
  /** The phone couldn't store what it should have. Until it can, its copies aren't up to date. */
  private isFull = false
  private retry: Timer | undefined
  /** Those who wait for what becomes of a change. */
  private readonly waiters = new Map<string, Waiter>()

  constructor(private readonly plugin: SyncDO) {
    this.session = plugin.sync.app
    this.log = new CopyLog(plugin)
    const classes = copiedClasses(this.session.application)
    this.classes = new Map(classes.map((copied) => [copied.schema.className, copied]))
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
  hear(): void {
    this.hasNews = true
    if (this.isConnected()) this.start()
    // A browser that keeps nothing has no copies.
    else this.plugin.sync.run(() => this.current().catch(() => NOTHING))
  }

  /**
   * Whether documents of the class are read here, or these of them changed. Otherwise they are on the cloud alone.
   */
  async keeps(name: string, changed: readonly Document[] = []): Promise<boolean> {
    const { claim, scopes, writable, toLoad, user } = await this.current().catch(() => NOTHING)
    const areChanged = changed.length > 0
    // What waits here would go over a change that passes it.
    if (this.isFull && this.isConnected()) return areChanged && this.isAnyWaiting(user, changed)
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
    return isComplete || !this.isConnected()
  }

  /**
   * Stores the changes here. Gives the cloud's answer, or nothing when there is none soon: the changes then leave later.
   */
  async save(documents: readonly Document[], isList = false): Promise<Answer | undefined> {
    const uid = generateUID24()
    const sent = documents.filter(concernsCloud)
    const answer = this.isConnected() && sent.length > 0 ? this.answerTo(uid) : undefined
    const own = documents[0]?.dataStore
    await this.write(
      async ({ progress, outbox, rows }) => {
        const kept = documents.filter((document) => !sent.includes(document)).map(changeOf)
        const { changed } = sent.length > 0 ? await outbox.add(progress.user, uid, sent, isList) : {}
        for (const change of [...kept, ...Object.values(changed ?? {})]) await rows.apply(change)
      },
      // Whoever saves within a transaction wants it to be part of that one, which nobody else can outwait.
      own?.isInTransaction() ? own : undefined,
    )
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
    const waiting = isKnown ? await this.transaction(({ outbox }) => outbox.waiting(user)) : []
    return { waiting: waiting.length, isComplete: isKnown && position > 0 && toLoad.length === 0 }
  }

  /** What the user hasn't heard yet. */
  async notices(): Promise<Notice[]> {
    const current = await this.claim()
    const entries = await this.transaction(async ({ progress: { user, claim }, outbox }) =>
      // Somebody else may have signed in, and the cloud hasn't said yet who he is.
      claim === current
        ? (await outbox.entries()).filter((entry) => entry.user === user && !isWaiting(entry))
        : [],
    )
    return entries.map(({ uid, body: { changed, refused, meanwhile = {} } }) => ({
      uid,
      refused,
      meanwhile,
      documents: Object.entries(changed).flatMap(([dna, json]) =>
        this.isCopied(dna) ? this.read(json) : [],
      ),
    }))
  }

  wasTold(uid: string): Promise<void> {
    return this.transaction(({ outbox }) => outbox.remove({ uid }))
  }

  /**
   * Makes one change of several that follow each other in the same document, so that less has to leave. Gives how many have
   * gone of each class.
   */
  minimizeVariations(): Promise<Record<string, number>> {
    return this.transaction(({ progress: { user }, outbox }) => outbox.minimize(user))
  }

  /**
   * What the phone would have to insert, update and delete to have what the cloud has. For those who look for an error: an
   * exchange does all that by itself. The keys of the class must have the same order on both sides, as identifiers have.
   */
  async compareData(className: string): Promise<Collection> {
    const { session, plugin } = this
    const contentClass = this.classes.get(className)!
    const options: ComparisonOptions = { class: contentClass }
    let next: string | undefined = new contentClass(session).getDNA()
    while (next !== undefined) {
      const { documents, last }: Package = await this.ask({ id: 'resyncClass', dna: next })
      const received = new Collection(session, contentClass)
      for (const json of documents) received.add(this.read(json))
      received.partial = last !== undefined
      await compareData(session, received, plugin.sync.maxMessages, options)
      next = last
    }
    return options.dataDiff!
  }

  /** Loads all copies of the class anew, or of all classes. Those that are there stay until then. */
  async reload(className?: string): Promise<void> {
    const names = className === undefined ? [...this.classes.keys()] : [className]
    await this.transaction(async ({ rows, progress, advance }) =>
      advance({ toLoad: await this.loadAnew(rows, progress, names) }),
    )
    await this.exchange()
  }

  private goOn(): Promise<void> {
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
    const before = this.step
    const claim = await this.claim()
    // What isn't committed yet must not leave.
    const { progress, entry } = await this.transaction(async ({ progress: known, outbox }) => {
      const isNext =
        !this.hasNews && known.claim !== '' && known.toRenew.length === 0 && !this.areOfOtherTab(known, claim)
      const [first] = isNext ? await outbox.waiting(known.user) : []
      if (first && !first.body.isSent) await outbox.update(first, { isSent: true })
      return { progress: known, entry: first }
    })
    // Another tab has taken one, and may have changed the copies.
    if (progress.step !== (before ?? progress.step)) this.hasChanged = true
    this.step = progress.step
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
      getDataStoreHash(this.session, [...this.classes.keys()]),
    ])
    // Whoever tells of news from now on means later ones.
    this.hasNews = false
    this.hasSent = false
    const { log } = this
    log.asked()
    try {
      const news = await this.ask<Changes>({ id: 'changes', from: progress.position })
      this.hasNews ||= news.hasMore
      if (news.isUnsettled) this.startLater(UNSETTLED_PAUSE)
      const started = log.now()
      const isTaken = await this.advance(progress, async (step) => {
        const { progress: known } = step
        const standing = await this.takeStanding(step, news)
        const rows = await step.rowsOf(news.user)
        const next = { ...known, ...standing, claim, tables, position: news.position }
        await this.put(rows, news)
        if (!news.isLost && tables === known.tables) return next
        const old = Object.keys(news.scopes).filter((name) => news.scopes[name] === known.scopes[name])
        // Changes leave before all copies have come, and must not go over what others have written.
        const toRenew = [...next.toRenew, ...rows.changedNames()]
        return { ...next, toRenew, toLoad: await this.loadAnew(rows, next, old) }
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

  /** Whoever uses the phone now may have other rights than before, or be somebody else. */
  private async takeStanding(
    { progress, outbox, rows: former, rowsOf }: Step,
    now: Standing,
  ): Promise<Standing & Pick<Progress, 'toLoad' | 'toRenew'>> {
    const { user, scopes, toLoad, toRenew } = progress
    const { forAll, writable, key } = now
    const isOther = user !== now.user
    // What the former user has changed waits until he comes back, and nobody else sees it.
    const hidden = isOther ? await former.hideChanges() : []
    if (isOther) {
      await seal(outbox, progress)
      await unseal(outbox, now)
    }
    const rows = await rowsOf(now.user)
    const changed = [...this.classes].filter(([name]) => scopes[name] !== now.scopes[name])
    for (const [, { schema }] of changed) await rows.clear(schema)
    const names = changed.map(([name]) => name)
    const isNew = changed.length > 0 || isOther
    if (isNew) await rows.showChanges(Object.keys(now.scopes))
    return {
      user: now.user,
      scopes: now.scopes,
      forAll,
      writable,
      key,
      toLoad: [
        ...toLoad.filter((task) => !names.includes(task.class)),
        ...names.filter((name) => name in now.scopes).map((name) => ({ class: name })),
      ],
      toRenew: isNew ? [...toRenew, ...hidden, ...rows.changedNames()] : toRenew,
    }
  }

  private async loadAnew(
    rows: CopiedRows,
    { toLoad, scopes }: Progress,
    names: readonly string[],
  ): Promise<readonly Task[]> {
    const known = names.filter((name) => name in scopes)
    for (const name of known) await rows.mark(this.classes.get(name)!.schema)
    return [
      ...toLoad.filter((task) => !known.includes(task.class)),
      ...known.map((name) => ({ class: name, isAnew: true })),
    ]
  }

  private async renew(progress: Progress): Promise<void> {
    const dnas = progress.toRenew.slice(0, MOST_RENEWED)
    const current = await this.ask<Copies & Standing>({ id: 'currentCopies', dnas })
    if (this.isOther(progress, current)) return
    await this.advance(progress, async ({ rows, progress: { toRenew } }) => {
      await this.put(rows, current)
      return { toRenew: toRenew.filter((dna) => !dnas.includes(dna)) }
    })
  }

  private async loadPackage(progress: Progress, task: Task): Promise<void> {
    const contentClass = this.classes.get(task.class)!
    const documents: unknown[] = []
    const { log } = this
    log.begun(task.class, task.after !== undefined)
    let next: string | undefined = task.after ?? new contentClass(this.session).getDNA()
    // Whoever saves something now doesn't wait for all of it.
    while (next !== undefined && documents.length < WRITTEN_TOGETHER && this.waiters.size === 0) {
      const asked = log.now()
      const found: Package = await this.ask({ id: 'resyncClass', dna: next })
      if (this.isOther(progress, found)) return
      documents.push(...found.documents)
      next = found.last
      log.received(task.class, found.documents.length, asked)
    }
    const started = log.now()
    await this.advance(progress, async ({ rows, progress: { toLoad } }) => {
      await this.put(rows, { documents, gone: [] })
      const others = toLoad.slice(1)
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

  private async put(rows: CopiedRows, { documents, gone }: Copies): Promise<void> {
    if (documents.length + gone.length > 0) this.hasChanged = true
    for (const dna of gone) await rows.remove(dna)
    // Somebody may be scrolling.
    const pieces = this.session.application.longWork.begin(this.session)
    for (const json of documents) {
      if (pieces.isOver()) await pieces.next()
      await rows.put(json)
    }
  }

  private async send(entry: Entry): Promise<void> {
    let answer: unknown
    let failure: Error | undefined
    let isSure = true
    try {
      answer = await this.ask(commandOf(entry, (name) => this.classes.get(name)?.schema.apart))
    } catch (thrown) {
      failure = toError(thrown)
      if (isPassing(failure)) throw failure
      try {
        // Whatever was wrong now, an earlier copy of the request may have been stored, and its answer lost.
        answer = await this.ask(outcomeCommandOf(entry))
      } catch (error) {
        // The question for changes tells who uses the phone now.
        if (statusOf(error) === CONFLICT) {
          this.hasNews = true
          return
        }
        if (isPassing(error)) throw error
        isSure = false
      }
    }
    const known = this.readAnswer(entry, answer)
    if (known) await this.settle(entry, known, undefined)
    else if (!failure) await this.beginAnew(entry)
    else {
      const failures = (entry.body.failures ?? 0) + 1
      // Somebody else may have had the phone for a moment.
      const isRefused = isSure && statusOf(failure) > 0 && statusOf(failure) !== CONFLICT
      // One change that always fails must not hold up all others.
      if (isRefused || failures >= MOST_FAILURES) await this.settle(entry, undefined, failure)
      else {
        // Before it is sent again the cloud has to answer something else. If it can't, this change isn't to blame.
        this.hasNews = true
        await this.transaction(({ outbox }) => outbox.update(entry, { failures }))
        throw failure
      }
    }
  }

  /** The cloud has stored nothing, and would give a repetition no reason. So the change becomes a new request. */
  private async beginAnew(entry: Entry): Promise<void> {
    this.hasNews = true
    const uid = generateUID24()
    await this.transaction(async ({ outbox }) => {
      // Another tab may have begun it anew already, and the cloud may have done that.
      const isSame = (await outbox.waiting(entry.user)).some((known) => known.uid === entry.uid)
      if (isSame) await outbox.update(entry, { uid })
    })
    const waiter = this.waiters.get(entry.uid)
    if (waiter) this.waiters.set(uid, waiter)
    this.waiters.delete(entry.uid)
  }

  private async settle(entry: Entry, answer: Answer | undefined, refusal: Error | undefined): Promise<void> {
    const waiter = this.waiters.get(entry.uid)
    if (waiter) waiter.isTaken = true
    this.waiters.delete(entry.uid)
    try {
      await this.storeOutcome(entry, answer, refusal?.message, waiter !== undefined)
    } finally {
      // Also when that fails: the change may be gone from the outbox all the same, and nobody would hear of it later.
      if (refusal) waiter?.reject(refusal)
      else waiter?.resolve(answer)
    }
    if (answer && !answer.isStored)
      this.log.refused(
        entry.uid,
        Object.values(answer.documents).map((json) => this.read(json)),
      )
    this.hasSent = true
    this.hasChanged = true
  }

  private storeOutcome(
    entry: Entry,
    answer: Answer | undefined,
    refusal: string | undefined,
    isHeard: boolean,
  ): Promise<void> {
    return this.transaction(async ({ progress, outbox, advance }) => {
      const known = (await outbox.waiting(entry.user)).find(({ uid }) => uid === entry.uid)
      if (!known) {
        // Another tab of the app has had the answer, too, or the user has signed out since.
        const isSealed = (await outbox.sealed(entry.user)).some(({ uid }) => uid === entry.uid)
        if (isSealed && (answer?.isStored || isHeard)) await outbox.remove(entry)
        return
      }
      if (answer?.isStored) {
        const { meanwhile } = known.body
        await outbox.follow(entry, answer.documents)
        if (Object.keys(meanwhile ?? {}).length > 0) await outbox.update(entry, { isDone: true })
        else await outbox.remove(entry)
        // The note of this change, and maybe of later ones, lies before the phone's position then.
        if (!meanwhile) return
      } else if (isHeard) await outbox.remove(entry)
      else await outbox.update(entry, { refused: refusal ?? this.errorsOf(answer!) })
      await advance({ toRenew: [...progress.toRenew, ...Object.keys(entry.body.changed)] })
    })
  }

  /** Nothing when the cloud has refused an earlier copy of the request, and its reason is lost. */
  private readAnswer({ body }: Entry, answer: unknown): Answer | undefined {
    if (isNull(answer)) return undefined
    const { ok, coll } = (body.isList ? answer : { coll: [answer] }) as { ok?: boolean; coll: DocumentJson[] }
    const documents = coll.map((json) => [this.read(json), json] as const)
    return {
      documents: Object.fromEntries(documents.map(([document, json]) => [document.getDNA(), json])),
      isStored: ok ?? documents.every(([document]) => document.getDocErrors() === ''),
    }
  }

  private errorsOf({ documents }: Answer): string {
    const errors = Object.values(documents).flatMap((json) => {
      const { rowError, columnsErrors } = this.read(json)
      return [rowError, ...columnsErrors.values()]
    })
    return errors.filter(Boolean).join('\n')
  }

  /** An older version of the app may have left classes that this one no longer has. */
  private known(progress: Progress): Progress {
    return {
      ...progress,
      toLoad: progress.toLoad.filter((task) => this.classes.has(task.class)),
      toRenew: progress.toRenew.filter((dna) => this.isCopied(dna)),
    }
  }

  private isCopied(dna: string): boolean {
    return this.classes.has(parseDNA(dna).className)
  }

  private read(json: unknown): Document {
    return Document.fromJSON(this.session, json, { source: 'own' })
  }

  private answerTo(uid: string): Promise<Answer | undefined> {
    const { clock } = this.plugin.sync.ports
    return new Promise((resolve, reject) => {
      const waiter: Waiter = { resolve, reject }
      clock.start(this.patience, () => {
        for (const [name, known] of this.waiters) if (known === waiter) this.waiters.delete(name)
        // Whoever has taken the waiter out is about to answer.
        if (!waiter.isTaken) resolve(undefined)
      })
      this.waiters.set(uid, waiter)
    })
  }

  private async ask<T>(command: Command): Promise<T> {
    if (!this.plugin.sync.enabled) throw new InterruptedError('The channel to the cloud has ended')
    return (await this.plugin.sendCommand(command)) as T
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
  private async current(): Promise<Progress> {
    return this.transaction(async (step) => {
      const { progress, advance } = step
      // While this waited for its turn, somebody may have signed in.
      const claim = await this.claim()
      const isKnown = progress.claim === claim || progress.claim === ''
      if (isKnown || this.isConnected() || this.areOfOtherTab(progress, claim)) return progress
      const left = { ...(await this.takeStanding(step, strangerTo(progress))), claim: '' }
      await advance(left)
      this.hasChanged = true
      return { ...progress, ...left }
    })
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

  private async isAnyWaiting(user: string, documents: readonly Document[]): Promise<boolean> {
    const names = new Set(documents.map((document) => document.getDNA()))
    const entries = await this.transaction(({ outbox }) => outbox.waiting(user))
    return entries.some(({ body }) => Object.keys(body.changed).some((dna) => names.has(dna)))
  }

  /** A transaction that fails when the phone has no space left. */
  private async write<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    try {
      const result = await this.transaction(work, given)
      this.isFull = false
      return result
    } catch (error) {
      this.isFull = true
      this.startLater(LONGEST_PAUSE)
      throw error
    }
  }

  /**
   * Each transaction has a database object of its own. Whatever else the session writes would join it, and would be undone
   * with it.
   */
  private async transaction<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    const { plugin, session } = this
    const { dataStore } = plugin
    if (!dataStore) throw new Error('The phone has no database for copies')
    const store = given ?? dataStore.apart()
    const messages = openMessages(plugin.sync, plugin.id, store)
    return store.transaction(async () => {
      const progress = this.known(await readProgress(messages))
      const outbox = new Outbox(messages)
      const marked = progress.toLoad.filter(({ isAnew }) => isAnew).map((task) => task.class)
      const opened = new Map<string, CopiedRows>()
      const rowsOf = async (user: string): Promise<CopiedRows> => {
        const rows =
          opened.get(user) ?? new CopiedRows(session, store, await outbox.waiting(user), new Set(marked))
        opened.set(user, rows)
        return rows
      }
      const rows = await rowsOf(progress.user)
      const advance = (next: Partial<Progress>): Promise<void> => {
        this.step = progress.step + 1
        return messages.update({
          id: BOOKKEEPING_ROW,
          ts: plugin.sync.ports.clock.now(),
          body: { ...progress, ...next, step: this.step },
        })
      }
      const result = await work({ progress, outbox, rows, rowsOf, advance })
      for (const { meanwhile } of opened.values())
        for (const [entry, found] of meanwhile) await outbox.update(entry, { meanwhile: found })
      return result
    })
  }
}

/** The cloud can't answer now. That says nothing of the request. */
function isPassing(error: unknown): boolean {
  const status = statusOf(error)
  return error instanceof InterruptedError || status === TOO_MANY || status >= SERVER_FAILURE
}

function statusOf(error: unknown): number {
  return error instanceof StatusError ? error.status : 0
}

async function readProgress(messages: MessageStore): Promise<Progress> {
  const [row] = await messages.load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
  // An older version of the app may have stored less.
  return isRecord(row?.body) ? { ...NOTHING, ...row.body } : NOTHING
}
