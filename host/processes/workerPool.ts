// The child processes among which the sessions are spread.

import type { MessageToApp } from '../../common/hostProtocol'
import { within } from '../../common/within'
import { log } from '../log'
import { AppWorker } from './worker'
import type { WorkerEvents } from './worker'

/** Milliseconds for sessions to end. A phone's command may take as long. */
const STOP_PATIENCE = 30_000
const START_PATIENCE = 10_000

export class WorkerPool {
  private workers: AppWorker[]
  private stopped = false
  /** Those who need a process while none runs. */
  private readonly waiting: (() => void)[] = []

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
    this.letGoOn()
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

  /** The same process; waits for one to start when none runs. Nothing when that takes too long for somebody who waits. */
  whenRunning(): Promise<AppWorker | undefined> {
    return within(START_PATIENCE, this.untilRunning())
  }

  /** The same, however long that takes. Nothing when the host stops before. */
  async untilRunning(): Promise<AppWorker | undefined> {
    while (!this.stopped) {
      const worker = this.leastBusy()
      if (worker) return worker
      await new Promise<void>((goOn) => this.waiting.push(goOn))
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
    this.letGoOn()
    await Promise.all(this.workers.map((worker) => worker.stop(STOP_PATIENCE)))
  }

  /** One after the other, so that each of them finds the process that has fewest sessions by then. */
  private letGoOn(): void {
    for (const goOn of this.waiting.splice(0)) setImmediate(goOn)
  }

  private start(): AppWorker[] {
    const events = { ...this.events, onStart: () => this.letGoOn() }
    return Array.from(
      { length: this.count },
      (_, index) => new AppWorker(index, this.script, this.firstMessages(index), events),
    )
  }
}
