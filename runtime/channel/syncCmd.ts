// Commands that get answers. The phone sends them, and its session on the cloud does them. Each command ends: with its
// answer, by its time limit, or when the connection is lost.

import { generateUID24 } from '../../common/ids'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { Timer } from './clock'
import { deserializeError, serializeError } from './errors'
import { hasMoreRecords } from './records'
import { RefusedError } from './cloud/documentAccess'
import { verifyConnection } from './phone/phoneSide'
import { SyncPlugin } from './syncPlugin'
import { toError } from '../application/exceptions'
import { WorkPlaces } from '../application/workPlaces'
import type { ConnectOutcome, SyncMessage } from './types'
import { deserializeObject, serializeObject } from './taggedValues'
import type { SerializeOptions } from './taggedValues'

/** `id`: the name of the command. The other fields are its arguments. */
export interface Command {
  id: string
  [argument: string]: unknown
}

export interface CommandResult {
  result?: unknown
  options?: SerializeOptions
  /** The result in the form in which it is sent, if the handler has made that itself. */
  sent?: unknown
}

/**
 * Does a command. When it finds more documents than `most` it throws a `MassesError`. The command is then done again,
 * where there is room for so many.
 */
export type CommandHandler = (
  command: Command,
  most: number,
) => Promise<CommandResult | void> | CommandResult | void

/** Commands of one phone that run at the same time. A stranger may send thousands, and others would have to wait. */
const MOST_AT_WORK = 4
const MOST_TAKEN = 200
/** A command with so many documents doesn't hold up others. */
const FEW = 200

interface PendingCommand {
  command: Command
  resolve(result: unknown): void
  reject(error: unknown): void
  timer: Timer | undefined
}

export class SyncCmd extends SyncPlugin {
  /** Milliseconds after which a command without an answer fails. 0 or less: no limit. */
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
    // A socket that is closing would bring no answer, so the command waits for the next one.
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

  /** The phone has gone. Its running commands still have the normal time to finish. */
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
    // The phone has gone while this command waited. It will ask again.
    if (!this.sync.isConnected()) return
    const outcome = await this.outcomeOf(message.cmd, most)
    const { host, longWork } = this.sync.app.application
    const send = async (): Promise<void> => {
      this.sendAnswer(message, outcome)
      // Large answers take time to leave the process. They must not pile up.
      await host?.taken?.()
    }
    if (hasMoreRecords(outcome.result, FEW)) await longWork.alone(send)
    else await send()
  }

  private async outcomeOf(command: unknown, most: number): Promise<Partial<SyncMessage>> {
    const start = performance.now()
    const outcome = await this.tryCommand(command, most)
    const result = outcome.error === undefined ? 'done' : 'failed'
    this.sync.app.dttobj.log(operationOf(command), result, `${Math.round(performance.now() - start)} ms`)
    return outcome
  }

  private async tryCommand(command: unknown, most: number): Promise<Partial<SyncMessage>> {
    try {
      if (!isRecord(command) || typeof command.id !== 'string') throw new Error('The command has no name')
      const { result, options, sent } = (await this.onCommand?.(command as Command, most)) ?? {}
      const { application, dttobj } = this.sync.app
      const refusal = application.refusalOf?.(result)
      if (refusal) dttobj.log(refusal)
      return { result: sent ?? serializeObject(result, options) }
    } catch (error) {
      if (error instanceof MassesError) throw error
      // The phone gets only the text.
      if (!(error instanceof RefusedError)) this.sync.app.dttobj.addException('', toError(error))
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
      verifyConnection(this.sync)
    })
  }

  private take(uid: string): PendingCommand | undefined {
    const pending = this.pending.get(uid)
    this.pending.delete(uid)
    this.sync.ports.clock.stop(pending?.timer)
    return pending
  }
}

/** A command has more documents than others should wait for. */
export class MassesError extends Error {}

/** No answer has come. The command may have been done nevertheless. */
export class InterruptedError extends Error {}

const LONGEST_NAME = 60

/** Names what a phone has asked for, without its values: "Utente.accedi", "remoteLoad Negozio". */
function operationOf(command: unknown): string {
  if (!isRecord(command)) return ''
  const { id, met, class: className, doc, coll } = command
  const [first] = [doc, coll].flat()
  const documents = plainText(className ?? (isRecord(first) && first['@s.type']) ?? '')
  const name = id === 'remoteCall' ? `${documents}.${plainText(met)}` : `${plainText(id)} ${documents}`
  return name.slice(0, LONGEST_NAME)
}

/** Describes a command in error texts. It leaves out the arguments, which can contain passwords and whole documents. */
function describe({ id, met, class: className }: Command): string {
  return JSON.stringify({ id, met, class: className })
}
