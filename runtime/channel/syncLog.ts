// Sends log lines of a phone, and what it has recorded for the trace, to its session on the cloud.

import { isRecord } from '../../common/values'
import type { LogLevel } from '../errors/log'
import type { TraceRequest } from '../trace/items'
import type { Sync } from './sync'
import { SyncPlugin } from './syncPlugin'
import type { SyncMessage } from './types'
import { deserializeObject, serializeObject } from './taggedValues'

const LEVELS = new Map<unknown, LogLevel>([
  ['log', 'INFO'],
  ['warn', 'WARN'],
  ['error', 'ERROR'],
])

const TRACE = 'trace'
/** Longer lines are cut, so that a phone can't fill the server's log. */
const LONGEST_LINE = 2000

export class SyncLog extends SyncPlugin {
  constructor(sync: Sync) {
    super(sync, 'log')
  }

  log(...values: unknown[]): Promise<void> {
    return this.sendMessage('log', values)
  }

  warn(...values: unknown[]): Promise<void> {
    return this.sendMessage('warn', values)
  }

  error(...values: unknown[]): Promise<void> {
    return this.sendMessage('error', values)
  }

  sendTrace(requests: readonly TraceRequest[]): Promise<void> {
    const { clock } = this.sync.ports
    return this.sync.sendMessage({
      ts: clock.now(),
      class: this.id,
      type: TRACE,
      args: { requests, now: Date.now() },
    })
  }

  override onProxyMessage(message: SyncMessage): void {
    this.onClientMessage(message)
  }

  private async sendMessage(type: string, values: unknown[]): Promise<void> {
    if (!this.sync.isClientProxy()) return
    const args = serializeObject(values)
    await this.sync.sendMessage({ ts: this.sync.ports.clock.now(), class: this.id, type, args })
  }

  private onClientMessage({ type, args }: SyncMessage): void {
    const { dttobj } = this.sync.app
    if (type === TRACE && isRecord(args)) dttobj.takeOver(args.requests, args.now)
    const level = LEVELS.get(type)
    if (!level) return
    const values = deserializeObject(this.sync.app, args)
    const texts = [values].flat().map((value) => (value instanceof Error ? value.message : value))
    const line = JSON.stringify(texts).slice(0, LONGEST_LINE)
    dttobj.logLine(level, 'SyncLog', `Log of a phone: ${line}`)
    dttobj.log(line)
  }
}
