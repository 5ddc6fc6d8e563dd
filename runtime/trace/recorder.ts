// Records what one session does. It holds no values that people have typed: only names of operations, statements without
// their values, and the texts of warnings and errors.

import { generateUID24, generateUID36 } from '../../common/ids'
import { plainText } from '../../common/texts'
import { dayOf, traceAddressOf } from './days'
import type { Session } from './session'
import { itemTypes } from './items'
import type { ItemType, TracedSession, TraceItem, TraceRequest, TraceStore } from './items'
import { convertValue } from './live/convertValue'

/** Items of one request. A stranger can send a million messages at once. */
const MOST_ITEMS = 1000
/** What is remembered of a session that may never be written. */
const MOST_EARLIER = 30
/** Milliseconds after which an operation is noted before it has ended. Its process may die meanwhile. */
const LONG = 250
const LONGEST_VERSION = 60
const LONGEST_PROBLEM = 200
/** Outcomes of operations whose phone had gone before its answer. */
const UNHEARD: ReadonlySet<string> = new Set(['unheard', 'late'])
/** The name of a class, and of what was called there. Loads and saves have a blank between them. */
const METHOD = /^[\w.]+\.\w+$/
/** The entry of a session in the index has little room. */
const LONGEST_UNHEARD = 100

interface Operation {
  readonly name: string
  readonly start: number
  isNoted: boolean
}

export class Recorder {
  private request: TraceRequest | null = null
  private name: string | undefined
  private entry: TracedSession
  /** What the session did before somebody wanted to know. */
  private earlier: TraceRequest[] = []
  private isAskedFor = false
  private isWritten = false
  /** A session serves its phone only until that has gone. */
  private isOfPhone = false
  private readonly running = new Set<Operation>()

  constructor(
    private readonly session: Session,
    private readonly store: TraceStore,
    /** False once the app wants the session to stay out of the files. */
    private readonly mayTell: () => boolean,
  ) {
    this.entry = {
      sessionID: generateUID36(),
      buildVersion: plainText(session.application.info.buildVersion ?? '').slice(0, LONGEST_VERSION),
      start: new Date(),
      updated: new Date(),
    }
  }

  setRequestName(name: string): void {
    this.name ??= name
  }

  /** Gives the item's id, under which its result can refer to it. */
  add(type: ItemType, content: Pick<TraceItem, 'objid' | 'kind' | 'name' | 'msg' | 'params'>): string {
    const request = (this.request ??= this.open())
    const { items, start, id } = request
    if (items.length >= MOST_ITEMS) return ''
    const now = Date.now()
    const dt = now - start.getTime()
    const before = items.at(-1)
    items.push({
      ...(dt > 0 && { dt, ...(before && { delta: dt - (before.dt ?? 0) }) }),
      ...content,
      ...(content.msg !== undefined && { msg: asItIs(content.msg) }),
      type,
      timeStamp: now,
    })
    return `ite-${id}-${items.length}`
  }

  /** Records an operation of the cloud. The caller says how it has ended. */
  begin(name: string): (outcome: string) => void {
    const operation: Operation = { name, start: performance.now(), isNoted: false }
    this.running.add(operation)
    this.isOfPhone ||= this.session.servesPhone
    this.store.expect(this, false)
    return (outcome) => {
      this.running.delete(operation)
      if (UNHEARD.has(outcome) && METHOD.test(name)) this.noteUnheard(name)
      this.note(operation, outcome)
    }
  }

  /** Records what the phone of this session has recorded. */
  takeOver(request: TraceRequest): void {
    this.earlier.push(request)
    for (const { type, kind, msg, params } of request.items) {
      const text = plainText(params?.find(({ _n }) => _n === 'message')?._v ?? msg ?? '')
      if (type === itemTypes.exception) this.count('exceptions', text)
      else if (type === itemTypes.warning) this.count('warnings', text)
      else if (kind === 'refusal') this.count('refusals', text)
    }
    this.store.expect(this, false)
  }

  /** The item just added tells of a failure. `text`: what the list of sessions shows of it. */
  count(kind: 'exceptions' | 'warnings' | 'refusals', text: string): void {
    this.beginDay()
    const { entry } = this
    entry[kind] = (entry[kind] ?? 0) + 1
    // Why somebody was refused tells most, and warnings are frequent.
    if (kind === 'refusals' || (kind === 'exceptions' && !entry.refusals))
      entry.problem = text.slice(0, LONGEST_PROBLEM)
    this.store.expect(this, true)
  }

  /** Hands over what has been recorded, unless nobody wants to read of this session. */
  close(): void {
    this.noteRunning()
    const { request, name } = this
    this.request = null
    this.name = undefined
    if (request) {
      request.name = name ?? request.items.find((item) => item.name)?.name ?? 'Request 0'
      request.timeStamp = Date.now()
      this.earlier.push(request)
    }
    if (this.earlier.length === 0) return
    if (!this.isWanted()) {
      this.forgetOldest()
      return
    }
    this.beginDay()
    const { sessionName } = this.session
    if (sessionName) this.entry.sessionName = sessionName
    if (this.isOfPhone) this.entry.phone = true
    this.isWritten = true
    for (const one of this.earlier.splice(0)) this.store.save(this.entry, one)
  }

  /** Has the session written in any case, and gives the address under which its trace is found. */
  keep(): string {
    this.isAskedFor = true
    this.beginDay()
    this.store.expect(this, false)
    return traceAddressOf(this.entry)
  }

  ended(): void {
    this.close()
    if (this.isWritten) this.endEntry()
  }

  /** What matters of it is for the reader to say. */
  private noteUnheard(name: string): void {
    this.beginDay()
    const names = new Set([name, ...(this.entry.unheard?.split(',') ?? [])])
    this.entry.unheard = [...names].join().slice(0, LONGEST_UNHEARD)
  }

  private noteRunning(): void {
    for (const operation of this.running) {
      if (operation.isNoted) continue
      if (performance.now() - operation.start < LONG) this.store.expect(this, false)
      else {
        operation.isNoted = true
        this.note(operation, 'begun')
      }
    }
  }

  private note({ name, start }: Operation, outcome: string): void {
    const msg = [name, outcome, `${Math.round(performance.now() - start)} ms`]
    this.add(itemTypes.log, { kind: 'operation', msg })
  }

  private open(): TraceRequest {
    this.isOfPhone ||= this.session.servesPhone
    this.store.expect(this, false)
    return { id: generateUID24(), start: new Date(), items: [], delta: 0, fullTrace: false }
  }

  /** Each day has its own files. */
  private beginDay(): void {
    const now = new Date()
    if (dayOf(this.entry.start) === dayOf(now)) return
    if (this.isWritten) this.endEntry()
    this.isWritten = false
    const { sessionID, buildVersion } = this.entry
    this.entry = { sessionID, buildVersion, start: now, updated: now }
  }

  private endEntry(): void {
    this.entry.end = new Date()
    this.store.update(this.entry)
  }

  private forgetOldest(): void {
    let count = 0
    const first = this.earlier.findLastIndex(({ items }) => (count += items.length) > MOST_EARLIER)
    this.earlier = this.earlier.slice(first + 1)
  }

  /**
   * Passers-by are only kept with a failure, and so are programs, which ask all day. The parameter names the users who are
   * wanted, parted by commas; without it, all are.
   */
  private isWanted(): boolean {
    const { entry, isAskedFor } = this
    if (!this.mayTell()) return false
    if (isAskedFor || entry.exceptions || entry.warnings || entry.refusals) return true
    const { sessionName, isWebApi, application } = this.session
    if (!sessionName || isWebApi) return false
    const wanted = application.params.filterDttTrace
    if (!wanted) return true
    const name = sessionName.toLowerCase()
    return wanted
      .toLowerCase()
      .split(',')
      .some((piece) => name.includes(piece))
  }
}

/** It may have changed before it is written. A record that leads back to itself is shown with its own fields alone. */
function asItIs(msg: unknown): unknown {
  try {
    return JSON.parse(JSON.stringify(msg))
  } catch {
    return convertValue(msg, 1)
  }
}
