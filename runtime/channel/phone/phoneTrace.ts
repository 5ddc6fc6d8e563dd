// Sends what the phone records to its session on the cloud, where the trace is kept. What happens without a connection waits:
// that is often why somebody asks.

import type { TracedSession, TraceRequest, TraceStore } from '../../trace/items'
import type { Recorder } from '../../trace/recorder'
import type { Sync } from '../sync'

/** Milliseconds in which a phone collects what it sends. */
const DELAY = 2000
/** So many wait at most. The latest tell most. */
const MOST_WAITING = 50

export class PhoneTrace implements TraceStore {
  private readonly recorders = new Set<Recorder>()
  private waiting: TraceRequest[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly sync: Sync) {}

  expect(recorder: Recorder): void {
    this.recorders.add(recorder)
    this.timer ??= setTimeout(() => this.flush(), DELAY)
  }

  save(_session: TracedSession, request: TraceRequest): void {
    this.waiting = [...this.waiting, request].slice(-MOST_WAITING)
  }

  update(): void {}

  async written(): Promise<void> {
    this.flush()
  }

  async clean(): Promise<void> {}

  /** Sends what waits, as soon as there is a connection. */
  send(): void {
    if (this.waiting.length === 0 || this.sync.connectionStatus !== 'connected') return
    const requests = this.waiting
    this.waiting = []
    this.sync.run(() => this.sync.log.sendTrace(requests))
  }

  private flush(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    const recorders = [...this.recorders]
    this.recorders.clear()
    for (const recorder of recorders) recorder.close()
    this.send()
  }
}
