// Commands that the phone has sent and that have no answer yet. Each ends: with its answer, by its time limit, or when the
// connection is lost.

import type { Timer } from '../../../common/clock'
import { generateUID24 } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { deserializeError } from '../errors'
import type { Command, SyncCmd } from '../syncCmd'
import { deserializeObject } from '../taggedValues'
import type { SyncMessage } from '../types'
import { fitting } from './messageLength'

/** No answer has come. The command may have been done nevertheless. */
export class InterruptedError extends Error {}

/** The connection was lost before the answer. */
export class LostConnectionError extends InterruptedError {}

export interface AskOptions {
  /** Whoever uses the phone by the time of the answer asks for himself. */
  readonly onlyReads?: boolean
  /** What the phone said of the user who has asked. Nobody else may send the command. */
  readonly claim?: string
}

interface PendingCommand {
  command: Command
  onlyReads: boolean
  resolve(result: unknown): void
  reject(error: unknown): void
  timer: Timer | undefined
}

export class AskedCommands {
  private readonly pending = new Map<string, PendingCommand>()
  /** Those to commands that may change something. */
  private readonly answers = new Set<Promise<unknown>>()

  constructor(private readonly plugin: SyncCmd) {}

  get size(): number {
    return this.pending.size
  }

  async send(given: Command, { onlyReads = false, claim }: AskOptions = {}): Promise<unknown> {
    const { plugin } = this
    const { sync } = plugin
    if (!sync.enabled) throw new Error(`Unable to execute the command ${describe(given)}: sync is disabled`)
    const command = fitting(sync.ports, given)
    // A socket that is closing would bring no answer, so the command waits for the next one.
    await sync.closed()
    if (claim !== undefined && claim !== sync.claim) throw new Error('Somebody else has signed in meanwhile')
    const uid = generateUID24()
    const answer = new Promise<unknown>((resolve, reject) => {
      const timer = plugin.commandTimeout > 0 ? this.startTimer(uid) : undefined
      this.pending.set(uid, { command, onlyReads, resolve, reject, timer })
    })
    if (!onlyReads) this.answers.add(answer)
    const tellAnswered = sync.app.dttobj.enter(`Cloud: ${describe(command)}`, '')
    await sync.sendMessage({ type: 'cmd', cmd: command, class: plugin.id, uid })
    // Without a network nobody tries to connect, and the next connection doesn't bring what wasn't sent.
    if (sync.connectionStatus === 'disconnected') this.connectionClosed()
    else sync.connection.line.expectAnswer()
    return answer.finally(() => {
      this.answers.delete(answer)
      tellAnswered()
    })
  }

  /** The user leaves. Nobody gets any more what he may read, but what he has done still gets its answers. */
  async userLeaves(): Promise<void> {
    this.interrupt(({ onlyReads }) => onlyReads)
    await Promise.allSettled(this.answers)
  }

  answered({ cmdId, error, result }: SyncMessage): void {
    const command = this.take(String(cmdId))
    if (!command) return
    if (isRecord(error) && error.isUnknown === true) {
      command.reject(new InterruptedError(`Server exception: ${plainText(error.message)}`))
      return
    }
    if (error !== undefined) {
      command.reject(deserializeError(isRecord(error) ? { ...error, serverSide: true } : error))
      return
    }
    try {
      command.resolve(deserializeObject(this.plugin.sync.app, result))
    } catch (failure) {
      command.reject(failure)
    }
  }

  connectionClosed(): void {
    this.interrupt(() => true)
  }

  private interrupt(isLost: (pending: PendingCommand) => boolean): void {
    for (const [uid, pending] of this.pending) {
      if (!isLost(pending)) continue
      this.take(uid)
      const text = 'The connection was unexpectedly interrupted during the execution of the command'
      pending.reject(new LostConnectionError(`${text} ${describe(pending.command)}`))
    }
  }

  private startTimer(uid: string): Timer {
    const { sync, commandTimeout } = this.plugin
    return sync.ports.clock.start(commandTimeout, () => {
      const pending = this.take(uid)
      if (!pending) return
      const text = `Execution timeout after ${commandTimeout} ms for command ${describe(pending.command)}`
      pending.reject(new InterruptedError(text))
      sync.connection.verify()
    })
  }

  private take(uid: string): PendingCommand | undefined {
    const pending = this.pending.get(uid)
    this.pending.delete(uid)
    this.plugin.sync.ports.clock.stop(pending?.timer)
    return pending
  }
}

/** Describes a command in error texts. It leaves out the arguments, which can contain passwords and whole documents. */
function describe({ id, met, class: className }: Command): string {
  return JSON.stringify({ id, met, class: className })
}
