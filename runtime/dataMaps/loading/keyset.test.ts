// Pages on all databases. Every row must come once and in order, whatever its values are and whoever writes meanwhile.

import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { as, clientRef, field, param, sql, value } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import { openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'

const { keyset, offset } = dataMapLists.dataPagingModes
/**
 * Four settings: by key and by number, each with and without counting the result beforehand. Tests
 * that take this list must give the same rows under all four.
 */
const PAGINGS = [keyset, offset].flatMap((dataPagingMode) => [
  { dataPagingMode },
  { dataPagingMode, dataPagingPreCount: true },
])

describe.each(['PostgreSQL', 'SQLite', 'MySQL'] as const)('on %s', (kind) => {
  let store: ShopStore
  // The store is opened once for each database and shared by its tests, so the table is emptied
  // before each of them. Tests that compare Codice take the expected values from a second map
  // instead of writing them down.
  beforeAll(async () => {
    store = await openShops(kind)
  })
  afterAll(() => store.close())
  beforeEach(async () => {
    await store.sql(`delete from ${store.database.quote('Negozio')}`)
  })

  // The choice is random, so the rows differ from run to run. A test that uses it can't name its
  // expected rows and has to compare two ways of loading them.
  const some = <T>(...values: T[]): T => values[Math.floor(Math.random() * values.length)]!

  test.each(['Nome', 'Nome desc', 'Voto, Nome', 'Voto desc', 'Aperto desc', 'Aperto, Voto desc'])(
    'pages follow "%s", each row once',
    async (orderBy) => {
      const { insert, shops } = store
      // Sixty rows with so few different values have many ties, and pages of 7 cut through them.
      // Two of the times differ only behind the milliseconds: cut to .123 they would be equal, and
      // a page that begins behind such a key would repeat rows or skip some.
      for (let i = 0; i < 60; i++)
        await insert({
          Nome: some('b', 'B', 'è', "l'oro", null),
          Voto: some(null, 0.1, 1 / 3, 16777217, -2),
          Aperto: some(
            null,
            '2024-03-01T10:00:00.123456Z',
            '2024-03-01T10:00:00.123789Z',
            '2023-01-01T00:00:00Z',
          ),
        })
      // With a limit, each database sorts the rows itself, as it sorts pages.
      const whole = shops({ orderBy: `${orderBy}, Codice`, maxRows: 100 })
      await whole.load()
      expect(whole.length).toBe(60)
      // Here the order doesn't name Codice, while that of the whole list ends with it. The codes
      // agree only if paging itself settles ties by Codice.
      for (const dataPagingMode of [keyset, offset]) {
        const paged = shops({ orderBy, dataPagingMode, dataPageSize: 7 })
        await paged.load()
        // The call gives the number of rows that came, so the loop needs no body and ends with the
        // first page that brings none.
        while ((await paged.loadNextPage()) > 0);
        expect(codes(paged)).toEqual(codes(whole))
      }
    },
  )

  test('texts stand as in a dictionary', async () => {
    // The expected order: accents and case don't split the alphabet, and null stands behind all
    // texts. By character codes "Zeta" would come before "a b", and "Àbc" behind it.
    const names = ['10', 'a b', 'ab', 'Àbc', 'alfa', 'Èlite', 'Zeta', null]
    // The second half goes in first, and vote 1 before vote 2, so rows that merely come as they
    // were stored fail both orders.
    for (const Nome of [...names.slice(4), ...names.slice(0, 4)])
      await store.insert({ Nome, Voto: 1 }, { Nome, Voto: 2 })
    for (const [orderBy, sorted] of [
      ['Nome, Voto desc', names],
      ['Nome desc, Voto desc', names.toReversed()],
    ] as const) {
      const rows = Array.from(await store.shops({ orderBy }).load(), (row) => [
        row.getColumn('Nome'),
        row.getColumn('Voto'),
      ])
      expect(rows).toEqual(
        sorted.flatMap((name) => [
          [name, 2],
          [name, 1],
        ]),
      )
    }
  })

  test('rows that come and go between the pages', async () => {
    const { insert, shops } = store
    for (let i = 0; i < 30; i++) await insert({ Nome: `m${String(i).padStart(2, '0')}` })
    const map = shops({ orderBy: 'Nome', dataPagingMode: keyset, dataPageSize: 10 })
    await map.load()
    // The first page has ended with m09. Of these three, "a" lies before that key and never comes,
    // while "m09b" opens the next page and "z" ends the last one.
    await insert({ Nome: 'a' }, { Nome: 'm09b' }, { Nome: 'z' })
    map.remove(map.rows[3])
    map.insert({ Nome: 'mine' })
    map.delete(map.rows[0])
    await map.loadNextPage()
    map.remove(map.rows[12])
    while ((await map.loadNextPage()) > 0);
    const names = [...map].map((row) => row.getColumn('Nome'))
    const rest = Array.from({ length: 30 }, (_, i) => `m${String(i).padStart(2, '0')}`)
    // Only the first eleven names are really compared, as the tail is taken from the result
    // itself. The next two checks cover that tail: no name comes twice, and the end is reached.
    expect(names).toEqual([...rest.slice(0, 3), ...rest.slice(4, 10), 'mine', 'm09b', ...names.slice(11)])
    expect(new Set(names).size).toBe(names.length)
    expect(names.slice(-2)).toEqual(['m29', 'z'])
    // The deletion of m00 isn't saved, so the row still counts among the map's rows but has left
    // those that are shown.
    expect(map.uiRows.length).toBe(names.length - 1)
    expect(map.uiRows.every((row) => row)).toBe(true)
  })

  test.each(PAGINGS)(
    'each row comes once, whatever the app stores and deletes between the pages: %o',
    async (paging) => {
      const { insert, shops } = store
      const names = Array.from({ length: 12 }, (_, i) => `m${String(i).padStart(2, '0')}`)
      await insert(...names.map((Nome) => ({ Nome })))
      const map = await shops({ orderBy: 'Nome', dataPageSize: 4, ...paging }).load()
      for (const row of map.rows.slice(0, 2)) map.delete(row)
      map.insert({ Nome: 'a' }, { position: 0 })
      map.insert({ Nome: 'm06b' }, { position: 0 })
      // The table now begins with a, m02, m03, m04, m05. A second page that simply began at place
      // 4 would start with m05 and lose m04. The row m06b belongs to a later page, but the list
      // has it already and must not take it again.
      expect(await map.save()).toBe(true)
      while ((await map.loadNextPage()) > 0);
      expect(map.uiRows.map((row) => row?.getColumn('Nome'))).toEqual(['m06b', 'a', ...names.slice(2)])
    },
  )

  test.each(PAGINGS)(
    'none is lost when the app gives others new names or takes new ones back: %o',
    async (paging) => {
      const { insert, shops } = store
      await insert(...Array.from({ length: 12 }, (_, i) => ({ Nome: `m${i + 10}` })))
      const map = await shops({ orderBy: 'Nome', dataPageSize: 5, ...paging }).load()
      map.rows[0]!.setValue('Nome', 'm19b')
      // These three sort among the rows already read and push m15 from place 5 to place 7.
      // Deleting the first of them after the second page moves the later records back by one.
      const added = ['m10b', 'm11b', 'm12b'].map((Nome) => map.insert({ Nome }))
      expect(await map.save()).toBe(true)
      await map.loadNextPage()
      map.delete(added[0])
      expect(await map.save()).toBe(true)
      while ((await map.loadNextPage()) > 0);
      const names = map.uiRows.map((row) => row?.getColumn('Nome'))
      const stored = await shops({ orderBy: 'Nome' }).load()
      expect(names).toHaveLength(stored.length)
      // Own rows stay where the user has put them, so the order may differ from that of the table.
      // Equal length and equal sets together still rule out both lost and repeated rows.
      expect(new Set(names)).toEqual(new Set(Array.from(stored, (row) => row.getColumn('Nome'))))
    },
  )

  test.each(PAGINGS)('none is lost when a change takes others out of the list: %o', async (paging) => {
    const { insert, shops } = store
    await insert(...Array.from({ length: 12 }, (_, i) => ({ Nome: `m${i + 10}`, Attivo: true })))
    const map = shops({ orderBy: 'Nome', dataPageSize: 5, ...paging })
    map.addFilter('Attivo', true)
    await map.load()
    // Once saved, these two no longer meet the filter, and the records behind them move up: place
    // 5 now holds m17, so reading on from there would lose m15 and m16. The list keeps the two
    // changed rows, hence 12 at the end.
    for (const row of map.rows.slice(0, 2)) row!.setValue('Attivo', false)
    expect(await map.save()).toBe(true)
    while ((await map.loadNextPage()) > 0);
    expect(map.uiRows.map((row) => row?.getColumn('Nome'))).toHaveLength(12)
  })

  test('none is lost when the app stores new ones in a list that was entered in the middle', async () => {
    const { insert, shops } = store
    const names = Array.from({ length: 20 }, (_, i) => `m${i + 10}`)
    await insert(...names.map((Nome) => ({ Nome })))
    const paging = { dataPagingMode: offset, dataPageSize: 5, dataPagingPreCount: true }
    const map = await shops({ orderBy: 'Nome', ...paging }).load()
    // Page 3 is read from place 15 while pages 1 and 2 are still empty. After the save m24 stands
    // at place 15, so page 2 has to read one record further than usual to close the gap.
    await map.loadPage(3)
    map.insert({ Nome: 'a' }, { position: 0 })
    expect(await map.save()).toBe(true)
    while ((await map.loadNextPage()) > 0);
    expect(map.uiRows.map((row) => row?.getColumn('Nome'))).toEqual(['a', ...names])
  })

  test('rows of one record that differ all come', async () => {
    const { insert, shops } = store
    await insert(...Array.from({ length: 9 }, (_, i) => ({ Nome: `m${i}`, Voto: i % 4 })))
    const map = shops({ orderBy: 'Nome', dataPageSize: 4, dataPagingMode: offset })
    // Voto now passes for the key although it repeats: m4 to m7 have the same votes 0 to 3 as m0
    // to m3. If rows were recognised by key alone, the whole second page would be dropped.
    for (const column of map.schema!.getColumns()) column.pk = column.name === 'Voto'
    await map.load()
    while ((await map.loadNextPage()) > 0);
    expect(map.count).toBe(9)
  })

  test('the rows of a union have one order', async () => {
    const { insert, shops } = store
    await insert(...Array.from({ length: 20 }, () => ({ Nome: 'a' })))
    const map = shops({ orderBy: 'Nome', dataPageSize: 6, dataPagingMode: offset }, ['Codice', 'Nome'])
    // The second half repeats the same codes under the constant name "b". The order must therefore
    // go by the result's column, not by what one half selects, and the fourth page of six crosses
    // from "a" to "b".
    const others = { ...map.query, select: [field('Codice'), as(value('b'), 'Nome')], all: true }
    map.query = { ...map.query, union: others }
    await map.load()
    while ((await map.loadNextPage()) > 0);
    const all = await shops({ orderBy: 'Codice' }).load()
    expect(codes(map)).toEqual([...codes(all), ...codes(all)])
  })

  test.each([value(7), param(7), clientRef('app.langCode'), sql("'7'"), sql('(7)'), sql('null')])(
    'a column that is the same in all rows has no part in the order: %o',
    async (same) => {
      const { insert, shops } = store
      await insert({ Nome: 'a' }, { Nome: 'b' })
      // With one row to a page, both rows depend on the order being right across pages. The
      // constant must drop out without taking the rest along: "Nome desc" still puts b first.
      for (const [orderBy, dataPagingMode] of [
        ['', offset],
        ['Voto, Nome desc', offset],
        ['Voto', keyset],
      ] as const) {
        const map = shops({ dataPageSize: 1, dataPagingMode, orderBy }, ['Nome', 'Voto'])
        map.query = { ...map.query, select: [field('Nome'), as(same, 'Voto')] }
        await map.load()
        while ((await map.loadNextPage()) > 0);
        expect(Array.from(map, (row) => row.getColumn('Nome'))).toEqual(
          orderBy.endsWith('desc') ? ['b', 'a'] : ['a', 'b'],
        )
      }
    },
  )

  test.each([
    ['by key', { dataPagingMode: keyset }],
    ['by number', { dataPagingMode: offset, dataPagingPreCount: true }],
  ])('a list that is sorted anew between two pages %s still gets every row', async (_name, paging) => {
    const { insert, shops } = store
    for (let i = 0; i < 30; i++) await insert({ Nome: `m${(i * 7) % 30}`, Voto: i })
    const map = await shops({ orderBy: 'Nome', dataPageSize: 10, ...paging }).load()
    // The first page was read by name, and its rows have scattered votes. Joined to pages read by
    // vote, they would repeat some rows and hide others, so that page has to be read again too.
    map.orderBy = 'Voto desc'
    await map.loadPage(2)
    await map.loadPage(1)
    const votes = map.uiRows.map((row) => row?.getColumn('Voto'))
    expect(votes).toEqual(Array.from({ length: 30 }, (_, i) => 29 - i))
  })

  // The limits lie inside the first page, exactly at its end, and in the middle of the third. With
  // 10 the first page is full, so only the limit can tell that nothing follows.
  test.each([
    [keyset, 5],
    [keyset, 10],
    [keyset, 25],
    [offset, 25],
  ])('pages of mode %i end with the %i rows that the map may have', async (dataPagingMode, maxRows) => {
    const { insert, shops } = store
    for (let i = 0; i < 40; i++) await insert({ Nome: `m${i}` })
    const map = await shops({ orderBy: 'Codice', dataPagingMode, dataPageSize: 10, maxRows }).load()
    while ((await map.loadNextPage()) > 0);
    expect([map.length, codes(map).length]).toEqual([maxRows, maxRows])
  })

  test('a list goes on after somebody has looked for a row behind its end', async () => {
    const { insert, shops } = store
    for (let i = 0; i < 25; i++) await insert({ Nome: `m${i}` })
    const map = await shops({ orderBy: 'Codice', dataPagingMode: offset, dataPageSize: 10 }).load()
    // Index 99 belongs to page 9, which is empty. That must not pass for the end of the list, or
    // pages 1 and 2 would never be loaded.
    expect(await map.getRow(99)).toBeUndefined()
    while ((await map.loadNextPage()) > 0);
    expect(codes(map).length).toBe(25)
  })

  test('after a new load a row comes back to where the database has it', async () => {
    await store.insert({ Nome: null }, { Nome: 'a' })
    const map = await store.shops({ orderBy: 'Nome' }).load()
    map.orderBy = 'Nome, Codice'
    await map.reload()
    // The row without a name is last. Shown again, it is placed by the list itself, which must put
    // null behind "a" just as the database does.
    const last = map.uiRows[1]!
    last.hidden = true
    last.hidden = false
    expect(map.uiRows.map((row) => row?.getColumn('Nome'))).toEqual(['a', null])
  })

  test('a page can be loaded alone by whoever knows where the one before it ended', async () => {
    const { insert, shops } = store
    for (let i = 0; i < 25; i++) await insert({ Nome: some('a', 'b'), Aperto: '2024-03-01T10:00:00.123456Z' })
    const paging = { orderBy: 'Aperto, Nome', dataPagingMode: keyset, dataPageSize: 10 }
    const map = await shops(paging).load()
    // The keys go through JSON, as if they had been kept as text. They must survive that with
    // their microseconds: all rows share one time, and a shortened one would let rows of the first
    // page come again.
    const lastRow = JSON.parse(JSON.stringify(map.pages.get(0)?.lastKeys)) as Record<string, unknown>
    await map.loadNextPage()
    const alone = await shops(paging).load({ page: 1, lastRow })
    // The ten places of the first page exist but stay empty, so the length is 20 with only ten
    // rows, and no row is the current one.
    expect([alone.rows[9], alone.length, alone.position]).toEqual([undefined, 20, null])
    expect(codes(alone)).toEqual(codes(map).slice(10))
  })

  test('rows that others push behind the counted end come too', async () => {
    const { insert, shops } = store
    for (const Nome of ['a', 'c', 'e', 'g']) await insert({ Nome })
    const map = shops({ orderBy: 'Nome', dataPagingMode: keyset, dataPageSize: 2, dataPagingPreCount: true })
    await map.load()
    // Four rows were counted, and the new one pushes "g" to a fifth place. The count must not end
    // the loading.
    await insert({ Nome: 'd' })
    while ((await map.loadNextPage()) > 0);
    expect([...map].map((row) => row.getColumn('Nome'))).toEqual(['a', 'c', 'd', 'e', 'g'])
  })

  test('a counted result fills its places in any order', async () => {
    const { insert, shops } = store
    for (let i = 0; i < 25; i++) await insert({ Nome: `m${i}` })
    const map = shops({
      orderBy: 'Codice',
      dataPagingMode: offset,
      dataPageSize: 10,
      dataPagingPreCount: true,
    })
    await map.load()
    expect([map.length, map.count, [...map].length]).toEqual([25, 25, 10])
    map.add({ Nome: 'mine' }, { position: 0 })
    // The unsaved row gives the first page 11 places, so page 2 begins at index 21. Index 22 is
    // its second row, which is record 21 of the database.
    expect((await map.getRow(22))?.getColumn('Nome')).toBe('m21')
    // Ten rows of the first page, the added one, and the five that page 2 has.
    expect([...map].length).toBe(16)
    // Three requests for one page at the same time must share its running load, or its rows would
    // come more than once.
    await Promise.all([map.loadPage(1), map.loadPage(1), map.load({ page: 1 })])
    expect(map.uiRows.map((row) => row?.getColumn('Nome'))).toEqual([
      'mine',
      ...Array.from({ length: 25 }, (_, i) => `m${i}`),
    ])
  })
})

/**
 * Walking through a map skips places whose rows aren't loaded, so this gives only the codes of
 * rows that are there.
 */
function codes(map: Iterable<{ getColumn(name: string): unknown }>): unknown[] {
  return Array.from(map, (row) => row.getColumn('Codice'))
}
