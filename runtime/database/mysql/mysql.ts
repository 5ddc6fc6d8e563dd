// MySQL and MariaDB, for databases that an application finds on its customers' servers.

import { parseJson } from '../../../common/values'
import { StepwiseUpdate } from '../stepwiseUpdate'
import { MysqlCompiler } from './compiler'
import type { MysqlOptions, MysqlPools } from './connection'
import { MysqlDdl } from './mysqlDdl'

export abstract class MySQL extends StepwiseUpdate<MysqlOptions> {
  protected abstract override readonly pools: MysqlPools

  override readonly compiler = new MysqlCompiler(this)
  protected override readonly ddl = new MysqlDdl(this.compiler)

  /** Every primary key has the same name here, but the columns name what they refer to. */
  protected override readonly referredColumns = `  KCU1.referenced_column_name as "ref_column_name",
  KCU1.referenced_table_name as "ref_table_name"
from INFORMATION_SCHEMA.REFERENTIAL_CONSTRAINTS RC
inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE KCU1
  on KCU1.constraint_schema = RC.constraint_schema and KCU1.constraint_name = RC.constraint_name`

  protected override countingColumnsSQL(table: string, schema: string): string {
    const [tableName, schemaName] = [table, schema].map((name) => this.compiler.quoteText(name))
    return `select column_name as "name" from INFORMATION_SCHEMA.COLUMNS
where table_name = ${tableName} and table_schema = ${schemaName} and extra like '%auto_increment%'`
  }

  protected override async findSchema(): Promise<string> {
    const { rows } = await this.executeSQL('select database() as name', true)
    return String(rows[0]!.name)
  }

  /** What stands behind "?" comes before the limits of this class. */
  protected override readAddress(address: string): MysqlOptions {
    const [uri, settings] = address.split('?')
    const given = [...new URLSearchParams(settings)].map(([name, text]) => [name, parseJson(text) ?? text])
    return { uri, ...Object.fromEntries(given) }
  }

  protected override limitOptions(): MysqlOptions {
    return {
      connectionLimit: this.maxConnections,
      connectTimeout: this.connectionTimeout,
      acquireTimeout: this.connectionTimeout,
      statementTime: this.statementTime,
      ownTime: this.compiler.timeZone !== '',
    }
  }
}

/** Binds the class to its pools. */
export function mysqlClass(pools: MysqlPools) {
  return class extends MySQL {
    protected override readonly pools = pools
  }
}
