/*
 * Runs schema updates against every kind of test store and checks that rows, names, keys and
 * indexes come out as the new definition wants. Most tests fill a store through one Database
 * object, then open the same store with a changed definition, which plays the next version of the
 * app, and call updateSchema. The result tells whether anything had to change, so a second call
 * with the same definition must give false. Later tests interrupt an update midway on MySQL and
 * Oracle, reset the database, and look at PostgreSQL's types and keys. Objects are matched by id,
 * so a test renames one by keeping its id and changing its name.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { definition } from '../../../app/tables/definition'
import type { DataType } from '../../values/convert'
import type { Database } from '../database'
import { stores } from '../../../test/support/databases'
import type { TestStore } from '../../../test/support/databases'
import type { Row } from '../driver'
import { asc, field, op, set, table, value } from '../query'
import type { QueryObject } from '../query'
import type { DataModelSchema, FieldDefinition, TableDefinition } from './definition'

/** Its name is its id as well, unless another id is given. */
function column(
  id: string,
  datatype: FieldDefinition['datatype'],
  more: Partial<FieldDefinition> = {},
): FieldDefinition {
  // `more` is spread last and so wins: column('Name', 'vc', { name: 'Title' }) keeps the id Name
  // and is a renamed column, not a new one.
  return { id, name: id, datatype, ...more }
}

/**
 * Shared by every column that belongs to a primary key, which must also refuse null.
 */
const key = { pk: true, notn: true }
/**
 * The starting point that most tests derive their changed tables from by spreading it. They must
 * not modify it, since later tests use the same object.
 */
const shop: TableDefinition = {
  id: 'shop',
  name: 'Shop',
  fields: [
    column('Code', 'id', key),
    column('Name', 'vc', { maxlen: 20 }),
    column('Old', 'b'),
    column('Rank', 'i'),
  ],
  indexes: [{ id: 'byName', name: 'ByName', fields: ['Name'] }],
}
/**
 * The key names its target table and column by name, but its own column by id. Whoever renames
 * Shop in a test must therefore change `t` as well, while a new name for IDShop would leave `refs`
 * alone.
 */
const product: TableDefinition = {
  id: 'product',
  name: 'Product',
  fields: [column('Code', 'id', key), column('IDShop', 'id', { notn: true }), column('Price', 'd')],
  fks: [{ id: 'toShop', name: 'ToShop', t: 'Shop', ur: 'n', dr: 'c', refs: { IDShop: 'Code' } }],
}

/**
 * The id stays the same for all models, so each one counts as another version of the same
 * database.
 */
function model(...tables: TableDefinition[]): DataModelSchema {
  return { id: 'm', name: 'Model', type: 'Model', cs: true, tables }
}

/**
 * createSqlStatement puts the values into the array that executeSQL then receives, so both calls
 * need the same one. The `false` says that the statement is not read-only.
 */
async function write(database: Database, query: QueryObject): Promise<void> {
  const parameters: unknown[] = []
  await database.executeSQL(database.createSqlStatement(query, parameters), false, parameters)
}

/**
 * Columns that the record leaves out are not in the statement, so the database gives them their
 * default or null. Several tests rely on this.
 */
function insert(name: string, record: Record<string, unknown>): QueryObject {
  return {
    type: 'i',
    table: name,
    select: Object.entries(record).map(([column, v]) => set(column, value(v))),
  }
}

/** All rows with the columns that the definition gives the table. */
async function rowsOf(database: Database, { name, fields }: TableDefinition): Promise<readonly Row[]> {
  // Sorting by Code puts A before B and C, so tests can compare whole lists and pick rows by
  // position. Each table that is read here needs a column named Code.
  const query: QueryObject = {
    type: 's',
    select: fields.map((column) => field(column.name)),
    from: [table(name)],
    order: [asc(field('Code'))],
  }
  const result = await database.executeSQL(database.createSqlStatement(query, []), true)
  // The map is keyed by the current names, as the select list is. With the columns' types at hand
  // the rows can be compared with booleans and dates, whatever the database stores.
  return database.getRows(result, { columns: new Map(fields.map((column) => [column.name, column])) })
}

/**
 * The three differ only in their last digit, which gives them a known order. B serves as the code
 * of a shop and of a product, which is no clash as they are in different tables.
 */
const A = '00000000-0000-4000-8000-00000000000A'
const B = '00000000-0000-4000-8000-00000000000B'
const C = '00000000-0000-4000-8000-00000000000C'

describe.each(Object.entries(stores))('%s', (kind, openStore) => {
  // Each test gets a store of its own, and all databases opened from it within the test share the
  // same data. That is what lets a second open() meet the tables left by the first.
  let store: TestStore
  beforeEach(async () => {
    store = await openStore()
  })
  afterEach(() => store.close())

  /** A database whose tables hold rows. */
  async function fill(): Promise<Database> {
    // Returns the database opened with the first definition, so a test can still read and write by
    // the old names after another version was refused.
    const database = store.open(model(shop, product))
    await database.updateSchema()
    // The apostrophe and the backslash are characters that SQL texts may treat specially, so a
    // change that copies or rewrites the text carelessly would show up.
    await write(database, insert('Shop', { Code: A, Name: "L'ora \\", Old: true, Rank: 3 }))
    // This shop has null in Name, Old and Rank. Tests that make a column required need such a row
    // to see it filled.
    await write(database, insert('Shop', { Code: B, Name: null }))
    // Refers to shop A, so changing or dropping Shop has to cope with a foreign key that is in
    // use.
    await write(database, insert('Product', { Code: B, IDShop: A, Price: 1.5 }))
    return database
  }

  test("the app's definition is installed once", async () => {
    const database = store.open(definition)
    expect(await database.updateSchema()).toBe(true)
    // Besides the defined tables, the update leaves one of its own, z_schema. Both lists are
    // sorted, as the order of listing doesn't matter.
    const names = [...definition.tables.map(({ name }) => name), 'z_schema']
    expect((await database.listTables()).sort()).toEqual(names.sort())
    // A new Database object is opened here, so the answer must come from what the store holds and
    // not from the memory of the first object.
    expect(await store.open(definition).updateSchema()).toBe(false)
  })

  test('a comparison tells what is missing, and changes nothing', async () => {
    const database = await fill()
    // Opens the filled store with the given tables and only compares. Tables that are left out
    // count as no longer wanted.
    const state = (...tables: TableDefinition[]): Promise<string> =>
      store.open(model(...tables)).compareSchema()
    const before = await rowsOf(database, shop)
    expect(await state(shop, product)).toBe('current')
    // The store has more than is asked for, two columns and the table Product, but nothing is
    // missing.
    expect(await state({ ...shop, fields: shop.fields.slice(0, 2) })).toBe('other')
    // Product is left out here too, yet the missing column Since decides: "incomplete" goes before
    // "other".
    expect(await state({ ...shop, fields: [...shop.fields, column('Since', 'da')] })).toBe('incomplete')
    expect(await state(shop, product, { ...shop, id: 'news', name: 'News' })).toBe('incomplete')
    expect(await rowsOf(database, shop)).toEqual(before)
  })

  test('a change keeps every row', async () => {
    await fill()
    // Each kind of column change at once: Name becomes Title and longer, Old is dropped, Rank
    // becomes required, and three required columns are added. Only Note brings a default, so Open
    // and Since depend on the empty value of their type.
    const changedShop: TableDefinition = {
      ...shop,
      name: 'Store',
      fields: [
        column('Code', 'id', key),
        column('Name', 'vc', { name: 'Title', maxlen: 40 }),
        column('Rank', 'i', { notn: true }),
        column('Open', 'b', { notn: true }),
        column('Since', 'da', { notn: true }),
        column('Note', 'vc', { notn: true, defval: "it's new" }),
      ],
    }
    // The primary key grows from Code to Code and IDShop, and slice(2) keeps Price as it was. The
    // foreign key has the same id, but follows the new table name and no longer cascades.
    const changedProduct: TableDefinition = {
      ...product,
      fields: [
        column('Code', 'id', key),
        column('IDShop', 'id', key),
        ...product.fields.slice(2),
        column('Count', 'i', { notn: true }),
      ],
      fks: [{ ...product.fks![0]!, t: 'Store', dr: 'n' }],
    }
    // The table that refers to the other comes first now.
    const changed = model(changedProduct, changedShop)
    const database = store.open(changed)
    expect(await database.updateSchema()).toBe(true)
    // Shop B shows the fills: its null Rank becomes 0, while Title may stay null. Open becomes
    // false and Since the first day of 1970 in both rows.
    expect(await rowsOf(database, changedShop)).toEqual([
      { Code: A, Title: "L'ora \\", Rank: 3, Open: false, Since: new Date(0), Note: "it's new" },
      { Code: B, Title: null, Rank: 0, Open: false, Since: new Date(0), Note: "it's new" },
    ])
    expect(await rowsOf(database, changedProduct)).toEqual([{ Code: B, IDShop: A, Price: 1.5, Count: 0 }])
    expect(await foreignKeys(database, kind)).toEqual([{ table: 'Store', onDelete: 'NO ACTION' }])
    // Had the update stored anything other than the wanted definition, this second one would find
    // a difference again.
    expect(await store.open(changed).updateSchema()).toBe(false)
  })

  test('a copied table or column that has kept its id takes no rows from the other', async () => {
    const database = await fill()
    // Copying a table in the definition and forgetting to give it a new id makes two candidates
    // for the same rows. The update has to refuse this before it changes anything.
    const copied = store.open(model({ ...shop, name: 'Copy' }, shop, product))
    await expect(copied.updateSchema()).rejects.toThrow('The tables Copy and Shop have the same id')
    const fields = [...shop.fields, column('Rank', 'i', { name: 'Place' })]
    await expect(store.open(model({ ...shop, fields }, product)).updateSchema()).rejects.toThrow(
      'In Shop the columns Rank and Place have the same id',
    )
    // Both refusals must leave the shops alone, which the first database can still read by the old
    // definition.
    expect(await rowsOf(database, shop)).toHaveLength(2)
  })

  test('identifiers can be asked for, also of rows that have none', async () => {
    await fill()
    // Rider is required from the start and must be filled when it is added. Area is added as
    // nullable and becomes required only in the second update, so both ways of filling are
    // covered.
    const wanted: TableDefinition = {
      ...shop,
      fields: [...shop.fields, column('Rider', 'id', { notn: true }), column('Area', 'id')],
    }
    await store.open(model(wanted)).updateSchema()
    // Makes all columns required, so the nulls of shop B in Name, Old and Rank have to be filled
    // in the same update.
    const stricter = { ...wanted, fields: wanted.fields.map((field) => ({ ...field, notn: true })) }
    await store.open(model(stricter)).updateSchema()
    const nobody = '00000000-0000-0000-0000-000000000000'
    expect(await rowsOf(store.open(model(stricter)), stricter)).toEqual([
      expect.objectContaining({ Code: A, Rider: nobody, Area: nobody }),
      expect.objectContaining({ Code: B, Rider: nobody, Area: nobody }),
    ])
  })

  test('a key and what refers to it get another length together', async () => {
    await fill()
    // Changes Shop.Code, Product.Code and Product.IDShop alike. A database may refuse a foreign
    // key between columns of different types, so the key has to be out of the way while both sides
    // change.
    const longer = (table: TableDefinition): TableDefinition => ({
      ...table,
      fields: table.fields.map((field) => (field.datatype === 'id' ? { ...field, maxlen: 40 } : field)),
    })
    expect(await store.open(model(longer(shop), longer(product))).updateSchema()).toBe(true)
  })

  test('names move on and are swapped in one update', async () => {
    await fill()
    const rename = (object: string, name: string): object => ({ id: object, name })
    // This is longer than the 63 characters that PostgreSQL keeps, so the endings "first",
    // "second" and "third" are cut off there. Names that differ in the definition can then be
    // equal in the database.
    const long = 'a key whose name is longer than PostgreSQL keeps, so that its end is cut, at'
    // The columns go round in a circle: Name is now called Old, Old is called Rank, and Rank is
    // called Name. No order of plain renames can do this without a name in between. The index
    // byName also hands its name to the new index byRank.
    const named = (shopName: string, productName: string, ending: string): DataModelSchema =>
      model(
        {
          ...shop,
          name: shopName,
          fields: [
            column('Code', 'id', key),
            column('Name', 'vc', { name: 'Old', maxlen: 20 }),
            column('Old', 'b', rename('Old', 'Rank')),
            column('Rank', 'i', rename('Rank', 'Name')),
          ],
          indexes: [
            { id: 'byName', name: 'ByRank', fields: ['Name'] },
            { id: 'byRank', name: 'ByName', fields: ['Rank'] },
          ],
        },
        {
          ...product,
          name: productName,
          fks: [{ ...product.fks![0]!, name: `${long} ${ending}`, t: shopName }],
        },
      )
    // In the first round the two tables swap names. In the next two, the shop table takes the name
    // that the product table gives up in the same update, so the product table has to move first.
    for (const [first, second, ending] of [
      ['Product', 'Shop', 'first'],
      ['Shop', 'Article', 'second'],
      ['Article', 'Product', 'third'],
    ] as const) {
      const wanted = named(first, second, ending)
      const database = store.open(wanted)
      await database.updateSchema()
      // The values stay with the ids: the text is now under Old, the boolean under Rank and the
      // number under Name.
      expect(await rowsOf(database, wanted.tables[0]!)).toEqual([
        { Code: A, Old: "L'ora \\", Rank: true, Name: 3 },
        { Code: B, Old: null, Rank: null, Name: null },
      ])
      expect(await rowsOf(database, wanted.tables[1]!)).toEqual([{ Code: B, IDShop: A, Price: 1.5 }])
    }
  })

  test('an index of a column that refers to another table comes, gets another name, and goes', async () => {
    await fill()
    // The same index id is created, renamed and then left out. IDShop has a foreign key, and some
    // dialects let no index go while a key has columns in it, so the second and third rounds are
    // the hard ones.
    for (const name of ['ByShop', 'OfShop', undefined]) {
      const indexes = name === undefined ? [] : [{ id: 'byShop', name, fields: ['IDShop'] }]
      expect(await store.open(model(shop, { ...product, indexes })).updateSchema()).toBe(true)
    }
  })

  test('names, defaults and indexes may be of any kind', async () => {
    const fields = [
      ...product.fields,
      column('2nd', 'dt', { defval: '2024-03-01 10:00:00' }),
      column('Note', 'cl'),
      column('Line', 'vc', { maxlen: 1000 }),
    ]
    // Note is a text of any length and Line a long one. A dialect that can't index such a text
    // leaves out an index that isn't unique, so the update must pass either way.
    const indexes = ['Note', 'Line'].map((id) => ({ id, name: `By${id}`, fields: [id, 'Code'] }))
    const database = store.open(model(shop, { ...product, fields, indexes }))
    await database.updateSchema()
    await write(database, insert('Shop', { Code: A }))
    // Leaves out the column 2nd, so its value comes from the default in the database. The name
    // begins with a digit and works only when quoted.
    await write(database, insert('Product', { Code: B, IDShop: A }))
    // The default is the same as what is written.
    const isDefault = op('=', field('2nd', 'Old'), value(new Date('2024-03-01T10:00:00Z')))
    // Deletes by equality with a Date that is sent as a parameter. If the default were stored in
    // another form or time zone than written values, nothing would match and the row would remain.
    await write(database, { type: 'd', table: 'Product', alias: 'Old', where: [isDefault] })
    expect(await rowsOf(database, product)).toEqual([])
  })

  test('updates at the same time leave one definition', async () => {
    // Four Database objects update the same empty store at once. Exactly one may report a change,
    // so the others have to wait for it and then find the definition current.
    const all = Array.from({ length: 4 }, () => store.open(model(shop, product)).updateSchema())
    expect((await Promise.all(all)).filter((hadToChange) => hadToChange)).toHaveLength(1)
  })

  test('a column can become unique and stop being so', async () => {
    await fill()
    const withRank = (more: Partial<FieldDefinition>): DataModelSchema =>
      model({ ...shop, fields: [...shop.fields.slice(0, 3), column('Rank', 'i', more)] })
    // The first round makes Rank unique, the second renames it to level, and the constraint must
    // survive that.
    for (const name of ['Rank', 'level']) {
      const unique = store.open(withRank({ uq: true, name }))
      await unique.updateSchema()
      // Shop A has the rank 3 already. The code C is new, so only the rank can clash, not the
      // primary key.
      const again = insert('Shop', { Code: C, [name]: 3 })
      await expect(write(unique, again)).rejects.toThrow(/unique|duplicate/i)
    }
    const free = store.open(withRank({ name: 'level' }))
    await free.updateSchema()
    // The same insert that was refused twice now has to succeed, which shows that the constraint
    // is really gone.
    await write(free, insert('Shop', { Code: C, level: 3 }))
  })

  // Elsewhere each of these statements is stored at once, also by what stands in for SQL Server.
  test.runIf(/^PostgreSQL|^SQLite$/.test(kind))(
    'a change that fails leaves everything as it was and can be tried again',
    async () => {
      const database = await fill()
      const before = await rowsOf(database, shop)
      // Old becomes required and gets a unique index, so the null of shop B turns into false
      // before the index is made.
      const wanted: TableDefinition = {
        ...shop,
        name: 'Store',
        fields: shop.fields.map((field) => ({ ...field, notn: true })),
        indexes: [{ id: 'byName', name: 'ByName', un: true, fields: ['Old'] }],
      }
      // With this row, B after its fill and C both have false in Old, and the unique index fails.
      // By then other changes of the update may have run, which makes it a test of the rollback.
      await write(database, insert('Shop', { Code: C, Old: false }))
      await expect(store.open(model(wanted)).updateSchema()).rejects.toThrow(/unique|duplicate/i)
      // Read by the old name and columns: the table is still Shop, and the nulls are back in place
      // of the filled values.
      expect(await rowsOf(database, shop)).toEqual([
        ...before,
        { Code: C, Name: null, Old: false, Rank: null },
      ])
      // Without C only true and false are left in Old, so the same update can now succeed.
      await write(database, { type: 'd', table: 'Shop', where: [op('=', field('Code'), value(C))] })
      expect(await store.open(model(wanted)).updateSchema()).toBe(true)
      // Product isn't in the wanted model, so its table is dropped along with the renaming of
      // Shop.
      expect(await store.open(model(wanted)).listTables()).toEqual(['Store', 'z_schema'])
    },
  )
})

/** Everything that can change, with names that move on. */
const moved = model(
  {
    ...product,
    fields: [...product.fields, column('Count', 'i', { notn: true }), column('At', 'dt', { notn: true })],
    fks: [{ ...product.fks![0]!, t: 'Store' }],
  },
  {
    ...shop,
    name: 'Store',
    fields: [
      column('Code', 'id', key),
      column('Name', 'vc', { name: 'Rank', maxlen: 40 }),
      column('Rank', 'i', { name: 'Old', notn: true }),
      column('Open', 'b', { name: 'Name', notn: true }),
    ],
    indexes: [{ id: 'byName', name: 'ByRank', un: true, fields: ['Name'] }],
  },
)

// Each number is the index of the last writing statement that may run. MySQL gets 0 to 25, Oracle
// 0, 3, 4, 7, 8 and so on up to 59.
test.each([
  ['MySQL', Array.from({ length: 26 }, (_, i) => i)],
  // It needs more statements, so each second one has to do, and every other time the one after it.
  ['Oracle', Array.from({ length: 30 }, (_, i) => i * 2 + (i % 2))],
] as const)(
  'on %s an update that ends after any of its statements goes on with the next one',
  async (kind, statements) => {
    /** False when the update had more statements. */
    const interrupt = async (last: number, wanted: DataModelSchema): Promise<boolean> => {
      // Every run has a store of its own, which is needed because all runs of a kind go on at the
      // same time.
      const store = await stores[kind]()
      const before = store.open(model(shop, product))
      await before.updateSchema()
      await write(before, insert('Shop', { Code: A, Name: 'a', Old: true, Rank: 3 }))
      await write(before, insert('Product', { Code: B, IDShop: A, Price: 1.5 }))
      const killed = store.open(moved)
      // Bound to its object because the property is replaced below and the original is then called
      // without it.
      const execute = killed.executeSQL.bind(killed)
      let count = 0
      killed.executeSQL = async (sql, readOnly, parameters) => {
        // Reads pass and aren't counted. With `last` 0 one writing statement runs and the second
        // throws. The count goes on, so every later write fails too, and the update can't tidy up
        // after itself, just as if the process had ended.
        if (!readOnly && count++ > last) throw new Error('killed')
        return execute(sql, readOnly, parameters)
      }
      // A killed update gives false here instead of an error. True means that it ended within the
      // allowed statements.
      const isWhole = await killed.updateSchema().catch(() => false)

      // A fresh object finds only what the store holds. It has to finish the move, or undo it when
      // `wanted` is the first definition.
      const after = store.open(wanted)
      await after.updateSchema()
      const [shops, products] = ['shop', 'product'].map((id) =>
        wanted.tables.find((table) => table.id === id)!,
      )
      const isMoved = wanted === moved
      // On the way back Old isn't compared: the moved definition has no column with that id, so
      // its values may be gone already, depending on where the update ended.
      expect((await rowsOf(after, shops!))[0], `after statement ${last}`).toMatchObject(
        isMoved ? { Code: A, Rank: 'a', Old: 3, Name: false } : { Code: A, Name: 'a', Rank: 3 },
      )
      expect(await rowsOf(after, products!), `after statement ${last}`).toEqual([
        { Code: B, IDShop: A, Price: 1.5, ...(isMoved && { Count: 0, At: new Date(0) }) },
      ])
      // Columns are sorted by name, so their order within the table doesn't count.
      const named = (all: readonly { name: string; fields?: readonly { name: string }[] }[]): unknown =>
        all.map(({ name, fields = [] }) => [name, ...fields.map((field) => field.name).sort()])
      const { tables } = await after.importSchema({ tables: wanted.tables.map(({ name }) => name) })
      expect(named(tables!)).toEqual(named(wanted.tables))
      // Nothing may be left to do, not even when the update was cut short and then reversed.
      expect(await store.open(wanted).updateSchema()).toBe(false)
      await store.close()
      return isWhole
    }
    // Some of them go back to the first definition.
    const whole = await Promise.all(
      statements.map((last) => interrupt(last, last % 3 > 0 ? moved : model(shop, product))),
    )
    // The first run must be cut short and the last must be whole, which proves that the numbers
    // reach the end of the update. If a change adds statements and the last run turns false, the
    // lists above have to grow.
    expect([whole[0], whole.at(-1)]).toEqual([false, true])
  },
)

test('only the phone starts all over', async () => {
  for (const [kind, openStore] of Object.entries(stores)) {
    const store = await openStore()
    const database = store.open(model(shop))
    await database.updateSchema()
    await write(database, insert('Shop', { Code: A }))
    // Stands for a table that no definition knows. The reset on the phone has to remove it as
    // well.
    await database.executeSQL('create table "z_sync 1" (id integer)', false)
    const isPhone = kind === 'SQLite'
    // Elsewhere the reset answers false and must leave the row and the additional table alone. On
    // the phone, Shop and z_schema exist again afterwards, but Shop is empty.
    expect(await database.resetSchema()).toBe(isPhone)
    expect(await rowsOf(database, shop)).toHaveLength(isPhone ? 0 : 1)
    expect(await database.listTables()).toEqual(['Shop', 'z_schema', ...(isPhone ? [] : ['z_sync 1'])])
    await store.close()
  }
})

test('PostgreSQL turns values into their new types', async () => {
  // Each case becomes a column c0, c1 and so on by its position. Dates turn into seconds: 1,500
  // milliseconds are read as 1.5, and 60 becomes the time 60,000 milliseconds after the start of
  // 1970.
  const cases: [before: DataType, written: unknown, after: DataType, read: unknown][] = [
    ['b', true, 'i', 1],
    ['i', 7, 'b', true],
    ['i', 7, 'vc', '7'],
    ['vc', '1.25', 'd', 1.25],
    ['dt', new Date(1_500), 'd', 1.5],
    ['i', 60, 'dt', new Date(60_000)],
    ['i', 41, 'ai', 41],
    ['ai', 5, 'i', 5],
    ['b', null, 'i', null],
    ['id', B, 'vc', B],
  ]
  const withTypes = (types: DataType[]): TableDefinition => ({
    id: 't',
    name: 'Typed',
    fields: [column('Code', 'id', key), ...types.map((datatype, i) => column(`c${i}`, datatype))],
  })
  const store = await stores.PostgreSQL()
  const before = store.open(model(withTypes(cases.map(([type]) => type))))
  await before.updateSchema()
  const values = Object.fromEntries(cases.map(([, written], i) => [`c${i}`, written]))
  await write(before, insert('Typed', { Code: A, ...values }))
  const changed = withTypes(cases.map(([, , type]) => type))
  const after = store.open(model(changed))
  await after.updateSchema()
  // Code is selected first, so A leads the values and the rest follow in the order of the cases.
  expect(Object.values((await rowsOf(after, changed))[0]!)).toEqual([A, ...cases.map(([, , , read]) => read)])
  // The column that counts by itself goes on after the highest number.
  await write(after, insert('Typed', { Code: B }))
  // c6 is the case that turns from "i" to "ai" with 41 in it, so the next number is 42. Inserting
  // a case before it would shift this name.
  expect((await rowsOf(after, changed))[1]!.c6).toBe(42)
  await store.close()
})

test("PostgreSQL holds exactly the definition's columns and keys", async () => {
  const store = await stores.PostgreSQL()
  const database = store.open(definition)
  await database.updateSchema()
  const tables = definition.tables.map(({ name }) => name)
  const found = await database.importSchema({ tables })
  // Both sides are brought to the same form. The expected one assumes that each key has one
  // column, refers to "Codice", does nothing on update and cascades on delete, so a key of another
  // kind in the app's definition needs a change here.
  expect(
    found.tables!.map(({ name, fields = [], fks = [] }) => ({
      name,
      fields: fields.map((field) => [field.name, field.dataType, field.notNull, field.pk === true]),
      keys: fks,
    })),
  ).toEqual(
    definition.tables.map(({ name, fields, fks = [] }: TableDefinition) => ({
      name,
      fields: fields.map(({ name: column, datatype, maxlen, notn = false, pk = false }) => {
        // A text without a limit has the same type as a long text.
        return [column, datatype === 'vc' && !maxlen ? 'cl' : datatype, notn, pk]
      }),
      keys: fks
        .map((foreignKey) => ({
          // PostgreSQL cuts long names.
          name: `${name}_${foreignKey.name}`.slice(0, 63),
          derived: foreignKey.t,
          refs: { [fields.find(({ id }) => id in foreignKey.refs)!.name]: 'Codice' },
          updateRule: 'n',
          deleteRule: 'c',
        }))
        .sort((one, other) => (one.name < other.name ? -1 : 1)),
    })),
  )
  await store.close()
})

async function foreignKeys(database: Database, kind: string): Promise<unknown> {
  if (kind !== 'SQLite') {
    const { tables } = await database.importSchema({ tables: ['Product'] })
    return tables![0]!.fks!.map(({ derived, deleteRule }) => ({
      table: derived,
      onDelete: deleteRule === 'n' ? 'NO ACTION' : deleteRule,
    }))
  }
  const { rows } = await database.executeSQL('pragma foreign_key_list(Product)', true)
  return rows.map((row) => ({ table: row.table, onDelete: row.on_delete }))
}
