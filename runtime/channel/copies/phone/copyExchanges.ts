// How a phone exchanges changes with the cloud. An exchange takes one step after the other, until nothing is left to do:
//
// - "ask" gets what has changed on the cloud, and what the phone's user may have there.
// - "renew" gets copies that may be wrong.
// - "send" brings one change of the user to the cloud.
// - "load" gets some documents of a class of which not all copies are there yet.
//
// `findNext` chooses the step by what is stored on the phone, and what comes of it is stored in one transaction. So nothing
// has to be remembered when something happens meanwhile:
//
// - Without a network, or when the cloud can't answer, the exchange fails. The next connection or a timer begins another.
// - A refusal settles a change, too. `sentChanges.ts` keeps the reason for its user.
// - When somebody else has signed in, or another tab has taken a step, the answer is dropped and the phone looks again.
// - While the phone has no space left, documents are read and saved on the cloud. It tries again every minute.
// - When somebody's rights change, there are no news. Where that may happen, the phone asks about every minute.
// - When the phone was switched off, it goes on with what it finds stored.

import type { Timer } from '../../../../common/clock'
import { toError } from '../../../errors/exceptions'
import type { Command } from '../../syncCmd'
import { SentTexts } from '../../sentTexts'
import type { SyncDO } from '../../syncDO'
import type { Changes, Copies, Package, Standing } from '../copyKeeper'
import { getDataStoreHash } from '../dataStoreHash'
import type { CopyLog } from './copyLog'
import { claimOf, isOnline } from './copyOwner'
import type { CopyStore, Progress, Step, Task } from './copyStore'
import { handOver } from './handOver'
import type { Entry } from './outbox'
import type { SentChanges } from './sentChanges'

/** Documents that are written in one transaction while a class is loaded. Each commit costs more than their way here. */
const WRITTEN_TOGETHER = 1000
const MOST_RENEWED = 100
const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 60_000
/** Milliseconds after which changes that are being stored can be told. Whoever stores them may take long. */
const UNSETTLED_PAUSE = 5000

/** The next step of an exchange. `from`: how far the copies are when it begins. */
type Next =
  | { readonly does: 'ask' | 'renew'; readonly from: Progress }
  | { readonly does: 'send'; readonly entry: Entry }
  | { readonly does: 'load'; readonly from: Progress; readonly task: Task }
  | { readonly does: 'rest' }

/** What the cloud may have that the phone hasn't asked for. */
type News =
  | 'none'
  /** What it has made of the phone's own changes, which may be more than the phone has sent. */
  | 'own'
  /** What others have written. It has to be known before a change goes over it. */
  | 'any'

export class CopyExchanges {
  private readonly plugin: SyncDO
  private news: News = 'any'
  /** The step that is being taken. */
  private step: Next['does'] = 'rest'
  private running: Promise<void> | undefined
  /** Somebody may ask while the last step finds nothing left to do. */
  private isAsked = false
  /** Exchanges that have failed one after the other. */
  private failures = 0
  private retry: Timer | undefined

  constructor(
    private readonly store: CopyStore,
    private readonly changes: SentChanges,
    private readonly log: CopyLog,
    /** The copies have changed, or something has become of a change. */
    private readonly tell: () => unknown,
  ) {
    this.plugin = store.plugin
    store.onFull = () => this.startLater(LONGEST_PAUSE)
  }

  /** Gets what has changed, and sends what waits. One exchange runs at a time. */
  make(): Promise<void> {
    this.news = 'any'
    return this.goOn()
  }

  /** Starts one that nobody waits for. */
  start(): void {
    const { sync } = this.plugin
    if (isOnline(this.plugin)) sync.run(() => this.goOn().catch((error: unknown) => this.pause(error)))
  }

  /** The cloud has news. `isOwn`: the phone has caused them. */
  hear(isOwn: boolean): void {
    // After its last change the phone asks by itself.
    if (isOwn && this.step === 'send') return
    this.news = 'any'
    this.start()
  }

  async ask<T>(command: Command): Promise<T> {
    return (await this.changes.ask({ ...command, model: this.store.model })) as T
  }

  private goOn(): Promise<void> {
    this.store.hooks.begin()
    this.isAsked = true
    this.running ??= this.run()
    return this.running
  }

  private async run(): Promise<void> {
    const { store, log } = this
    try {
      while (this.isAsked) {
        this.isAsked = false
        while (await this.takeStep());
      }
      this.failures = 0
      log.ended()
    } catch (error) {
      log.ended(error)
      throw error
    } finally {
      this.running = undefined
      if (store.hasChanged) this.plugin.sync.run(this.tell)
      store.hasChanged = false
    }
  }

  /** There is a connection, but the cloud can't answer. */
  private pause(error: unknown): void {
    this.plugin.sync.warn(`The copies wait: ${toError(error).message}`)
    this.startLater(Math.min(FIRST_PAUSE * 2 ** this.failures++, LONGEST_PAUSE))
  }

  private startLater(pause: number): void {
    const { clock } = this.plugin.sync.ports
    clock.stop(this.retry)
    this.retry = clock.start(pause, () => {
      this.news = 'any'
      this.start()
    })
  }

  /** False when there is nothing left to do. */
  private async takeStep(): Promise<boolean> {
    const next = await this.findNext()
    this.step = next.does
    try {
      if (next.does === 'ask') await this.askForChanges(next.from)
      else if (next.does === 'renew') await this.renew(next.from)
      else if (next.does === 'send') await this.send(next.entry)
      else if (next.does === 'load') await this.loadPackage(next.from, next.task)
      return next.does !== 'rest'
    } finally {
      this.step = 'rest'
    }
  }

  private findNext(): Promise<Next> {
    const { store } = this
    return store.transaction<Next>(async ({ owner, progress, outbox }) => {
      store.follow(progress)
      if (owner === 'otherTab') return { does: 'rest' }
      if (this.news === 'any' || owner !== 'user') return { does: 'ask', from: progress }
      // Changes must not go over what isn't known here.
      if (progress.toRenew.length > 0) return { does: 'renew', from: progress }
      const entry = await outbox.next(progress.user)
      if (entry) {
        // It leaves once this is committed.
        if (!entry.body.isSent) await outbox.update(entry, { isSent: true })
        return { does: 'send', entry }
      }
      // After a day without a network there were many changes, so the phone asks once for all of them.
      if (this.news === 'own') return { does: 'ask', from: progress }
      const [task] = progress.toLoad
      return task ? { does: 'load', from: progress, task } : { does: 'rest' }
    })
  }

  private async askForChanges(from: Progress): Promise<void> {
    const { store, plugin, log } = this
    const [claim, tables] = await Promise.all([
      claimOf(plugin),
      getDataStoreHash(plugin.sync.app, [...store.classes.keys()]),
    ])
    // Whoever tells of news from now on means later ones.
    this.news = 'none'
    log.asked()
    try {
      const texts = new SentTexts(this.changes.lately)
      const sent = await texts.hashes()
      const news = await this.ask<Changes>({ id: 'changes', from: from.position, sent })
      // Nobody may read them as his own who has signed in, or out, meanwhile.
      if ((await claimOf(plugin)) !== claim) {
        this.news = 'any'
        return
      }
      if (news.hasMore) this.news = 'any'
      if (news.isUnsettled) this.startLater(UNSETTLED_PAUSE)
      // After news for all they would go on asking together.
      else if (news.mayChange) this.startLater(LONGEST_PAUSE * (0.5 + Math.random()))
      const started = log.now()
      const isTaken = await this.advance(from, async (step) => {
        const { scopes } = step.progress
        const isWrong = news.isLost || tables !== step.progress.tables
        await handOver(step, news)
        step.advance({ claim, tables, position: news.position })
        await this.put(step, { ...news, documents: texts.putBack(news.documents) as unknown[] })
        if (!isWrong) return
        await step.loadAnew([...store.classes.keys()].filter((name) => news.scopes[name] === scopes[name]))
        // Changes leave before all copies have come, and must not go over what others have written.
        step.renew(await step.rows.changedNames())
      })
      // The other tab's step may have been one that brought nothing new.
      if (isTaken) store.settled = claim
      else this.news = 'any'
      if (isTaken && !news.hasMore) this.changes.lately.length = 0
      log.changed(started, news)
    } catch (error) {
      this.news = 'any'
      throw error
    }
  }

  private async renew(from: Progress): Promise<void> {
    const dnas = from.toRenew.slice(0, MOST_RENEWED)
    const current = await this.ask<Copies & Standing>({ id: 'currentCopies', dnas })
    if (this.isOther(from, current)) return
    await this.advance(from, async (step) => {
      await this.put(step, current)
      step.advance({ toRenew: step.progress.toRenew.filter((dna) => !dnas.includes(dna)) })
    })
  }

  private async send(entry: Entry): Promise<void> {
    // Some have come since this step was chosen.
    if (this.news === 'any') return
    let isSettled = false
    // Whether hooks or people have changed the document since, only the notes tell.
    if (entry.body.isOfHook) this.news = 'any'
    try {
      isSettled = await this.changes.send(entry)
    } finally {
      if (!isSettled) this.news = 'any'
      else if (this.news === 'none') this.news = 'own'
      if (isSettled) this.store.hasChanged = true
    }
  }

  private async loadPackage(from: Progress, task: Task): Promise<void> {
    const contentClass = this.store.classes.get(task.class)!
    const documents: unknown[] = []
    const { log } = this
    log.begun(task.class, task.after !== undefined)
    let next: string | undefined = task.after ?? new contentClass(this.plugin.sync.app).getDNA()
    do {
      const asked = log.now()
      const found: Package = await this.ask({ id: 'resyncClass', dna: next })
      if (this.isOther(from, found)) return
      documents.push(...found.documents)
      next = found.last
      log.received(task.class, found.documents.length, asked)
      // Whoever saves something now doesn't wait for all of it.
    } while (next !== undefined && documents.length < WRITTEN_TOGETHER && !this.changes.isAnybodyWaiting)
    const started = log.now()
    await this.advance(from, async (step) => {
      await this.put(step, { documents, gone: [] })
      const others = step.progress.toLoad.slice(1)
      step.advance({ toLoad: next === undefined ? others : [{ ...task, after: next }, ...others] })
      if (task.isAnew && next === undefined) await step.rows.sweep(contentClass.schema)
    })
    log.written(task.class, started, next === undefined)
  }

  /** The question for changes will tell who has signed in meanwhile. */
  private isOther({ user, scopes }: Progress, now: Standing): boolean {
    const isSame = user === now.user && JSON.stringify(scopes) === JSON.stringify(now.scopes)
    if (!isSame) this.news = 'any'
    return !isSame
  }

  private async put(
    { rows }: Step,
    { documents, gone, ofHooks = [] }: Copies & Pick<Changes, 'ofHooks'>,
  ): Promise<void> {
    if (documents.length + gone.length > 0) this.store.hasChanged = true
    for (const dna of gone) await rows.remove(dna)
    // Somebody may be scrolling.
    const { app } = this.plugin.sync
    const pieces = app.application.longWork.begin(app)
    for (const json of documents) {
      if (pieces.isOver()) await pieces.next()
      await rows.put(json, { ofHooks })
    }
  }

  /** Stores what came of a step. False, and nothing happens, when another tab has taken one meanwhile. */
  private advance(from: Progress, work: (step: Step) => Promise<void>): Promise<boolean> {
    const { store } = this
    return store.write(async (step) => {
      if (step.progress.step !== from.step) return false
      await work(step)
      if (step.progress.toLoad.length !== from.toLoad.length) store.hasChanged = true
      return true
    })
  }
}
