// The app's parameters as they are now. A process that starts gets them, and so does a host that joins others.

import type { Server } from 'socket.io'
import { msgTypeMap } from '../common/hostProtocol'
import type { ParameterChange } from '../common/hostProtocol'

const CHANGE = msgTypeMap.changedAppParam
const WANTED = 'parametersWanted'
const KNOWN = 'parametersKnown'
/**
 * When a host asks the others, in milliseconds after its start. It hears them only once its connection to them is up.
 */
const QUESTIONS = [0, 1000, 5000, 30_000]

export class Parameters {
  /** The parameters that have changed since this host or another one started. */
  private readonly changed: Record<string, string> = {}
  private readonly timers: NodeJS.Timeout[]

  constructor(
    readonly values: Record<string, string>,
    private readonly hosts: Server,
    /** Tells the processes of this host. */
    private readonly tell: (change: ParameterChange) => void,
  ) {
    hosts.on(CHANGE, (change: ParameterChange) => this.take(change))
    hosts.on(WANTED, () => void hosts.serverSideEmit(KNOWN, this.changed))
    hosts.on(KNOWN, (known: Record<string, string>) => {
      for (const [name, value] of Object.entries(known))
        if (!Object.hasOwn(this.changed, name)) this.take({ par: name, new: value })
    })
    this.timers = QUESTIONS.map((delay) => setTimeout(() => hosts.serverSideEmit(WANTED), delay))
  }

  /** A process of this host has changed a parameter. The change counts once all processes have been told. */
  change(change: ParameterChange): void {
    this.take(change)
    this.hosts.serverSideEmit(CHANGE, change)
  }

  stop(): void {
    for (const timer of this.timers) clearTimeout(timer)
  }

  private take(change: ParameterChange): void {
    this.values[change.par] = change.new
    this.changed[change.par] = change.new
    this.tell(change)
  }
}
