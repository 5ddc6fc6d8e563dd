// Stands in for Oracle's client library and the server behind it, whose protocol isn't published. A published grammar judges
// the form of each statement, and H2 runs it. What H2 lacks or says otherwise is translated, so much only these tests can show.

import oracledb from 'oracledb'
import type { BindParameters, Connection, ExecuteOptions, Pool, PoolAttributes, Result } from 'oracledb'
import type { Library } from '../../../runtime/database/oracle/connection'
import { mustHaveForm } from './grammar'
import { createH2Database } from './h2'
import type { H2Connection } from './h2'
import { NamedTurns } from './namedTurns'
import type { TestDatabase } from '../postgres'

const NAME = String.raw`("[^"]*"|\w+)`
const TRANSLATIONS: readonly (readonly [RegExp, string])[] = [
  [/^(insert [^]*) returning (\S+) into :counter$/, 'select $2 as counter from final table ($1)'],
  // H2 would write these names in small letters.
  [/(?<!['"])\bZ_SYNC\w*/g, '"$&"'],
  [/\bTO_NC(?:LOB|HAR)\(/g, '('],
  [/\bsys_context\('USERENV', 'CURRENT_SCHEMA'\)/g, 'current_schema'],
  [/\blike LOWER\((N?'(?:[^']|'')*'|:P\d+)\)(?! escape)/g, "like LOWER($1) escape '\u0001'"],
  [/:P(\d+)/g, '$$$1'],
]
/** What the catalogue of the other product is made of. */
const CATALOGUE = [
  `create view all_tables as select table_schema owner, table_name from information_schema.tables where table_type = 'BASE TABLE'`,
  `create view all_views as select table_schema owner, table_name view_name from information_schema.views`,
  `create view all_tab_columns as select table_schema owner, table_name, column_name, column_default data_default,
    left(is_nullable, 1) nullable, case upper(data_type) when 'NUMERIC' then 'NUMBER' when 'DECFLOAT' then 'NUMBER'
      when 'CHARACTER VARYING' then 'VARCHAR2' when 'CHARACTER' then 'CHAR' when 'DOUBLE PRECISION' then 'BINARY_DOUBLE'
      when 'TIMESTAMP' then decode(datetime_precision, 0, 'DATE', 'TIMESTAMP(' || datetime_precision || ')')
      when 'TIMESTAMP WITH TIME ZONE' then 'TIMESTAMP(' || datetime_precision || ') WITH TIME ZONE'
      else upper(data_type) end data_type, character_maximum_length char_length, numeric_precision data_precision,
    numeric_scale data_scale, ordinal_position column_id from information_schema.columns`,
  `create view all_tab_identity_cols as select table_schema owner, table_name, column_name from information_schema.columns
    where is_identity = 'YES'`,
  `create view all_sequences as select sequence_schema sequence_owner, upper(sequence_name) sequence_name
    from information_schema.sequences`,
  `create view all_constraints as select TC.constraint_schema owner, TC.constraint_name, TC.table_name,
    decode(TC.constraint_type, 'PRIMARY KEY', 'P', 'FOREIGN KEY', 'R', 'U') constraint_type,
    RC.unique_constraint_schema r_owner, RC.unique_constraint_name r_constraint_name,
    replace(RC.delete_rule, 'RESTRICT', 'NO ACTION') delete_rule
    from information_schema.table_constraints TC
    left join information_schema.referential_constraints RC on RC.constraint_name = TC.constraint_name`,
  `create view all_cons_columns as select constraint_schema owner, constraint_name, table_name, column_name,
    ordinal_position position from information_schema.key_column_usage`,
]
/** The codes of H2's errors, and what the other product would say. */
const CODES: ReadonlyMap<string | undefined, string> = new Map([
  ['23505', 'ORA-00001'],
  ['42S01', 'ORA-00955'],
  ['42S02', 'ORA-00942'],
  ['42S11', 'ORA-00955'],
  ['42S12', 'ORA-01418'],
  ['42S21', 'ORA-01430'],
  ['42S22', 'ORA-00904'],
  ['90017', 'ORA-02260'],
  ['90045', 'ORA-02264'],
  ['90057', 'ORA-02443'],
])

export interface OracleDatabase extends TestDatabase {
  /** Takes the client library's place, and needs no address. */
  readonly library: Library
}

export async function createOracleDatabase(): Promise<OracleDatabase> {
  const h2 = await createH2Database(['set mode Oracle', ...CATALOGUE])
  const locks = new NamedTurns()
  const library = {
    ...oracledb,
    async createPool({ sessionCallback }: PoolAttributes): Promise<Pool> {
      return {
        async getConnection() {
          const connection = new StandIn(h2.take(), locks, (used) =>
            h2.giveBack(used),
          ) as unknown as Connection
          if (typeof sessionCallback === 'function')
            await new Promise<void>((resolve, reject) =>
              sessionCallback(connection, '', (error) => (error ? reject(error) : resolve())),
            )
          return connection
        },
        async close() {},
      } as Partial<Pool> as Pool
    },
  }
  return {
    url: 'oracle://shop:secret@127.0.0.1/shop',
    library: library as unknown as Library,
    drop: () => h2.drop(),
  }
}

/** As much of a connection as our driver uses. */
class StandIn {
  callTimeout = 0
  private isOpen = false

  constructor(
    private readonly connection: H2Connection,
    private readonly locks: NamedTurns,
    private readonly giveBack: (connection: H2Connection) => void,
  ) {}

  async execute<T>(
    sql: string,
    binds: BindParameters = {},
    options: ExecuteOptions = {},
  ): Promise<Result<T>> {
    // The grammar knows no texts here.
    if (sql.startsWith('alter session')) return {}
    await mustHaveForm('PLSQL', sql)
    const values = new Map(
      Object.entries(binds).map(([name, { val }]: [string, { val?: unknown }]) => [name, val]),
    )
    if (sql.includes('dbms_lock'))
      return { outBinds: { taken: await this.lock(sql, String(values.get('P1'))) } as T }
    if (!options.autoCommit && !this.isOpen) {
      await this.connection.run('begin')
      this.isOpen = true
    }
    try {
      let result: Result<T> = {}
      for (const statement of await this.translate(sql)) {
        const places = values.size > 0 ? new Set(statement.match(/\$\d+/g)) : []
        const used = [...places].map((place) => values.get(`P${place.slice(1)}`))
        const { rows, count, moments } = await this.connection.run(statement, used)
        result = sql.includes(':counter')
          ? { outBinds: { counter: [rows[0]!.counter] } as T, rowsAffected: 1 }
          : {
              rows: rows.map((row) =>
                readRow(
                  nameAsIn(sql, row),
                  moments.map((name) => nameIn(sql, name)),
                  options,
                ),
              ) as T[],
              rowsAffected: count,
            }
      }
      return result
    } catch (thrown) {
      const { code, message } = thrown as Error & { code?: string }
      const known = CODES.get(code) ?? 'ORA-00600'
      throw Object.assign(new Error(`${known}: ${message}`), { code: known })
    }
  }

  commit(): Promise<void> {
    return this.end('commit')
  }

  rollback(): Promise<void> {
    return this.end('rollback')
  }

  async close(): Promise<void> {
    await this.rollback()
    this.locks.freeAll(this)
    this.giveBack(this.connection)
  }

  private async end(step: string): Promise<void> {
    if (this.isOpen) await this.connection.run(step)
    this.isOpen = false
    this.locks.freeAll(this, ' inside ')
  }

  private async lock(sql: string, name: string): Promise<number> {
    const key = `${/' (\w+) '/.exec(sql)![0]}${name}`
    if (!sql.includes('release(')) {
      const seconds = Number(/, 6, (\d+)/.exec(sql)![1])
      return Number(await this.locks.take(key, this, seconds * 1000))
    }
    this.locks.free(key, this)
    return 0
  }

  private async translate(sql: string): Promise<string[]> {
    const [, table, column, changes] =
      RegExp(`^alter table ${NAME} modify ${NAME} (.*)$`, 's').exec(sql) ?? []
    const change = `alter table ${table} alter column ${column}`
    if (changes) {
      const [, type, value, nullability] = /^(.*?)(?:\s*default (.*?))?(?:\s*((?:not )?null))?$/s.exec(
        changes,
      )!
      return [
        ...(type ? [`${change} set data type ${type}`] : []),
        ...(value ? [`${change} set default ${value}`] : []),
        ...(nullability ? [`${change} ${nullability === 'null' ? 'drop' : 'set'} not null`] : []),
      ]
    }
    const [, owner, unique] = RegExp(`^alter table ${NAME} drop unique \\(${NAME}\\)$`).exec(sql) ?? []
    if (unique) {
      // After a column was renamed H2 still lists its old name here, so the table may have only one of these.
      const { rows } = await this.connection.run(
        `select constraint_name as name from all_constraints where table_name = '${bare(owner!)}' and constraint_type = 'U'`,
      )
      return [`alter table ${owner} drop constraint "${String(rows[0]?.name)}"`]
    }
    return [TRANSLATIONS.reduce((text, [pattern, other]) => text.replace(pattern, other), sql)]
  }
}

/** Names come in capitals, unless they were quoted. */
const nameIn = (sql: string, name: string): string => (sql.includes(`"${name}"`) ? name : name.toUpperCase())

function nameAsIn(sql: string, row: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(row).map(([name, value]) => [nameIn(sql, name), value]))
}

const bare = (name: string): string => name.replaceAll('"', '')

/** The library gives days and times without a zone in that of this process, and asks what to make of them. */
function readRow(
  row: Record<string, unknown>,
  moments: readonly string[],
  { fetchTypeHandler }: ExecuteOptions,
): Record<string, unknown> {
  const asked = fetchTypeHandler?.({ name: '', dbType: oracledb.DB_TYPE_DATE }, [])
  const read = { ...row }
  for (const name of moments) {
    const value = row[name] as Date | null
    const local = value && new Date(value.toISOString().slice(0, -1))
    read[name] = asked?.converter ? asked.converter(local) : local
  }
  return read
}
