// Chooses the statements that each connection prepares.
//
// The compiler writes values into its texts, so hardly any text comes twice. The server would have to parse and plan each
// one anew, which takes longer than running it. This module replaces the values by placeholders. The texts that are left
// come again and again, so preparing them pays.

import type { ClientBase, FieldDef } from 'pg'
import { createLayout, hasColumns } from './rowLayout'
import type { RowLayout } from './rowLayout'

/** A text is prepared when it comes for the third time, since many never come again. */
const TIMES = 3
/** Each connection keeps a plan for every prepared text, which takes the server's memory. */
const MOST_PREPARED = 400
/** Most texts that are counted. After that the counting starts again. */
const MOST_COUNTED = 5000

const STATEMENT = /^(?:select|insert|update|delete)\s/
/** Signs of a text by hand in which a quote may mean something else, or which holds several statements. */
const UNUSUAL = /--|\/\*|\$\$|\$\w*\$|\b[eux]&?'|;/i
/**
 * What a query groups by, and with "distinct" what it sorts by, must be the same as in its columns. Two placeholders never are,
 * though they have the same value.
 */
const REPEATED =
  /\bgroup by\b(?:(?!\b(?:having|order by|union|where)\b)[^])*?\$\d|\bdistinct\b[^]*?\border by\b[^]*?\$\d/i
/**
 * Matches quoted names, quoted values with what stands before them, and the numbers of a new row. Only values that are
 * compared with something or written to a column are replaced: there a placeholder gets the same type as a quoted value.
 * As an operand of a function it might get none.
 */
const VALUES =
  /"[^"]*"|((?:[=<>]| in \(| ILIKE) ?|,|\n {2})?'((?:[^']|'')*)'|\n {2}(-?\d+(?:\.\d+)?)(?=,?\n)/g

export interface PreparedText {
  readonly name: string
  readonly text: string
  readonly values: readonly unknown[]
}

export class PreparedTexts {
  private readonly counts = new Map<string, number>()
  private readonly names = new Map<string, string>()
  private readonly layouts = new Map<string, RowLayout>()
  /** The layouts of the statements that each connection has run. They stay the same for as long as it lives. */
  private readonly known = new WeakMap<ClientBase, Map<string, RowLayout>>()
  /** Part of the names, so that a text gets a new one after `forget`. */
  private generation = 0

  /** The prepared form of a statement. Undefined for a statement that is to be sent as it is. */
  find(sql: string, parameters: readonly unknown[]): PreparedText | undefined {
    if (!STATEMENT.test(sql)) return undefined
    const values = [...parameters]
    const text = takeOutValues(sql, values)
    const name = this.names.get(text) ?? this.count(text)
    return name === undefined ? undefined : { name, text, values }
  }

  /** Known for a statement that the connection has run before. */
  layoutOf(client: ClientBase, name: string): RowLayout | undefined {
    return this.known.get(client)?.get(name)
  }

  /** Notes the columns. Gives the same layout for all connections, so that readers only look at it once. */
  describe(client: ClientBase, name: string, fields: readonly FieldDef[]): RowLayout {
    let layout = this.layouts.get(name)
    // A table may have changed before this connection has prepared the statement.
    if (!layout || !hasColumns(layout, fields))
      this.layouts.set(name, (layout = createLayout(client, fields)))
    const known = this.known.get(client) ?? new Map<string, RowLayout>()
    this.known.set(client, known.set(name, layout))
    return layout
  }

  /** Call this when tables have changed. All statements are prepared again under new names. */
  forget(): void {
    this.generation++
    this.names.clear()
    this.layouts.clear()
  }

  /** Counts the text. Gives it a name once it has come often enough. */
  private count(text: string): string | undefined {
    if (this.names.size >= MOST_PREPARED) return undefined
    const count = (this.counts.get(text) ?? 0) + 1
    if (count < TIMES || UNUSUAL.test(text) || REPEATED.test(text)) {
      if (this.counts.size >= MOST_COUNTED) this.counts.clear()
      this.counts.set(text, count)
      return undefined
    }
    this.counts.delete(text)
    const name = `text ${this.generation}.${this.names.size}`
    this.names.set(text, name)
    return name
  }
}

/** Moves values from the text to `values` and leaves placeholders in their places. */
function takeOutValues(sql: string, values: unknown[]): string {
  const isNewRow = sql.startsWith('insert') && !sql.includes('\nselect')
  const start = startOfValues(sql, isNewRow)
  if (start < 0) return sql
  /** The end of the last replaced value. The value that follows it in a list is replaced, too. */
  let end = -1
  const rest = sql
    .slice(start)
    .replace(
      VALUES,
      (found: string, before: string | undefined, text: string, number: string | undefined, at: number) => {
        if (number !== undefined) return isNewRow ? `\n  $${values.push(number)}::numeric` : found
        const hasType = before === ',' ? at === end : before === '\n  ' ? isNewRow : before !== undefined
        if (!hasType) return found
        end = at + found.length
        return `${before}$${values.push(text.replaceAll("''", "'"))}`
      },
    )
  return sql.slice(0, start) + rest
}

/**
 * The start of a line before the first value, since most texts begin with dozens of names. Negative when the text has no
 * value.
 */
function startOfValues(sql: string, isNewRow: boolean): number {
  if (isNewRow) return Math.max(0, sql.indexOf('\n) values ('))
  const first = sql.indexOf("'")
  return first < 0 ? first : Math.max(0, sql.lastIndexOf('\n', first))
}
