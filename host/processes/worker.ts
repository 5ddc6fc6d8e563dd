// One child process that runs the application. It is started again when it dies or no longer answers.

import { msgTypeMap } from '../../common/hostProtocol'
import { fork } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { setTimeout as delay } from 'node:timers/promises'
import type { MessageToApp, SentToHost } from '../../common/hostProtocol'
import { log } from '../log'
import { processorWait } from './processorWait'

const WATCH_INTERVAL = 3000
/** A child that is busy may miss an answer; one that missed this many is stuck. */
const MISSED_ANSWERS = 5
/** A child that starts has all its code to load first, on a machine that may be starting, too. */
const MISSED_AT_START = 20
const FIRST_RESTART_DELAY = 100
const STOP_QUESTION_INTERVAL = 50
const END_PATIENCE = 2000
const LONGEST_RESTART_DELAY = 10_000

export interface WorkerEvents {
  /** The process takes messages. */
  onStart?(): void
  onMessage(worker: AppWorker, message: SentToHost): void
  /** The process is gone, and with it all its sessions. */
  onLost(worker: AppWorker): void
}

export class AppWorker {
  /** The number of sessions in this process. New ones go where there are fewest. */
  sessions = 0
  private child: ChildProcess | null = null
  private unanswered = 0
  /** The process's `processorWait` when it was asked for the first answer that it still owes. */
  private waitBefore = 0
  private hasAnswered = false
  private restartDelay = FIRST_RESTART_DELAY
  private restartTimer: NodeJS.Timeout | undefined
  private readonly watch: NodeJS.Timeout
  private stopping = false
  private onStatus: ((sessions: number) => void) | undefined

  constructor(
    readonly index: number,
    private readonly script: string,
    private readonly firstMessages: readonly MessageToApp[],
    private readonly events: WorkerEvents,
  ) {
    this.watch = setInterval(() => this.checkAnswers(), WATCH_INTERVAL)
    this.start()
  }

  get running(): boolean {
    return this.child?.connected ?? false
  }

  /** Whether the process has been busy for so long that nobody should wait for it. */
  get isStuck(): boolean {
    return this.unanswered > 1
  }

  /**
   * Sends a message to the process. False when the process is gone or the message can't be written: it is lost then.
   */
  send(message: MessageToApp): boolean {
    if (!this.child?.connected) return false
    const lost = (error: unknown): void =>
      log('WARN', `Message "${message.type}" to process ${this.index} lost: ${String(error)}`)
    try {
      this.child.send(message, (error) => error && lost(error))
      return true
    } catch (error) {
      // A stranger's message can be nested too deeply to be written.
      lost(error)
      return false
    }
  }

  /** Waits until the process works. False when it has ended before. */
  async works(): Promise<boolean> {
    await this.openSessions()
    return this.running && this.hasAnswered
  }

  /** Lets the sessions end what they have begun, and then the process. Kills the process when that takes too long. */
  async stop(patience: number): Promise<void> {
    this.stopping = true
    clearInterval(this.watch)
    clearTimeout(this.restartTimer)
    const timeUp = delay(patience, 0, { ref: false })
    // A process that has not yet begun has nothing to end.
    while (this.running && this.hasAnswered && (await Promise.race([this.openSessions(), timeUp])) > 0)
      await delay(STOP_QUESTION_INTERVAL)
    const child = this.child
    if (!child || child.exitCode !== null || child.signalCode !== null) return
    const ended = new Promise((resolve) => child.once('exit', resolve))
    // The application ends when its parent has gone.
    if (child.connected) child.disconnect()
    const kill = setTimeout(() => child.kill('SIGKILL'), END_PATIENCE)
    await ended
    clearTimeout(kill)
  }

  private start(): void {
    // The script is built already. Whatever loads sources for this process would only delay the child. The source maps are
    // read when a stack is needed, which then names the sources.
    const child = fork(this.script, { serialization: 'json', execArgv: ['--enable-source-maps'] })
    this.child = child
    this.unanswered = 0
    this.hasAnswered = false
    child.on('message', (sent) => {
      // Messages of one turn come together.
      for (const message of [sent as SentToHost | SentToHost[]].flat()) this.receive(message)
    })
    child.on('error', (error) => {
      log('ERROR', `Process ${this.index} failed: ${error.message}`)
      // A process that could not start never reports its end.
      if (child.pid === undefined) this.ended(child, 'never started')
    })
    child.once('exit', (code, signal) => this.ended(child, signal ?? `code ${code}`))
    for (const message of this.firstMessages) this.send(message)
    this.events.onStart?.()
  }

  private receive(message: SentToHost): void {
    this.unanswered = 0
    this.hasAnswered = true
    if (message.type === msgTypeMap.watchdogResponse) this.restartDelay = FIRST_RESTART_DELAY
    else if (message.type === msgTypeMap.getStatusResult) this.onStatus?.(message.cnt.sessions.length)
    else this.events.onMessage(this, message)
  }

  private openSessions(): Promise<number> {
    return new Promise((resolve) => {
      this.onStatus = resolve
      if (!this.send({ type: msgTypeMap.getStatus })) resolve(0)
    })
  }

  private ended(child: ChildProcess, reason: string): void {
    if (this.child !== child) return
    this.child = null
    this.sessions = 0
    this.onStatus?.(0)
    this.events.onLost(this)
    if (this.stopping) return
    log('ERROR', `Process ${this.index} ended (${reason}); it starts again in ${this.restartDelay} ms`)
    this.restartTimer = setTimeout(() => this.start(), this.restartDelay)
    this.restartDelay = Math.min(this.restartDelay * 2, LONGEST_RESTART_DELAY)
  }

  private checkAnswers(): void {
    if (!this.child) return
    const wait = processorWait(this.child.pid)
    if (this.unanswered === 0) this.waitBefore = wait
    // On an overloaded machine a process can't answer while others have the processors. Ending it would cut off everybody in
    // it just when it is busiest, so this time doesn't count.
    const missed = this.unanswered - Math.floor((wait - this.waitBefore) / WATCH_INTERVAL)
    if (missed >= (this.hasAnswered ? MISSED_ANSWERS : MISSED_AT_START)) {
      log('ERROR', `Process ${this.index} does not answer any more`)
      this.child.kill('SIGKILL')
      return
    }
    this.unanswered += 1
    this.send({ type: msgTypeMap.watchdogRequest })
  }
}
