// MySQL and MariaDB, for databases that an application finds on its customers' servers.

import type { PoolOptions } from 'mysql2/promise'
import type { Session } from '../../session/session'
import { ServerDatabase } from '../server'
import { MysqlCompiler } from './compiler'
import type { MysqlPools } from './connection'
import { MysqlDdl } from './mysqlDdl'

export abstract class MySQL extends ServerDatabase<PoolOptions> {
  protected abstract override readonly pools: MysqlPools

  override readonly compiler = new MysqlCompiler(this)
  protected override readonly ddl = new MysqlDdl(this.compiler)

  override get defaultSchema(): string {
    const { database, uri } = this.poolOptions()
    return database ?? new URL(uri!).pathname.slice(1)
  }

  /** Every primary key has the same name here, but the columns name what they refer to. */
  protected override readonly referredColumns = `  KCU1.referenced_column_name as "ref_column_name",
  KCU1.referenced_table_name as "ref_table_name"
from INFORMATION_SCHEMA.REFERENTIAL_CONSTRAINTS RC
inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE KCU1
  on KCU1.constraint_schema = RC.constraint_schema and KCU1.constraint_name = RC.constraint_name`

  protected override async takeLock(name: string): Promise<void> {
    const { rows } = await this.executeSQL('select get_lock(sha2(?, 256), 60) as taken', true, [name])
    if (!rows[0]?.taken) throw new Error(`The lock "${name}" has been held for too long`)
  }

  protected override readAddress(uri: string): PoolOptions {
    return { uri }
  }

  protected override limitOptions(): PoolOptions {
    return { connectionLimit: this.maxConnections, connectTimeout: this.connectionTimeout }
  }
}

/** Binds the class to its pools. */
export function mysqlClass(pools: MysqlPools): new (app?: Session) => MySQL {
  return class extends MySQL {
    protected override readonly pools = pools
  }
}
