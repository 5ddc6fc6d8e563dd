// The connections of one process to servers whose client library comes with the first of them, because most installations
// have no such server. Each set of options has its own pool.

import { within } from '../../common/within'
import type { Application } from '../application/application'
import { optionalPackage } from '../errors/optionalPackage'
import type { DriverConnection } from './driver'
import { inOrder } from './inOrder'
import { NamedLocks } from './namedLocks'
import type { LockStatements } from './namedLocks'
import type { ServerPools } from './server'

export type Log = Pick<Application, 'log'>

/** A client library as the pools need it. */
export interface Client<Options, Pool> {
  open(options: Options): Promise<Pool>
  /** Resolves with a connection that nobody else uses. */
  take(pool: Pool, options: Options, log?: Log): Promise<DriverConnection>
  close(pool: Pool): Promise<void>
}

/** What the user of a database reads when it can't be reached. He needn't know where it is or who connects to it. */
export function unreachable(cause: Error, log?: Log): Error {
  if (!log) return cause
  log.log('ERROR', `No connection to the database: ${String(cause)}`, 'Database.connect')
  return new Error('The database cannot be reached', { cause })
}

export abstract class ClientPools<Options extends object, Pool> implements ServerPools<Options> {
  abstract readonly lockStatements: LockStatements
  private readonly pools = new Map<string, Promise<Pool>>()
  private readonly locks = new Map<string, NamedLocks>()
  private client: Client<Options, Pool> | undefined

  /** `load` imports the package, or in a test what stands in for it. */
  constructor(
    private readonly packageName: string,
    private readonly load: () => Promise<Client<Options, Pool>>,
  ) {}

  connect(options: Options, log?: Log): Promise<DriverConnection> {
    return this.take(JSON.stringify(options), options, log)
  }

  getLocks(options: Options, log?: Log): NamedLocks {
    const key = JSON.stringify(options)
    let locks = this.locks.get(key)
    if (!locks) {
      const own = this.forLocks(options)
      // The pool is another one even where all have a single connection: whoever holds a lock needs that for his work.
      const connect = (): Promise<DriverConnection> => this.take(`locks ${key}`, own, log)
      this.locks.set(key, (locks = new NamedLocks(connect, this.lockStatements)))
    }
    return locks
  }

  /** Waits until all connections have been given back, and closes them. */
  async end(): Promise<void> {
    const open = await Promise.allSettled(this.pools.values())
    this.pools.clear()
    for (const pool of open) if (pool.status === 'fulfilled') await this.client!.close(pool.value)
  }

  /** The same options for a pool with a single connection, which all locks of the process share. */
  protected abstract forLocks(options: Options): Options

  private async take(key: string, options: Options, log?: Log): Promise<DriverConnection> {
    const client = (this.client ??= await optionalPackage(
      this.load,
      this.packageName,
      'Connecting to this database',
    ))
    try {
      return inOrder(await client.take(await this.poolFor(key, options, client), options, log))
    } catch (error) {
      throw unreachable(error as Error, log)
    }
  }

  private poolFor(key: string, options: Options, client: Client<Options, Pool>): Promise<Pool> {
    const known = this.pools.get(key)
    if (known) return known
    const opening = client.open(options)
    this.pools.set(key, opening)
    // Whoever comes next tries again.
    opening.catch(() => this.pools.delete(key))
    return opening
  }
}

/** Gives up after so many milliseconds. What comes later goes to `late`. */
export async function inTime<T>(
  work: Promise<T>,
  milliseconds: number,
  late: (result: T) => unknown,
): Promise<T> {
  try {
    return await within(milliseconds, work, `No connection within ${milliseconds / 1000} seconds`)
  } catch (error) {
    work.then(late).catch(() => undefined)
    throw error
  }
}
