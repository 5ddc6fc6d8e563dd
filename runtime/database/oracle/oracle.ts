// Oracle, for databases that an application finds on its customers' servers. No real one has been tried yet.

import type { StatementResult } from '../driver'
import { set, sql } from '../query'
import type { QueryObject } from '../query'
import type { ListOptions } from '../schema/catalogue'
import { StepwiseUpdate } from '../stepwiseUpdate'
import { OracleCompiler } from './compiler'
import type { OracleOptions, OraclePools } from './connection'
import { OracleDdl } from './oracleDdl'

export abstract class Oracle extends StepwiseUpdate<OracleOptions> {
  protected abstract override readonly pools: OraclePools

  override readonly compiler = new OracleCompiler(this)
  protected override readonly ddl = new OracleDdl(this.compiler)
  /** Whether they exist, by the question for them. */
  private readonly sequences = new Map<string, Promise<boolean>>()

  /** New rows get their keys from the table's sequence, if it has one. */
  override async write(query: QueryObject): Promise<StatementResult> {
    const { type, table, schema, counter, select = [] } = query
    const isCounted = type === 'i' && table && counter && !select.some(({ field }) => field === counter)
    if (!isCounted) return super.write(query)
    const name = `${table}_${this.compiler.getObjDMCode(table, counter)}`
    if (!(await this.hasSequence(name, schema))) return super.write(query)
    const next = sql(`${schema ? `${this.quote(schema)}.` : ''}${this.quote(name)}.nextval`)
    return super.write({ ...query, select: [...select, set(counter, next)] })
  }

  /** Tables of other programs, and older ones, may count by a sequence that is named after table and column. */
  private hasSequence(name: string, schema: string | undefined): Promise<boolean> {
    const text = `select 1 from all_sequences
where sequence_name = ${this.catalogueName(name)} and sequence_owner = ${this.owner(schema)}`
    const known = this.sequences.get(text) ?? this.executeSQL(text, true).then(({ rows }) => rows.length > 0)
    this.sequences.set(text, known)
    known.catch(() => this.sequences.delete(text))
    return known
  }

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
    const [name, owner] = [this.catalogueName(table), this.owner(schema)]
    return `select column_name as "name" from all_tab_identity_cols
where table_name = ${name} and owner = ${owner}
union
select C.column_name as "name" from all_tab_columns C
inner join all_sequences S on S.sequence_name = C.table_name || '_' || C.column_name and S.sequence_owner = C.owner
where C.table_name = ${name} and C.owner = ${owner}`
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
export function oracleClass(pools: OraclePools) {
  return class extends Oracle {
    protected override readonly pools = pools
  }
}
