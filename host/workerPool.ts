// The child processes among which the sessions are spread.

import { setTimeout as delay } from 'node:timers/promises'
import type { MessageToApp } from '../common/hostProtocol'
import { AppWorker } from './worker'
import type { WorkerEvents } from './worker'

/** Milliseconds for sessions to end. A phone's command may take as long. */
const STOP_PATIENCE = 30_000
const START_PATIENCE = 10_000
const START_QUESTION_INTERVAL = 100

export class WorkerPool {
  private readonly workers: AppWorker[]
  private stopped = false

  constructor(
    count: number,
    script: string,
    firstMessages: (index: number) => MessageToApp[],
    events: WorkerEvents,
  ) {
    this.workers = Array.from({ length: count }, (_, i) => new AppWorker(i, script, firstMessages(i), events))
  }

  /**
   * The running process with the fewest sessions. One that answers comes before those that are stuck. Nothing while all
   * start again.
   */
  leastBusy(): AppWorker | undefined {
    const [best] = this.workers
      .filter((worker) => worker.running)
      .sort((a, b) => Number(a.isStuck) - Number(b.isStuck) || a.sessions - b.sessions)
    return best
  }

  /** The same process; waits for one to start when none runs. */
  async whenRunning(patience = START_PATIENCE): Promise<AppWorker | undefined> {
    for (let waited = 0; waited < patience && !this.stopped; waited += START_QUESTION_INTERVAL) {
      const worker = this.leastBusy()
      if (worker) return worker
      await delay(START_QUESTION_INTERVAL)
    }
    return undefined
  }

  /** The number of sessions in each running process. */
  sessions(): number[] {
    return this.workers.filter(({ running }) => running).map(({ sessions }) => sessions)
  }

  broadcast(message: MessageToApp): void {
    for (const worker of this.workers) worker.send(message)
  }

  async stop(): Promise<void> {
    this.stopped = true
    await Promise.all(this.workers.map((worker) => worker.stop(STOP_PATIENCE)))
  }
}
