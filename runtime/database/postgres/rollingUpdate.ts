// Installs new tables while another version of the app goes on with the present ones. What that version couldn't live
// with waits until it has ended.

import { createHash } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import type { PoolConfig } from 'pg'
import { toError } from '../../errors/exceptions'
import { schemaChanges } from '../schema/changes'
import { compare } from '../schema/comparison'
import type { DataModelSchema, TableDefinition } from '../schema/definition'
import { COPY_TABLE } from '../schema/schemaUpdate'
import type { SchemaState } from '../schema/schemaUpdate'
import { shareTables, withoutDemands } from '../schema/sharedTables'
import type { SharedTables, Users } from '../schema/sharedTables'
import { ServerDatabase } from '../server'
import { StatementError } from '../statementError'
import type { BusyDdl } from './busyDdl'
import type { PostgresDdl } from './postgresDdl'
import type { PostgresPools } from './pools'

type Tables = readonly TableDefinition[]
export type WaitingChanges = Pick<SharedTables, 'needed' | 'later'>

/** The copy of the definition, when versions share the tables. */
interface SharedCopy extends DataModelSchema, Partial<WaitingChanges> {
  /** The version that was installed last. */
  readonly version?: string
}

/** Milliseconds. Whoever changes a table waits for its users, and new users wait for him. */
const LONGEST_WAIT = 300
const PAUSE = 1000
/** A backup may use a table for minutes. */
const PATIENCE = 30 * 60_000
/** Error codes of a statement that has waited too long. */
const LOCKED = new Set(['55P03', '40P01'])
/** Statements during which others can write. Some of them refuse to be part of a transaction. */
const ASIDE = /^do | concurrently | validate constraint /

export abstract class RollingUpdate extends ServerDatabase<PoolConfig> {
  protected abstract override readonly pools: PostgresPools
  protected abstract override readonly ddl: PostgresDdl
  protected abstract readonly busyDdl: BusyDdl

  override async compareSchema(): Promise<SchemaState> {
    const waiting = await this.waitingChanges()
    if (!waiting) return super.compareSchema()
    return waiting.needed.length + waiting.later.length > 0 ? 'waiting' : 'current'
  }

  /** Whether any version of the app works with the tables now. An update only spares versions that do. */
  async isInUse(): Promise<boolean> {
    const { runs, others } = await this.runningVersions()
    return runs || others.size > 0
  }

  /** What the installation has left until other versions have ended. Undefined when another version was installed last. */
  async waitingChanges(): Promise<WaitingChanges | undefined> {
    const { version, needed = [], later = [] } = this.sharedCopy(await this.readCopy())
    return version === versionOf(this.schema) ? { needed, later } : undefined
  }

  /** Makes these changes, first those that the app can't begin without. False when another version still runs. */
  async finishUpdate(): Promise<boolean> {
    const { others } = await this.runningVersions()
    if (others.size > 0) return false
    const isNeeded = Boolean((await this.waitingChanges())?.needed.length)
    await this.exclusively(COPY_TABLE, () => this.share(isNeeded ? 'nobody' : 'itself', true))
    return true
  }

  protected override async changeTables(stored: string | undefined): Promise<boolean> {
    const { runs, others } = await this.runningVersions()
    await this.tryTypes(this.sharedCopy(stored).tables)
    if (stored === undefined || !(runs || others.size > 0)) return super.changeTables(stored)
    const users = others.size > 0 ? 'others' : 'itself'
    if (users === 'itself') {
      const { tables } = this.sharedCopy(stored)
      const { needed } = shareTables(tables, this.schema.tables, this.ddl, { users, keep: false })
      // Whoever runs without what he needs has waited long enough.
      if (needed.length > 0) return super.changeTables(stored)
    }
    return this.exclusively(COPY_TABLE, async () => {
      // Another process may have installed this version since `stored` was read.
      const { version } = this.sharedCopy(await this.readCopy())
      // An earlier installation has left things for versions that were older than its own.
      const keep = [...others].some((running) => running !== version)
      return this.share(users, keep)
    })
  }

  /** New types wait until the other version has ended. If a row didn't fit then, nobody could work any more. */
  private async tryTypes(held: Tables): Promise<void> {
    for (const [old, { fields }] of compare(held, this.schema.tables).kept)
      for (const [was, field] of compare(old.fields, fields).kept) {
        if (field.datatype === 'ai' || this.ddl.dataType(was) === this.ddl.dataType(field)) continue
        try {
          await this.transaction(async () => {
            for (const statement of this.ddl.tryType(old, was, field)) await this.executeSQL(statement, false)
          })
        } catch (error) {
          const reason = toError(error).message
          throw new Error(`${old.name}.${was.name} can't get its new type: ${reason}`, { cause: error })
        }
      }
  }

  /** Names the connections, so that the server can tell which versions run. */
  protected override limitOptions(): PoolConfig {
    return { application_name: `${this.schema.name} ${versionOf(this.schema)} ${this.pools.id}` }
  }

  /** Whether other processes work with this version, and which other versions run. */
  private async runningVersions(): Promise<{ runs: boolean; others: ReadonlySet<string> }> {
    const { rows } = await this.executeSQL(
      'select application_name as name from pg_stat_activity where datname = current_database()',
      true,
    )
    const others = new Set<string>()
    for (const { name } of rows) {
      const [model, version = '', process] = String(name).split(' ')
      if (model === this.schema.name && process !== this.pools.id) others.add(version)
    }
    return { runs: others.delete(versionOf(this.schema)), others }
  }

  private async share(users: Users, keep: boolean): Promise<boolean> {
    const stored = await this.readCopy()
    const { tables: held } = this.sharedCopy(stored)
    const { tables, needed, later } = shareTables(held, this.schema.tables, this.ddl, { users, keep })
    const copy = (next: Tables, state: Partial<SharedCopy> = {}): string =>
      JSON.stringify({ ...this.schema, tables: next, ...state })
    const isComplete = needed.length + later.length === 0 && copy(tables) === copy(this.schema.tables)
    const complete = copy(tables, isComplete ? {} : { version: versionOf(this.schema), needed, later })
    if (complete === stored) return false
    if (users === 'nobody') {
      await this.quickly(schemaChanges(held, tables, this.ddl), complete)
      return true
    }
    let now = held
    for (const next of tableByTable(held, withoutDemands(held, tables, this.ddl))) {
      const statements = schemaChanges(now, next, this.ddl)
      if (statements.length > 0) await this.quickly(statements, copy(next))
      now = next
    }
    await this.runAside(schemaChanges(now, tables, this.busyDdl))
    await this.quickly([], complete)
    return true
  }

  /** Runs the statements of `BusyDdl`. */
  private async runAside(statements: readonly string[]): Promise<void> {
    let cleaning = ''
    for (const statement of statements) {
      if (statement.includes(' if exists ')) cleaning = statement
      try {
        await this.runAlone(statement)
      } catch (error) {
        if (statement !== cleaning) await this.runAlone(cleaning)
        throw error
      }
    }
  }

  private async runAlone(statement: string): Promise<void> {
    if (ASIDE.test(statement)) await this.executeSQL(statement, false)
    else await this.quickly([statement])
  }

  /** Runs the statements as one transaction. When that would have to wait for a lock, it gives up and tries again. */
  private async quickly(statements: readonly string[], copy?: string): Promise<void> {
    const latest = performance.now() + PATIENCE
    for (;;) {
      try {
        await this.transaction(async () => {
          await this.executeSQL(`set local lock_timeout = ${LONGEST_WAIT}`, false)
          for (const statement of statements) await this.executeSQL(statement, false)
          if (copy !== undefined) await this.applyChanges([], copy)
        })
        return
      } catch (error) {
        const isLocked = error instanceof StatementError && LOCKED.has(error.code ?? '')
        if (!isLocked || performance.now() > latest) throw error
      }
      await delay(PAUSE)
    }
  }

  private sharedCopy(stored: string | undefined): SharedCopy {
    if (stored === undefined) return { ...this.schema, tables: [] }
    const copy = JSON.parse(stored) as SharedCopy
    return { version: versionOf(copy), ...copy }
  }
}

const versions = new WeakMap<DataModelSchema, string>()

/** A short text that changes with the definition. */
function versionOf(schema: DataModelSchema): string {
  const known = versions.get(schema)
  if (known) return known
  const version = createHash('sha256').update(JSON.stringify(schema)).digest('hex').slice(0, 12)
  versions.set(schema, version)
  return version
}

/** One table changes after the other, so that nobody waits for several of them. Tables that come or go do so together. */
function* tableByTable(held: Tables, wanted: Tables): Generator<Tables> {
  const isIn = (tables: Tables, { name }: TableDefinition): boolean =>
    tables.some((table) => table.name === name)
  let now = held
  for (const table of wanted)
    if (isIn(held, table)) yield (now = now.map((one) => (one.name === table.name ? table : one)))
  yield now.filter((table) => isIn(wanted, table))
  yield wanted
}
