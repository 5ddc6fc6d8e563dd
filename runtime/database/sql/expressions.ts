// Writes the elements of a query: columns, functions, operators, values and lists.

import { needsBrackets } from './functions'
import type { SqlFunction } from './functions'
import { findLoosest, nestBrackets, toOperand } from './listOrder'
import type { QueryObject, QueryToken, TableToken } from '../query'
import type { FieldDefinition } from '../schema/definition'
import { Values } from './sqlValues'
import { asCondition, asValue, CONNECTIVES } from './truth'

/** A statement while it is being written. */
export interface Compilation {
  /** The queries around the current place, the innermost last. */
  readonly queries: QueryObject[]
  /** Values for the driver, in the order of their placeholders. */
  readonly parameters: unknown[]
  /**
   * Operations with bound values, by their texts with the values written out. What stands twice in a statement, as in a select
   * and its grouping, must have the same parameters. Elsewhere a value may be compared with columns of several types, so each
   * place has a parameter of its own.
   */
  readonly written: Map<string, string>
  /** Indentation of the current line. */
  padding: string
  /** The text is only compared with another one. Its values are therefore written out. */
  comparing: boolean
}

export abstract class Expressions extends Values {
  protected compilation!: Compilation

  /** Adds the token's value to the parameters and answers the placeholder that stands for it. */
  protected defineQueryParameter(token: QueryToken): string {
    const position = this.compilation.parameters.push(this.forSql(token.value, token.dt))
    return this.dialect.placeholder?.(position) ?? '?'
  }

  protected abstract createSelectStatement(query: QueryObject): string

  /** `selected`: the token stands in a select list, where it gets its name. */
  protected createSqlExpression(token: QueryToken, selected = false): string {
    let text = this.writeToken(token)
    if (selected) {
      const alias = token.alias ?? this.lostName(token)
      if (alias) text = addAlias(text, this.quote(alias), token)
    }
    return token.order ? `${text} ${token.order === 'a' ? 'asc' : 'desc'}` : text
  }

  /** The text of a token that is neither column, value, function nor operator. */
  protected createSqlToken({ expr }: QueryToken): string {
    if (this.dialect.countsTruth && (expr === 'true' || expr === 'false')) return expr === 'true' ? '1' : '0'
    return String(expr)
  }

  protected createSqlJoinExpression({ expr, alias, schema, join, p }: TableToken): string {
    let text = join ? `${join} ` : ''
    text += this.composeTableName(expr, schema)
    if (alias) text += ` ${this.quote(alias)}`
    // Columns go on naming the table as the definition does, so a renamed table gets its old name as alias.
    else if (this.getObjDMCode(expr) !== expr) text += ` ${this.quote(expr)}`
    text += this.tableHint()
    if (!p) return text
    const [condition] = p
    return `${text} on ${p.length === 1 ? this.writeCondition(condition!) : this.createSqlList(p)}`
  }

  /** What the dialect says behind each table of a select, before the condition of its join. */
  protected tableHint(): string {
    return ''
  }

  /**
   * Writes the items in their order. The loosest operator takes what stands before and after it as its operands, so that
   * it is written as the dialect asks.
   */
  protected createSqlList(given: readonly QueryToken[]): string {
    const items = nestBrackets(given)
    const position = findLoosest(items, (item) => this.isListOperator(item))
    const operator = items[position]
    if (!operator) return this.joinList(items)
    const before = items.slice(0, position)
    const after = items.slice(position + 1)
    const isPrefix = this.functions.get(String(operator.expr))!.prefix
    const operands = (isPrefix ? [after] : [before, after]).filter((side) => side.length > 0).map(toOperand)
    const text = this.createSqlExpression({ expr: operator.expr!, op: true, p: operands })
    return isPrefix && before.length > 0 ? `${this.createSqlList(before)} ${text}` : ` ${text}`
  }

  /** The text with its values written out, to be compared with another one. */
  protected withValues(write: () => string): string {
    const { compilation } = this
    const { comparing } = compilation
    compilation.comparing = true
    const text = write()
    compilation.comparing = comparing
    return text
  }

  protected writeCondition(token: QueryToken): string {
    return this.createSqlExpression(this.fit(token, true))
  }

  protected writeValue(token: QueryToken, selected?: boolean): string {
    return this.createSqlExpression(this.fit(token, false), selected)
  }

  /** Whether the token has a value only for a group of rows. Conditions on it belong to `having`. */
  useAggregateFunctions(token: QueryToken): boolean {
    if (token.from !== undefined) return false
    if (token.funct && token.aggr) return true
    if (token.p?.some((operand) => this.useAggregateFunctions(operand))) return true
    return this.functions.get(String(token.expr))?.aggr === true
  }

  /** The table that an alias stands for in the queries around the current place. */
  protected getTableFromAlias(alias: string): string {
    const { queries } = this.compilation
    for (let i = queries.length - 1; i >= 0; i--) {
      const { from, table } = queries[i]!
      if (table !== undefined) return table
      const found = alias ? from?.find((entry) => (entry.alias ?? entry.expr) === alias) : from?.[0]
      if (found) return found.expr
    }
    throw new Error(`The query has no table ${alias || 'for its columns'}`)
  }

  /** The definition of the column that a token names. */
  protected findColumn({ from, expr }: QueryToken): FieldDefinition | undefined {
    if (from === undefined) return undefined
    const table = this.getTableFromAlias(from)
    return this.schema.tables.find(({ name }) => name === table)?.fields.find(({ name }) => name === expr)
  }

  private writeToken(token: QueryToken): string {
    if (token.from !== undefined) return this.writeColumn(token, token.from)
    if (token.subquery) return `(${this.createSelectStatement(token.subquery).trim()})`
    if (token.asPar) return this.writeParameter(token)
    if (token.clientRef && token.value !== undefined) return this.toSql(token.value, token.dt)
    return this.dialect.placeholder && !this.compilation.comparing && holdsBound(token)
      ? this.writeOnce(token)
      : this.writeOperation(token)
  }

  private writeOnce(token: QueryToken): string {
    const { written } = this.compilation
    const key = this.withValues(() => this.writeOperation(token))
    const text = written.get(key) ?? this.writeOperation(token)
    written.set(key, text)
    return text
  }

  private writeOperation(token: QueryToken): string {
    if (token.expr || token.expr === 0) return this.writeNamed(token)
    if ('locVar' in token) return this.toSql(token.locVar, token.dt)
    return token.p ? this.createSqlList(token.p) : 'null'
  }

  private writeColumn({ expr }: QueryToken, alias: string): string {
    const column = this.quote(this.getObjDMCode(this.getTableFromAlias(alias), String(expr)))
    return alias ? `${this.quote(alias)}.${column}` : column
  }

  /**
   * The result would name a column as the database does. Where the definition has another name, that one is its alias.
   */
  private lostName({ expr, from }: QueryToken): string | undefined {
    if (from === undefined) return undefined
    const name = String(expr)
    return this.getObjDMCode(this.getTableFromAlias(from), name) === name ? undefined : name
  }

  private writeParameter(token: QueryToken): string {
    return this.compilation.comparing ? this.toSql(token.value, token.dt) : this.defineQueryParameter(token)
  }

  private writeNamed(token: QueryToken): string {
    const { expr, op, funct, p = [] } = token
    const known = this.functions.get(expr === 'find' && p.length > 2 ? 'findFrom' : String(expr))
    if (known?.expr) {
      if (p.length > 0) return this.fillTemplate(known, token, p)
      return funct ? known.expr : String(expr)
    }
    if (funct) return `${expr}(${p.map((operand) => this.createSqlExpression(operand)).join(', ')})`
    if (!op) return this.createSqlToken(token)
    const operands = p.map((operand) => this.createSqlExpression(operand))
    return operands.length < 2 ? [expr, ...operands].join(' ') : operands.join(` ${expr} `)
  }

  private fillTemplate(known: SqlFunction, { expr }: QueryToken, operands: readonly QueryToken[]): string {
    const texts = operands.map((operand, i) =>
      this.writeOperand(operand, known, CONNECTIVES.has(expr) || (expr === 'if' && i === 0)),
    )
    // "a and b and c" is one operator with many operands. A list may also hold a single condition.
    const chained =
      known.operandCount === 2 && (texts.length > 2 || known.binding === 0 || known.binding === 1)
    if (chained) return texts.reduce((left, right) => fill(known, [left, right]))
    if (texts.length < known.operandCount) throw new Error(`${expr} takes ${known.operandCount} operands`)
    return fill(known, texts)
  }

  private writeOperand(given: QueryToken, outer: SqlFunction, isCondition: boolean): string {
    const operand = this.fit(given, isCondition)
    const text = this.createSqlExpression(operand)
    const inner = operand.op && operand.p?.length ? this.functions.get(String(operand.expr)) : undefined
    return inner && needsBrackets(inner, outer) ? `(${text})` : text
  }

  private fit(token: QueryToken, isCondition: boolean): QueryToken {
    if (!this.dialect.separatesTruth) return token
    return isCondition ? asCondition(token, this.functions) : asValue(token)
  }

  private isListOperator({ expr, from, p }: QueryToken): boolean {
    if (from !== undefined || p?.length || expr === undefined || expr === 'between') return false
    return this.functions.get(String(expr))?.op === true
  }

  private joinList(items: readonly QueryToken[]): string {
    let text = ''
    let last = ''
    for (const [i, item] of items.entries()) {
      const written = this.createSqlExpression(item)
      const next = last.endsWith('(') ? written.trimStart() : written
      if (i > 0 && (items[i - 1]!.op || needsSpace(last, next))) text += ' '
      text += next
      last = next
    }
    return text
  }
}

/** Whether values are bound in the operator, or in the list that has a column to compare them with. */
function holdsBound({ expr, p = [] }: QueryToken): boolean {
  const isComparison = expr !== undefined || p.some(({ from }) => from !== undefined)
  return isComparison && p.some(isBound)
}

function isBound({ expr, p, asPar }: QueryToken): boolean {
  return asPar === true || (expr === undefined && p?.some(isBound) === true)
}

function fill({ pieces }: SqlFunction, operands: readonly string[]): string {
  let text = ''
  for (const piece of pieces) text += typeof piece === 'string' ? piece : operands[piece]!
  return text
}

function needsSpace(last: string, next: string): boolean {
  if (last === '' || next === '' || last.endsWith(' ') || next.startsWith(' ')) return false
  return !['(', '.', '['].includes(last) && !['(', ')', '.', '[', ']', ','].includes(next.trim())
}

/** Adds the name on a new line when the expression may end with a comment, which would swallow it. */
function addAlias(text: string, alias: string, { p }: QueryToken): string {
  const comment = String(p?.at(-1)?.expr ?? '')
  if (!comment.trimStart().startsWith('--')) return `${text} as ${alias}`
  return `${text.slice(0, -comment.length - 1)} as ${alias}${comment}`
}
