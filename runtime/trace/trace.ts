// The debug trace of a session tells the app's maintainers what it did. Warnings and exceptions always go to the log. While
// the parameter "enableDttTrace" is "true", the cloud also records them in files, with the operations of each session.

import type { ClientEvent } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { mustLog } from '../errors/exceptions'
import { withoutInput } from '../errors/withoutInput'
import type { LogLevel } from '../errors/log'
import type { Session } from './session'
import { itemTypes } from './items'
import type { ItemType, TraceItem } from './items'
import type { LiveRecord, LiveTrace } from './live/liveTrace'
import { readPhoneRequests } from './phoneRequests'
import { Recorder } from './recorder'
import { withoutValues } from './withoutValues'

export interface Trace {
  /** Whether somebody is shown what each event causes. */
  readonly enabled: boolean
  /** Set by the app: the files tell nothing of this session, whatever happens in it. */
  dontTrace: boolean
  /** Begins a request with the renderer's events. These may hold passwords. */
  beginRequest(events: readonly ClientEvent[]): void
  /** A handler begins, or without an id an operation of the cloud. The caller says when it has ended. */
  enter(name: string, id: string): () => void
  /** Names the open request, unless it already has a name. */
  setRequestName(name: string): void
  endRequest(): void
  /**
   * `id`: design id of the element concerned, or empty. Each exception is recorded only once. `input`: what has come from
   * outside. The texts in it are left out.
   */
  addException(id: string, error: Error, input?: unknown): void
  addWarning(id: string, message: string, input?: unknown): void
  /** Writes a line that the visitor has caused into the log, unless there are too many by now. */
  logLine(level: LogLevel, sender: string, text: string, data?: object): void
  /** Records a step. `values` must hold nothing that people have typed. */
  log(...values: readonly unknown[]): void
  /** Records an operation that a phone has asked for. The caller says how it has ended. */
  beginOperation(name: string): (outcome: string) => void
  /** Records why a phone was refused something. */
  addRefusal(sentence: string, input?: unknown): void
  /** Records a message that the user has read. */
  addMessage(text: string): void
  /** Records what the phone has recorded. `now`: the time there when it was sent. */
  takeOver(requests: unknown, now: unknown): void
  /** Records a statement, or a step of a transaction. Gives what its caller tells the number of rows; nothing when nobody wants to know. */
  addStatement(model: string, sql: string): ((rows: number) => void) | undefined
  /**
   * Has the session recorded whoever it is, and gives the address under which its trace is found. Empty while the trace is
   * off.
   */
  keep(): string
  /** Shows the developer at his own page what each event causes, until it is called without `deliver`. */
  showLive(deliver?: (record: LiveRecord) => void): Promise<void>
  /** The session has ended. */
  ended(): void
}

/** Lines that one session may log in a minute. A stranger can send a renderer's messages a million times over. */
const MOST_LINES = 100
const MINUTE = 60_000
const TRANSACTION_STEPS: ReadonlySet<string> = new Set(['begin', 'commit', 'rollback'])
const nothing = (): void => undefined

export class SessionTrace implements Trace {
  dontTrace = false
  private lines = 0
  private counting = performance.now()
  private kept: Recorder | undefined
  private lastWarning = ''
  private live: LiveTrace | undefined
  private isWatched = false
  private readonly recorded = new WeakSet<Error>()

  constructor(private readonly session: Session) {}

  beginRequest(events: readonly ClientEvent[]): void {
    this.live?.beginRequest(events)
  }

  enter(name: string, id: string): () => void {
    return this.live?.enter(name, id) ?? nothing
  }

  setRequestName(name: string): void {
    this.live?.setRequestName(name)
    this.recorder?.setRequestName(name)
  }

  endRequest(): void {
    this.live?.endRequest()
  }

  get enabled(): boolean {
    return this.isWatched
  }

  async showLive(deliver?: (record: LiveRecord) => void): Promise<void> {
    this.isWatched = deliver !== undefined
    if (!deliver) {
      this.live = undefined
      return
    }
    const { LiveTrace: Live } = await import('./live/liveTrace')
    // It may have been ended meanwhile.
    if (!this.enabled) return
    const { application, eleMap } = this.session
    const designIdOf = (id: string): string | undefined => {
      const element: { pid?: string } | undefined = eleMap.get(id)
      return element?.pid
    }
    this.live = new Live(plainText(application.info.id ?? ''), designIdOf, deliver)
  }

  addException(id: string, error: Error, input?: unknown): void {
    const isNew = mustLog(error)
    if (!isNew && this.recorded.has(error)) return
    const message = this.withoutInput(error.message, input)
    const stack = this.withoutInput(error.stack ?? '', input)
    if (isNew) this.write(`Exception: ${message}`, { id, stack })
    if (this.recorded.has(error)) return
    this.recorded.add(error)
    const params = [{ _n: 'message', _v: message }, ...(stack ? [{ _n: 'stack', _v: stack }] : [])]
    this.note(itemTypes.exception, { ...(id && { objid: id }), name: 'Exception', params })
    this.recorder?.count('exceptions', message)
  }

  addWarning(id: string, text: string, input?: unknown): void {
    const message = this.withoutInput(text, input)
    this.write(message, { id })
    // A form may say the same at each key that somebody presses.
    if (message === this.lastWarning) return
    this.lastWarning = message
    const params = [{ _n: 'message', _v: message }]
    this.note(itemTypes.warning, { ...(id && { objid: id }), name: 'Warning', params })
    this.recorder?.count('warnings', message)
  }

  log(...values: readonly unknown[]): void {
    // An error has no fields that could be written.
    const msg = values.map((one) => (one instanceof Error ? this.withoutInput(String(one)) : one))
    this.note(itemTypes.log, { msg })
  }

  beginOperation(name: string): (outcome: string) => void {
    return this.recorder?.begin(name) ?? nothing
  }

  addRefusal(text: string, input?: unknown): void {
    const sentence = this.withoutInput(text, input)
    this.note(itemTypes.log, { kind: 'refusal', msg: [sentence] })
    this.recorder?.count('refusals', sentence)
  }

  addMessage(text: string): void {
    this.note(itemTypes.log, { kind: 'message', msg: [this.withoutInput(text)] })
  }

  takeOver(requests: unknown, now: unknown): void {
    const { recorder } = this
    if (!recorder) return
    const delay = typeof now === 'number' ? Date.now() - now : 0
    for (const request of readPhoneRequests(requests, delay)) recorder.takeOver(request)
  }

  addStatement(model: string, sql: string): ((rows: number) => void) | undefined {
    const { application, logId } = this.session
    if (!this.live && (!this.recorder || application.params.logDttQueries !== 'true')) return undefined
    const start = performance.now()
    const statement = withoutValues(sql).replace(/\s+/g, ' ')
    const id = this.note(itemTypes.query, {
      name: TRANSACTION_STEPS.has(sql) ? `${model} ${sql} transaction` : `${model} query`,
      params: [
        { _n: 'DataModel', _v: model },
        { _n: 'SQL', _v: statement },
      ],
    })
    return (rows) => {
      const elapsed = Math.round(performance.now() - start)
      application.log('DEBUG', `${rows} rows in ${elapsed} ms: ${statement}`, 'DTT', { sid: logId })
      const params = [
        { _n: 'Total rows', _v: rows },
        // Rows hold names, addresses and passwords.
        { _n: 'Data', _v: '[]' },
        { _n: 'Elapsed time (ms)', _v: elapsed },
      ]
      this.note(itemTypes.result, { objid: id, params })
    }
  }

  keep(): string {
    return this.recorder?.keep() ?? ''
  }

  ended(): void {
    this.kept?.ended()
  }

  private get recorder(): Recorder | undefined {
    const { traceStore } = this.session
    if (!traceStore || this.dontTrace) return undefined
    return (this.kept ??= new Recorder(this.session, traceStore, () => !this.dontTrace))
  }

  /** Gives the item's id. */
  private note(type: ItemType, content: Omit<TraceItem, 'type' | 'timeStamp'>): string {
    const id = this.recorder?.add(type, content) ?? ''
    return this.live?.add(type, content) ?? id
  }

  private withoutInput(text: string, input?: unknown): string {
    return withoutInput(text, [input, this.session.typedTexts()])
  }

  private write(message: string, data: object): void {
    this.logLine('WARN', 'DTT', message, data)
  }

  logLine(level: LogLevel, sender: string, message: string, data?: object): void {
    const { application, logId } = this.session
    const now = performance.now()
    if (now - this.counting > MINUTE) {
      this.counting = now
      this.lines = 0
    }
    if (this.lines === MOST_LINES) return
    this.lines++
    const text = this.lines === MOST_LINES ? 'Too many lines: the next ones are left out' : message
    application.log(level, text, sender, { sid: logId, ...data })
  }
}
