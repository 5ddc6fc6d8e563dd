// A database of the application, whatever its kind. It adds queries that give data maps to the statements and
// transactions that it inherits.

import type { Session } from '../session/session'
import type { View } from '../view/view'
import { getClientRefs } from './findClientRefs'
import type { ResultTimes, StatementResult } from './driver'
import { field, op, table, value } from './query'
import type { QueryObject, QueryToken } from './query'
import type { ColumnDefinition } from './rows'
import type { RowOf } from './source'
import { SchemaUpdate } from './schema/schemaUpdate'

/** A query, and what its data map needs besides. */
export interface QueryRequest {
  readonly qry: QueryObject
  readonly sch?: ResultSchema
  /** Screen and object whose values the query refers to. */
  readonly view?: View
  readonly this?: object
}

/** The columns of a result as the application knows them. */
export interface ResultSchema {
  readonly id?: string
  readonly p: readonly ResultSchemaColumn[]
}

export interface ResultSchemaColumn extends ColumnDefinition {
  readonly maxlength?: number
  readonly scale?: number
  readonly nullable?: boolean
  readonly pk?: boolean
  /** The column belongs to no table. */
  readonly unbound?: boolean
}

/** The data map that a query fills. Here stands what a database needs of it. */
export interface ResultMap {
  load(): Promise<this>
  elapsedTimes: ResultTimes | undefined
  resolveClientRefs(query: QueryObject): void
}

export abstract class Database extends SchemaUpdate {
  /** It is somebody else's, who gets no tables of ours. */
  readonly isForeign: boolean = false

  /**
   * Runs the routine while nobody else, in whatever process or host, runs one under the same name. For work that talks
   * to the outside, with its transactions inside; what fits into one transaction takes `lock`. Where a lost lock would
   * do harm, `isHeld` tells of it.
   */
  abstract exclusively<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T>

  /**
   * From now on the database is one behind a cloud connector. `name`: the connector's name, a slash, and the database's name
   * there. `key`: the connector's key, if it isn't the one of the cloud's settings. Phones reach no connectors.
   */
  setRemoteConnector(_name: string, _key?: string): void {}

  /** Fails when a database behind a cloud connector can't be reached. Of others the first statement tells. */
  async ping(): Promise<void> {}

  /** The same database, for statements that don't belong to the caller's transaction. */
  apart(): this {
    const DatabaseClass = this.constructor as new (app?: Session) => this
    const other = new DatabaseClass(this.app)
    other.schema = this.schema
    return other
  }

  /** Loads a data map with the rows of a select. */
  async query(request: QueryRequest | string): Promise<ResultMap> {
    const start = Date.now()
    const { name } = this.schema
    const map = this.prepare(
      typeof request === 'string' ? { qry: { dm: name, custom: [{ expr: request }] } } : request,
    )
    await map.load()
    if (map.elapsedTimes) map.elapsedTimes.tot = Date.now() - start
    return map
  }

  /**
   * The rows of this query, as plain records. PostgreSQL gives decimals as texts, the "hour" or "weekDay" of a moment among them, and
   * days and times of day, too.
   */
  async rows<Token extends QueryToken>(
    query: QueryObject & { readonly select: Token[] },
  ): Promise<readonly RowOf<Token>[]> {
    const parameters: unknown[] = []
    const text = this.createSqlStatement({ type: 's', ...query }, parameters)
    const result = await this.executeSQL(text, true, parameters)
    // The database gives exactly the selected columns, but some write their names in capitals.
    const names = query.select.map(({ alias, expr }) => alias ?? String(expr))
    const [first] = result.rows
    const isSame = !first || names.every((name) => name in first)
    const columns = new Map(names.map((name) => [name, {}]))
    return this.getRows(result, isSame ? undefined : { columns }) as readonly RowOf<Token>[]
  }

  /** Runs an update and gives the wanted columns of the rows that it has changed. */
  async update<Token extends QueryToken>(
    query: QueryObject & { readonly returning: Token[] },
  ): Promise<readonly RowOf<Token>[]> {
    if (this.compiler.dialect.updatesSilently) return this.updateAndRead(query)
    return this.getRows(await this.write({ type: 'u', ...query })) as readonly RowOf<Token>[]
  }

  private updateAndRead<Token extends QueryToken>({
    returning,
    ...changes
  }: QueryObject & { readonly returning: Token[] }): Promise<readonly RowOf<Token>[]> {
    return this.transaction(async () => {
      const where = await this.findForChange(changes)
      if (!where) return []
      await this.execute({ qry: { ...changes, type: 'u', where } })
      return this.rows({ select: returning, from: [table(changes.table!)], where })
    })
  }

  /**
   * Finds the rows of an update or delete first, where its conditions may no longer hold after the first step. Gives conditions by
   * their keys, or nothing without rows.
   */
  protected async findForChange({
    table: name = '',
    schema,
    alias,
    where = [],
  }: QueryObject): Promise<QueryToken[] | undefined> {
    const keys = this.schema.tables
      .find((definition) => definition.name === name)
      ?.fields.filter(({ pk }) => pk)
    if (!keys?.length) throw new Error(`${name} has no primary key by which its changed rows could be found`)
    const select = keys.map((key) => field(key.name))
    const from = [{ ...table(name, alias), ...(schema && { schema }) }]
    const found = await this.rows({ select, from, where, locked: true })
    if (found.length === 0) return undefined
    const these = found.map((row) =>
      op('and', ...keys.map((key) => op('=', field(key.name), value(row[key.name])))),
    )
    return [op('or', ...these)]
  }

  /** A data map that is still to be loaded. */
  prepare(request: QueryRequest): ResultMap {
    const { app } = this
    const MapClass = app?.application.classes.get('DataMap') as
      | (new (session: Session) => ResultMap)
      | undefined
    if (!app || !MapClass) throw new Error('Only the database of a session fills data maps')
    const map = new MapClass(app)
    return Object.assign(map, {
      dataStore: this,
      view: request.view,
      this: request.this,
      query: request.qry,
      schema: request.sch,
    })
  }

  /** Runs a write and answers the number of rows that it touched. */
  async execute(request: QueryRequest | string): Promise<number> {
    if (typeof request === 'string') return (await this.executeSQL(request, false)).affectedRows
    if (getClientRefs(request.qry).length > 0) this.prepare(request).resolveClientRefs(request.qry)
    return (await this.write(request.qry)).affectedRows
  }

  /** Runs a write and tells all of its outcome: `insertId` is the key that the database gave to a new row. */
  write(query: QueryObject): Promise<StatementResult> {
    const parameters: unknown[] = []
    const text = this.createSqlStatement(query, parameters)
    return this.executeSQL(text, false, parameters)
  }
}
