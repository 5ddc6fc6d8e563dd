// Does the commands of a phone, and answers them.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { within } from '../../../common/within'
import { mustLog, toError } from '../../errors/exceptions'
import { isTooMuch } from '../../errors/statusError'
import { Collection } from '../../documents/collection'
import { WorkPlaces } from '../../../common/workPlaces'
import { serializeError } from '../errors'
import { hasMoreRecords } from '../records'
import type { Sync } from '../sync'
import type { Command, SyncCmd } from '../syncCmd'
import { serializeObject } from '../taggedValues'
import { messageTypes } from '../types'
import type { SyncMessage } from '../types'
import { RefusedError } from './documentAccess'
import { unansweredCommands } from './unansweredCommands'

/** Commands of one phone that run at the same time. A stranger may send thousands, and others would have to wait. */
const MOST_AT_WORK = 4
const MOST_TAKEN = 200
/** A command with so many documents doesn't hold up others. */
const FEW = 200
/** A shorter list is written at once. */
const SHORT = 20

/** A command has more documents than others should wait for. It is done again, so no log needs to tell of it. */
export class MassesError extends Error {
  constructor() {
    super('The load runs again where long ones do')
    mustLog(this)
  }
}

export class CommandWork {
  /** Commands of the phone that have no answer yet. */
  private readonly running = new Set<Promise<void>>()
  private readonly places = new WorkPlaces(MOST_AT_WORK)
  private readonly sync: Sync

  constructor(private readonly plugin: SyncCmd) {
    this.sync = plugin.sync
  }

  take(message: SyncMessage): void {
    if (!this.sync.isConnected()) return
    const answered = unansweredCommands(this.sync.app.application).add(this.sync, message)
    const work = this.answer(message)
    this.running.add(work)
    this.sync.run(async () => {
      try {
        await work
      } finally {
        this.running.delete(work)
        answered()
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
        await places.run(this.sync.app, () => this.doCommand(message, FEW))
      } catch (error) {
        if (!(error instanceof MassesError)) throw error
        await placesForMasses.run(this.sync.app, () => this.doCommand(message, Infinity))
      }
    })
  }

  private async doCommand(message: SyncMessage, most: number): Promise<void> {
    if (!this.sync.isConnected()) {
      // The phone has gone while this command waited. It will ask again.
      this.sync.app.dttobj.beginOperation(operationOf(message.cmd))('late')
      return
    }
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
    const tellOutcome = this.sync.app.dttobj.beginOperation(operationOf(command))
    // With too many documents it begins once more, at another place.
    let result = 'waits'
    try {
      const outcome = await this.tryCommand(command, most)
      const isHeard = this.sync.isConnected()
      result = outcome.error !== undefined ? 'failed' : isHeard ? 'done' : 'unheard'
      return outcome
    } finally {
      tellOutcome(result)
    }
  }

  private async tryCommand(command: unknown, most: number): Promise<Partial<SyncMessage>> {
    try {
      if (!isRecord(command) || typeof command.id !== 'string') throw new Error('The command has no name')
      const { result, options, sent } = (await this.plugin.onCommand?.(command as Command, most)) ?? {}
      const { app } = this.sync
      const { application, dttobj } = app
      const refusal = application.refusalOf?.(result)
      if (refusal) dttobj.addRefusal(refusal, command)
      const isLong = result instanceof Collection && result.length > SHORT
      if (isLong && application.longWork.isOver()) await application.longWork.turn(app)
      return { result: sent ?? serializeObject(result, options) }
    } catch (error) {
      if (error instanceof MassesError) throw error
      // The phone gets only the text.
      const { dttobj } = this.sync.app
      if (error instanceof RefusedError || isTooMuch(error)) dttobj.addRefusal(toError(error).message)
      else dttobj.addException('', toError(error), command)
      return { error: serializeError(error) }
    }
  }

  private sendAnswer({ uid }: SyncMessage, outcome: Partial<SyncMessage>): void {
    this.sync.sendToProxy(messageTypes.msg, { type: 'res', cmdId: uid, class: this.plugin.id, ...outcome })
  }

  /** The phone has gone. Its running commands still have the normal time to finish. */
  async ended(): Promise<void> {
    const { commandTimeout } = this.plugin
    const finished = Promise.allSettled(this.running)
    await (commandTimeout > 0 ? within(commandTimeout, finished, undefined, this.sync.ports.clock) : finished)
  }
}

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
