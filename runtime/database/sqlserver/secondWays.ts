// SQL Server takes no foreign keys by which one delete would reach a table in two ways, or come back to where it began. Some of
// them therefore get no rule, and what a delete would have done by these is done before it.

import { op, field, set, sql, subquery } from '../query'
import type { QueryObject } from '../query'
import { fieldById } from '../schema/definition'
import type { ForeignKeyDefinition, TableDefinition } from '../schema/definition'

type Tables = readonly TableDefinition[]

/** A foreign key that acts. `from`: the table that it refers to. `to`: the one that has it. */
interface Way {
  readonly from: string
  readonly to: string
  readonly key: ForeignKeyDefinition
}

interface Ways {
  /** The server goes these by itself. */
  readonly taken: readonly Way[]
  readonly second: readonly Way[]
  /** Nobody goes these. Rows that refer by them keep others from being deleted. */
  readonly back: readonly Way[]
}

/** What a delete needs to know, by the definition. */
const known = new WeakMap<Tables, Ways>()

/** The definition as the server takes it. */
export function withoutSecondWays(tables: Tables): Tables {
  const lost = (['ur', 'dr'] as const).map((cause) => {
    const { second, back } = findWays(tables, cause)
    return [cause, new Set([...second, ...back].map(({ key }) => key))] as const
  })
  const accepted = (key: ForeignKeyDefinition): ForeignKeyDefinition =>
    lost.reduce((taken, [cause, keys]) => (keys.has(key) ? { ...taken, [cause]: 'n' } : taken), key)
  return tables.map((table) => (table.fks ? { ...table, fks: table.fks.map(accepted) } : table))
}

/** What must be done before the delete, in this order. */
export function* beforeDelete(query: QueryObject, tables: Tables): Generator<QueryObject> {
  const ways = known.get(tables) ?? findWays(tables, 'dr')
  known.set(tables, ways)
  const { taken, second } = ways
  if (second.length === 0) return
  const { table: name = '', alias, schema, where = [] } = query
  for (const { key, to } of [...taken, ...second].filter(({ from }) => from === name)) {
    const child = tables.find((table) => table.name === to)!
    const columns = Object.entries(key.refs).map(([id, other]) => [fieldById(child, id).name, other] as const)
    const refersTo = columns.map(([own, other]) => op('=', field(own, to), field(other, alias ?? name)))
    const from = [{ expr: name, ...(alias && { alias }), ...(schema && { schema }) }]
    const deleted = subquery({ type: 's', select: [sql(1)], from, where: [...where, ...refersTo] })
    const below = { table: to, ...(child.schema && { schema: child.schema }), where: [op('exists', deleted)] }
    const empty = sql(key.dr === 'l' ? 'null' : 'default')
    if (key.dr === 'c') yield* beforeDelete(below, tables)
    if (second.some((way) => way.key === key))
      yield key.dr === 'c'
        ? { type: 'd', ...below }
        : { type: 'u', ...below, select: columns.map(([own]) => set(own, empty)) }
  }
}

function findWays(tables: Tables, cause: 'ur' | 'dr'): Ways {
  const [taken, second, back]: [Way[], Way[], Way[]] = [[], [], []]
  for (const { name: to, fks = [] } of tables)
    for (const key of fks) {
      if (!'cld'.includes(key[cause] ?? 'n')) continue
      const way = { from: key.t, to, key }
      const added = below(to, taken)
      const isSecond = tables.some(({ name }) => {
        const reached = below(name, taken)
        return reached.has(way.from) && [...added].some((table) => reached.has(table))
      })
      const isBack = below(to, [...taken, ...second]).has(way.from)
      ;(isBack ? back : isSecond ? second : taken).push(way)
    }
  return { taken, second, back }
}

/** The table itself, and all that are reached from it. */
function below(name: string, ways: readonly Way[]): ReadonlySet<string> {
  const reached = new Set([name])
  for (const table of reached) for (const { from, to } of ways) if (from === table) reached.add(to)
  return reached
}
