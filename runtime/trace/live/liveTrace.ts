// Shows developers at once what each tap causes: the handler, the steps and statements in it, warnings and errors. Events are
// recorded with their contents, so this is only for the developer's own page.

import type { ClientEvent } from '../../../common/protocol'
import type { LiveItem, LiveType } from './request'
import { LiveRequest, liveTypes } from './request'
import { convertValue } from './convertValue'
import { printRequest } from './printRequest'

/** Milliseconds after which a request is delivered. What happens meanwhile belongs to it. */
const CLOSE_MARGIN = 500
/** A younger request also takes what the next message causes. */
const REUSE_MARGIN = 5000
const MOST_ITEMS = 50_000
const TOO_MANY = 'Too many items... Debug stopped'

/** What development tools get. `req` is the request as JSON. */
export interface LiveRecord {
  readonly appid: string
  readonly req: string
  readonly offline: true
}

export class LiveTrace {
  private request: LiveRequest | undefined
  private closing: ReturnType<typeof setTimeout> | undefined
  private lastEnd = 0

  constructor(
    private readonly appid: string,
    /** The design id of the element with this id. */
    private readonly designIdOf: (id: string) => string | undefined,
    private readonly deliver: (record: LiveRecord) => void,
  ) {}

  beginRequest(events: readonly ClientEvent[]): void {
    const { request } = this
    if (request && this.closing && Date.now() - request.start.getTime() < REUSE_MARGIN) {
      clearTimeout(this.closing)
      this.closing = undefined
      return
    }
    this.close()
    const opened = this.open()
    for (const { obj, id, content } of events)
      opened.add({
        type: liveTypes.info,
        name: `Info: ${id}`,
        objid: obj ? this.designIdOf(obj) : this.appid,
        ...(content !== undefined && { msg: JSON.stringify(content) }),
      })
  }

  endRequest(): void {
    clearTimeout(this.closing)
    this.closing = setTimeout(() => this.close(), CLOSE_MARGIN)
  }

  setRequestName(name: string): void {
    if (this.request) this.request.name ??= name
  }

  add(type: LiveType, item: Omit<LiveItem, 'type' | 'timeStamp'>): string {
    const request = this.request ?? this.open()
    if (!this.closing) this.endRequest()
    if (request.items.length > MOST_ITEMS) return ''
    if (request.items.length === MOST_ITEMS)
      return request.add({
        type: liveTypes.exception,
        name: 'Exception',
        params: [{ _n: 'message', _v: TOO_MANY }],
      })
    return request.add({ ...item, type, ...(item.msg !== undefined && { msg: convertValue(item.msg) }) })
  }

  /** A handler or an operation begins. The caller says when it has ended. */
  enter(name: string, objid: string): () => void {
    const id = this.add(liveTypes.enter, { name, objid })
    const { request } = this
    return () => {
      // Whoever has got the request already can't find the beginning of this end.
      if (this.request === request) this.add(liveTypes.exit, { objid, parentItem: id })
    }
  }

  private open(): LiveRequest {
    const start = Date.now()
    this.request = new LiveRequest(this.lastEnd ? start - this.lastEnd : 0)
    return this.request
  }

  private close(): void {
    clearTimeout(this.closing)
    const { request } = this
    this.closing = this.request = undefined
    if (!request || request.items.length === 0) return
    request.name ??= request.items.find(({ name }) => name)?.name ?? 'Request 0'
    request.timeStamp = this.lastEnd = Date.now()
    const req = JSON.stringify(request)
    this.deliver({ appid: this.appid, req, offline: true })
    printRequest(req)
  }
}
