// What a phone stores of its copies: the documents, what their users have changed, and how far all that is. It is in one
// database, and each step is one transaction, so that the phone can be switched off at any moment.

import { isRecord } from '../../../../common/values'
import type { Database } from '../../../database/database'
import { parseDNA } from '../../../documents/dna'
import type { DocumentClass } from '../../../documents/documentClass'
import { BOOKKEEPING_ROW } from '../../messages/messageStore'
import type { MessageStore } from '../../messages/messageStore'
import { openDataStore, openMessages } from '../../messages/storedMessages'
import type { SyncDO } from '../../syncDO'
import { copiedClasses } from '../copyKeeper'
import type { Standing } from '../copyKeeper'
import { isSame } from '../ownJson'
import { CopiedRows } from './copiedRows'
import type { WaitingChanges } from './copiedRows'
import { findOwner, isOnline } from './copyOwner'
import type { Owner } from './copyOwner'
import { handOver, strangerTo } from './handOver'
import { Outbox } from './outbox'
import type { ReceivedHooks } from './receivedHooks'

/** How far the copies are. */
export interface Progress extends Standing {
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
  /** Names of documents that only the phone has, because its app doesn't share them. */
  readonly unshared: readonly string[]
}

/** A class of which not all copies are there yet. */
export interface Task {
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
  unshared: [],
}

export class CopyStore {
  /** The last step that this tab knows of. */
  step: number | undefined
  /** What this tab said of its user when it last made the copies his. */
  settled: string | undefined
  /** The copies have changed, or something has become of a change, and the app hasn't heard of it yet. */
  hasChanged = false
  /** The phone couldn't store what it should have. Until it can, its copies aren't up to date. */
  isFull = false
  onFull?(): void
  /** The copied classes by their names. */
  readonly classes: ReadonlyMap<string, DocumentClass>

  constructor(
    readonly plugin: SyncDO,
    /** The name of the database. */
    readonly model: string,
    readonly hooks: ReceivedHooks,
  ) {
    const classes = copiedClasses(plugin.sync.app.application)
    const own = classes.filter(({ schema }) => schema.datamodel === model)
    this.classes = new Map(own.map((copied) => [copied.schema.className, copied]))
  }

  isCopied(dna: string): boolean {
    return this.classes.has(parseDNA(dna).className)
  }

  /** Whoever has signed out without a network leaves nothing that it could find. `given`: see `join`. */
  transaction<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    return this.join(given, async (step) => {
      if (step.owner === 'unknown' && !isOnline(this.plugin)) await step.signOut()
      return work(step)
    })
  }

  /**
   * Each transaction has a database object of its own. Whatever else the session writes would join it, and would be undone
   * with it. `given`: that of a transaction of the app, which this one has to join. What the app is saving there is still that of
   * the user who has begun it.
   */
  async join<T>(given: Database | undefined, work: (step: Step) => Promise<T>): Promise<T> {
    const { sync, id } = this.plugin
    const dataStore = openDataStore(sync.app, this.model)
    if (!dataStore) throw new Error('The phone has no database for copies')
    const database = given ?? dataStore.apart()
    const messages = openMessages(sync, id, database)
    return database.transaction(async () => {
      const progress = this.known(await readProgress(messages))
      const owner = await findOwner(this.plugin, progress.claim, this.settled)
      const step = new Step(this, database, messages, progress, owner)
      const result = await work(step)
      await step.end()
      return result
    })
  }

  /** A transaction that fails when the phone has no space left. */
  async write<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    try {
      const result = await this.transaction(work, given)
      this.isFull = false
      return result
    } catch (error) {
      this.isFull = true
      this.onFull?.()
      throw error
    }
  }

  /** Another tab may have taken a step, and have changed the copies. */
  follow({ step }: Progress): void {
    if (step !== (this.step ?? step)) this.hasChanged = true
    this.step = step
  }

  /** An older version of the app may have left classes that this one, or the cloud's, no longer has. */
  private known(progress: Progress): Progress {
    return {
      ...progress,
      toLoad: progress.toLoad.filter((task) => this.classes.has(task.class)),
      toRenew: progress.toRenew.filter(
        (dna) => this.isCopied(dna) && parseDNA(dna).className in progress.scopes,
      ),
      unshared: progress.unshared.filter((dna) => this.isCopied(dna)),
    }
  }
}

/** The phone's database within one transaction. */
export class Step {
  readonly outbox: Outbox
  /** Names of the documents that only the phone has now. */
  readonly unshared: Set<string>
  /** As it is now. `advance` changes it. */
  progress: Progress
  private readonly opened = new Map<string, CopiedRows>()

  constructor(
    readonly store: CopyStore,
    private readonly database: Database,
    private readonly messages: MessageStore,
    private readonly stored: Progress,
    public owner: Owner,
  ) {
    this.progress = stored
    this.outbox = new Outbox(messages)
    this.unshared = new Set(stored.unshared)
  }

  /** The copies as their user has them. */
  get rows(): CopiedRows {
    const { user, toLoad } = this.progress
    const known = this.opened.get(user)
    if (known) return known
    const { plugin, hooks } = this.store
    const { unshared } = this
    const waiting: WaitingChanges = (names) => this.outbox.waiting(user, names)
    const rows = new CopiedRows(plugin.sync.app, this.database, waiting, { hooks, toLoad, unshared })
    this.opened.set(user, rows)
    return rows
  }

  /** The new progress is stored at the end of the transaction. */
  advance(next: Partial<Progress>): void {
    this.progress = { ...this.progress, ...next }
  }

  /** These documents have to come again. */
  renew(names: readonly string[]): void {
    if (names.length > 0) this.advance({ toRenew: [...this.progress.toRenew, ...names] })
  }

  /** All copies of these classes have to come again. Those that are there stay until then. */
  async loadAnew(names: readonly string[]): Promise<void> {
    const known = names.filter((name) => name in this.progress.scopes)
    for (const name of known) await this.rows.mark(this.store.classes.get(name)!.schema)
    this.advance({
      toLoad: [
        ...this.progress.toLoad.filter((task) => !known.includes(task.class)),
        ...known.map((name) => ({ class: name, isAnew: true })),
      ],
    })
  }

  /** Nobody knows who uses the phone now. Only what everybody may have stays. */
  async signOut(): Promise<void> {
    await handOver(this, strangerTo(this.progress))
    this.advance({ claim: '' })
    this.owner = 'everybody'
  }

  async end(): Promise<void> {
    // Which changes lie on top of what the cloud has sent in this transaction.
    for (const { meanwhile, outdated } of this.opened.values()) {
      for (const [entry, found] of meanwhile) await this.outbox.update(entry, { meanwhile: found })
      for (const entry of outdated) await this.outbox.remove(entry)
    }
    const { store, stored } = this
    const progress = { ...this.progress, unshared: [...this.unshared] }
    // Most transactions bring nothing new, and some phones write their whole database each time.
    if (isSame(progress, stored)) return
    store.step = stored.step + 1
    const ts = store.plugin.sync.ports.clock.now()
    await this.messages.update({ id: BOOKKEEPING_ROW, ts, body: { ...progress, step: store.step } })
  }
}

async function readProgress(messages: MessageStore): Promise<Progress> {
  const [row] = await messages.load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
  // An older version of the app may have stored less.
  return isRecord(row?.body) ? { ...NOTHING, ...row.body } : NOTHING
}
