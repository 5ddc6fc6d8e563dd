// The older way of keeping documents on a phone and on a server: forms that are posted to an address, without a channel.
// Documents, outbox and progress are stored as those of copies are.

import { generateUID24 } from '../../../../common/ids'
import { parseJson, isRecord } from '../../../../common/values'
import { plainText } from '../../../../common/texts'
import type { Database } from '../../../database/database'
import { DataMap } from '../../../dataMaps/dataMap'
import { loadByDNA, parseDNA } from '../../../documents/dna'
import { Document } from '../../../documents/document'
import { findDocumentClass } from '../../../documents/documentClasses'
import { toError } from '../../../errors/exceptions'
import type { Session } from '../../../session/session'
import type { DataType } from '../../../values/convert'
import { BOOKKEEPING_ROW } from '../../messages/messageStore'
import { openMessages } from '../../messages/storedMessages'
import { CopiedRows } from '../copiedRows'
import { copiedClasses } from '../copyKeeper'
import { isWaiting, Outbox } from '../outbox'
import type { Entry } from '../outbox'
import {
  attribute,
  changeElement,
  decoded,
  errorsIn,
  listIn,
  namesIn,
  takeValues,
  textToValue,
  valueToText,
} from './changeForms'
import type { SentDocument } from './changeForms'

export interface HttpSyncSettings {
  /** A password only goes to an encrypted address. */
  readonly url: string
  readonly username?: string
  readonly password?: string
  /** Seconds in which the server must say that it is there. 0: nobody asks. */
  readonly checkServer?: number
  /** Seconds for each request. 0: no limit. */
  readonly connectionTimeout?: number
  /** Most documents of one exchange. 0: no limit. */
  readonly maxDocuments?: number
  /** Classes whose changes the server refuses when somebody else has changed the same. */
  readonly locked?: readonly string[]
}

/** What the server wants to hear again in the next request. */
interface Position {
  readonly from: string
  readonly domain: string
  readonly lastDoc: string
  /** When everything had come the last time. */
  readonly ts: string | null
}

const BEGINNING: Position = { from: '0', domain: '', lastDoc: '', ts: null }
/** The name of the outbox's table. */
const HANDLER = 'HTTP'
const FORMAT = 1
const SECOND = 1000
const SERVER_DATE = 'DD-MM-YYYY HH:mm:ss'
/** The server's codes of column types. */
const COLUMN_TYPES: Readonly<Record<string, DataType>> = {
  1: 'i',
  2: 'f',
  3: 'd',
  4: 'd',
  5: 'vc',
  6: 'da',
  7: 'ti',
  8: 'dt',
  10: 'bl',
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

export class HttpSync {
  /** Set to end the running synchronisation after the present exchange. */
  aborted = false
  /** Documents that have come in this synchronisation. */
  processedDocs = 0
  private readonly toResync = new Set<string>()
  private running: Promise<boolean> | undefined

  constructor(
    private readonly session: Session,
    private readonly settings: HttpSyncSettings,
  ) {
    const { protocol, hostname } = new URL(settings.url)
    if (settings.password && protocol !== 'https:' && !['localhost', '127.0.0.1'].includes(hostname))
      throw new Error('The password of the synchronisation may only go to an address with "https:"')
  }

  /** Notes a change in the transaction that stores it. */
  async addVariation(document: Document): Promise<unknown> {
    if (!document.schema.services.includes('synchronization')) return undefined
    const messages = openMessages(this.session.sync!, HANDLER, document.dataStore!)
    await new Outbox(messages).add('', generateUID24(), [document], false)
    return '*'
  }

  /** Asks for all documents of the class in the next exchange. */
  resyncClass(name: string): void {
    this.toResync.add(name)
  }

  /** The number of changes that the server doesn't have yet. */
  variationNumber(): Promise<number> {
    return this.transaction(async ({ outbox }) => (await outbox.waiting('')).length)
  }

  async lastSynchronization(): Promise<Date | null> {
    const { ts } = await this.transaction(async ({ position }) => position)
    return ts === null ? null : new Date(ts)
  }

  /** What the server has refused, until somebody was told. */
  refusals(): Promise<Entry[]> {
    return this.transaction(async ({ outbox }) =>
      (await outbox.entries()).filter((entry) => !isWaiting(entry)),
    )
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
  async query(command: string, parameters: readonly unknown[] = []): Promise<DataMap | null> {
    if (!(await this.isReachable())) return null
    const values = parameters.map((value) => `<par${attribute('val', valueToText(value, this.session))}/>`)
    const root = await this.post('qry', attribute('cmd', command), values)
    return root && this.readRows(root)
  }

  private async run(): Promise<boolean> {
    this.aborted = false
    this.processedDocs = 0
    if (!(await this.isReachable())) return false
    let isRight = true
    for (let isComplete = false; !isComplete && !this.aborted;) {
      const { position, entries } = await this.transaction(async ({ position: known, outbox }) => ({
        position: known,
        entries: await outbox.waiting(''),
      }))
      const root = await this.post('ss', this.describe(position), this.contentOf(entries))
      if (!root) return false
      isComplete = root.completed !== 'no'
      isRight = (await this.take(root, { position, entries, isComplete, isRight })) && isRight
    }
    return isRight && !this.aborted
  }

  private describe({ domain, lastDoc, ts, from }: Position): string {
    const { maxDocuments = 0 } = this.settings
    const time = ts === null ? '' : valueToText(new Date(ts), this.session)
    const texts = { dom: domain, lastdoc: lastDoc, ts: time, from, max: String(maxDocuments) }
    return Object.entries(texts)
      .map(([name, text]) => attribute(name, text))
      .join('')
  }

  private contentOf(entries: readonly Entry[]): string[] {
    const { locked = [] } = this.settings
    const changes = entries.map((entry) => {
      const [json] = Object.values(entry.body.changed)
      const document = Document.fromJSON(this.session, json, { source: 'own' })
      return changeElement(entry, document, locked.includes(document.schema.className))
    })
    return [...changes, ...[...this.toResync].map((name) => `<rs${attribute('cls', name)}/>`)]
  }

  /** Takes the server's answer in one transaction. Only what was sent leaves the outbox. */
  private take(
    root: SentDocument,
    sent: { position: Position; entries: readonly Entry[]; isComplete: boolean; isRight: boolean },
  ): Promise<boolean> {
    const { maxid, dom, lastdoc } = root
    if (maxid === undefined) throw new Error('The server doesn’t say how far it has got')
    const documents = listIn(root.do)
    return this.transaction(async ({ store, outbox, advance }) => {
      const ids = new Set(sent.entries.map(({ id }) => id))
      const newer = (await outbox.waiting('')).filter(({ id }) => !ids.has(id))
      const rows = new CopiedRows(this.session, store, newer, new Set())
      const refused = new Map<string, string>()
      const pieces = this.session.application.longWork.begin(this.session)
      for (const document of documents) {
        if (pieces.isOver()) await pieces.next()
        const errors = errorsIn(document)
        if (errors.length > 0 || Number(document.ss_err) > 0)
          refused.set(namesIn(document).at(-1) ?? '', errors.join('\n'))
        if (Number(document.ss_err) !== 2) await this.apply(document, store, rows)
      }
      for (const entry of sent.entries) {
        const text = Object.keys(entry.body.changed).map((dna) => refused.get(dna))[0]
        if (text === undefined) await outbox.remove(entry)
        else await outbox.update(entry, { refused: text })
      }
      const isRight = sent.isRight && refused.size === 0
      await advance({
        from: plainText(maxid),
        domain: plainText(dom ?? ''),
        lastDoc: plainText(lastdoc ?? ''),
        ts: sent.isComplete && isRight ? new Date().toISOString() : sent.position.ts,
      })
      this.toResync.clear()
      for (const { cls } of listIn(root.rs)) this.resyncClass(plainText(cls))
      return isRight
    })
  }

  private async apply(sent: SentDocument, store: Database, rows: CopiedRows): Promise<void> {
    const names = namesIn(sent)
    const dna = names.at(-1) ?? ''
    const Content = findDocumentClass(this.session.application, parseDNA(dna).className)
    if (!Content?.schema.services.includes('synchronization')) {
      this.session.dttobj.addWarning('', `The server has sent a document that nobody copies: ${dna}`)
      return
    }
    this.processedDocs++
    if (sent.ss_stt === 'D') return rows.remove(dna)
    const document = await loadByDNA(this.session, dna, { skipLoad: true })
    const isWhole = sent.ss_id === 0
    if (!isWhole) await document.load({ childLevel: 0, reload: true, remote: false, dataStore: store })
    takeValues(document, sent, isWhole)
    await this.connect(document, names.at(-2))
    await rows.put(document.intoJSON({ skipStatus: false, childLevel: 0 }))
  }

  /** A child knows its parent by key, which the server doesn't repeat. */
  private async connect(document: Document, above: string | undefined): Promise<void> {
    if (above === undefined) return
    const parent = await loadByDNA(this.session, above, { skipLoad: true })
    const { className } = document.schema
    const definition = parent.schema.collections.find(({ contentType }) => contentType === className)
    for (const [i, name] of (definition?.fks ?? []).entries())
      document.assignValue(name, parent.getColumn(definition!.pks[i]!), false)
  }

  /** Gives the answer of the server, or null when it has refused. */
  private async post(
    element: string,
    attributes: string,
    content: readonly string[],
  ): Promise<SentDocument | null> {
    const { url, username = '', password = '', connectionTimeout = 0 } = this.settings
    const login = attribute('username', username) + attribute('password', password)
    const answer = await this.session.fs.url(url).post({
      params: {
        SYNCDATA: `<${element}${login}${attributes}>${content.join('')}</${element}>`,
        WCI: 'SYNC',
        FTR: FORMAT,
      },
      ...(connectionTimeout > 0 && { timeOut: connectionTimeout * SECOND }),
    })
    if (answer.error) throw answer.error
    const read = parseJson(plainText(answer.body ?? ''))
    const root = isRecord(read) ? read[element] : undefined
    if (!isRecord(root)) throw new Error('The server’s answer can’t be read')
    if (root.canceled !== 'yes' && !root.error) return root
    this.session.dttobj.addWarning('', `The server has refused: ${decoded(root.error ?? 'canceled')}`)
    return null
  }

  private async isReachable(): Promise<boolean> {
    const { url, checkServer = 5 } = this.settings
    if (checkServer === 0 || (this.session.runsLocally() && !this.session.device.isInsideShell())) return true
    const { error, status = 0 } = await this.session.fs.url(url).get({ timeOut: checkServer * SECOND })
    if (!error && status < 400) return true
    const reason = error ? toError(error).message : `status ${status}`
    this.session.dttobj.addWarning('', `The server isn’t there: ${reason}`)
    return false
  }

  private readRows({ MD, Rows }: SentDocument): DataMap {
    const columns = listIn(isRecord(MD) ? MD.Column : undefined).map(({ Name, Type }) => ({
      name: plainText(Name),
      datatype: COLUMN_TYPES[plainText(Type)],
    }))
    const map = new DataMap(this.session)
    map.schema = { p: columns.map((column) => ({ ...column, unbound: true })) }
    for (const row of listIn(isRecord(Rows) ? Rows.Row : undefined)) {
      const values = columns.map(({ name, datatype }, i) => [
        name,
        textToValue(row[`c${i + 1}`], datatype, this.session, SERVER_DATE),
      ])
      map.add(Object.fromEntries(values) as Record<string, unknown>)
    }
    return map
  }

  /** Each transaction has a database object of its own, as those of copies have. */
  private transaction<T>(work: (step: Step) => Promise<T>): Promise<T> {
    const { session } = this
    const model = copiedClasses(session.application)[0]?.schema.datamodel
    const known = model && (session.getDefaultInstance(model) as Database | undefined)
    if (!known) throw new Error('The phone has no database to synchronise')
    const store = known.apart()
    const messages = openMessages(session.sync!, HANDLER, store)
    return store.transaction(async () => {
      const [row] = await messages.load({ fromId: BOOKKEEPING_ROW, toId: BOOKKEEPING_ROW })
      return work({
        store,
        outbox: new Outbox(messages),
        position: isRecord(row?.body) ? (row.body as unknown as Position) : BEGINNING,
        advance: (position) => messages.update({ id: BOOKKEEPING_ROW, ts: new Date(), body: position }),
      })
    })
  }
}
