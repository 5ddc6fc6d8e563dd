// Turns query objects into SQL. The query stays as it was, so it can be compiled again.

import type { LimitedRows, RowLimits } from './dialect'
import { Expressions } from './expressions'
import { isConstant } from '../query'
import type { QueryObject, QueryToken, TableToken } from '../query'

const INDENT = '  '

export abstract class Compiler extends Expressions {
  /** Adds the values that the driver binds to `parameters`. They go along when the statement runs. */
  createSqlStatement(query: QueryObject, parameters: unknown[]): string {
    const outer = this.compilation
    const select = query.type === 's'
    this.compilation = {
      queries: select ? [] : [query],
      parameters,
      written: new Map(),
      padding: select ? '' : INDENT,
      comparing: false,
    }
    try {
      switch (query.type) {
        case 's':
          return this.createSelectStatement(query)
        case 'i':
          return this.createInsertStatement(query)
        case 'u':
          return this.createUpdateStatement(query)
        case 'd':
          return this.createDeleteStatement(query)
        default:
          return (query.custom ?? []).map((token) => this.createSqlExpression(token)).join('')
      }
    } finally {
      this.compilation = outer
    }
  }

  protected createSelectStatement(query: QueryObject): string {
    const { compilation } = this
    const { padding } = compilation
    const line = `\n${padding}`
    compilation.queries.push(query)
    compilation.padding = padding + INDENT

    const { select = [], from = [], where = [], union } = query
    const isIdle =
      this.dialect.ordersResultsOnly && compilation.queries.length > 1 && !query.top && !query.offset
    const order = (!isIdle && query.order) || []
    // Conditions on aggregates apply to groups instead of rows.
    const onGroups = where.filter((condition) => this.useAggregateFunctions(condition))
    const onRows = onGroups.length > 0 ? where.filter((condition) => !onGroups.includes(condition)) : where

    let text = this.writeSelected(select)
    if (from.length > 0) text += `${line}from${this.writeTables(from)}`
    if (onRows.length > 0) text += `${line}where${this.writeConditions(onRows)}`
    if (
      query.group ||
      query.having ||
      onGroups.length > 0 ||
      select.some((token) => this.useAggregateFunctions(token))
    ) {
      const group = this.completeGroup(query.group, select)
      const having = this.completeHaving(query.having, onGroups)
      if (group.length > 0) text += `${line}group by${this.writeList(group, select)}`
      if (having.length > 0) text += `${line}having${this.writeConditions(having)}`
    }
    if (union) {
      compilation.padding = padding
      text += `${line}union${union.all ? ' all' : ''}${line}${this.createSelectStatement(union)}`
      compilation.padding = padding + INDENT
    }
    if (order.length > 0) text += `${line}order by${this.writeList(order, select)}`
    // Written last, because values are bound in the order of the text.
    const { first, last = [] } = this.limits(query)
    for (const clause of last) text += line + clause
    if (query.locked) text += this.lockRows(query)

    compilation.padding = padding
    compilation.queries.pop()
    return `select${query.distinct ? ' distinct' : ''}${first ? ` ${first}` : ''}${text}`
  }

  protected createInsertStatement({ table, schema, select = [], subquery }: QueryObject): string {
    const fields = select.flatMap(({ field }) =>
      field === undefined ? [] : [this.quoteField(table!, field)],
    )
    const values = select.filter(hasValue).map((token) => this.writeValue(token))
    let text = `insert into ${this.composeTableName(table!, schema)}`
    if (fields.length > 0) text += ` (\n${INDENT}${fields.join(`,\n${INDENT}`)}\n)`
    if (values.length > 0) text += ` values (\n${INDENT}${values.join(`,\n${INDENT}`)}\n)`
    if (!subquery) return text
    this.compilation.padding = ''
    return `${text}\n${this.createSelectStatement(subquery)}`
  }

  private createUpdateStatement({ table, schema, select = [], where, returning }: QueryObject): string {
    const assignments = select.map((token) => {
      const text = this.writeValue(token)
      return token.field === undefined ? text : `${this.quoteField(table!, token.field)} = ${text}`
    })
    const name = this.composeTableName(table!, schema)
    const text = `update ${name} set\n${INDENT}${assignments.join(`,\n${INDENT}`)}${this.writeWhere(where)}`
    return returning ? `${text}\nreturning${this.writeSelected(returning)}` : text
  }

  private createDeleteStatement({ table, schema, alias, where }: QueryObject): string {
    const name = this.composeTableName(table!, schema)
    const { deleteFrom = (target, other) => `delete from ${target} ${other}` } = this.dialect
    return (alias ? deleteFrom(name, this.quote(alias)) : `delete from ${name}`) + this.writeWhere(where)
  }

  private writeWhere(where: readonly QueryToken[] = []): string {
    return where.length > 0 ? `\nwhere${this.writeConditions(where)}` : ''
  }

  private writeSelected(select: readonly QueryToken[]): string {
    const item = `\n${this.compilation.padding}`
    let text = ''
    let separator = ''
    for (const token of select) {
      const next = this.writeValue(token, true)
      if (next === '') continue
      text += separator + item + next
      separator = next.endsWith(',') ? '' : ','
    }
    return text
  }

  private writeTables(from: readonly TableToken[]): string {
    const item = `\n${this.compilation.padding}`
    return from
      .map((entry, i) => (i > 0 && !entry.join ? ',' : '') + item + this.createSqlJoinExpression(entry))
      .join('')
  }

  private writeConditions(conditions: readonly QueryToken[]): string {
    const item = `\n${this.compilation.padding}`
    const texts = conditions.map((condition) => {
      const text = this.writeCondition(condition)
      return conditions.length > 1 && isAlternative(condition) ? `(${text})` : text
    })
    return item + texts.join(`${item}and `)
  }

  /** Some of the tokens may be names that selected expressions have in the result. */
  private writeList(tokens: readonly QueryToken[], select: readonly QueryToken[]): string {
    const item = `\n${this.compilation.padding}`
    const texts = tokens.map((token) => {
      const { expr, from, p } = token
      const isName =
        typeof expr === 'string' && from === undefined && !p && select.some((known) => nameOf(known) === expr)
      return this.writeValue(isName ? { ...token, expr: this.quote(expr) } : token)
    })
    return item + texts.join(`,${item}`)
  }

  private limits(query: QueryObject): RowLimits {
    const rows = {
      top: this.writeLimit(query.top),
      offset: this.writeLimit(query.offset),
      isOrdered: query.order !== undefined && query.order.length > 0,
      isUnion: query.union !== undefined,
      isDistinct: query.distinct === true,
    }
    return (this.dialect.limits ?? limitAndOffset)(rows)
  }

  /** Ends a select that keeps its rows from others. */
  protected lockRows(_query: QueryObject): string {
    return '\nfor update'
  }

  private writeLimit(token: QueryToken | undefined): string | undefined {
    const text = token && this.createSqlExpression(token)
    return text === 'null' ? undefined : text
  }

  /** A select with aggregates must group by all its other expressions. */
  private completeGroup(group: readonly QueryToken[] = [], select: readonly QueryToken[]): QueryToken[] {
    const complete = [...group]
    for (const [i, token] of select.entries()) {
      if (isConstant(token) || this.useAggregateFunctions(token)) continue
      const text = this.textToCompare(token)
      const name = nameOf(token)
      const isGrouped = complete.some((known) => {
        const grouped = this.textToCompare(known)
        return grouped === text || grouped === name || Number(grouped) === i + 1
      })
      if (!isGrouped) complete.push(token)
    }
    return complete
  }

  private completeHaving(having: readonly QueryToken[] = [], onGroups: readonly QueryToken[]): QueryToken[] {
    const known = having.map((condition) => this.textToCompare(condition))
    return [...having, ...onGroups.filter((condition) => !known.includes(this.textToCompare(condition)))]
  }

  private textToCompare(token: QueryToken): string {
    return this.withValues(() => this.createSqlExpression(token))
  }

  private quoteField(table: string, field: string): string {
    return this.quote(this.getObjDMCode(table, field))
  }
}

export function limitAndOffset({ top, offset }: LimitedRows): RowLimits {
  return { last: [...(top ? [`limit ${top}`] : []), ...(offset ? [`offset ${offset}`] : [])] }
}

/** The name that the query gives the expression in the result. */
function nameOf({ alias, from, expr }: QueryToken): QueryToken['expr'] {
  return alias ?? (from === undefined ? undefined : expr)
}

function hasValue(token: QueryToken): boolean {
  const { expr, p, asPar, subquery } = token
  return (
    expr !== undefined || p !== undefined || asPar === true || subquery !== undefined || 'locVar' in token
  )
}

/** Whether the condition needs brackets, because "and" binds tighter than its "or". */
function isAlternative({ expr, p }: QueryToken): boolean {
  if (!p?.length) return false
  return expr === 'or' || (expr === undefined && p.some((item) => item.expr === 'or'))
}
