// Runs the save hooks of documents that a phone has received, so that an app can keep tables of its own in step with them.
// Copies are written in a transaction of their own, for whose end a hook that saves something would wait. So that
// transaction only notes what has come, and the hooks run after it, one after the other, also when the phone was switched
// off in between. One during which that happens runs again.

import type { Database } from '../../../database/database'
import { ensureTable } from '../../../database/ownTable'
import type { OwnTable } from '../../../database/ownTable'
import type { Document } from '../../../documents/document'
import type { DocumentClass } from '../../../documents/documentClass'
import type { DocumentSchema } from '../../../documents/documentSchema'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { SAVE_PHASES } from '../../../documents/saving/documentSaving'
import { toError } from '../../../errors/exceptions'
import type { Session } from '../../../session/session'
import { copiedClasses } from '../copyKeeper'
import { changeOf, isSame, readOwn } from '../ownJson'

const RECEIVED: OwnTable = {
  name: 'z_received',
  creation: ['create table z_received (id integer primary key autoincrement, class text, change text)'],
}
/** Keeps other tabs from running the same hooks. */
const LOCK = 'received'
const RETRY_PAUSE = 60_000
/** Stands in a change that a hook of another phone has made. */
const OF_HOOK = '@s.ofHook'

export class ReceivedHooks {
  private isRunning = false
  private isAsked = false
  private hasBegun = false

  constructor(
    private readonly session: Session,
    /** A database object for statements of their own. */
    private readonly openStore: () => Database,
    /** Stores what the hooks have changed in the document itself. */
    private readonly keep: (document: Document) => Promise<unknown>,
  ) {}

  /** Goes on with what was left when the phone was switched off. */
  begin(): void {
    if (this.hasBegun) return
    this.hasBegun = true
    if (this.isEverNeeded()) this.start()
  }

  /** Notes the change in the transaction that stores it. `isOfHook`: a hook of another phone has made it. */
  async note(store: Database, document: Document, isOfHook = false): Promise<void> {
    await ensureTable(this.session, store, RECEIVED)
    const texts = [
      document.schema.className,
      JSON.stringify({ ...changeOf(document), ...(isOfHook && { [OF_HOOK]: true }) }),
    ]
    const values = texts.map((text) => store.toSql(text, 'cl')).join(', ')
    await store.executeSQL(`insert into z_received (class, change) values (${values})`, false)
    store.afterCommit(() => this.start())
  }

  /** The documents of the class go. */
  async forget(store: Database, { className }: DocumentSchema): Promise<void> {
    if (!this.isEverNeeded()) return
    await ensureTable(this.session, store, RECEIVED)
    await store.executeSQL(`delete from z_received where class = ${store.toSql(className, 'vc')}`, false)
  }

  private isEverNeeded(): boolean {
    return copiedClasses(this.session.application).some(hasSaveHook)
  }

  private start(): void {
    this.isAsked = true
    if (!this.isRunning) this.session.sync!.run(() => this.run())
  }

  private async run(): Promise<void> {
    this.isRunning = true
    const store = this.openStore()
    try {
      while (this.isAsked) {
        this.isAsked = false
        await ensureTable(this.session, store, RECEIVED)
        await store.exclusively(LOCK, async () => {
          while (await this.runNext(store));
        })
      }
    } catch (error) {
      const { sync } = this.session
      // The phone may have no space left, or another tab is busy with them.
      sync!.warn(`The hooks of received documents wait: ${toError(error).message}`)
      sync!.ports.clock.start(RETRY_PAUSE, () => this.start())
    } finally {
      this.isRunning = false
    }
  }

  /** False when there is nothing left. */
  private async runNext(store: Database): Promise<boolean> {
    const { rows } = await store.executeSQL('select id, change from z_received order by id limit 1', true)
    const [next] = rows as readonly { id: number; change: string }[]
    if (!next) return false
    let doc: Document | undefined
    try {
      // An older version of the app may have left classes that this one no longer has.
      const { [OF_HOOK]: isOfHook = false, ...change } = JSON.parse(next.change) as DocumentJson
      doc = readOwn(this.session, change)
      await this.runHooks(doc, isOfHook === true)
    } catch (thrown) {
      // The copy stays as the cloud has it, and the next ones don't wait for this one.
      const error = toError(thrown)
      const { dttobj, sync } = this.session
      dttobj.addException('', error)
      sync!.run(() => sync!.DO.onError?.({ error, serverSide: false, ...(doc && { doc }) }))
    }
    await store.executeSQL(`delete from z_received where id = ${next.id}`, false)
    return true
  }

  /**
   * What a hook makes of another phone's answer isn't kept. If it were something new each time, such as the time, the phones
   * would answer each other without end.
   */
  private async runHooks(document: Document, isOfHook: boolean): Promise<void> {
    const { intProps, schema } = document
    intProps.syncVariation = { dna: document.getDNA() }
    const received = new Map(schema.properties.map(({ name }) => [name, document.getColumn(name)]))
    for (const phase of SAVE_PHASES) {
      if (phase === 'afterSave' && isOfHook)
        for (const [name, value] of received) document.assignValue(name, value, false)
      else if (phase === 'afterSave' && !document.deleted) await this.keepChanged(document, received)
      // It is stored already, so there is nothing that a hook could stop.
      await document.onSave?.(phase, { cancel: false, skip: false })
    }
  }

  private async keepChanged(document: Document, received: ReadonlyMap<string, unknown>): Promise<void> {
    const changed = [...received].filter(
      ([name, value]) =>
        document.schema.columns.get(name)!.isMaster() && !isSame(value, document.getColumn(name)),
    )
    if (changed.length === 0) return
    const copy = readOwn(this.session, changeOf(document))
    copy.setOriginal({ childLevel: 0 })
    for (const [name, value] of changed) copy.setOriginalValue(name, value)
    await this.keep(copy)
  }
}

export function hasSaveHook({ prototype, fastDiff }: DocumentClass): boolean {
  return prototype.onSave !== undefined && fastDiff !== true
}
