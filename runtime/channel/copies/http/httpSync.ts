// The older way of keeping documents on a phone and on a server: forms that are posted to an address, without a channel.
// Documents, outbox and progress are stored as those of copies are.

import { generateUID24 } from '../../../../common/ids'
import { isRecord } from '../../../../common/values'
import { plainText } from '../../../../common/texts'
import type { Database } from '../../../database/database'
import type { DataMap } from '../../../dataMaps/dataMap'
import { Collection } from '../../../documents/collection'
import { parseDNA } from '../../../documents/dna'
import type { Document } from '../../../documents/document'
import { hashPassword } from '../../../fs/crypt'
import type { Session } from '../../../session/session'
import { BOOKKEEPING_ROW } from '../../messages/messageStore'
import { openMessages } from '../../messages/storedMessages'
import { CopiedRows } from '../phone/copiedRows'
import type { WaitingChanges } from '../phone/copiedRows'
import { copiedClasses } from '../copyKeeper'
import { Outbox } from '../phone/outbox'
import type { Entry } from '../phone/outbox'
import { changeOf, readOwn } from '../ownJson'
import { ReceivedHooks } from '../phone/receivedHooks'
import { seal, unseal } from '../phone/signedOut'
import { attribute, changeElement, listIn, valueToText } from './changeForms'
import type { SentDocument } from './changeForms'
import { FormServer } from './formServer'
import type { ServerSettings } from './formServer'
import { ReceivedDocuments } from './receivedDocuments'
import type { Counts } from './receivedDocuments'

export interface HttpSyncSettings extends ServerSettings {
  /** Most documents of one exchange. 0: no limit. */
  readonly maxDocuments?: number
  /** Classes whose changes the server refuses when somebody else has changed the same. */
  readonly locked?: readonly string[]
  /** Classes of which the server sends whole documents by the positions of their properties. They need no validation. */
  readonly byPosition?: readonly string[]
}

/** What a synchronisation does. */
export const sessionFlags = {
  /** Takes the server's documents. */
  receive: 1,
  /** Sends what has been changed here. */
  send: 2,
  /** Takes no value that differs here from what the server believes. A synchronisation takes all of them. */
  compareOld: 8,
} as const
const ALL_FLAGS = 255

/** What the server wants to hear again in the next request. */
interface Position {
  /** Whose documents these are. Null: he has signed out. */
  readonly user?: string | null
  readonly from: string
  readonly domain: string
  readonly lastDoc: string
  /** When everything had come the last time. */
  readonly ts: string | null
}

const BEGINNING: Position = { from: '0', domain: '', lastDoc: '', ts: null }
/** The name of the outbox's table. */
const HANDLER = 'HTTP'

interface Taking extends Pick<Step, 'store' | 'outbox'> {
  readonly domain: string
  /** The changes that the server has answered. */
  readonly sent: readonly Entry[]
  readonly isSynchronisation: boolean
}

interface Step {
  readonly store: Database
  readonly outbox: Outbox
  readonly position: Position
  readonly advance: (position: Position) => Promise<void>
}

/** From now on the session's changes of classes with the service "synchronization" go to this server. */
export function syncByHttp(session: Session, settings: HttpSyncSettings): HttpSync {
  const sync = new HttpSync(session, settings)
  session.application.copies = { record: (_plugin, document) => sync.addVariation(document) }
  return sync
}

export class HttpSync implements Counts {
  /** Set to end the running synchronisation after the present exchange. */
  aborted = false
  /** Set to ask the server, in the next exchange, how many documents will come. */
  preCount = false
  /** -1 while nobody knows it. */
  totalDocuments = -1
  processedDocs = 0
  actualDocument = 0
  totalChanges = 0
  sessionFlags = ALL_FLAGS
  /** Documents that kept values of their own, and these properties of theirs, as "name of the document§§§property". */
  readonly conflictList: Document[] = []
  readonly conflictPropList: string[] = []
  private serverErrors: Document[] = []
  private clientErrors: readonly Document[] = []
  private readonly server: FormServer
  private readonly hooks: ReceivedHooks
  /** When the last synchronisation began and ended. */
  private readonly times = { start: 0, end: 0 }
  private readonly locked: Set<string>
  private readonly user: string
  private readonly toResync = new Set<string>()
  private running: Promise<boolean> | undefined
  /** The user has signed out since it began. What still comes isn't for whoever holds the phone now. */
  private hasLeft = false

  constructor(
    private readonly session: Session,
    private readonly settings: HttpSyncSettings,
  ) {
    this.server = new FormServer(session, settings)
    // What a hook changes in a document of the server stays here.
    this.hooks = new ReceivedHooks(
      session,
      () => this.openStore(),
      (document) => this.transaction(({ store }) => this.rowsIn(store).apply(changeOf(document))),
    )
    this.locked = new Set(settings.locked)
    this.user = settings.username ?? ''
  }

  get isSynchronizing(): boolean {
    return this.running !== undefined
  }

  /** Whether `aborted` ends a synchronisation before everything has come. */
  get canAbort(): boolean {
    return (this.settings.maxDocuments ?? 0) > 0
  }

  /** From 0 to 1. Each document counts twice, because it is read and stored. */
  get progress(): number {
    const done = this.processedDocs + this.actualDocument
    const { maxDocuments = 0 } = this.settings
    const steps = 2 * (this.totalDocuments < 0 ? done / 2 + maxDocuments : this.totalDocuments)
    return steps === 0 ? Number(!this.isSynchronizing) : done / steps
  }

  /**
   * The user signs out. Only what the server doesn't have yet waits here until he is back, and nobody can read it.
   * Whoever uses this object afterwards counts as him.
   */
  signOut(): Promise<void> {
    this.hasLeft = true
    return this.transaction(async ({ store, outbox, advance }) => {
      await seal(outbox, await this.owner())
      await this.clear(store)
      await advance({ ...BEGINNING, user: null })
    })
  }

  /** Notes a change in the transaction that stores it. */
  async addVariation(document: Document): Promise<unknown> {
    const { schema, originalValues, syncChanges, do_dontSync: leftOut = [] } = document
    if (!syncChanges || !schema.services.includes('synchronization')) return undefined
    if (!document.inserted && !document.deleted) {
      const changed = schema.properties.filter(
        ({ name }) => originalValues?.has(name) && !leftOut.includes(name),
      )
      if (changed.length === 0) return undefined
      if (changed.some(({ pk }) => pk)) throw new Error('Cannot sync a primary key change')
    }
    const messages = openMessages(this.session.sync!, HANDLER, document.dataStore!)
    await new Outbox(messages).add(this.user, generateUID24(), [document], false, {
      ...(leftOut.length > 0 && { leftOut }),
      ...(document.suspendSync && { isSuspended: true }),
    })
    return '*'
  }

  /** From now on changes of the class say what was there before. */
  enableOptimisticLock(name: string): void {
    this.locked.add(name)
  }

  /** Asks for all documents of the class in the next exchange. Changes of the class wait until they have come. */
  resyncClass(name: string): void {
    this.toResync.add(name)
  }

  resetSessionFlags(): void {
    this.sessionFlags = ALL_FLAGS
  }

  setSessionFlag(flags: number): void {
    this.sessionFlags |= flags
  }

  resetSessionFlag(flags: number): void {
    this.sessionFlags &= ~flags
  }

  testSessionFlag(flags: number): boolean {
    return (this.sessionFlags & flags) !== 0
  }

  /** The number of changes that the server doesn't have yet. */
  variationNumber(): Promise<number> {
    return this.transaction(async ({ outbox }) => (await outbox.waitingNames(this.user)).length)
  }

  async lastSynchronization(): Promise<Date | null> {
    const { ts } = await this.transaction(async ({ position }) => position)
    return ts === null ? null : new Date(ts)
  }

  /** Milliseconds of the last synchronisation, or of the running one. */
  getElapsedTimes(): { serverTime: number; networkTime: number; clientTime: number } {
    const { start, end } = this.times
    const { server, network } = this.server.times
    const all = (this.isSynchronizing ? performance.now() : end) - start
    return { serverTime: server, networkTime: network, clientTime: all - server - network }
  }

  /** The documents of the last synchronisation that the server couldn't store, and those that can't be stored here. */
  getAllDocsInError(): { serverErrors: Collection; clientErrors: Collection } {
    const listOf = (documents: readonly Document[]): Collection => {
      const list = new Collection(this.session)
      for (const document of documents) list.add(document)
      return list
    }
    return { serverErrors: listOf(this.serverErrors), clientErrors: listOf(this.clientErrors) }
  }

  /** What the server has refused, until somebody was told. */
  refusals(): Promise<Entry[]> {
    return this.transaction(({ outbox }) => outbox.settled(this.user))
  }

  wasTold(uid: string): Promise<void> {
    return this.transaction(({ outbox }) => outbox.remove({ uid }))
  }

  /**
   * Sends what waits and takes what has changed, in as many exchanges as the server wants. False when the server isn't
   * there, or has refused something.
   */
  synchronize(): Promise<boolean> {
    this.running ??= this.run().finally(() => (this.running = undefined))
    return this.running
  }

  /** Runs a command of the server. Null when it isn't there or refuses. */
  query(command: string, parameters: readonly unknown[] = []): Promise<DataMap | null> {
    return this.server.query(command, parameters)
  }

  /**
   * Takes documents that have come in another way, in the form in which the server answers. False when the server has
   * refused some of them. `domain`: only documents of this one.
   */
  async processAndSave(root: SentDocument, domain = ''): Promise<boolean> {
    const { refused } = await this.transaction(({ store, outbox }) =>
      this.takeDocuments(root, { store, outbox, domain, sent: [], isSynchronisation: false }),
    )
    return refused.size === 0
  }

  private async run(): Promise<boolean> {
    const { times } = this
    times.start = performance.now()
    Object.assign(this.server.times, { server: 0, network: 0 })
    this.hasLeft = false
    this.hooks.begin()
    Object.assign(this, { aborted: false, totalDocuments: -1, serverErrors: [], clientErrors: [] })
    Object.assign(this, { processedDocs: 0, actualDocument: 0, totalChanges: 0 })
    try {
      return await this.exchangeAll()
    } finally {
      times.end = performance.now()
    }
  }

  private async exchangeAll(): Promise<boolean> {
    if (!(await this.server.isReachable())) return false
    let isRight = true
    for (let isComplete = false; !isComplete && !this.aborted;) {
      if (this.hasLeft) return false
      const { position, entries } = await this.transaction(async ({ position: known, outbox }) => ({
        position: known,
        entries: (await outbox.waiting(this.user)).filter((entry) => this.mustLeave(entry)),
      }))
      this.session.dttobj.log(`Start synchronization from ID=${position.from}`)
      const root = await this.server.post('ss', this.describe(position), this.contentOf(entries))
      if (!root || this.hasLeft) return false
      isComplete = root.completed !== 'no' || !this.testSessionFlag(sessionFlags.receive)
      isRight = (await this.take(root, { position, entries, isComplete, isRight })) && isRight
      this.tellEnd(root, isComplete)
    }
    return isRight && this.clientErrors.length === 0 && !this.aborted
  }

  private tellEnd({ maxid }: SentDocument, isComplete: boolean): void {
    const { dttobj } = this.session
    if (this.totalDocuments >= 0) dttobj.log(`Total documents to sync = ${this.totalDocuments}`)
    dttobj.log(`End synchronization. Server MaxID=${plainText(maxid)}`)
    if (!isComplete) dttobj.log('Synchronization is not yet completed. Running again.')
  }

  private mustLeave({ body }: Entry): boolean {
    if (body.isSuspended || !this.testSessionFlag(sessionFlags.send)) return false
    return !Object.keys(body.changed).some((dna) => this.toResync.has(parseDNA(dna).className))
  }

  private describe({ domain, lastDoc, ts, from }: Position): string {
    const { maxDocuments = 0 } = this.settings
    const time = ts === null ? '' : valueToText(new Date(ts), this.session)
    const texts = {
      dom: domain,
      lastdoc: lastDoc,
      ts: time,
      from,
      ...(this.preCount && { precount: '1' }),
      max: String(maxDocuments),
    }
    return Object.entries(texts)
      .map(([name, text]) => attribute(name, text))
      .join('')
  }

  private contentOf(entries: readonly Entry[]): string[] {
    const changes = entries.map((entry) => {
      const [json] = Object.values(entry.body.changed)
      const document = readOwn(this.session, json)
      return changeElement(entry, document, this.locked.has(document.schema.className))
    })
    return [...changes, ...[...this.toResync].map((name) => `<rs${attribute('cls', name)}/>`)]
  }

  /** Takes the server's answer in one transaction. Only what was sent leaves the outbox. */
  private async take(
    root: SentDocument,
    sent: { position: Position; entries: readonly Entry[]; isComplete: boolean; isRight: boolean },
  ): Promise<boolean> {
    const { maxid, dom, lastdoc } = root
    if (maxid === undefined) throw new Error('The server doesn’t say how far it has got')
    this.count(root)
    const isRight = await this.transaction(async ({ store, outbox, advance }) => {
      const { refused, failed } = await this.takeDocuments(root, {
        store,
        outbox,
        domain: '',
        sent: sent.entries,
        isSynchronisation: true,
      })
      for (const entry of sent.entries) {
        const text = Object.keys(entry.body.changed).map((dna) => refused.get(dna))[0]
        if (text === undefined) await outbox.remove(entry)
        else await outbox.update(entry, { refused: text })
      }
      const isFine = sent.isRight && refused.size === 0
      // What isn't taken now has to come another time.
      if (!this.testSessionFlag(sessionFlags.receive)) return isFine
      await advance({
        user: this.user,
        from: plainText(maxid),
        domain: plainText(dom ?? ''),
        lastDoc: plainText(lastdoc ?? ''),
        ts: sent.isComplete && isFine && failed.length === 0 ? new Date().toISOString() : sent.position.ts,
      })
      return isFine
    })
    // The server goes on with a class in the next exchange as long as it names a last document.
    if (!lastdoc || root.resync === 'yes') this.toResync.clear()
    for (const { cls } of listIn(root.rs)) this.resyncClass(plainText(cls))
    return isRight
  }

  private count(root: SentDocument): void {
    if (this.preCount) this.totalDocuments = Number(root.total ?? -1)
    else if (this.totalDocuments < 0 && !this.settings.maxDocuments)
      this.totalDocuments = listIn(root.do).filter(({ ss_err }) => Number(ss_err) !== 2).length
    this.preCount = false
  }

  private async takeDocuments(
    root: SentDocument,
    { store, outbox, domain, sent, isSynchronisation }: Taking,
  ): Promise<ReceivedDocuments> {
    const ids = new Set(sent.map(({ id }) => id))
    const newer = (await outbox.waiting(this.user)).filter(({ id }) => !ids.has(id))
    const { byPosition = [] } = this.settings
    const compares = !isSynchronisation && this.testSessionFlag(sessionFlags.compareOld)
    const received = new ReceivedDocuments(this.session, {
      store,
      domain,
      earlier: isSynchronisation ? this.clientErrors : [],
      counts: this,
      rows: this.rowsIn(store, newer),
      comparesOld: (name) => compares && this.locked.has(name),
      isByPosition: (name) => byPosition.includes(name),
    })
    for (const document of listIn(root.do)) await received.take(document)
    if (this.testSessionFlag(sessionFlags.receive)) await received.store()
    this.serverErrors.push(...received.serverErrors)
    this.clientErrors = received.failed
    for (const { document, property } of received.conflicts) {
      if (!this.conflictList.includes(document)) this.conflictList.push(document)
      this.conflictPropList.push(`${document.getDNA()}§§§${property}`)
    }
    return received
  }

  private openStore(): Database {
    const { session } = this
    const model = copiedClasses(session.application)[0]?.schema.datamodel
    const known = model && (session.getDefaultInstance(model) as Database | undefined)
    if (!known) throw new Error('The phone has no database to synchronise')
    return known.apart()
  }

  /** Each transaction has a database object of its own, as those of copies have. */
  private transaction<T>(work: (step: Step) => Promise<T>): Promise<T> {
    const store = this.openStore()
    const messages = openMessages(this.session.sync!, HANDLER, store)
    return store.transaction(async () => {
      const [row] = await messages.load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
      const outbox = new Outbox(messages)
      const advance: Step['advance'] = (next) =>
        messages.update({ id: BOOKKEEPING_ROW, ts: new Date(), body: next })
      let position = isRecord(row?.body) ? (row.body as unknown as Position) : BEGINNING
      const isOther = position.user !== undefined && position.user !== this.user
      if (isOther) {
        await this.clear(store)
        position = { ...BEGINNING, user: this.user }
        await advance(position)
      }
      // Somebody may have mistyped the password before. What it doesn't open waits for the right one.
      const sealed = await outbox.sealed(this.user)
      const closed = await unseal(outbox, await this.owner())
      // Who is back sees at once what the server doesn't have yet.
      if (isOther || closed.length < sealed.length) {
        const names = copiedClasses(this.session.application).map(({ schema }) => schema.className)
        await this.rowsIn(store, await outbox.waiting(this.user)).showChanges(names)
      }
      return work({ store, outbox, position, advance })
    })
  }

  /** `waiting`: changes that lie on top of what the server sends. */
  private rowsIn(store: Database, waiting: readonly Entry[] = []): CopiedRows {
    const changesOf: WaitingChanges = async (names) =>
      names ? waiting.filter(({ body }) => names.some((name) => name in body.changed)) : waiting
    return new CopiedRows(this.session, store, changesOf, { hooks: this.hooks })
  }

  private async clear(store: Database): Promise<void> {
    const rows = this.rowsIn(store)
    for (const { schema } of copiedClasses(this.session.application)) await rows.clear(schema)
  }

  /** Only who knows the password reads what the user has left. */
  private async owner(): Promise<{ user: string; key: string | undefined }> {
    const { user, settings } = this
    return { user, key: settings.password ? await hashPassword(user, settings.password) : undefined }
  }
}
