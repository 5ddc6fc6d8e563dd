import { expect, onTestFinished, test, vi } from 'vitest'
import { stores } from '../../../test/support/databases'
import { as, desc, field, fn, innerJoin, op, set, sql, subquery, table, value } from '../query'
import type { Database } from '../database'
import type { TableDefinition } from '../schema/definition'

const stock = {
  id: 's',
  name: 'Stock',
  fields: [
    { id: 'i', name: 'Id', datatype: 'ai', pk: true },
    { id: 'n', name: 'Name', datatype: 'vc' },
    { id: 'a', name: 'Arrived', datatype: 'dt' },
    { id: 'w', name: 'Weight', datatype: 'f' },
    { id: 'p', name: 'Price', datatype: 'd' },
  ],
} as const

async function openStock(): Promise<Database> {
  const store = await stores['SQL Server']()
  onTestFinished(() => store.close())
  const database = store.open({ id: 'm', name: 'Stock', type: 'Stock', cs: true, tables: [stock] })
  await database.updateSchema()
  return database
}

test('a table that counts also takes rows with a key of their own', async () => {
  const database = await openStock()
  const insert = async (...keys: number[]): Promise<unknown> => {
    const select = [set('Name', value('new')), ...keys.map((key) => set('Id', value(key)))]
    return (await database.write({ type: 'i', table: 'Stock', counter: 'Id', select })).insertId
  }
  expect([await insert(), await insert(7)]).toEqual([1, 7])
})

test('a delete reaches tables to which two ways lead, though the server refuses such keys', async () => {
  const tables = Object.entries({
    Shop: {},
    Order: { Shop: 'c' },
    Product: { Shop: 'c', Product: 'c' },
    Line: { Order: 'c', Product: 'c', Shop: 'l' },
  } as const).map(([name, owners]): TableDefinition => ({
    id: name,
    name,
    fields: [
      { id: 'Id', name: 'Id', datatype: 'i', pk: true },
      ...Object.keys(owners).map((id) => ({ id, name: `Of${id}`, datatype: 'i' }) as const),
    ],
    fks: Object.entries(owners).map(([id, dr]) => ({ id, name: id, t: id, dr, refs: { [id]: 'Id' } })),
  }))
  const store = await stores['SQL Server']()
  onTestFinished(() => store.close())
  const database = store.open({ id: 'm', name: 'Shops', type: 'Shops', cs: true, tables })
  const run = vi.spyOn(database, 'executeSQL')
  await database.updateSchema()
  const acting = run.mock.calls.flatMap(
    ([text]) => /constraint \[(\w+)\][^]*on delete [cs]/.exec(text)?.[1] ?? [],
  )
  expect(acting).toEqual(['Order_Shop', 'Product_Shop', 'Line_Order'])

  const rows: readonly (readonly [table: string, values: Record<string, number>])[] = [
    ...[1, 2].map((Id) => ['Shop', { Id }] as const),
    ...[1, 2].map((Id) => ['Order', { Id, OfShop: Id }] as const),
    ...[1, 2].map((Id) => ['Product', { Id, OfShop: Id }] as const),
    ['Line', { Id: 1, OfOrder: 2, OfProduct: 1 }],
    ['Line', { Id: 2, OfOrder: 1, OfProduct: 2 }],
    ['Line', { Id: 3, OfOrder: 2, OfProduct: 2, OfShop: 1 }],
  ]
  for (const [name, values] of rows) {
    const select = Object.entries(values).map(([column, number]) => set(column, value(number)))
    await database.write({ type: 'i', table: name, select })
  }
  // What goes first must not change which rows are meant.
  const ordered = subquery({ type: 's', select: [field('OfProduct')], from: [table('Line')] })
  const where = [op('=', field('Id'), value(1)), op('in', field('Id'), ordered)]
  expect((await database.write({ type: 'd', table: 'Shop', where })).affectedRows).toBe(1)
  const left = ['Id', 'OfShop'].map((name) => field(name))
  expect(await database.rows({ select: left, from: [table('Line')] })).toEqual([{ Id: 3, OfShop: null }])
  expect(await database.rows({ select: left, from: [table('Product')] })).toEqual([{ Id: 2, OfShop: 2 }])
})

test('a hand-written select keeps its order from page to page', async () => {
  const database = await openStock()
  for (const name of ['b', 'c', 'a'])
    await database.write({ type: 'i', table: 'Stock', select: [set('Name', value(name))] })
  const read = async (text: string): Promise<unknown[]> => {
    const { rows } = await database.queryOffsetPaging({ sql: text, limit: 2, offset: 1 })
    return rows.map(({ Name }) => Name)
  }
  const ordered = 'select [Name] from [Stock] order by lower([Name])'
  expect([await read(ordered), await database.countRows(ordered)]).toEqual([['b', 'c'], 3])
  expect(await read("select [Name] from [Stock] where [Name] <> ' order by '")).toHaveLength(2)
})

test('rows of joined tables are kept from others', async () => {
  const database = await openStock()
  await database.write({ type: 'i', table: 'Stock', select: [set('Name', value('a'))] })
  const same = innerJoin(table('Stock', 'B'), op('=', field('Id', 'B'), field('Id', 'A')))
  const from = [table('Stock', 'A'), same]
  expect(await database.rows({ select: [field('Name', 'B')], from, locked: true })).toEqual([{ Name: 'a' }])
})

test('statements that only the real server would refuse, or answer with less', async () => {
  const database = await openStock()
  // A plain "+" would add the number to the text.
  const label = as(op('||', field('Name'), field('Id')), 'label')
  // What is distinct can only be ordered by itself.
  const query = { select: [label], from: [table('Stock')], distinct: true, offset: sql(1) }
  expect(database.createSqlStatement({ type: 's', ...query }, [])).toMatch(
    /CAST\(\[Id\] AS nvarchar\(max\)\)[^]*order by 1\noffset 1 rows/,
  )
  // By these the next page begins after the last row.
  const exact = [...['Arrived', 'Weight'].map((name) => field(name)), fn('max', field('Price'))].map((key) =>
    fn('exactText', key),
  )
  expect(database.createSqlStatement({ type: 's', select: exact, from: [table('Stock')] }, [])).toMatch(
    /\[Arrived\], 126\)[^]*\[Weight\], 3\)[^]*max\(\[Price\]\), 2\)/,
  )
  // An index can sort by a key alone, but not by whether it is empty.
  const byKey = { ...query, distinct: false, order: [desc(field('Id'))] }
  expect(database.createSqlStatement({ type: 's', ...byKey }, [])).toMatch(/order by\s+\[Id\] desc\n/)
  const picture = { id: 'p', name: 'Picture', datatype: 'bl', notn: true, lenient: true } as const
  // Texts don't become bytes by themselves.
  expect(database.creationOf({ ...stock, fields: [picture] }).join()).toContain('default 0x')
})
