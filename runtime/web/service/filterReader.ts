// Reads the option $filter into criteria: comparisons of a property with a value, joined by "and", "or" and "not".

import type { Comparison, Criteria, Operator } from '../../dataMaps/searching/criteria'
import type { DocumentProperty } from '../../documents/documentProperty'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { serviceError } from './serviceErrors'

export interface FilterColumns {
  /** Fails when there is no property of that name. */
  find(name: string): DocumentProperty
  /** The value in the property's type. Fails when it has another one. */
  read(written: string, property: DocumentProperty): unknown
}

/** What may stand beside an operator. `folded`: the letter case doesn't matter. */
type Operand =
  | { readonly column: DocumentProperty; readonly folded?: boolean }
  | { readonly literal: string; readonly folded?: boolean }
  | { readonly criteria: Criteria }
  /** Where the text stands in the property. */
  | { readonly position: Criteria }

/**
 * The order of the alternatives matters. A GUID is tried before names, which would cut one that
 * begins with a letter at its first hyphen, and a moment before numbers, as its zone may follow a
 * blank. The last alternative takes any other single sign, so nothing in the text is silently
 * passed over.
 */
const TOKEN =
  /\s*(?:([(),])|('(?:[^']|'')*')|([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|\d{4}-\d\d-\d\dT[\d:.]+(?:Z|[ +-]\d\d:\d\d)?|[+-]?\d[\w.:+-]*)|([\p{L}_$@][\p{L}\p{N}_.$@/]*)|(\S))/giuy

const CONSTANTS: ReadonlySet<string> = new Set(['null', 'true', 'false'])
const SIGNS: ReadonlySet<string> = new Set(['eq', 'ne', 'gt', 'ge', 'lt', 'le', 'in'])
/**
 * For a value on the left: `5 gt Price` is read as Price lt 5. Signs that aren't listed, such as
 * `eq`, mean the same both ways.
 */
const REVERSED: Readonly<Record<string, string>> = { gt: 'lt', ge: 'le', lt: 'gt', le: 'ge' }
/** The functions that find a text, each with the places of property and text. */
const SEARCHES = new Map<string, readonly [is: Operator, column: number, text: number]>([
  ['contains', ['contains', 0, 1]],
  ['startswith', ['startswith', 0, 1]],
  ['endswith', ['endswith', 0, 1]],
  ['substringof', ['contains', 1, 0]],
  ['indexof', ['contains', 0, 1]],
])
/** How programs ask whether `indexof` has found something, and whether it hasn't. */
const FOUND: ReadonlySet<string> = new Set(['gt -1', 'ne -1', 'ge 0'])
/**
 * The entries are the sign and the value as written, with one blank between. Positions count from
 * 0 and -1 means absent, so `lt 0` and `eq -1` ask the same. Other comparisons of a position fail
 * in `compare`.
 */
const NOT_FOUND: ReadonlySet<string> = new Set(['eq -1', 'le -1', 'lt 0'])
/**
 * Brackets, `not` and argument lists share this limit, which keeps a deeply nested text from
 * exhausting the stack. A comparison takes a level itself: 49 times `not` before one still passes,
 * 50 times fails.
 */
const DEEPEST = 50
const EVERYTHING: Criteria = { all: [] }
const NOTHING: Criteria = { any: [] }

export function readFilter(text: string, columns: FilterColumns): Criteria {
  return new FilterReader(text, columns).read()
}

class FilterReader {
  private readonly tokens: readonly string[]
  private next = 0
  private depth = 0

  constructor(
    private readonly text: string,
    private readonly columns: FilterColumns,
  ) {
    this.tokens = [...text.trim().matchAll(TOKEN)].map(([token]) => token.trim())
  }

  read(): Criteria {
    const criteria = this.readAlternatives()
    // A complete condition may still be followed by something, as in `Price eq 5 6`, and must not
    // be accepted in part.
    if (this.next < this.tokens.length) throw this.isUnsupported() ? this.unsupported() : malformed()
    return criteria
  }

  /**
   * `or` binds weaker than `and`: `a or b and c` becomes any of a and all of b and c. A single
   * alternative is returned without a wrapper.
   */
  private readAlternatives(): Criteria {
    const any = [this.readAll()]
    while (this.take('or')) any.push(this.readAll())
    return any.length === 1 ? any[0]! : { any }
  }

  private readAll(): Criteria {
    const all = [this.readOne()]
    while (this.take('and')) all.push(this.readOne())
    return all.length === 1 ? all[0]! : { all }
  }

  private readOne(): Criteria {
    if (++this.depth > DEEPEST) throw malformed()
    try {
      // `not` takes just the next condition, which includes its whole comparison: `not a eq 1 and
      // b eq 2` negates the first part only.
      if (this.take('not')) return { not: this.readOne() }
      if (!this.take('(')) return this.readComparison()
      const criteria = this.readAlternatives()
      this.mustTake(')')
      return criteria
    } finally {
      this.depth--
    }
  }

  private readComparison(): Criteria {
    const left = this.readOperand()
    const sign = this.tokens[this.next] ?? ''
    if (!SIGNS.has(sign)) return this.asCriteria(left)
    this.next++
    if (sign === 'in') return this.readList(left)
    const right = this.readOperand()
    return 'literal' in left
      ? this.compare(right, REVERSED[sign] ?? sign, left)
      : this.compare(left, sign, right)
  }

  /** A condition that stands alone. */
  private asCriteria(operand: Operand): Criteria {
    if ('criteria' in operand) return operand.criteria
    if ('column' in operand && operand.column.datatype === 'b')
      return { column: operand.column.name, is: 'eq', value: true }
    throw this.isUnsupported() ? this.unsupported() : malformed()
  }

  private compare(left: Operand, sign: string, right: Operand): Criteria {
    if (!('literal' in right)) throw this.unsupported()
    const { literal } = right
    const isNot = sign === 'ne'
    if ('position' in left) {
      if (FOUND.has(`${sign} ${literal}`)) return left.position
      if (NOT_FOUND.has(`${sign} ${literal}`)) return { not: left.position }
      throw this.unsupported()
    }
    if ('criteria' in left) {
      if ((sign !== 'eq' && !isNot) || !['true', 'false'].includes(literal)) throw this.unsupported()
      // `eq false` and `ne true` negate the condition, `eq true` and `ne false` leave it as it is.
      return (literal === 'true') === isNot ? { not: left.criteria } : left.criteria
    }
    if (!('column' in left)) throw this.unsupported()
    const { column, folded } = left
    if (folded && sign !== 'eq' && !isNot) throw this.unsupported()
    // `ne` is built as the negation of an equality. `in` has gone to `readList` before, so just
    // gt, ge, lt and le pass the cast.
    const is = isNot || sign === 'eq' ? (folded ? 'same' : 'eq') : (sign as Operator)
    const value = this.columns.read(literal, column)
    // null has no letter case, so `tolower(Name) eq null` becomes a plain `eq`.
    const found: Comparison = { column: column.name, is: value === null && is === 'same' ? 'eq' : is, value }
    // Nothing is greater or less than nothing.
    if (value === null && found.is !== 'eq') return NOTHING
    return isNot ? { not: found } : found
  }

  private readList(operand: Operand): Criteria {
    if (!('column' in operand) || operand.folded) throw this.unsupported()
    const { column } = operand
    const values = this.readArguments().map((item) => {
      if (!('literal' in item)) throw this.unsupported()
      return this.columns.read(item.literal, column)
    })
    return { column: column.name, is: 'in', value: values }
  }

  private readOperand(): Operand {
    const token = this.tokens[this.next++]
    if (token === undefined || '(),'.includes(token)) throw malformed()
    // Values keep their quotes, as `columns.read` needs to see them; what type they have is
    // settled only when the column is known.
    if (/^['\d+-]/.test(token) || CONSTANTS.has(token)) return { literal: token }
    // Must come before calls are read: the dotted name of a type in the brackets would be refused
    // as a path.
    if (token === 'isof') return this.readTypeTest()
    if (/[./$@]/.test(token)) throw this.unsupported(token)
    if (this.tokens[this.next] === '(') return this.call(token.toLowerCase(), this.readArguments())
    // A GUID may begin with a letter.
    if (/^[\da-f]{8}-/i.test(token)) return { literal: token }
    if (!/^[\p{L}_]/u.test(token)) throw malformed()
    return { column: this.columns.find(token) }
  }

  /** All documents of a set have its type. */
  private readTypeTest(): Operand {
    const end = this.tokens.indexOf(')', this.next)
    if (end < 0) throw malformed()
    this.next = end + 1
    return { criteria: EVERYTHING }
  }

  private readArguments(): Operand[] {
    this.mustTake('(')
    if (++this.depth > DEEPEST) throw malformed()
    const operands = [this.readOperand()]
    while (this.take(',')) operands.push(this.readOperand())
    this.mustTake(')')
    // Needs no `finally`: a failure here ends the reading, and the reader isn't used again.
    this.depth--
    return operands
  }

  private call(name: string, operands: readonly Operand[]): Operand {
    const [first] = operands
    if ((name === 'tolower' || name === 'toupper') && first && ('column' in first || 'literal' in first))
      return { ...first, folded: true }
    const search = SEARCHES.get(name)
    if (!search || operands.length !== 2) throw this.unsupported(name)
    // `substringof('ab', Name)` has the text first, so its places are 1 and 0; `contains(Name,
    // 'ab')` has 0 and 1.
    const [is, columnAt, textAt] = search
    const [sought, text] = [operands[columnAt]!, operands[textAt]!]
    if (!('column' in sought) || !('literal' in text)) throw this.unsupported()
    const { datatype, name: column } = sought.column
    if (!datatype || DATA_TYPE_CLASSES[datatype] !== 'text' || datatype === 'id') throw this.unsupported()
    const value = this.columns.read(text.literal, sought.column)
    // No text contains null, so the search matches no document rather than failing.
    const criteria: Criteria = value === null ? NOTHING : { column, is, value }
    return name === 'indexof' ? { position: criteria } : { criteria }
  }

  private take(token: string): boolean {
    const isNext = this.tokens[this.next] === token
    if (isNext) this.next++
    return isNext
  }

  private mustTake(token: string): void {
    if (!this.take(token)) throw this.isUnsupported() ? this.unsupported() : malformed()
  }

  /** Whether the next word is an operator of the language, which isn't understood here. */
  private isUnsupported(): boolean {
    // Decides which failure a program gets: `Price add 2 eq 5` is well formed but not implemented,
    // `Price Price` is malformed.
    return ['add', 'sub', 'mul', 'div', 'divby', 'mod', 'has'].includes(this.tokens[this.next] ?? '')
  }

  private unsupported(part = this.text): Error {
    return serviceError('notImplemented', part)
  }
}

function malformed(): Error {
  return serviceError('malformedRequest')
}
