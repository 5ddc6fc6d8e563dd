// Oracle, for databases that an application finds on its customers' servers. No real one has been tried yet.

import type { Session } from '../../session/session'
import type { ListOptions } from '../schema/catalogue'
import { StepwiseUpdate } from '../stepwiseUpdate'
import { OracleCompiler } from './compiler'
import type { OracleOptions, OraclePools } from './connection'
import { OracleDdl } from './oracleDdl'

export abstract class Oracle extends StepwiseUpdate<OracleOptions> {
  protected abstract override readonly pools: OraclePools

  override readonly compiler = new OracleCompiler(this)
  protected override readonly ddl = new OracleDdl(this.compiler)

  protected override listObjectsSQL({ type, schema, filter }: ListOptions): string {
    const kind = type === 'view' ? 'view' : 'table'
    const name = filter !== undefined && ` and ${kind}_name = ${this.catalogueName(filter)}`
    return `select ${kind}_name as "name" from all_${kind}s
where owner = ${this.owner(schema)}${name || ''}
order by ${kind}_name`
  }

  protected override columnsSQL(table: string, schema: string): string {
    return `select column_name as "name", data_default as "default",
  case when nullable = 'N' then 'NO' else 'YES' end as "nullable",
  case when data_type = 'NUMBER' and data_scale is null then 'FLOAT'
    when data_type = 'NUMBER' and data_scale > 0 then 'DECIMAL'
    else regexp_replace(data_type, '[(][0-9]+[)]', '') end as "datatype",
  char_length as "maxlength", data_precision as "precision", data_scale as "scale"
from all_tab_columns
where table_name = ${this.catalogueName(table)} and owner = ${this.owner(schema)}
order by column_id`
  }

  protected override countingColumnsSQL(table: string, schema: string): string {
    return `select column_name as "name" from all_tab_identity_cols
where table_name = ${this.catalogueName(table)} and owner = ${this.owner(schema)}`
  }

  protected override keyColumnsSQL(table: string, schema: string): string {
    return `select CC.column_name as "name"
from all_constraints TC
inner join all_cons_columns CC on CC.constraint_name = TC.constraint_name and CC.owner = TC.owner
where TC.constraint_type = 'P'
  and TC.table_name = ${this.catalogueName(table)} and TC.owner = ${this.owner(schema)}`
  }

  protected override foreignKeysSQL(table: string, schema: string): string {
    return `select RC.constraint_name as "constraint_name", RC.delete_rule as "delete_rule",
  KCU1.column_name as "fk_column_name", KCU2.column_name as "ref_column_name", KCU2.table_name as "ref_table_name"
from all_constraints RC
inner join all_cons_columns KCU1 on KCU1.constraint_name = RC.constraint_name and KCU1.owner = RC.owner
inner join all_cons_columns KCU2 on KCU2.constraint_name = RC.r_constraint_name and KCU2.owner = RC.r_owner
  and KCU2.position = KCU1.position
where RC.constraint_type = 'R'
  and RC.table_name = ${this.catalogueName(table)} and RC.owner = ${this.owner(schema)}
order by RC.constraint_name, KCU1.position`
  }

  /** "oracle://user:password@host:port/service", or a connect string of Oracle's own that needs no user. */
  protected override readAddress(text: string): OracleOptions {
    if (!text.startsWith('oracle:')) return { connectString: text }
    const { host, username, password, pathname } = new URL(text)
    return {
      connectString: host + pathname,
      user: decodeURIComponent(username),
      password: decodeURIComponent(password),
    }
  }

  protected override limitOptions(): OracleOptions {
    return {
      poolMax: this.maxConnections,
      acquireTimeout: this.connectionTimeout,
      statementTime: this.statementTime,
    }
  }

  /** A name as a literal. The catalogue has names in capitals, unless they were quoted. */
  private catalogueName(name: string): string {
    return this.compiler.quoteText(
      this.quote(name).startsWith('"') ? name : this.compiler.normalizeName(name),
    )
  }

  private owner(schema: string | undefined): string {
    return schema ? this.compiler.quoteText(schema) : `sys_context('USERENV', 'CURRENT_SCHEMA')`
  }
}

/** Binds the class to its pools. */
export function oracleClass(pools: OraclePools): new (app?: Session) => Oracle {
  return class extends Oracle {
    protected override readonly pools = pools
  }
}
