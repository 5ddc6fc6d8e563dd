// Records what one session does. It holds no values that people have typed: only names of operations, statements without
// their values, and the texts of warnings and errors.

import { generateUID24, generateUID36 } from '../../common/ids'
import { plainText } from '../../common/texts'
import type { Session } from './session'
import { itemTypes } from './items'
import type { ItemType, TracedSession, TraceItem, TraceRequest, TraceStore } from './items'

/** Items of one request. A stranger can send a million messages at once. */
const MOST_ITEMS = 1000

export class Recorder {
  private request: TraceRequest | null = null
  private name: string | undefined
  private entry: TracedSession | undefined

  constructor(
    private readonly session: Session,
    private readonly store: TraceStore,
    private readonly start = new Date(),
  ) {}

  setRequestName(name: string): void {
    this.name ??= name
  }

  /** Gives the item's id, under which its result can refer to it. */
  add(type: ItemType, content: Pick<TraceItem, 'objid' | 'name' | 'msg' | 'params'>): string {
    const request = (this.request ??= this.open())
    const { items, start, id } = request
    if (items.length >= MOST_ITEMS) return ''
    const now = Date.now()
    const dt = now - start.getTime()
    const before = items.at(-1)
    items.push({
      ...(dt > 0 && { dt, ...(before && { delta: dt - (before.dt ?? 0) }) }),
      ...content,
      type,
      timeStamp: now,
    })
    if (type === itemTypes.exception) this.count('exceptions')
    if (type === itemTypes.warning) this.count('warnings')
    return `ite-${id}-${items.length}`
  }

  /** Hands over what has been recorded, unless nobody wants to read of this session. */
  close(): void {
    const { request, name } = this
    this.request = null
    this.name = undefined
    if (!request || !this.isWanted()) return
    request.name = name ?? request.items.find((item) => item.name)?.name ?? 'Request 0'
    request.timeStamp = Date.now()
    this.store.save(this.describe(), request)
  }

  ended(): void {
    this.close()
    if (this.entry) this.store.update(Object.assign(this.entry, { end: new Date() }))
  }

  private open(): TraceRequest {
    this.store.expect(this)
    return { id: generateUID24(), start: new Date(), items: [], delta: 0, fullTrace: false }
  }

  private count(kind: 'exceptions' | 'warnings'): void {
    const entry = this.describe()
    entry[kind] = (entry[kind] ?? 0) + 1
  }

  private describe(): TracedSession {
    const { sessionName, application } = this.session
    this.entry ??= {
      sessionID: generateUID36(),
      buildVersion: plainText(application.info.buildVersion ?? ''),
      start: this.start,
      updated: this.start,
    }
    if (sessionName) this.entry.sessionName = sessionName
    return this.entry
  }

  /** The parameter names people, parted by commas. Sessions with a failure are always kept. */
  private isWanted(): boolean {
    const { sessionName, application } = this.session
    if (!sessionName) return false
    const wanted = application.params.filterDttTrace
    if (!wanted || this.entry?.exceptions || this.entry?.warnings) return true
    const name = sessionName.toLowerCase()
    return wanted
      .toLowerCase()
      .split(',')
      .some((piece) => name.includes(piece))
  }
}
