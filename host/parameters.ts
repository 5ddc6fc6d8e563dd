// The app's parameters as they are now. What is changed while hosts run is kept in the database, so that every host has it
// after a restart, too.

import type pg from 'pg'
import type { Server } from 'socket.io'
import { msgTypeMap } from '../common/hostProtocol'
import type { ParameterChange } from '../common/hostProtocol'
import { log } from './log'

const CHANGE = msgTypeMap.changedAppParam
/** When a host reads them again, in milliseconds after its start. It hears the others only once its connection is up. */
const READINGS = [1000, 5000, 30_000]

export const PARAMETER_TABLE = 'host.parameters'

export class Parameters {
  private readonly timers: NodeJS.Timeout[]
  private changes = 0
  /** Changes are written one after the other, or an older one could stay. */
  private written: Promise<unknown> = Promise.resolve()

  constructor(
    readonly values: Record<string, string>,
    private readonly hosts: Server,
    private readonly database: pg.Pool,
    /** Tells the processes of this host. */
    private readonly tell: (change: ParameterChange) => void,
  ) {
    hosts.on(CHANGE, (change: ParameterChange) => this.take(change))
    this.timers = READINGS.map((delay) =>
      setTimeout(() => {
        this.readAgain().catch(warn)
      }, delay),
    )
  }

  /** A process of this host has changed a parameter. The change counts once all processes have been told. */
  change(change: ParameterChange): void {
    this.take(change)
    const statement = `insert into ${PARAMETER_TABLE} (name, value) values ($1, $2)
      on conflict (name) do update set value = excluded.value`
    this.written = this.written
      .then(() => this.database.query(statement, [change.par, change.new]))
      .catch(warn)
      .then(() => this.hosts.serverSideEmit(CHANGE, change))
  }

  stop(): Promise<unknown> {
    for (const timer of this.timers) clearTimeout(timer)
    return this.written
  }

  private async readAgain(): Promise<void> {
    const { changes } = this
    const kept = await readParameters(this.database)
    // What has been heard meanwhile is newer.
    if (changes !== this.changes) return
    for (const [name, value] of Object.entries(kept))
      if (this.values[name] !== value) this.take({ par: name, new: value })
  }

  private take(change: ParameterChange): void {
    this.changes++
    this.values[change.par] = change.new
    this.tell(change)
  }
}

/** Those that were changed while hosts ran. */
export async function readParameters(database: pg.Pool): Promise<Record<string, string>> {
  const { rows } = await database.query<{ name: string; value: string }>(
    `select name, value from ${PARAMETER_TABLE}`,
  )
  return Object.fromEntries(rows.map(({ name, value }) => [name, value]))
}

function warn(error: unknown): void {
  log('WARN', `Parameters of the app could not be kept or read: ${String(error)}`)
}
