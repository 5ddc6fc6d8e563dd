// Commands with answers: the phone asks, its session on the cloud does it and says how it went. Every command ends, by
// its answer, its time limit or the loss of the connection.

import { generateUID24 } from '../../common/ids'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { Timer } from './clock'
import { deserializeError, serializeError } from './errors'
import { hasMoreRecords } from './records'
import { SyncPlugin } from './syncPlugin'
import { WorkPlaces } from '../session/workPlaces'
import type { ConnectOutcome, SyncMessage } from './types'
import { deserializeObject, serializeObject } from './taggedValues'
import type { SerializeOptions } from './taggedValues'

/** `id` names it; the other fields are its arguments. */
export interface Command {
  id: string
  [argument: string]: unknown
}

export interface CommandResult {
  result?: unknown
  options?: SerializeOptions
  /** The result as it travels, where the handler has made that itself. */
  sent?: unknown
}

/** With more documents than `most` it ends by a `MassesError`, and is done again when there is room for them. */
export type CommandHandler = (
  command: Command,
  most: number,
) => Promise<CommandResult | void> | CommandResult | void

/** Of one phone. A stranger may ask for all there is a thousand times, and others would wait behind him. */
const MOST_AT_WORK = 4
const MOST_TAKEN = 200
/** Documents that others behind them don't notice. */
const FEW = 200

interface PendingCommand {
  command: Command
  resolve(result: unknown): void
  reject(error: unknown): void
  timer: Timer | undefined
}

export class SyncCmd extends SyncPlugin {
  /** Milliseconds until a command without an answer fails; none or less for no limit. */
  commandTimeout = 30_000
  /** Does the commands that the phone sends. */
  onCommand?: CommandHandler
  private readonly pending = new Map<string, PendingCommand>()
  /** Commands of the phone that have no answer yet. */
  private readonly running = new Set<Promise<void>>()
  private readonly places = new WorkPlaces(MOST_AT_WORK)

  async sendCommand(command: Command): Promise<unknown> {
    if (!this.sync.enabled)
      throw new Error(`Unable to execute the command ${describe(command)}: sync is disabled`)
    // What is sent to a socket that closes would get no answer; the next one takes it.
    await this.sync.closed()
    const uid = generateUID24()
    const answer = new Promise<unknown>((resolve, reject) => {
      const timer = this.commandTimeout > 0 ? this.startTimer(uid) : undefined
      this.pending.set(uid, { command, resolve, reject, timer })
    })
    await this.sync.sendMessage({ type: 'cmd', cmd: command, class: this.id, uid })
    return answer
  }

  override onProxyMessage(message: SyncMessage): void {
    if (message.type === 'res') this.answered(message)
    else if (message.type === 'cmd' && this.sync.isServer) this.execute(message)
  }

  override async fireOnConnect(outcome: ConnectOutcome): Promise<void> {
    if (!outcome.success) this.connectionClosed()
    await super.fireOnConnect(outcome)
  }

  override async fireOnDisconnect(): Promise<void> {
    this.connectionClosed()
    await super.fireOnDisconnect()
  }

  /** What a phone that has gone had asked for still ends whole, within the time that a command may take. */
  override async commandsEnded(): Promise<void> {
    const { clock } = this.sync.ports
    let timer: Timer | undefined
    const timeUp = new Promise<void>((resolve) => {
      if (this.commandTimeout > 0) timer = clock.start(this.commandTimeout, resolve)
    })
    await Promise.race([Promise.allSettled(this.running), timeUp])
    clock.stop(timer)
  }

  private execute(message: SyncMessage): void {
    if (!this.sync.isConnected()) return
    const work = this.answer(message)
    this.running.add(work)
    this.sync.run(async () => {
      try {
        await work
      } finally {
        this.running.delete(work)
      }
    })
  }

  private async answer(message: SyncMessage): Promise<void> {
    if (this.running.size >= MOST_TAKEN) {
      this.sendAnswer(message, { error: serializeError(new Error('Too many commands at once')) })
      return
    }
    const { places, placesForMasses } = this.sync.app.application
    await this.places.run(async () => {
      try {
        await places.run(this.sync, () => this.doCommand(message, FEW))
      } catch (error) {
        if (!(error instanceof MassesError)) throw error
        await placesForMasses.run(this.sync, () => this.doCommand(message, Infinity))
      }
    })
  }

  private async doCommand(message: SyncMessage, most: number): Promise<void> {
    // The phone has gone before it was this one's turn, and will ask again.
    if (!this.sync.isConnected()) return
    const outcome = await this.outcomeOf(message.cmd, most)
    const { host, longWork } = this.sync.app.application
    const send = async (): Promise<void> => {
      this.sendAnswer(message, outcome)
      // Large answers leave slowly. They must not pile up.
      await host?.taken?.()
    }
    if (hasMoreRecords(outcome.result, FEW)) await longWork.alone(send)
    else await send()
  }

  private async outcomeOf(command: unknown, most: number): Promise<Partial<SyncMessage>> {
    try {
      if (!isRecord(command) || typeof command.id !== 'string') throw new Error('The command has no name')
      const { result, options, sent } = (await this.onCommand?.(command as Command, most)) ?? {}
      return { result: sent ?? serializeObject(result, options) }
    } catch (error) {
      if (error instanceof MassesError) throw error
      return { error: serializeError(error) }
    }
  }

  private sendAnswer({ uid }: SyncMessage, outcome: Partial<SyncMessage>): void {
    this.sync.sendToProxy('msg', { type: 'res', cmdId: uid, class: this.id, ...outcome })
  }

  private answered({ cmdId, error, result }: SyncMessage): void {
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
      command.resolve(deserializeObject(this.sync.app, result))
    } catch (failure) {
      command.reject(failure)
    }
  }

  private connectionClosed(): void {
    for (const uid of this.pending.keys()) {
      const pending = this.take(uid)!
      const text = 'The connection was unexpectedly interrupted during the execution of the command'
      pending.reject(new InterruptedError(`${text} ${describe(pending.command)}`))
    }
  }

  private startTimer(uid: string): Timer {
    return this.sync.ports.clock.start(this.commandTimeout, () => {
      const pending = this.take(uid)
      if (!pending) return
      const text = `Execution timeout after ${this.commandTimeout} ms for command ${describe(pending.command)}`
      pending.reject(new InterruptedError(text))
    })
  }

  private take(uid: string): PendingCommand | undefined {
    const pending = this.pending.get(uid)
    this.pending.delete(uid)
    this.sync.ports.clock.stop(pending?.timer)
    return pending
  }
}

/** A command holds more documents than others should wait for. */
export class MassesError extends Error {}

/** No answer came: the command may have been done all the same. */
export class InterruptedError extends Error {}

/** For error texts. Arguments can hold passwords and whole documents, so only the names of what was asked are told. */
function describe({ id, met, class: className }: Command): string {
  return JSON.stringify({ id, met, class: className })
}
