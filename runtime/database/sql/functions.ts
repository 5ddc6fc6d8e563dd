// Functions and operators by the names that queries use, with the SQL that stands for them. "@1", "@2" and "@3" are
// the operands. An empty text means that the dialect has no translation: the name is then written as it is.

/** What a dialect writes in its own way. */
export interface FunctionTexts {
  readonly operators?: Readonly<Record<string, string>>
  readonly aggregates?: Readonly<Record<string, string>>
  readonly functions?: Readonly<Record<string, string>>
}

export interface SqlFunction {
  readonly expr: string
  readonly op: boolean
  readonly aggr: boolean
  /** The SQL text, cut at its operands. Numbers stand for the operands, counted from 0. */
  readonly pieces: readonly (string | number)[]
  readonly operandCount: number
  /** The operator stands before its one operand. */
  readonly prefix: boolean
  /** How tightly an operator binds. Calls and the like have no value here: they never need brackets. */
  readonly binding: number | undefined
}

export type FunctionTable = ReadonlyMap<string, SqlFunction>

const OPERATORS: Readonly<Record<string, string>> = {
  '^': 'power(@1, @2)',
  '%': '',
  '*': '@1 * @2',
  '/': '@1 / @2',
  '+': '@1 + @2',
  '-': '@1 - @2',
  '<': '@1 < @2',
  '>': '@1 > @2',
  '=': '@1 = @2',
  '>=': '@1 >= @2',
  '<=': '@1 <= @2',
  '<>': '@1 <> @2',
  and: '@1 and @2',
  or: '@1 or @2',
  like: '@1 like @2',
  'not like': '@1 not like @2',
  // A backslash makes the sign after it an ordinary one.
  'like escaped': "@1 like @2 escape '\\'",
  'not like escaped': "@1 not like @2 escape '\\'",
  '&': '@1 & @2',
  '|': '@1 | @2',
  not: 'not @1',
  'is null': '@1 is null',
  'is not null': '@1 is not null',
  in: '@1 in @2',
  'not in': '@1 not in @2',
  exists: 'exists @1',
  all: 'all @1',
  any: 'any @1',
  '||': '@1 || @2',
}

const AGGREGATES: Readonly<Record<string, string>> = {
  sum: 'sum(@1)',
  avg: 'avg(@1)',
  count: 'count(@1)',
  countDistinct: 'count(distinct @1)',
  max: 'max(@1)',
  min: 'min(@1)',
  stdDev: 'stddev(@1)',
  variance: 'variance(@1)',
}

const FUNCTIONS: Readonly<Record<string, string>> = {
  now: 'NOW()',
  nowts: 'CURRENT_TIMESTAMP',
  today: 'CURRENT_DATE',
  time: 'CURRENT_TIME',
  toDate: '',
  toTime: '',
  getDate: '',
  getTime: '',

  abs: 'ABS(@1)',
  sign: 'SIGN(@1)',
  exp: 'EXP(@1)',
  sqrt: 'SQRT(@1)',
  ln: 'LN(@1)',
  sin: 'SIN(@1)',
  cos: 'COS(@1)',
  tan: 'TAN(@1)',
  cot: 'COT(@1)',
  asin: 'ASIN(@1)',
  acos: 'ACOS(@1)',
  atan: 'ATAN(@1)',

  lower: 'LOWER(@1)',
  upper: 'UPPER(@1)',
  length: 'LENGTH(@1)',
  ltrim: 'LTRIM(@1)',
  rtrim: 'RTRIM(@1)',
  trim: 'LTRIM(RTRIM(@1))',
  replace: 'REPLACE(@1, @2, @3)',

  /** The value with all its digits. Dates and numbers of the application would lose some. */
  exactText: 'CAST(@1 AS TEXT)',
  /** A text that may be an enum. */
  enumText: '@1',
  if: 'CASE WHEN @1 THEN @2 ELSE @3 END',
  coalesce: 'COALESCE(@1, @2)',
  blobSize: 'LENGTH(@1)',
}

const SYNONYMS: Readonly<Record<string, string>> = {
  average: 'avg',
  log: 'ln',
  arcSin: 'asin',
  arcCos: 'acos',
  arcTan: 'atan',
  trimLeft: 'ltrim',
  trimRight: 'rtrim',
  fillLeft: 'lpad',
  fillRight: 'rpad',
  nullValue: 'coalesce',
}

/** For databases that can't begin a search in the middle: the place in the rest of the text is counted from its start. */
export function countedOn(place: string): string {
  return `CASE ${place} WHEN 0 THEN 0 ELSE ${place}+(@3)-1 END`
}

/** Operators that bind looser than all others, the loosest first. */
const LOOSE_OPERATORS = ['or', 'and', 'not']
const TIGHT = LOOSE_OPERATORS.length

/** The usual functions with the dialect's own in place of theirs. */
export function functionTable(own: FunctionTexts): FunctionTable {
  const table = new Map<string, SqlFunction>()
  const add = (texts: Readonly<Record<string, string>> = {}, kind?: 'op' | 'aggr'): void => {
    for (const [key, expr] of Object.entries(texts)) table.set(key, sqlFunction(key, expr, kind))
  }
  add(OPERATORS, 'op')
  add(AGGREGATES, 'aggr')
  add(FUNCTIONS)
  add(own.operators, 'op')
  add(own.aggregates, 'aggr')
  add(own.functions)
  for (const [synonym, key] of Object.entries(SYNONYMS)) {
    const entry = table.get(key)
    if (entry) table.set(synonym, entry)
  }
  return table
}

/** Whether an operator needs brackets inside another one. Dialects agree only on how the loose ones bind. */
export function needsBrackets(inner: SqlFunction, outer: SqlFunction): boolean {
  if (inner.binding === undefined || outer.binding === undefined) return false
  return inner.binding < outer.binding || outer.binding === TIGHT
}

function sqlFunction(key: string, expr: string, kind: 'op' | 'aggr' | undefined): SqlFunction {
  const loose = LOOSE_OPERATORS.indexOf(key)
  const pieces = expr.split(/@(\d)/).map((piece, i) => (i % 2 === 1 ? Number(piece) - 1 : piece))
  return {
    expr,
    op: kind === 'op',
    aggr: kind === 'aggr',
    pieces,
    operandCount: Math.max(0, ...pieces.map((piece) => (typeof piece === 'number' ? piece + 1 : 0))),
    prefix: expr.startsWith(`${key} `),
    binding: loose >= 0 ? loose : expr.startsWith('@1 ') ? TIGHT : undefined,
  }
}
