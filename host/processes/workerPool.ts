// The child processes among which the sessions are spread.

import { setTimeout as delay } from 'node:timers/promises'
import type { MessageToApp } from '../../common/hostProtocol'
import { log } from '../log'
import { AppWorker } from './worker'
import type { WorkerEvents } from './worker'

/** Milliseconds for sessions to end. A phone's command may take as long. */
const STOP_PATIENCE = 30_000
const START_PATIENCE = 10_000
const START_QUESTION_INTERVAL = 100

export class WorkerPool {
  private workers: AppWorker[]
  private stopped = false

  constructor(
    private readonly count: number,
    private readonly script: string,
    private readonly firstMessages: (index: number) => MessageToApp[],
    private readonly events: WorkerEvents,
  ) {
    this.workers = this.start()
  }

  /**
   * Lets new processes run the script as it is now. They take over when all of them work, and the sessions begin anew. False
   * when one can't work: the old processes go on.
   */
  async renew(): Promise<boolean> {
    const [old, fresh] = [this.workers, this.start()]
    const work = await Promise.all(fresh.map((worker) => worker.works()))
    const isGood = work.every(Boolean)
    if (isGood) this.workers = fresh
    for (const worker of isGood ? old : fresh) {
      this.events.onLost(worker)
      worker.stop(0).catch((error: unknown) => log('ERROR', `A process did not end: ${String(error)}`))
    }
    return isGood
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

  private start(): AppWorker[] {
    return Array.from(
      { length: this.count },
      (_, index) => new AppWorker(index, this.script, this.firstMessages(index), this.events),
    )
  }
}
