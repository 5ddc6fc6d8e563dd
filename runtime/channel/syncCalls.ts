// The plugin for calls with people who use other sessions. On a phone it sends what the renderer says to the cloud, which
// gives it to those who may hear it (`cloud/callLines.ts`).

import type { CallSignal, PeerId } from '../../common/calls'
import type { CallLines } from './end'
import type { Sync } from './sync'
import { SyncPlugin } from './syncPlugin'
import type { ConnectOutcome, SyncMessage } from './types'

export class SyncCalls extends SyncPlugin {
  /** On a phone: what lets its calls reach others. */
  private readonly passes = new Map<PeerId, string>()
  /** On the cloud, once the phone has told of a call. */
  private lines: CallLines | undefined

  constructor(sync: Sync) {
    super(sync, 'calls')
  }

  setPass(peerId: PeerId, pass: string | undefined): void {
    if (pass === this.passes.get(peerId)) return
    if (pass) this.passes.set(peerId, pass)
    else this.passes.delete(peerId)
    this.tellCloud(peerId)
  }

  carry(signal: CallSignal): boolean {
    if (!this.passes.has(signal.from)) return false
    this.tellCloud(signal.from, signal)
    return true
  }

  /** The cloud's session of the phone is a new one, which knows nothing of its calls. */
  override async fireOnConnect(outcome: ConnectOutcome): Promise<void> {
    if (outcome.success) for (const peerId of this.passes.keys()) this.tellCloud(peerId)
    await super.fireOnConnect(outcome)
  }

  override onProxyMessage(message: SyncMessage): void {
    if (this.sync.isServer) {
      this.lines ??= this.sync.cloudSide.callLines(this.sync)
      this.lines.take(message)
      return
    }
    const signal = message.signal as CallSignal
    // What was on its way meanwhile is refused, too.
    if (!signal.isRefused || this.passes.delete(signal.to)) this.sync.app.calls.tell(signal)
  }

  override mayHear(message: SyncMessage): boolean {
    return this.heardOf(message).length > 0
  }

  override handleMessage(message: SyncMessage): void {
    for (const signal of this.heardOf(message)) this.sync.sendMessageToProxy({ class: this.id, signal })
  }

  override async handleAppTerminate(): Promise<void> {
    this.lines?.release()
    await super.handleAppTerminate()
  }

  private heardOf(message: SyncMessage): CallSignal[] {
    return this.lines?.heardOf(message) ?? []
  }

  private tellCloud(peerId: PeerId, signal?: CallSignal): void {
    if (!this.sync.isClientProxy()) return
    this.sync.sendMessageToProxy({ class: this.id, peerId, pass: this.passes.get(peerId), signal })
  }
}
