// Sends what a phone's user has changed to the cloud, one change after the other, and settles what becomes of it. The answer
// to a change may get lost, and other tabs of the app send the same ones. Each is stored once, or its user hears why not.

import { generateUID24 } from '../../../../common/ids'
import { isNull, isRecord } from '../../../../common/values'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { ALL_LEVELS } from '../../../documents/levels'
import { withDescendants } from '../../../documents/tree/childCollections'
import { toError, withoutOrigin } from '../../../errors/exceptions'
import { StatusError, TOO_MANY } from '../../../errors/statusError'
import { translatorOf } from '../../../session/translation'
import { InterruptedError } from '../../phone/askedCommands'
import { LEAVES_OUT_SENT, SentTexts } from '../../sentTexts'
import type { Command } from '../../syncCmd'
import { CONFLICT } from '../copyKeeper'
import { changeOf, isSame, namesIn, readOwn } from '../ownJson'
import { commandOf, outcomeCommandOf } from './changeCommands'
import type { CopiedRows } from './copiedRows'
import type { CopyLog } from './copyLog'
import type { CopyStore, Step } from './copyStore'
import type { Entry } from './outbox'
import { noteShared } from './unshared'

/** After so many failures without a reason, the cloud counts as having refused a change. */
const MOST_FAILURES = 3
const SERVER_FAILURE = 500
/** Changes that are kept in memory with their pictures. */
const MOST_REMEMBERED = 50

/** The cloud's answer to a change: the documents as they are now, or with their errors. */
export interface Answer {
  readonly documents: Readonly<Record<string, DocumentJson>>
  readonly isStored: boolean
}

interface SentAnswer {
  readonly ok?: boolean
  readonly coll?: readonly DocumentJson[]
}

interface Waiter {
  isTaken?: boolean
  resolve(answer: Answer | undefined): void
  reject(error: unknown): void
}

export class SentChanges {
  /** What has left since the phone has asked for changes. Those will have it, too, and needn't bring its pictures. */
  readonly lately: unknown[] = []
  /** Those who wait for what becomes of a change, by its id. */
  private readonly waiters = new Map<string, Waiter>()
  /** Somebody has waited in vain. Later changes leave after his, so nobody waits for theirs until the cloud answers. */
  private isSilent = false

  constructor(
    private readonly store: CopyStore,
    private readonly log: CopyLog,
  ) {}

  get isAnybodyWaiting(): boolean {
    return this.waiters.size > 0
  }

  /** What becomes of the change with this id. Nothing when that takes longer than `patience`: its user hears it later. */
  answerTo(uid: string, patience: number): Promise<Answer | undefined> {
    const { clock } = this.store.plugin.sync.ports
    if (this.isSilent) return Promise.resolve(undefined)
    return new Promise((resolve, reject) => {
      const waiter: Waiter = { resolve, reject }
      clock.start(patience, () => {
        for (const [name, known] of this.waiters) if (known === waiter) this.waiters.delete(name)
        // Whoever has taken the waiter out is about to answer.
        if (waiter.isTaken) return
        this.isSilent = true
        resolve(undefined)
      })
      this.waiters.set(uid, waiter)
    })
  }

  /**
   * False when the change has no outcome yet. Before it is sent again the cloud has to answer something else: that tells who
   * uses the phone now, and if the cloud can't, this change isn't to blame.
   */
  async send(entry: Entry): Promise<boolean> {
    let answer: unknown
    let failure: Error | undefined
    let isSure = true
    const command = commandOf(entry, (name) => this.store.classes.get(name)?.schema.apart)
    try {
      answer = await this.ask({ ...command, ...LEAVES_OUT_SENT })
    } catch (thrown) {
      failure = toError(thrown)
      if (isPassing(failure)) throw failure
      try {
        // Whatever was wrong now, an earlier copy of the request may have been stored, and its answer lost.
        answer = await this.ask(outcomeCommandOf(entry))
      } catch (error) {
        // Somebody else has signed in.
        if (statusOf(error) === CONFLICT) return false
        if (isPassing(error)) throw error
        isSure = false
      }
    }
    const sent = command.doc ?? command.coll
    this.lately.push(sent)
    if (this.lately.length > MOST_REMEMBERED) this.lately.shift()
    const known = this.readAnswer(entry, new SentTexts(sent).putBack(answer))
    if (!known && !failure) {
      await this.beginAnew(entry)
      return false
    }
    if (!known) {
      const failures = (entry.body.failures ?? 0) + 1
      // Somebody else may have had the phone for a moment.
      const isRefused = isSure && statusOf(failure) > 0 && statusOf(failure) !== CONFLICT
      // One change that always fails must not hold up all others.
      if (!isRefused && failures < MOST_FAILURES) {
        await this.store.transaction(({ outbox }) => outbox.update(entry, { failures }))
        throw failure
      }
    }
    await this.settle(entry, known ?? failure!)
    return true
  }

  /** The cloud has stored nothing, and would give a repetition no reason. So the change becomes a new request. */
  private async beginAnew(entry: Entry): Promise<void> {
    const uid = generateUID24()
    await this.store.transaction(async ({ outbox }) => {
      // Another tab may have begun it anew already, and the cloud may have done that.
      const waiting = await outbox.waiting(entry.user, Object.keys(entry.body.changed))
      const isSame = waiting.some((known) => known.uid === entry.uid)
      if (isSame) await outbox.update(entry, { uid })
    })
    const waiter = this.waiters.get(entry.uid)
    if (waiter) this.waiters.set(uid, waiter)
    this.waiters.delete(entry.uid)
  }

  /** `outcome`: the cloud's answer, or why it has refused. */
  private async settle(entry: Entry, outcome: Answer | Error): Promise<void> {
    const waiter = this.waiters.get(entry.uid)
    if (waiter) waiter.isTaken = true
    this.waiters.delete(entry.uid)
    let isOpen = false
    try {
      isOpen = !(await this.storeOutcome(entry, outcome, waiter !== undefined))
    } finally {
      // Also when that fails: the change may be gone from the outbox all the same, and nobody would hear of it later.
      if (isOpen) waiter?.resolve(undefined)
      else if (outcome instanceof Error) waiter?.reject(outcome)
      else waiter?.resolve(outcome)
    }
    if (!(outcome instanceof Error) && !outcome.isStored)
      this.log.refused(
        entry.uid,
        Object.values(outcome.documents).map((json) => readOwn(this.store.plugin.sync.app, json)),
      )
  }

  /**
   * `isHeard`: somebody waits for the outcome, and hears it now. False when another tab has made a new request of the change,
   * which may still be stored.
   */
  private storeOutcome(sent: Entry, outcome: Answer | Error, isHeard: boolean): Promise<boolean> {
    return this.store.transaction(async (step) => {
      const { outbox } = step
      const isStored = !(outcome instanceof Error) && outcome.isStored
      const waiting = await outbox.waiting(sent.user, Object.keys(sent.body.changed))
      const entry = waiting.find(({ uid }) => uid === sent.uid)
      if (!entry) {
        // Another tab of the app has had the answer, too, or the user has signed out since.
        const isSealed = (await outbox.sealed(sent.user)).some(({ uid }) => uid === sent.uid)
        if (isSealed && (isStored || isHeard)) await outbox.remove(sent)
        return !waiting.some(({ id }) => id === sent.id)
      }
      if (isStored) await this.noteStored(step, entry, outcome.documents)
      else {
        if (isHeard || entry.body.isOfHook) await outbox.remove(entry)
        else await outbox.update(entry, { refused: this.reasonOf(outcome) })
        if (entry.body.isOfHook) await takeBack(step.rows, entry, waiting)
        step.renew(this.namesOf(entry))
      }
      return true
    })
  }

  /** `documents`: as the cloud has them now. */
  private async noteStored(step: Step, entry: Entry, documents: Answer['documents']): Promise<void> {
    const { outbox, rows } = step
    const { changed, meanwhile, isOfHook } = entry.body
    await noteShared(step, this.store.plugin.sync.app, entry)
    await outbox.follow(entry, documents)
    // Others had written into the same properties, and its user has to hear of it.
    if (Object.keys(meanwhile ?? {}).length > 0) await outbox.update(entry, { isDone: true })
    else await outbox.remove(entry)
    // If the copies waited for the next ones, those would differ by what the hook has caused, and it would run for that again,
    // without an end.
    if (isOfHook)
      for (const dna of Object.keys(changed))
        if (documents[dna]) await rows.put(documents[dna], { isOwn: true })
    // The cloud may know a document by another key than the phone has for it, or may have left it as it was.
    const isAsSent = Object.entries(changed).every(
      ([dna, change]) => change['@s.deleted'] === true || isTaken(change, documents[dna]),
    )
    // Where it has sent them meanwhile, the note of this change, and maybe of later ones, lies before the phone's position.
    if (meanwhile || isOfHook || !isAsSent) step.renew(this.namesOf(entry))
  }

  private namesOf({ body }: Entry): string[] {
    return namesIn(this.store.plugin.sync.app, body.changed)
  }

  /** Nothing when the cloud has refused an earlier copy of the request, and its reason is lost. */
  private readAnswer({ body }: Entry, answer: unknown): Answer | undefined {
    if (isNull(answer)) return undefined
    const { ok, coll = [] } = (body.isList ? answer : { coll: [answer] }) as SentAnswer
    // A hook of the cloud may have answered something else.
    const documents = coll.filter(isRecord).flatMap((json) => {
      const document = readOwn(this.store.plugin.sync.app, json)
      const [, ...below] = withDescendants(document, ALL_LEVELS)
      return [[document, json] as const, ...below.map((child) => [child, changeOf(child)] as const)]
    })
    return {
      documents: Object.fromEntries(documents.map(([document, json]) => [document.getDNA(), json])),
      isStored: ok ?? documents.every(([document]) => document.getDocErrors() === ''),
    }
  }

  /** Why the cloud has refused, for its user. */
  private reasonOf(outcome: Answer | Error): string {
    const { app } = this.store.plugin.sync
    if (outcome instanceof Error) return translatorOf(app)({ t: withoutOrigin(outcome.message) })
    const errors = Object.values(outcome.documents).flatMap((json) => {
      const { rowError, columnsErrors } = readOwn(app, json)
      return [rowError, ...columnsErrors.values()]
    })
    return errors.filter(Boolean).join('\n')
  }

  async ask(command: Command): Promise<unknown> {
    const { plugin } = this.store
    // That isn't the fault of any change.
    if (!plugin.sync.enabled) throw new InterruptedError('The channel to the cloud has ended')
    const answer = await plugin.sendCommand(command)
    this.isSilent = false
    return answer
  }
}

/** The copies become what they were before a hook's change. What their user has written into them since then stays. */
async function takeBack(rows: CopiedRows, { id, body }: Entry, waiting: readonly Entry[]): Promise<void> {
  const later = waiting.filter((entry) => entry.id > id)
  for (const [dna, change] of Object.entries(body.changed)) {
    await rows.takeBack(change)
    for (const { body: own } of later) if (own.changed[dna]) await rows.apply(own.changed[dna])
  }
}

/** Whether the answer has all that was changed. */
function isTaken(change: DocumentJson, answer: DocumentJson | undefined): boolean {
  const isKept = (name: string): boolean => !(`@o.${name}` in change) || isSame(change[name], answer?.[name])
  return answer !== undefined && Object.keys(change).every(isKept)
}

/** The cloud can't answer now. That says nothing of the request. */
function isPassing(error: unknown): boolean {
  const status = statusOf(error)
  return error instanceof InterruptedError || status === TOO_MANY || status >= SERVER_FAILURE
}

function statusOf(error: unknown): number {
  return error instanceof StatusError ? error.status : 0
}
