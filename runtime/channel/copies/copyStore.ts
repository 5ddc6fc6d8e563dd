// What a phone stores of its copies: the documents, what their users have changed, and how far all that is. It is in one
// database, and each step is one transaction, so that the phone can be switched off at any moment.

import { isRecord } from '../../../common/values'
import type { Database } from '../../database/database'
import { parseDNA } from '../../documents/dna'
import type { DocumentClass } from '../../documents/documentClass'
import { BOOKKEEPING_ROW } from '../messages/messageStore'
import type { MessageStore } from '../messages/messageStore'
import { openDataStore, openMessages } from '../messages/storedMessages'
import type { SyncDO } from '../syncDO'
import { CopiedRows } from './copiedRows'
import type { WaitingChanges } from './copiedRows'
import { copiedClasses } from './copyKeeper'
import type { Standing } from './copyKeeper'
import { Outbox } from './outbox'
import { isSame } from './ownJson'
import type { ReceivedHooks } from './receivedHooks'
import { seal, unseal } from './signedOut'
import { bringBack, putAway } from './unshared'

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

export const NOTHING: Progress = {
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

const UNREADABLE = 'The phone can no longer read this change'

export class CopyStore {
  /** The last step that this tab knows of. */
  step: number | undefined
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

  /**
   * Each transaction has a database object of its own. Whatever else the session writes would join it, and would be undone
   * with it. `given`: that of a transaction which this one has to join.
   */
  async transaction<T>(work: (step: Step) => Promise<T>, given?: Database): Promise<T> {
    const { sync, id } = this.plugin
    const dataStore = openDataStore(sync.app, this.model)
    if (!dataStore) throw new Error('The phone has no database for copies')
    const database = given ?? dataStore.apart()
    const messages = openMessages(sync, id, database)
    return database.transaction(async () => {
      const step = new Step(this, database, messages, this.known(await readProgress(messages)))
      const result = await work(step)
      await step.noteMeanwhile()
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
  private readonly opened = new Map<string, CopiedRows>()

  constructor(
    private readonly store: CopyStore,
    private readonly database: Database,
    private readonly messages: MessageStore,
    /** As it was when the transaction began. */
    readonly progress: Progress,
  ) {
    this.outbox = new Outbox(messages)
    this.unshared = new Set(progress.unshared)
  }

  /** The copies as this user has them. */
  rowsOf(user = this.progress.user): CopiedRows {
    const known = this.opened.get(user)
    if (known) return known
    const { plugin, hooks } = this.store
    const { unshared, progress } = this
    const { toLoad } = progress
    const waiting: WaitingChanges = (names) => this.outbox.waiting(user, names)
    const rows = new CopiedRows(plugin.sync.app, this.database, waiting, { hooks, toLoad, unshared })
    this.opened.set(user, rows)
    return rows
  }

  advance(next: Partial<Progress>): Promise<void> {
    const { store, progress } = this
    store.step = progress.step + 1
    return this.messages.update({
      id: BOOKKEEPING_ROW,
      ts: store.plugin.sync.ports.clock.now(),
      body: { ...progress, ...next, unshared: [...this.unshared], step: store.step },
    })
  }

  /** Stores which documents only the phone has, if that has changed. */
  async keepUnshared(): Promise<void> {
    if (!isSame([...this.unshared], this.progress.unshared)) await this.advance({})
  }

  /** Whoever uses the phone now may have other rights than before, or be somebody else. */
  async takeStanding(now: Standing): Promise<Standing & Pick<Progress, 'toLoad' | 'toRenew'>> {
    const { outbox, progress } = this
    const { user, scopes, toLoad, toRenew } = progress
    const { forAll, writable, key } = now
    const isOther = user !== now.user
    const former = this.rowsOf()
    // What the former user has changed or kept to himself waits until he comes back, and nobody else sees it. Without a
    // network the phone doesn't know whom it serves after somebody has signed out. That is who comes next.
    if (isOther) await putAway(former, outbox, user || now.user)
    const hidden = isOther ? await former.hideChanges() : []
    if (isOther) {
      await seal(outbox, progress)
      for (const id of await unseal(outbox, now))
        await outbox.replace(id, { changed: {}, isList: false, refused: UNREADABLE })
    }
    const rows = this.rowsOf(now.user)
    const classes = [...this.store.classes]
    // Older versions of the cloud gave copies of several classes over one table. With those of one of them all go.
    const left = classes.filter(([name]) => name in scopes && !(name in now.scopes))
    const cleared = new Set(left.map(([, { schema }]) => schema.dmCode))
    const changed = classes.filter(
      ([name, { schema }]) =>
        scopes[name] !== now.scopes[name] || (name in now.scopes && cleared.has(schema.dmCode)),
    )
    for (const [, { schema }] of changed) await rows.clear(schema)
    const names = changed.map(([name]) => name)
    const isNew = changed.length > 0 || isOther
    if (isNew) {
      await rows.showChanges(Object.keys(now.scopes))
      this.store.hasChanged = true
    }
    // The cloud may have got them while their user was away.
    const own = isOther ? await bringBack(rows, outbox, now.user) : []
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
      toRenew: isNew ? [...toRenew, ...hidden, ...(await rows.changedNames()), ...own] : toRenew,
    }
  }

  /** All copies of these classes have to come again. Gives what is to be loaded then. */
  async loadAnew(
    names: readonly string[],
    { user, toLoad, scopes }: Pick<Progress, 'user' | 'toLoad' | 'scopes'> = this.progress,
  ): Promise<readonly Task[]> {
    const rows = this.rowsOf(user)
    const known = names.filter((name) => name in scopes)
    for (const name of known) await rows.mark(this.store.classes.get(name)!.schema)
    return [
      ...toLoad.filter((task) => !known.includes(task.class)),
      ...known.map((name) => ({ class: name, isAnew: true })),
    ]
  }

  /** Notes which changes lie on top of what the cloud has sent in this transaction. */
  async noteMeanwhile(): Promise<void> {
    for (const { meanwhile, outdated } of this.opened.values()) {
      for (const [entry, found] of meanwhile) await this.outbox.update(entry, { meanwhile: found })
      for (const entry of outdated) await this.outbox.remove(entry)
    }
  }
}

export async function readProgress(messages: MessageStore): Promise<Progress> {
  const [row] = await messages.load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
  // An older version of the app may have stored less.
  return isRecord(row?.body) ? { ...NOTHING, ...row.body } : NOTHING
}
