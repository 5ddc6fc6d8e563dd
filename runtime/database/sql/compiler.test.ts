// Compiles queries with a plain dialect, the common ground of all databases.

import { expect, test } from 'vitest'
import type { Dialect } from './dialect'
import { functionTable } from './functions'
import { Compiler } from './compiler'
import { as, asc, desc, field, fn, list, op, param, set, sql, subquery, table, value } from '../query'
import type { QueryObject, QueryToken } from '../query'

class PlainDatabase extends Compiler {
  override readonly dialect: Dialect = {
    typemap: new Map(),
    messageColumns: [],
    keywords: new Set(['ORDER']),
    functions: functionTable({ functions: { lpad: "LPAD(@1, @2, ' ')" } }),
  }

  protected override defineQueryParameter({ value, dt }: QueryToken): string {
    this.compilation.parameters.push(this.forSql(value, dt))
    return '?'
  }
}

const database = new PlainDatabase()

function compile(query: QueryObject, parameters: unknown[] = []): string {
  return database.createSqlStatement(query, parameters)
}

/** The condition of a delete, which is written like any other expression. */
function expression(token: QueryToken): string {
  return compile({ type: 'd', table: 't', where: [token] }).replace('delete from t\nwhere\n  ', '')
}

test('a select groups what stands beside an aggregate', () => {
  const query: QueryObject = {
    type: 's',
    select: [field('name', 'c'), as(fn('count', field('id', 'o')), 'n')],
    from: [
      table('customer', 'c'),
      {
        ...table('orders', 'o'),
        join: 'left outer join',
        p: [field('id', 'c'), op('='), field('cust', 'o')],
      },
    ],
    where: [op('=', field('city', 'c'), value('Rome'))],
    order: [desc(sql('n'))],
    top: sql(10),
  }
  const expected = `select
  c.name,
  count(o.id) as n
from
  customer c
  left outer join orders o on  c.id = o.cust
where
  c.city = 'Rome'
group by
  c.name
order by
  n desc
limit 10`
  expect(compile(query)).toBe(expected)
  expect(compile(query), 'a second time').toBe(expected)
})

test('updates, inserts and deletes name their columns and rows', () => {
  const where = [op('=', field('id'), value(7))]
  expect(compile({ type: 'u', table: 'orders', select: [set('state', value('S'))], where })).toBe(
    `update orders set\n  state = 'S'\nwhere\n  id = 7`,
  )
  expect(
    compile({ type: 'i', table: 'orders', select: [set('id', value(7)), set('state', value('N'))] }),
  ).toBe(`insert into orders (\n  id,\n  state\n) values (\n  7,\n  'N'\n)`)
  expect(compile({ type: 'd', table: 'orders', where })).toBe('delete from orders\nwhere\n  id = 7')
  const select: QueryObject = { type: 's', select: [field('id')], from: [table('old')] }
  expect(compile({ type: 'i', table: 'orders', subquery: select })).toBe(
    'insert into orders\nselect\n  id\nfrom\n  old',
  )
})

const a = field('a')
const b = field('b')
const one = value(1)
const two = value(2)

test.each<[string, QueryToken, string]>([
  ['a list around an operator', list(a, op('='), b), ' a = b'],
  ['a list in brackets', list(sql('('), a, op('='), b, sql(')')), '(a = b)'],
  ['a range', list(a, sql('between'), one, sql('and'), two), 'a between 1 and 2'],
  ['a prefix operator in a list', list(op('not'), a), ' not a'],
  ['a list of values', op('in', a, value([1, 2])), 'a in (1,2)'],
  ['an alternative inside a condition', op('and', a, op('or', a, b)), 'a and (a or b)'],
  ['more than two conditions', op('or', a, b, a), 'a or b or a'],
  ['a lone condition of a chain', op('and', a), 'a'],
  ['the order of a calculation', op('-', a, op('-', b, one)), 'a - (b - 1)'],
  ['a function without translation', fn('week', a, b), 'week(a, b)'],
  ['a synonym', fn('fillLeft', a, one), "LPAD(a, 1, ' ')"],
  ['a key word as a name', field('order'), '"order"'],
  ['a quote in a name', field('a"b'), '"a""b"'],
  ['a quote in a text', value("l'ora\\"), "'l''ora\\'"],
  ['no value', value(null), 'null'],
  ['a markers in a value', op('=', a, value('@1 @2')), "a = '@1 @2'"],
  [
    'a nested select',
    op('in', a, subquery({ type: 's', select: [b], from: [table('u')] })),
    'a in (select\n    b\n  from\n    u)',
  ],
])('%s', (_name, token, expected) => {
  expect(expression(token)).toBe(expected)
})

test('what would change the meaning of a statement is refused', () => {
  expect(() => expression(op('=', a))).toThrow('2 operands')
  expect(() => compile({ type: 's', select: [field('a', 'x')], from: [table('t')] })).toThrow('no table x')
})

test('a condition on a count comes behind the grouping, and an "or" keeps its brackets', () => {
  const select = [as(fn('count', a), 'n')]
  const many = op('>', fn('count', a), value(5))
  const compiled = compile({ type: 's', select, from: [table('t')], where: [many, op('or', a, b), b] })
  expect(compiled).toContain('\nwhere\n  (a or b)\n  and b\nhaving\n  count(a) > 5')
  expect(compile({ type: 's', select, from: [table('t')], where: [many] })).not.toContain('where')
})

test.each<[string, QueryToken]>([
  ['by its text', fn('lower', a)],
  ['by its alias', sql('n')],
  ['by its position', sql(1)],
])('a column that is grouped already, %s', (_name, group) => {
  const select = [as(fn('lower', a), 'n'), fn('count', b)]
  const compiled = compile({ type: 's', select, from: [table('t')], group: [group] })
  expect(compiled.split('group by\n')[1]).toBe(`  ${expression(group)}`)
})

test('an order by a name of the result quotes it as the result does', () => {
  const select = [as(fn('count', a), 'in all'), as(b, 'b')]
  const compiled = compile({
    type: 's',
    select,
    from: [table('t')],
    order: [desc(sql('in all')), asc(sql('b'))],
  })
  expect(compiled.split('order by')[1]).toBe('\n  "in all" desc,\n  b asc')
})

test('a union comes before the order and limits of both', () => {
  const query = (name: string): QueryObject => ({ type: 's', select: [a], from: [table(name)] })
  const compiled = compile({
    ...query('t'),
    union: { ...query('u'), all: true },
    order: [asc(a)],
    top: sql(10),
    offset: sql(20),
  })
  expect(compiled).toBe(
    'select\n  a\nfrom\n  t\nunion all\nselect\n  a\nfrom\n  u\norder by\n  a asc\nlimit 10\noffset 20',
  )
})

test('bound values arrive once, in the order of their places', () => {
  const parameters: unknown[] = []
  const select = [fn('coalesce', a, param('x')), as(fn('count', b), 'n')]
  const condition = op('=', a, param(true, 'b'))
  const compiled = compile({ type: 's', select, from: [table('t')], where: [condition] }, parameters)
  expect(compiled.split('?').length - 1).toBe(parameters.length)
  expect(parameters).toEqual(['x', 1, 'x'])
})

test('an amount is rounded as it is written', () => {
  const written = [5.5 * 0.19, 0.7 * 0.05, -1.005, 2.675, 1.0449, 33.335, 7, 12_345_678_901_234.56]
  expect(written.map((amount) => database.toSql(amount, 'd', 10, 2))).toEqual([
    '1.05',
    '0.04',
    '-1.01',
    '2.68',
    '1.04',
    '33.34',
    '7.00',
    '12345678901234.56',
  ])
})
