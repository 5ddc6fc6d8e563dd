// Passes on what renderers say to see and hear each other. It holds network addresses, so only the renderer gets it that
// it is for.

import type { CallLine, CallSignal, PeerId } from '../../common/calls'
import { asRecord } from '../../common/values'
import type { Session } from './session'

/** Pages that were loaded again leave theirs behind. The oldest are forgotten. */
const MOST_CALLS = 100
const LONGEST_ID = 100

export class Calls {
  /** The clients that have opened calls. */
  private readonly clients = new Map<PeerId, string | undefined>()

  constructor(private readonly session: Session) {}

  /** A renderer has opened a call, closed it, or got a pass for it. */
  lineChanged(content: unknown): void {
    const { peerId, pass, isClosed } = asRecord(content) as unknown as CallLine
    const { cid, sync } = this.session
    if (typeof peerId !== 'string' || peerId.length > LONGEST_ID) return
    if (this.clients.has(peerId) && this.clients.get(peerId) !== cid) return
    if (isClosed) {
      this.forget(peerId)
      return
    }
    this.clients.set(peerId, cid)
    sync?.setCallPass(peerId, pass)
    const [oldest] = this.clients.keys()
    if (this.clients.size > MOST_CALLS) this.forget(oldest!)
  }

  /** A call with a pass reaches people in other sessions, any other one those who share this session. */
  said(content: unknown): void {
    const signal = asRecord(content) as unknown as CallSignal
    const { cid, sync } = this.session
    if (!this.clients.has(signal.from) || this.clients.get(signal.from) !== cid) return
    if (!sync?.carryCall(signal)) this.tell(signal)
  }

  tell(signal: CallSignal): void {
    if (!this.clients.has(signal.to)) return
    const { queue } = this.session
    queue.forOne(this.clients.get(signal.to), () =>
      this.session.sendCommands([{ id: 'callSignal', cnt: signal }]),
    )
  }

  private forget(peerId: PeerId): void {
    this.clients.delete(peerId)
    this.session.sync?.setCallPass(peerId, undefined)
  }
}
