// Tables in which the channel keeps messages until they have arrived. The first row of each table is no message: it
// tells how far the phone has got.

import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import type { Database } from '../../database/database'
import { asc, desc, field, fn, list, op, param, set, sql, table, value } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import type { RowSchema } from '../../database/rows'
import type { Session } from '../../session/session'
import { ensureTable } from '../../database/ownTable'
import type { OwnTable } from '../../database/ownTable'
import type { SyncMessage, Topics } from '../types'
import { topicsCondition } from './topicsCondition'

/**
 * Keeps messages in one database table per store, and reads, changes and counts them there. Public
 * methods first wait until the table exists, then build a query object that the database turns
 * into SQL. The insert that creates the table makes row 1, so messages begin with id 2. What
 * `written` turns into column values, `readMessage` turns back into a message. Replays use
 * `progress` to learn up to which id they can read without skipping a message that is still to
 * appear.
 */
export const BOOKKEEPING_ROW = 1

/**
 * The order counts. A load without bodies takes only the columns before `body`, so `ts` and
 * `expire` are left out as well and such a message has no `ttl`.
 */
const ROW_SCHEMA: RowSchema = {
  columns: new Map([
    ['id', { datatype: 'ai' }],
    ['uid', { datatype: 'c' }],
    ['device', { datatype: 'cl' }],
    ['sender', { datatype: 'vc' }],
    ['topics', { datatype: 'vc' }],
    ['body', { datatype: 'cl' }],
    ['ts', { datatype: 'dt' }],
    ['expire', { datatype: 'dt' }],
  ]),
}

export interface MessageFilters {
  /** The first id to read. */
  fromId?: number
  /**
   * The last id to read, itself included. Undefined sets no upper limit.
   */
  toId?: number
  /** True: only messages whose time has passed. False: only those whose time hasn't. */
  expired?: boolean
  uid?: string
  /**
   * Leaves out what this sender has sent. SQL doesn't count a comparison with null as true, so
   * rows without a sender are left out too.
   */
  notSenderId?: string
  /**
   * The greatest number of messages. Undefined and 0 set no limit, and a fraction is cut off, so
   * that 2.7 gives 2.
   */
  top?: number
  /** The last ones come first. */
  isBackwards?: boolean
  /** Bodies may be long, and all that is stored before them is found without them. */
  withoutBody?: boolean
  /** Only a first selection. Each message that it finds is checked again. */
  topics?: Topics
}

/**
 * The two differ only where the dialect has a `messageOrder`. Elsewhere `settled` equals `last`.
 */
export interface StoreProgress {
  /** The last id. */
  readonly last: number
  /** The last id before which no message can appear any more. */
  readonly settled: number
}

/** SQL text with its bound values. A hook may replace both. */
export interface MessagesLoading {
  /**
   * What stands here after the hook is what runs. A replaced text must fit the parameters and
   * still give the columns that `readMessage` reads.
   */
  query: string
  parameters: unknown[]
  readonly filters: MessageFilters
}

/**
 * One store stands for one table, which the suffix tells apart from the others. Creating a store
 * touches no database, since the table is made at the first use.
 */
export class MessageStore {
  private readonly tableName: string
  private readonly table: OwnTable

  constructor(
    private readonly app: Session,
    private readonly database: Database,
    suffix: string,
  ) {
    // Query objects take the plain name, while statements written as text need the quoted one.
    this.tableName = database.compiler.normalizeName(`z_sync${suffix}`)
    const name = database.quote(this.tableName)
    const { messageColumns, messageIndex } = database.compiler.dialect
    // Only the leading word of a column definition is its name. With double quotes, `id integer`
    // becomes `"id" integer`, and the type stays as it is.
    const columns = messageColumns.map((column) => column.replace(/^\w+/, (word) => database.quote(word)))
    this.table = {
      name: this.tableName,
      // These run together, so that the table is never seen without its first row.
      creation: [
        `create table ${name} (${columns.join(', ')})`,
        ...(messageIndex ? [messageIndex(name)] : []),
        `insert into ${name} (${database.quote('body')}) values (null)`,
      ],
    }
  }

  /** Stores the message, which gets its `id`. */
  async store(message: SyncMessage): Promise<void> {
    // The table is checked before the transaction below opens, so that this transaction has no
    // part in creating it.
    await this.checkTable()
    const { database } = this
    const { messageOrder } = database.compiler.dialect
    if (!messageOrder) {
      message.id = await this.insert(message)
      return
    }
    // The announcement comes before the insert and in the same transaction, so that `progress` can
    // allow for a message that isn't committed yet. The message gets its id only when this has
    // succeeded.
    message.id = await database.transaction(async () => {
      await database.executeSQL(
        messageOrder.announce(database.quote(this.tableName), database.quote('id')),
        true,
      )
      return this.insert(message)
    })
  }

  /** `onLoading` gets a query by topics before it runs. */
  async load(
    filters: MessageFilters,
    onLoading?: (options: MessagesLoading) => unknown,
  ): Promise<SyncMessage[]> {
    await this.checkTable()
    const columns = [...ROW_SCHEMA.columns.keys()]
    // Without bodies the list ends before index 5, which leaves id, uid, device, sender and
    // topics.
    const query: QueryObject = {
      type: 's',
      select: columns
        .slice(0, filters.withoutBody ? columns.indexOf('body') : undefined)
        .map((name) => field(name)),
      from: [table(this.tableName)],
      where: this.conditions(filters),
      order: [(filters.isBackwards ? desc : asc)(field('id'))],
    }
    if (filters.top) query.top = sql(Math.trunc(filters.top))
    // The hook runs when the key `topics` is present, even if its value is undefined. It changes
    // the same object that is returned here, so `select` runs the changed query.
    const rows = await this.select(query, ROW_SCHEMA, async (text, parameters) => {
      const options: MessagesLoading = { query: text, parameters, filters }
      if ('topics' in filters) await onLoading?.(options)
      return options
    })
    // One row that can't be read makes the whole load fail.
    return rows.map(readMessage)
  }

  /** How far the stored messages are complete. */
  async progress(): Promise<StoreProgress> {
    await this.checkTable()
    const { database } = this
    const { messageOrder } = database.compiler.dialect
    if (messageOrder) {
      // The values are taken by their place, so the statement must give the last id first and the
      // settled one second. Without a row both become NaN.
      const statement = messageOrder.settled(database.quote(this.tableName), database.quote('id'))
      const [row] = (await database.executeSQL(statement, true)).rows
      // Some databases write these names in capitals.
      const [last = NaN, settled = NaN] = Object.values(row ?? {}).map(Number)
      return { last, settled }
    }
    const select = [{ ...fn('max', field('id')), alias: 'id' }]
    const query: QueryObject = { type: 's', select, from: [table(this.tableName)] }
    const [row] = await this.select(query, { columns: new Map([['id', { datatype: 'i' }]]) })
    // A table without messages gives 1, the id of its first row, so a reader that goes on at the
    // next id starts with 2.
    const last = Number(row?.id ?? BOOKKEEPING_ROW)
    return { last, settled: last }
  }

  /** Updates the fields that are set. */
  async update(message: SyncMessage): Promise<void> {
    await this.checkTable()
    // A `ttl` changes the expiry only together with a `ts`, because the expiry is counted from
    // there.
    const query: QueryObject = {
      type: 'u',
      table: this.tableName,
      select: this.written(message),
      where: [op('=', field('id'), value(message.id))],
    }
    const { affectedRows } = await this.database.write(query)
    if (affectedRows === 0) throw new Error(`message with id = ${message.id} not found`)
  }

  /** Deletes messages. The first row stays, unless it is named. */
  async delete(filters: Pick<MessageFilters, 'uid' | 'expired' | 'fromId' | 'toId'>): Promise<number> {
    await this.checkTable()
    // The caller's filters come second, so a `fromId` of theirs replaces the 2 that protects the
    // first row.
    const where = this.conditions({ fromId: BOOKKEEPING_ROW + 1, ...filters })
    return (await this.database.write({ type: 'd', table: this.tableName, where })).affectedRows
  }

  /**
   * Expired messages count too, as long as they haven't been deleted.
   */
  async count(): Promise<number> {
    await this.checkTable()
    const where = [op('>', field('id'), sql(BOOKKEEPING_ROW))]
    const select = [{ ...fn('count', field('id')), alias: 'messages' }]
    const schema: RowSchema = { columns: new Map([['messages', { datatype: 'i' }]]) }
    const [row] = await this.select({ type: 's', select, from: [table(this.tableName)], where }, schema)
    return Number(row?.messages ?? 0)
  }

  /**
   * `ensureTable` remembers its result for the application, so later calls share one check. A
   * failed check is forgotten and made again.
   */
  private checkTable(): Promise<void> {
    return ensureTable(this.app, this.database, this.table)
  }

  /**
   * The time is filled in on a copy and the caller's message keeps its own `ts`. Without a time,
   * `written` couldn't turn the `ttl` into an expiry.
   */
  private async insert(message: SyncMessage): Promise<number> {
    const query: QueryObject = {
      type: 'i',
      table: this.tableName,
      counter: 'id',
      select: this.written({ ...message, ts: message.ts ?? new Date() }),
    }
    const { insertId } = await this.database.write(query)
    if (insertId === undefined) throw new Error('The stored message has got no id')
    return insertId
  }

  /**
   * An undefined field gives no token, so an update leaves its column alone. Fields without a
   * column, such as `class` and `ack`, aren't stored.
   */
  private written({ sender, uid, device, ts, topics, body, ttl, ...others }: SyncMessage): QueryToken[] {
    const tokens: QueryToken[] = []
    if (sender !== undefined) tokens.push(set('sender', param(sender, 'vc')))
    if (uid !== undefined) tokens.push(set('uid', param(uid, 'c')))
    if (device !== undefined) tokens.push(set('device', param(device, 'vc')))
    if (ts !== undefined) tokens.push(set('ts', param(ts, 'dt')))
    if (topics !== undefined) tokens.push(set('topics', param(JSON.stringify(topics), 'vc')))
    // Null is stored as an SQL null and anything else as JSON, so the text `x` is stored with its
    // quotes and comes back as a text.
    if (body !== undefined) tokens.push(set('body', param(isNull(body) ? null : JSON.stringify(body), 'cl')))
    // `ttl` is in seconds and the clock in milliseconds. A `ts` of noon and a `ttl` of 86400 give
    // noon of the next day. A `ttl` of 0 sets no expiry here.
    if (ttl && ts) tokens.push(set('expire', param(new Date(ts.getTime() + ttl * 1000), 'dt')))
    else if (others.expire instanceof Date) tokens.push(set('expire', param(others.expire, 'dt')))
    return tokens
  }

  private conditions({ fromId, toId, expired, uid, notSenderId, topics }: MessageFilters): QueryToken[] {
    const conditions: QueryToken[] = []
    if (fromId !== undefined) conditions.push(op('>=', field('id'), sql(Math.trunc(fromId))))
    if (toId !== undefined) conditions.push(op('<=', field('id'), sql(Math.trunc(toId))))
    // A message expires at the very moment in `expire`. Without an expiry it matches neither true
    // nor false, since SQL doesn't count a comparison with null as true.
    if (expired !== undefined)
      conditions.push(op(expired ? '<=' : '>', field('expire'), param(new Date(), 'dt')))
    if (uid !== undefined) conditions.push(op('=', field('uid'), value(uid)))
    if (notSenderId !== undefined) conditions.push(op('<>', field('sender'), value(notSenderId)))
    // Topics that can't be put into a condition give none, so more rows are found and the later
    // check has to sort them out.
    const about = topics === undefined ? null : topicsCondition(topics)
    if (about) conditions.push(list(about))
    return conditions
  }

  private async select(
    query: QueryObject,
    schema: RowSchema,
    onLoading?: (text: string, parameters: unknown[]) => Promise<MessagesLoading>,
  ): Promise<readonly Record<string, unknown>[]> {
    // The list is filled while the text is built, so it is complete only after
    // `createSqlStatement`.
    const parameters: unknown[] = []
    const text = this.database.createSqlStatement(query, parameters)
    const asked = (await onLoading?.(text, parameters)) ?? { query: text, parameters }
    return this.database.getRows(await this.database.executeSQL(asked.query, true, asked.parameters), schema)
  }
}

/**
 * Columns that are null leave their fields out of the message, except for the body, which becomes
 * null.
 */
function readMessage({
  id,
  uid,
  device,
  sender,
  topics,
  body,
  ts,
  expire,
}: Record<string, unknown>): SyncMessage {
  try {
    const message: SyncMessage = {
      id: Number(id),
      ts: ts as Date,
      body: isNull(body) ? null : JSON.parse(plainText(body)),
    }
    // A column of fixed length fills its texts up with blanks.
    if (!isNull(uid)) message.uid = plainText(uid).trimEnd()
    if (!isNull(device)) message.device = plainText(device)
    if (!isNull(sender)) message.sender = plainText(sender)
    if (!isNull(topics)) message.topics = JSON.parse(plainText(topics)) as Topics
    // Gives back the seconds that were stored: 86,400,000 ms between the two times make a `ttl` of
    // 86400.
    if (expire instanceof Date) message.ttl = (expire.getTime() - (ts as Date).getTime()) / 1000
    return message
  } catch (cause) {
    // The id tells which row is damaged, and the first error stays available as the cause.
    throw new Error(`Unable to read message with id=${String(id)}: ${String(cause)}`, { cause })
  }
}
