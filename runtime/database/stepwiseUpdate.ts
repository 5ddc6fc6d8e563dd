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

interface Progress {
  readonly tables: Tables
  /** A part of the next step may have been made. */
  readonly isUnsure: boolean
}

export abstract class StepwiseUpdate<Options extends object> extends ServerDatabase<Options> {
  protected override changeTables(): Promise<boolean> {
    return this.exclusively(COPY_TABLE, async () => {
      const stored = await this.readCopy()
      if (stored === JSON.stringify(this.schema)) return false
      let { tables, isUnsure } = stored === undefined ? await this.begin() : await this.resume(stored)
      for (const step of schemaSteps(tables, this.schema.tables, this.ddl)) {
        const statements = statementsOf(step, this.ddl)
        if (statements.length > 0) await this.keepCopy(tables, step)
        await this.run(statements, isUnsure)
        isUnsure &&= statements.length === 0
        tables = afterStep(tables, step)
      }
      await this.keepCopy(this.schema.tables)
      return true
    })
  }

  private async begin(): Promise<Progress> {
    await this.applyChanges([], JSON.stringify({ ...this.schema, tables: [] }))
    return { tables: [], isUnsure: false }
  }

  /** Makes the step that was interrupted. When it fails for a reason of its own, the present definition may not need it. */
  private async resume(stored: string): Promise<Progress> {
    const { tables, step } = JSON.parse(stored) as UnfinishedCopy
    if (!step) return { tables, isUnsure: false }
    try {
      await this.run(statementsOf(step, this.ddl), true)
      return { tables: afterStep(tables, step), isUnsure: false }
    } catch {
      return { tables, isUnsure: true }
    }
  }

  /** `isRepeated`: some of the statements may have been run before. */
  private async run(statements: readonly string[], isRepeated: boolean): Promise<void> {
    const wasMade = this.compiler.dialect.failures!.wasMade!
    for (const statement of statements) {
      try {
        await this.executeSQL(statement, false)
      } catch (error) {
        if (!isRepeated || !wasMade(errorCode(error) ?? '')) throw error
      }
    }
  }

  private async keepCopy(tables: Tables, step?: SchemaStep): Promise<void> {
    const copy: UnfinishedCopy = { ...this.schema, tables, ...(step && { step }) }
    await this.execute({
      qry: { type: 'u', table: COPY_TABLE, select: [set('schema', param(JSON.stringify(copy), 'cl'))] },
    })
  }
}
