// Sends log lines of a phone to its session on the cloud.

import type { LogLevel } from '../errors/log'
import type { Sync } from './sync'
import { SyncPlugin } from './syncPlugin'
import type { SyncMessage } from './types'
import { deserializeObject, serializeObject } from './taggedValues'

const LEVELS = new Map<unknown, LogLevel>([
  ['log', 'INFO'],
  ['warn', 'WARN'],
  ['error', 'ERROR'],
])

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

  override onProxyMessage(message: SyncMessage): void {
    this.onClientMessage(message)
  }

  private async sendMessage(type: string, values: unknown[]): Promise<void> {
    if (!this.sync.isClientProxy()) return
    const args = serializeObject(values)
    await this.sync.sendMessage({ ts: this.sync.ports.clock.now(), class: this.id, type, args })
  }

  private onClientMessage({ type, args }: SyncMessage): void {
    const level = LEVELS.get(type)
    if (!level) return
    const values = deserializeObject(this.sync.app, args)
    const texts = [values].flat().map((value) => (value instanceof Error ? value.message : value))
    const line = JSON.stringify(texts).slice(0, LONGEST_LINE)
    this.sync.app.dttobj.logLine(level, 'SyncLog', `Log of a phone: ${line}`)
  }
}
