// Brings a database to the definition of its class. The last update has left a copy of its definition in the table
// z_schema. The differences are worked out from that copy.

import { forgetOwnTables } from '../ownTable'
import { toError } from '../../errors/exceptions'
import { Catalogue } from './catalogue'
import { schemaChanges } from './changes'
import type { Ddl } from './ddl'
import type { DataModelSchema, TableDefinition } from './definition'

export const COPY_TABLE = 'z_schema'

/**
 * "incomplete": a table or column of the definition is missing. "other": something else differs. "waiting": the
 * definition was installed, and the rest follows when another version has ended.
 */
export type SchemaState = 'current' | 'other' | 'incomplete' | 'waiting'

export abstract class SchemaUpdate extends Catalogue {
  protected abstract readonly ddl: Ddl

  /** Asks somebody else to create the database, where this process may not. */
  createDb?(): Promise<void>

  /** The statements that create a table beside those of the definition. */
  creationOf(table: TableDefinition): string[] {
    return this.ddl.createTable(table)
  }

  /** Those that must follow. */
  givingAway(table: string): string[] {
    return this.ddl.giveAway(table)
  }

  /** Compares the database with the definition. Changes nothing. */
  async compareSchema(): Promise<SchemaState> {
    const stored = await this.readCopy()
    if (stored === JSON.stringify(this.schema)) return 'current'
    return this.holdsAllColumns(tablesOf(stored)) ? 'other' : 'incomplete'
  }

  /** True when something had to change. After a failure the database is as it was. */
  async updateSchema(): Promise<boolean> {
    try {
      await this.createDb?.()
      const stored = await this.readCopy()
      return stored !== JSON.stringify(this.schema) && (await this.changeTables(stored))
    } catch (thrown) {
      const error = toError(thrown)
      this.app?.analytics?.logException(error)
      throw error
    }
  }

  /** Empties the phone's database and creates the definition anew. Refused on the cloud. */
  async resetSchema(): Promise<boolean> {
    if (!this.app?.runsLocally()) {
      this.app?.dttobj.addWarning('', 'resetSchema ignored because not runsLocally')
      return false
    }
    const tables = (await this.listTables()).filter((name) => name !== COPY_TABLE)
    const drops = tables.map((name) => `drop table ${this.quote(name)}`)
    const creation = schemaChanges([], this.schema.tables, this.ddl)
    await this.applyChanges([...drops, ...creation], JSON.stringify(this.schema))
    forgetOwnTables(this.app.application)
    this.app.application.schemas.updated.set(this.schema.type, true)
    return true
  }

  /** `stored`: the copy. Gives false if another command has made the changes meanwhile. */
  protected changeTables(_stored: string | undefined): Promise<boolean> {
    return this.transaction(async () => {
      // Another command, or another tab of the phone, may be updating the same database.
      await this.lock(COPY_TABLE)
      const [stored, wanted] = [await this.readCopy(), JSON.stringify(this.schema)]
      if (stored === wanted) return false
      await this.applyChanges(schemaChanges(tablesOf(stored), this.schema.tables, this.ddl), wanted)
      return true
    })
  }

  private holdsAllColumns(tables: readonly TableDefinition[]): boolean {
    const find = <T extends { readonly name: string }>(objects: readonly T[], name: string): T | undefined =>
      objects.find((object) => this.compiler.compareNames(object.name, name))
    return this.schema.tables.every(({ name, fields }) => {
      const table = find(tables, name)
      return table && fields.every((field) => find(table.fields, field.name))
    })
  }

  protected async readCopy(): Promise<string | undefined> {
    const [found] = await this.listTables({ filter: COPY_TABLE })
    if (!found) return undefined
    const [row] = this.getRows(await this.executeSQL(`select * from ${this.quote(COPY_TABLE)}`, true))
    // Some databases store the table before its row.
    if (!row && this.compiler.dialect.failures?.wasMade) return undefined
    // The table has one column, whose name may come in capitals.
    const [copy] = Object.values(row ?? {})
    if (typeof copy !== 'string') throw new Error(`The table ${COPY_TABLE} holds no definition`)
    return copy
  }

  /** The copy is written last, so that it always tells what the database really holds. */
  protected async applyChanges(statements: readonly string[], copy: string): Promise<void> {
    const exists = (await this.listTables({ filter: COPY_TABLE })).length > 0
    const type = this.compiler.typemap.get('cl')![0]
    const creation = `create table ${this.quote(COPY_TABLE)} (${this.quote('schema')} ${type})`
    const all = [
      ...statements,
      ...(exists ? [] : [creation, ...this.givingAway(COPY_TABLE)]),
      `delete from ${this.quote(COPY_TABLE)}`,
      `insert into ${this.quote(COPY_TABLE)} values (${this.compiler.quoteText(copy)})`,
    ]
    await this.transaction(async () => {
      for (const statement of all) await this.executeSQL(statement, false)
    })
  }
}

function tablesOf(copy: string | undefined): readonly TableDefinition[] {
  return copy === undefined ? [] : (JSON.parse(copy) as DataModelSchema).tables
}
