// Updates the tables of databases that store each definition statement at once. The copy of the definition always tells
// what the database holds, and which step may or may not have been made. The next update goes on from there.

import { COPY_TABLE } from './schema/schemaUpdate'
import type { DataModelSchema, TableDefinition } from './schema/definition'
import { afterStep, schemaSteps, statementsOf } from './schema/steps'
import type { SchemaStep } from './schema/steps'
import { param, set } from './query'
import { ServerDatabase } from './server'
import { errorCode } from './statementError'

type Tables = readonly TableDefinition[]

/** The copy during an update. */
interface UnfinishedCopy extends DataModelSchema {
  readonly step?: SchemaStep
}

export abstract class StepwiseUpdate<Options extends object> extends ServerDatabase<Options> {
  protected override changeTables(): Promise<boolean> {
    return this.exclusively(COPY_TABLE, async () => {
      const stored = await this.readCopy()
      if (stored === JSON.stringify(this.schema)) return false
      let tables = stored === undefined ? await this.begin() : await this.resume(stored)
      for (const step of schemaSteps(tables, this.schema.tables, this.ddl)) {
        const statements = statementsOf(step, this.ddl)
        if (statements.length > 0) await this.keepCopy(tables, step)
        for (const statement of statements) await this.executeSQL(statement, false)
        tables = afterStep(tables, step)
      }
      await this.keepCopy(this.schema.tables)
      return true
    })
  }

  private async begin(): Promise<Tables> {
    await this.applyChanges([], JSON.stringify({ ...this.schema, tables: [] }))
    return []
  }

  /** Makes the step that was interrupted. If that fails for a reason of its own, the step wasn't made. */
  private async resume(stored: string): Promise<Tables> {
    const { tables, step } = JSON.parse(stored) as UnfinishedCopy
    if (!step) return tables
    const wasMade = this.compiler.dialect.failures!.wasMade!
    for (const statement of statementsOf(step, this.ddl)) {
      try {
        await this.executeSQL(statement, false)
      } catch (error) {
        if (!wasMade(errorCode(error) ?? '')) return tables
      }
    }
    return afterStep(tables, step)
  }

  private async keepCopy(tables: Tables, step?: SchemaStep): Promise<void> {
    const copy: UnfinishedCopy = { ...this.schema, tables, ...(step && { step }) }
    await this.execute({
      qry: { type: 'u', table: COPY_TABLE, select: [set('schema', param(JSON.stringify(copy), 'cl'))] },
    })
  }
}
