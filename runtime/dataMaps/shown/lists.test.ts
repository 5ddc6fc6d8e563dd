// Lists and forms on a screen, as the renderer gets them.

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { asRecord } from '../../../common/values'
import type { ClientCommand, ClientEvent } from '../../../common/protocol'
import { defineShops, openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'
import type { SentElement } from '../../view/description'
import { handleEvents } from '../../session/eventHandling'
import { createView } from '../../view/createView'
import { box, input, screenOf } from '../../view/design'
import { interactable } from '../../view/sets/gestures'
import { listSorter } from '../../view/sets/lists'
import { list, select } from '../../view/widgets/ionic/designs'
import { clientRef, field, op, value } from '../../database/query'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import { DataMap } from '../dataMap'
import type { DataMapDefinition } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { DataGroup } from '../groups/dataGroup'

/**
 * A screen with the different ways to show the same records: a list with linked fields, single
 * fields for the current row, and a select that gets a table. `note` has no column, so its value
 * lives in the element alone. `last` is no row, and has to stay behind all of them.
 */
class Shops extends screenOf('Shops', {
  page: box({
    children: {
      list: box({
        children: {
          row: box({
            children: {
              title: box(),
              vote: input({ type: 'number' }),
              open: input({ type: 'date' }),
              note: input({ value: '-' }),
            },
          }),
          last: box(),
        },
      }),
      current: input(),
      day: input(),
      select: input({ type: 'select' }),
      choice: select(),
      radios: list({ radioGroup: true }),
    },
  }),
}) {
  /**
   * `onBuild` runs while the view is being made, so a test can't hand it arguments. `open` puts
   * the options here first.
   */
  static options: DataMapDefinition = {}
  shops!: DataMap
  values: unknown[] = []

  override onBuild(): void {
    const { list, current, day, choice, radios, select: table } = this.page
    this.shops = defineShops(this.addPart(new DataMap(this, { name: 'shops', ...Shops.options })))
    this.shops.onBind = () => {
      this.shops.template = list.row
      this.shops.linkElementToColumn('Nome', list.row.title)
      this.shops.linkElementToColumn('Voto', list.row.vote)
      this.shops.linkElementToColumn('Voto', list.row.title, 'style.opacity')
      this.shops.linkElementToColumn('Giorno', list.row.open)
      this.shops.linkElementToColumn('Voto', current)
      this.shops.linkElementToColumn('Giorno', day)
      this.shops.linkElementToColumn('Nome', choice)
      this.shops.linkElementToColumn('Nome', radios)
      // The select gets one array per row. For these three names the tests below expect two
      // entries, such as `['', 3]`: the empty text and the value of `Voto`. `Nope` yields none.
      this.shops.attachElement(table, 'data', ['', 'Voto', 'Nope'])
    }
    // Notes each change as column, former and new value, for instance `['Voto', 3, 7.5]`.
    this.shops.onValueChange = (_row, ...change) => this.values.push(change)
  }
}

let store: ShopStore
beforeAll(async () => {
  store = await openShops()
})
afterAll(() => store.close())
// The tests share one store and its session, so each starts with an empty table. Elements of the
// session do remain, which is why some tests compare `eleMap.size` with what it was before.
beforeEach(async () => {
  await store.sql('delete from "Negozio"')
})

/**
 * Returns the names in their sorted order, though the records are stored in a random one. So a
 * list that shows them in order must have sorted them. Three digits make the order of the texts
 * that of the numbers: `shop 002` comes before `shop 010`.
 */
async function insertShops(count: number): Promise<string[]> {
  const names = Array.from({ length: count }, (_, i) => `shop ${String(i).padStart(3, '0')}`)
  const mixed = names.toSorted(() => Math.random() - 0.5)
  await store.insert(...mixed.map((Nome) => ({ Nome, Voto: 3, Giorno: '2024-02-29' })))
  return names
}

/**
 * The list is ordered by `Nome` unless the options say otherwise. The commands of the opening are
 * awaited here, so that a test starts from a screen that the renderer has already got.
 */
async function open(options: DataMapDefinition = {}): Promise<Shops> {
  Shops.options = { orderBy: 'Nome', ...options }
  const view = createView(Shops, store.session)
  view.show()
  await store.sent()
  return view
}

/** All commands until nothing more waits to be shown. */
async function settled(view: Shops): Promise<ClientCommand[]> {
  // Both have to be over: the records may be there while their elements are still to be made or
  // moved.
  await until(() => !view.shops.loadingData && view.shops.rowUpdates.isEmpty)
  return store.sent()
}

/** Waits for the condition. If it never comes true the test ends by its time limit. */
async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await new Promise((resolve) => setTimeout(resolve, 1))
}

/** Asks for more rows as long as there are any. Each time some must come. */
async function scrollToEnd(view: Shops): Promise<void> {
  await settled(view)
  const { list } = view.page
  while (list.get('moreRows')) {
    // The page can only watch an element that is there.
    expect(store.session.eleMap.has(list.get('moreRows') as string)).toBe(true)
    const { length } = titles(view)
    await list.fire('onNextPage', { pos: 100 })
    await settled(view)
    // Without this check a list that asks for more but gets nothing would keep the loop running
    // without end.
    expect(titles(view).length).toBeGreaterThan(length)
  }
}

/** The texts of the list as the commands have left it in the renderer. */
function titles(view: Shops): unknown[] {
  // `last` is among the elements too, but has no title. A list without elements gives an empty
  // array.
  const rows = view.page.list.elements?.filter((node) => node !== view.page.list.last) ?? []
  return rows.map((node) => (node as typeof view.page.list.row).title.innerText)
}

/**
 * Reads the text of the first child, the title, from each insert command. An element that only
 * moves is sent with its id alone, and gives undefined.
 */
function insertedTitles(commands: ClientCommand[]): unknown[] {
  return commands
    .filter(({ id }) => id === 'insertBefore')
    .map(({ cnt }) => (cnt as { child: SentElement }).child.children?.[0]?.['t' as never])
}

test('a list that comes after onBuild shows nothing, and a warning says so', async () => {
  const view = await open()
  const warn = vi.spyOn(store.session.dttobj, 'addWarning')
  // This map has rows but no element linked to it. Nobody expects to see it, so it must not cause
  // a warning.
  const onlyRows = defineShops(view.addPart(new DataMap(view, { name: 'rows' })))
  onlyRows.add({ Nome: 'a' })
  await store.sent()
  expect(warn).not.toHaveBeenCalled()
  const late = view.addPart(new DataMap(view, { name: 'late' }))
  // The map is linked to a template like one from `onBuild`, but too late for that. This is what
  // the warning is about.
  late.onBind = () => (late.template = view.page.list.row)
  await store.sent()
  expect(warn.mock.calls).toEqual([
    ['Shops', 'late of Shops shows nothing, and takes nothing: it was made after onBuild'],
  ])
  warn.mockRestore()
})

test('a list that only seems to be loaded page by page has a warning', () => {
  const warn = vi.spyOn(store.session.dttobj, 'addWarning')
  const define = (paging: object) =>
    new DataMap(store.session, { name: 'shops', dataPageSize: 20, ...paging })
  define({})
  define({ dataPagingMode: 2 })
  // Two maps were made, and one warning came: the second one has a paging mode, so its page size
  // has a meaning.
  expect(warn.mock.calls.map(([, text]) => text)).toEqual([
    'shops loads all rows at once: its dataPageSize needs a dataPagingMode',
  ])
  warn.mockRestore()
})

test.each([
  ['all at once', {}],
  ['page by page', { dataPagingMode: 2, dataPageSize: 20 }],
  ['page by page, of another size', { dataPagingMode: 2, dataPageSize: 30 }],
] as const)('a list grows as the user scrolls: loaded %s', async (_name, paging) => {
  const names = await insertShops(45)
  const view = await open({ pageSize: 20, ...paging })
  await view.shops.load()
  const first = await settled(view)
  // Of 45 rows the first 20 are sent, already in their order, whether the data came at once or in
  // pages of 20 or 30.
  expect(insertedTitles(first)).toEqual(names.slice(0, 20))
  const { list } = view.page
  // The second step brings 20 rows and the third the remaining 5. Then nothing more is to come.
  for (const expected of [40, 45]) {
    const rows = titles(view).length
    const guard = list.elements?.[rows - 1]?.id
    // `moreRows` names the last row that is shown. The page watches it, and asks for the next rows
    // when it comes into sight.
    expect(list.get('moreRows')).toBe(guard)
    await list.fire('onNextPage', { pos: 100 })
    const sent = await settled(view)
    // Just the new rows are inserted. Those that were there aren't sent again.
    expect(insertedTitles(sent)).toEqual(names.slice(rows, expected))
  }
  expect(list.get('moreRows')).toBeNull()
  expect(titles(view)).toEqual(names)
  expect(list.elements?.at(-1)).toBe(list.last)
  await view.close()
})

// Pages of 2 records are smaller than the 7 rows that the list adds at a time, so one step may
// need several loads. With pages of 10 and the opposite order, the loaded records are the wrong
// ones to begin with.
test.each([
  [{ dataPageSize: 2, dataPagingPreCount: true }, 'Nome'],
  [{ dataPageSize: 2 }, 'Nome'],
  [{ dataPageSize: 10 }, 'Nome desc'],
])('a list grows to its end with pages of data like %j, also when sorted by %s', async (paging, order) => {
  const names = await insertShops(30)
  const view = await open({ pageSize: 7, dataPagingMode: 1, ...paging })
  await view.shops.load()
  view.shops.orderBy = order
  // This may load pages behind others that are still missing.
  view.shops.position = 12
  await scrollToEnd(view)
  expect(titles(view)).toEqual(order === 'Nome' ? names : names.toReversed())
  await view.close()
})

test('a list grows to its end when the app wants pages again', async () => {
  const names = await insertShops(12)
  const view = await open({ pageSize: 3, dataPagingMode: 1, dataPageSize: 4 })
  await view.shops.load()
  // A size of 0 shows all rows without pages. Going back to 3 must let the list ask for more
  // again, although it had stopped doing so.
  for (const size of [0, 3]) {
    view.shops.pageSize = size
    await settled(view)
  }
  await scrollToEnd(view)
  expect(titles(view)).toEqual(names)
  await view.close()
})

test('a list that its app hides just when it asks for more rows has them once it is back', async () => {
  const names = await insertShops(9)
  const view = await open({ pageSize: 3 })
  await view.shops.load()
  await settled(view)
  const { list: rows } = view.page
  rows.visible = false
  // The event is handled between hiding and showing, all in one turn. The list must not forget the
  // request: 3 rows were there, and 3 more are expected.
  handleEvents(store.session, { sid: '', content: [{ obj: rows.id, id: 'onNextPage', content: { pos: 0 } }] })
  rows.visible = true
  await settled(view)
  expect(titles(view)).toEqual(names.slice(0, 6))
  await view.close()
})

test('a list goes on when the user has deleted all rows that were there', async () => {
  const names = await insertShops(12)
  const view = await open({ pageSize: 3, dataPagingMode: 1, dataPageSize: 4 })
  const { shops } = view
  await shops.load()
  await settled(view)
  // The loop goes over a copy, since deleting changes the map that it would otherwise walk
  // through.
  for (const row of Array.from(shops)) shops.delete(row)
  expect(await shops.save()).toBe(true)
  await scrollToEnd(view)
  // The four records of the first page have gone from the database too, so the list consists of
  // the other eight.
  expect(titles(view)).toEqual(names.slice(4))
  await view.close()
})

test('a list goes on when further pages only bring rows that it has already', async () => {
  const names = await insertShops(20)
  const view = await open({ pageSize: 3, dataPagingMode: 1, dataPageSize: 4 })
  const { shops } = view
  await shops.load()
  // The first record is renamed 15 times, from `shop 000b` to `shop 014b`, and then gets its own
  // name back. So the table ends as it began, and each name has to appear once.
  for (const Nome of [...names.slice(0, 15).map((name) => `${name}b`), names[0]]) {
    shops.rows[0]!.setValue('Nome', Nome)
    expect(await shops.save()).toBe(true)
  }
  await scrollToEnd(view)
  expect(titles(view)).toEqual(names)
  await view.close()
})

test.each([1, 2] as const)('further pages of a search bring only what was found: mode %i', async (mode) => {
  const names = await insertShops(30)
  const view = await open({ pageSize: 3, dataPagingMode: mode, dataPageSize: 4 })
  // The app narrows it further.
  view.shops.onSearch = () => {
    view.shops.query!.where = [op('<>', field('Nome'), value(names[15]))]
  }
  // The text finds `shop 010` to `shop 019`, and the hook takes out `shop 015`. Nine rows have to
  // come, in pages of four, and both conditions must hold for each page.
  await view.shops.search('shop 01')
  await scrollToEnd(view)
  expect(titles(view)).toEqual([...names.slice(10, 15), ...names.slice(16, 20)])
  // A load without a search text drops both the text and the condition of the hook, and all 30
  // shops come back.
  await view.shops.load({ reload: true })
  await scrollToEnd(view)
  expect(titles(view)).toEqual(names)
  await view.close()
})

test('new records take the place of the former ones while the app still works on them', async () => {
  await insertShops(3)
  const view = await open()
  const { shops } = view
  await shops.load()
  await settled(view)
  await store.sql('delete from "Negozio"')
  await store.insert({ Nome: 'other' })
  let end = (): void => {}
  // The load can't finish until the test calls `end`. That gives it time to look at the list while
  // `afterLoad` still runs.
  shops.afterLoad = () => new Promise<void>((resolve) => (end = resolve))
  const reload = shops.reload()
  await until(() => titles(view).includes('other'))
  expect(titles(view)).toEqual(['other'])
  end()
  await reload
  await view.close()
})

test.each([
  { pageSize: 3 },
  { pageSize: 3, dataPagingMode: 1, dataPageSize: 4, maxRows: 19 },
  { pageSize: 3, dataPagingMode: 1, dataPageSize: 4, dataPagingPreCount: true },
  { pageSize: 3, dataPagingMode: 2, dataPageSize: 4, dataPagingPreCount: true },
  { pageSize: 3, groupBy: 'Giorno' },
] as const)(
  'whoever has scrolled keeps his place when the list is loaded again, and his rows when that fails: %o',
  async (options) => {
    const names = await insertShops(30)
    const view = await open(options)
    const { shops, page } = view
    await shops.load()
    // The list starts with 3 rows and grows to 9. The request during the failing load below adds 3
    // more, which makes the 12 of `shown`.
    for (let i = 0; i < 2; i++) {
      await settled(view)
      await page.list.fire('onNextPage', { pos: 100 })
    }
    await settled(view)
    // Just the next query fails. The reload asks for another order, so the list must also find its
    // way back to the former one.
    const lost = vi.spyOn(shops, 'execQuery').mockRejectedValueOnce(new Error('no network'))
    const { vote } = page.list.elements![1] as typeof page.list.row
    const reload = shops.reload({ orderBy: 'Nome, Codice' })
    // Typed while the load is under way. The load fails, but the 7 has to be in the second row
    // afterwards.
    vote.chgProp({ name: 'value', value: '7', dataTurn: 0 })
    const scroll = page.list.fire('onNextPage', { pos: 100 })
    await expect(reload).rejects.toThrow('no network')
    await scroll
    await settled(view)
    const shown = names.slice(0, 12)
    expect([titles(view), shops.uiRows[1]?.getColumn('Voto')]).toEqual([shown, 7])
    const elements = new Set(page.list.elements)
    await shops.save()
    await shops.reload()
    await settled(view)
    // This load succeeds. The same elements are used again, so whoever looks at the list sees
    // nothing flicker or jump.
    expect([titles(view), new Set(page.list.elements)]).toEqual([shown, elements])
    // The last row may not be loaded yet when the data come in pages, so it has to be awaited.
    const last = await shops.getRow(shops.length - 1)
    expect(last?.getColumn('Nome')).toBe(names[shops.length - 1])
    await scrollToEnd(view)
    for (let i = 0; i < 2; i++) await shops.reload()
    await settled(view)
    // One of the cases stops at 19 rows by its `maxRows`. Without it, all 30 are shown.
    expect(titles(view)).toEqual(names.slice(0, shops.maxRows || 30))
    lost.mockRejectedValueOnce(new Error('no network'))
    const [first] = shops.uiRows
    const lostReload = shops.reload()
    // A row that is deleted during a load that fails must not come back with the rows that are
    // kept.
    shops.delete(first)
    await expect(lostReload).rejects.toThrow('no network')
    await settled(view)
    expect(titles(view)).toEqual(names.slice(1, shops.maxRows || 30))
    // A lost connection says nothing about the rows, and they stay. A refusal means that the user
    // may not see them, so the list is emptied.
    lost.mockRejectedValueOnce(new StatusError('no right to load', FORBIDDEN))
    await expect(shops.reload()).rejects.toThrow('no right')
    await settled(view)
    expect([titles(view), shops.count]).toEqual([[], 0])
    // The rows of another question would be wrong ones.
    await shops.reload()
    shops.addFilter('Nome', names[5])
    lost.mockRejectedValueOnce(new Error('no network'))
    await expect(shops.reload()).rejects.toThrow('no network')
    expect(shops.count).toBe(0)
    await view.close()
  },
)

test('a new row that isn’t stored yet keeps no other from coming, wherever the user scrolls', async () => {
  const names = await insertShops(60)
  const paging = { dataPagingMode: 2, dataPageSize: 5, dataPagingPreCount: true, maxRows: 58 } as const
  const view = await open({ useWindow: true, ...paging })
  const { shops, page } = view
  await shops.load()
  await settled(view)
  // The new row moves all stored ones by one position, so places in the list and in the database
  // no longer agree. 58 stored rows and this one make 59.
  shops.insert({ Nome: 'new' }, { position: 0 })
  // From the end towards the start, so the pages are asked for in another order than their own.
  // The first range reaches beyond the last row.
  for (const start of [45, 25, 5]) {
    await page.list.fire('onMissingRecord', { start, end: start + 16 })
    await until(() => shops.uiRows.slice(start, start + 16).every((row) => row))
  }
  await until(() => shops.uiRows.every((row) => row))
  expect(shops.uiRows.map((row) => row?.getColumn('Nome'))).toEqual(['new', ...names.slice(0, 58)])
  await view.close()
})

test('rows that didn’t come when the user scrolled to them come by themselves', async () => {
  const names = await insertShops(60)
  const grown = await open({ pageSize: 20 })
  await grown.shops.load()
  await settled(grown)
  let failures = 1
  // Fails the first time, and lets later calls pass.
  grown.shops.onNextPage = () => {
    if (failures-- > 0) throw new Error('no network')
  }
  const { list } = grown.page
  await expect(list.fire('onNextPage', { pos: 100 })).rejects.toThrow('no network')
  // Finds a command that sets `moreRows` of this list anew, whatever its value is.
  const asksAgain = ({ obj, cnt }: ClientCommand): boolean => obj === list.id && 'moreRows' in asRecord(cnt)
  // The page asks once, until it is told to look again.
  await expect.poll(async () => (await store.sent()).some(asksAgain)).toBe(true)
  await list.fire('onNextPage', { pos: 100 })
  await settled(grown)
  expect(titles(grown)).toEqual(names.slice(0, 40))
  await grown.close()

  const view = await open({ useWindow: true, dataPagingMode: 2, dataPageSize: 5 })
  const { shops } = view
  await shops.load()
  await settled(view)
  // Each call of `loadPage` fails until the mock is taken away. After that the test scrolls no
  // more, so the list itself has to try again.
  const lost = vi.spyOn(shops, 'loadPage').mockRejectedValue(new Error('no network'))
  await view.page.list.fire('onMissingRecord', { start: 40, end: 50 })
  await until(() => lost.mock.calls.length > 0)
  await settled(view)
  lost.mockRestore()
  // `every` is true for an empty array, so the length has to be checked as well.
  await until(
    () => shops.uiRows.slice(40, 50).length === 10 && shops.uiRows.slice(40, 50).every((row) => row),
  )
  await view.close()
})

test('a long list that is sorted gets all its rows in their new order, also after a lost connection', async () => {
  const names = await insertShops(60)
  const view = await open({ useWindow: true, dataPagingMode: 1, dataPageSize: 5 })
  const { shops } = view
  await shops.load()
  await settled(view)
  // A changed row keeps the window from loading in the new order, because the load would drop the
  // change. The sort below has to wait for the save.
  shops.row!.setValue('Voto', 1)
  shops.orderBy = 'Nome desc'
  await settled(view)
  // What isn't stored yet must not be lost.
  expect(shops.isModified()).toBe(true)
  await shops.save()
  const lost = vi.spyOn(shops, 'execQuery').mockRejectedValueOnce(new Error('no network'))
  await view.page.list.fire('onMissingRecord', { start: 0, end: 10 })
  const first = names.toReversed().slice(0, 10)
  await until(() => first.every((name, i) => shops.uiRows[i]?.getColumn('Nome') === name))
  // One call is the query that failed, and at least one more has brought the rows. The test itself
  // asked for them a single time.
  expect(lost.mock.calls.length).toBeGreaterThan(1)
  lost.mockRestore()
  await view.close()
})

test('a list that the app has filled itself ends with its last row', async () => {
  const view = await open({ pageSize: 2 })
  for (const Nome of ['a', 'b', 'c']) view.shops.add({ Nome })
  await settled(view)
  const { list } = view.page
  await list.fire('onNextPage', { pos: 100 })
  await settled(view)
  // Nothing is loaded from a database here. Of three rows two were shown, and after the third
  // there is no row left to ask for.
  expect([titles(view), list.get('moreRows')]).toEqual([['a', 'b', 'c'], null])
  await view.close()
})

test('a list shows the rows that onBuild has inserted', async () => {
  class Filled extends Shops {
    override onBuild(): void {
      super.onBuild()
      // Added in the wrong order and sorted before the screen has any elements, so the first
      // display must already be right.
      for (const Nome of ['c', 'b', 'a']) this.shops.add({ Nome })
      this.shops.sort(true)
    }
  }
  // In the second case all rows have the same empty `Voto` and form one group. No header template
  // is set, so the group adds no element.
  for (const [options, shown] of [
    [{}, ['a', 'b', 'c']],
    [{ pageSize: 2, groupBy: 'Voto' }, ['a', 'b']],
  ] as const) {
    Shops.options = { orderBy: 'Nome', ...options }
    const view = createView(Filled, store.session)
    view.show()
    await settled(view)
    expect(titles(view)).toEqual(shown)
    await view.close()
  }
})

test('a long list shows all its rows once the app wants no pages', async () => {
  const view = await open({ pageSize: 2 })
  const { shops, page } = view
  for (const Nome of ['a', 'b', 'c', 'd']) shops.add({ Nome })
  await settled(view)
  // Neither a load nor a scroll follows. The new size alone has to bring the two rows that were
  // held back.
  shops.pageSize = 0
  await settled(view)
  expect([titles(view), page.list.get('moreRows')]).toEqual([['a', 'b', 'c', 'd'], null])
  await view.close()
})

test('a list shows its leading rows without a gap, and a form the current one, wherever it is', async () => {
  const names = await insertShops(9)
  // The others have a 3, so an 8 in the form shows that this record is the current one.
  await store.sql(`update "Negozio" set "Voto" = 8 where "Nome" = '${names[7]}'`)
  const view = await open({ pageSize: 3 })
  const { shops, page } = view
  await shops.load()
  shops.find("Nome like '%8'", 'visible')
  await settled(view)
  // Just `shop 008` ends with an 8. The first rows in the data are hidden, so the list has to look
  // beyond them to fill its page.
  expect(titles(view)).toEqual(names.slice(8))
  shops.find('', { hidden: false })
  await settled(view)
  expect(titles(view)).toEqual(names.slice(0, 3))
  // In the opposite order `first` comes behind all shops, and so not among the three rows that are
  // shown.
  shops.add({ Nome: 'first' }, { index: 0 })
  shops.orderBy = 'Nome desc'
  await settled(view)
  expect(titles(view)).toEqual([names[8], names[7], names[6]])
  shops.orderBy = 'Nome'
  const reload = shops.reload()
  // Both are put at index 0, one after the other, so `first` ends up before `second`. They are
  // added during the load and have to survive it, while the `first` from above was there before
  // and goes.
  for (const Nome of ['second', 'first']) shops.add({ Nome }, { index: 0 })
  shops.position = 0
  await reload
  await settled(view)
  expect(titles(view)).toEqual(['first', 'second', names[0]])
  await shops.reload()
  shops.position = 7
  await settled(view)
  await shops.reload({ maxRows: 9 })
  await settled(view)
  // The list starts with its first three rows again, while the form still shows the record at
  // position 7, which has no row on the screen.
  expect([titles(view), page.current.value]).toEqual([names.slice(0, 3), 8])
  shops.position = 8
  await shops.reload({ orderBy: 'Nome desc' })
  await settled(view)
  // The current row is the last one, and the list grows towards it.
  shops.remove(shops.uiRows[0])
  await settled(view)
  // Of nine rows one is removed, and the other eight are all shown in spite of the page size of 3.
  expect(titles(view)).toEqual(names.slice(0, 8).toReversed())
  await view.close()
})

test('a counted list asks for more when most of its rows are hidden', async () => {
  await insertShops(10)
  const paging = { dataPagingMode: 1, dataPageSize: 5, dataPagingPreCount: true } as const
  const view = await open({ pageSize: 4, ...paging })
  const { shops, page } = view
  await shops.load()
  await settled(view)
  shops.find('Nome=shop 001', 'visible')
  await settled(view)
  // Five of the ten rows are loaded, and four of these are hidden. The single visible one has to
  // be the one that the page watches, or the list would never grow.
  expect(page.list.get('moreRows')).toBe(shops.row?.element?.id)
  // Rows that aren't loaded have no place in an element that shows a table.
  shops.add({ Voto: 1 }).setValue('Voto', 2)
  const tables = (await settled(view)).filter(({ obj }) => obj === page.select.id)
  expect(tables.map(({ cnt }) => cnt)).toEqual([
    { data: { data: ['', 1] } },
    { data: { pos: 1, data: ['', 2] } },
  ])
  await view.close()
})

test('whoever types a number with decimals keeps his text at each letter', async () => {
  await insertShops(1)
  const view = await open()
  await view.shops.load()
  view.app.locale.setLanguage('it')
  await settled(view)
  const { current } = view.page
  // The first two texts both mean 12. If the field were set to that number, the comma would vanish
  // under the fingers of the user, and 12,05 could never be typed.
  for (const [edit, text, vote] of [
    [1, '12,', 12],
    [2, '12,0', 12],
    [3, '12,05', 12.05],
  ] as const) {
    current.chgProp({ name: 'value', value: text, clid: 'me', edit })
    const sent = await settled(view)
    expect(view.shops.row?.getColumn('Voto')).toBe(vote)
    // The page leaves out what has its own name.
    for (const { obj, cnt } of sent)
      if (obj === current.id) expect(asRecord(cnt)['clid']).toEqual({ value: 'me' })
  }
  await view.close()
})

test('whoever types a day letter by letter finds no other one in its place', async () => {
  await insertShops(1)
  const view = await open()
  await view.shops.load()
  view.app.locale.setLanguage('it')
  await settled(view)
  const { day } = view.page
  // The index serves as the number of the edit, from 0 to 2. The answer has to repeat it, so that
  // the page knows which text is meant.
  for (const [edit, value] of ['24', '24/1', '24/12'].entries()) {
    day.chgProp({ name: 'value', value, clid: 'me', edit })
    const [answer] = (await settled(view)).filter(({ obj }) => obj === day.id).slice(-1)
    expect(answer?.cnt).toMatchObject({ replaced: { value: { edit, isUnfinished: true } } })
  }
  await view.close()
})

// In Italian a point separates thousands and a comma decimals. `45.120` is 45120 in a column with
// two decimals, but 45.12 where three are allowed. `12.5` can't be thousands, so it is read as a
// decimal, and a column of whole numbers cuts it to 12.
test.each([
  [{ datatype: 'i' }, { '45.120': 45_120, '-1.234,5': -1234, '12.5': 12 }],
  [
    { datatype: 'd', scale: 2 },
    { '45.120': 45_120, '1.234,5': 1234.5, '12.5': 12.5 },
  ],
  [
    { datatype: 'd', scale: 3 },
    { '45.120': 45.12, '1.234,5': 1234.5 },
  ],
  [{ datatype: 'ti' }, { '2026-12-28T11:15:00-05:00': new Date('1970-01-01T10:15:00Z') }],
] as const)('what people enter into a column of %j is what they read', async (type, typed) => {
  const view = await open()
  // Of the text with a time zone only the clock time counts: 11:15 in Rome, put on the first day
  // of 1970, is 10:15 in UTC.
  view.app.locale.setLanguage('it')
  view.app.locale.timeZone = 'Europe/Rome'
  const { schema } = new DataMap(view, { schema: { p: [{ name: 'pieces', ...type }] } })
  const link = { element: view.page.current }
  const read = (text: string): unknown => schema?.columns.get('pieces')?.stringToValue(text, view.app, link)
  // The keys come in the order in which they are written, as none of them is a whole number, and
  // so they line up with the values.
  expect(Object.keys(typed).map(read)).toEqual(Object.values(typed))
  await view.close()
})

test('whoever leaves a field with a text that is no number finds the former one again', async () => {
  await insertShops(1)
  const view = await open()
  await view.shops.load()
  await settled(view)
  const { current } = view.page
  const leave = (value: string, edit: number) => {
    current.chgProp({ name: 'value', value, clid: 'me', edit })
    return settled(view)
  }
  const [answer] = (await leave('n. d.', 1)).slice(-1)
  // The value of the row hasn't changed, yet it has to be sent, or the wrong text would stay in
  // the field.
  expect(answer).toMatchObject({ obj: current.id, cnt: { value: 3 } })
  expect(view.shops.row?.isModified()).toBe(false)
  // An empty field is a value of its own and clears the column, unlike a text that can't be read.
  await leave('', 2)
  expect(view.shops.row?.getColumn('Voto')).toBe(null)
  await view.close()
})

test('a value that is edited in one place follows in all others and into the database', async () => {
  await insertShops(3)
  const view = await open()
  await view.shops.load()
  await settled(view)
  const { list, current } = view.page
  const copy = list.elements?.[0] as typeof list.row
  expect([copy.vote.value, copy.open.value, current.value]).toEqual([3, '2024-02-29', 3])
  view.app.locale.setLanguage('it')
  copy.vote.chgProp({ name: 'value', value: '7,5', clid: 'me' })
  // A text that is only shown can't change the row.
  copy.title.chgProp({ name: 'innerText', value: 'free', clid: 'me' })
  // One change and not two: the text of the title was refused, and the 7.5 was reported once
  // although several elements show it.
  expect(view.values).toEqual([['Voto', 3, 7.5]])
  const sent = await settled(view)
  // The form shows the same record as the first row, and so it follows. `dataTurn` is still 0
  // because it has shown no other record yet.
  expect(sent).toContainEqual({ obj: current.id, id: 'updateElement', cnt: { value: 7.5, dataTurn: 0 } })
  expect(sent).toContainEqual({
    obj: copy.title.id,
    id: 'updateElement',
    cnt: { style: { opacity: 7.5 } },
  })
  expect(sent).toContainEqual({
    obj: view.page.select.id,
    id: 'updateElement',
    cnt: { data: { pos: 0, data: ['', 7.5] } },
  })
  view.shops.position = 1
  await settled(view)
  expect(current.value).toBe(3)
  // Some widgets tell what the app has set. By then, the form may show another row.
  current.chgProp({ name: 'value', value: 7.5, isEcho: true })
  expect(view.shops.row?.getColumn('Voto')).toBe(3)
  current.value = 4
  // This echo matches what the app has just set, so the row has and keeps the 4.
  current.chgProp({ name: 'value', value: 4, isEcho: true })
  expect(view.shops.row?.getColumn('Voto')).toBe(4)
  current.chgProp({ name: 'value', value: '' })
  // The row has gone. The form now shows the one that has taken its place.
  view.shops.position = 0
  const [first] = view.shops.rows
  // Removing takes the row out of the map without deleting its record. That is why it can be added
  // again below, and why the table still has three records after the save.
  view.shops.remove(first)
  await settled(view)
  expect([current.value, view.shops.row]).toEqual([null, view.shops.rows[0]])
  view.shops.add(first!, { index: 0 })
  await settled(view)
  expect([current.value, view.shops.row]).toEqual([7.5, first])
  expect(await view.shops.save()).toBe(true)
  const rows = await store.sql('select "Voto" from "Negozio" order by "Nome"')
  // By name: the 7.5 that was typed, the emptied value of the second row, and the third as it was.
  expect(rows.map((row) => row['Voto'])).toEqual([7.5, null, 3])
  await view.close()
})

test.each([
  [
    'sorted twice',
    async (shops: DataMap) => {
      // Three orders within one turn. The assignments run the setter each time, and just the last
      // order counts in the end.
      for (const orderBy of ['Nome desc', 'Codice desc', 'Nome desc']) Object.assign(shops, { orderBy })
    },
  ],
  ['loaded again', (shops: DataMap) => shops.reload({ orderBy: 'Nome desc' })],
  ['at another row', async (shops: DataMap) => shops.setPosition(1)],
])('what is typed into a row stays in it when the list is %s meanwhile', async (when, change) => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  await shops.load()
  await settled(view)
  const isForm = when === 'at another row'
  const field = isForm ? page.current : (page.list.elements![0] as typeof page.list.row).vote
  await change(shops)
  const sent = await settled(view)
  // The renderer learns of another record although the value is the same, and then tells what has been typed before.
  const passed = { obj: field.id, id: 'updateElement', cnt: { value: 3, dataTurn: 1 } }
  if (isForm) expect(sent).toContainEqual(passed)
  field.chgProp({ name: 'value', value: '7', dataTurn: 0 })
  const votes = () => shops.uiRows.map((row) => row?.getColumn('Voto'))
  // The 7 goes to `shop 000` in each case. In the form that is still the first row; in the sorted
  // lists it is now the last one.
  expect(votes()).toEqual(isForm ? [7, 3, 3] : [3, 3, 7])
  field.chgProp({ name: 'value', value: '5', dataTurn: 1 })
  // With turn 1 the form means the second record. In the lists the element still belongs to `shop
  // 000`, so the 5 replaces the 7.
  expect(votes()).toEqual(isForm ? [7, 5, 3] : [3, 3, 5])
  // Over a slow line it comes later still.
  Object.assign(shops, { orderBy: 'Codice', position: 2 })
  await settled(view)
  // The number of the turn is old by now, and still has to lead to the record that it stood for.
  // The 7 is replaced there, so it must be found nowhere.
  field.chgProp({ name: 'value', value: '8', dataTurn: 0 })
  expect(shops.uiRows.map((row) => row?.getColumn('Voto'))).toContain(8)
  expect(shops.uiRows.map((row) => row?.getColumn('Voto'))).not.toContain(7)
  await view.close()
})

test.each([
  [
    'hidden for a while',
    async (view: Shops) => {
      view.shops.uiRows[0]!.hidden = true
      await settled(view)
      // A hidden row is missing in `uiRows`, so it has to be looked up in `rows`.
      view.shops.rows[0]!.hidden = false
    },
  ],
  [
    'sorted while the app still composes it',
    async ({ shops }: Shops) => Object.assign(shops, { orderBy: 'Nome desc' }),
  ],
])('what is entered in a row stays in it when that is %s', async (_, change) => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  // A promise that never settles, so the rows remain in the middle of their composition for the
  // whole test.
  shops.onRowComposition = () => new Promise(() => undefined)
  await shops.load()
  await settled(view)
  const { vote, note } = page.list.elements![0] as typeof page.list.row
  note.chgProp({ name: 'value', value: 'a', clid: 'me', dataTurn: 0 })
  await change(view)
  await settled(view)
  receive({ obj: vote.id, id: 'chgProp', content: { name: 'value', value: '7' } })
  await settled(view)
  // The row may have another element or another place by now, so it is found by its text. `last`
  // has no title.
  const shown = (page.list.elements as (typeof page.list.row)[]).find(
    ({ title }) => title?.innerText === 'shop 000',
  )
  expect([shown?.vote.value, shown?.note.value]).toEqual([7, 'a'])
  await view.close()
})

test('what is entered in rows waits for them while a search finds others', async () => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  await shops.load()
  await settled(view)
  // Elements without a note, such as `last`, are left out.
  const notes = (): unknown[] =>
    (page.list.elements as (typeof page.list.row)[]).flatMap(({ note }) => (note ? [note.value] : []))
  const { note } = page.list.elements![1] as typeof page.list.row
  note.chgProp({ name: 'value', value: 'a', clid: 'me' })
  // The first search hides the edited row, the second one all rows. An empty text finds them all
  // again, and the `a` has to be back in the second one.
  for (const [text, expected] of [
    ['shop 002', ['-']],
    ['nothing', []],
    ['', ['-', 'a', '-']],
  ] as const) {
    await shops.search(text)
    await settled(view)
    expect(notes()).toEqual(expected)
  }
  await view.close()
})

test('a save during a load also stores what is typed until its end', async () => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  await shops.load()
  await settled(view)
  const { vote } = page.list.elements![1] as typeof page.list.row
  let saved: Promise<boolean> | undefined
  // Types and saves while the query is being asked. The mock works once, so the inner call reaches
  // the real method and the load goes on.
  vi.spyOn(shops, 'execQuery').mockImplementationOnce((...asked) => {
    vote.chgProp({ name: 'value', value: '7', clid: 'me' })
    saved = shops.save()
    return shops.execQuery(...asked)
  })
  await shops.reload()
  expect(await saved).toBe(true)
  expect(await store.sql('select "Nome" from "Negozio" where "Voto" = 7')).toEqual([{ Nome: 'shop 001' }])
  await view.close()
})

test('whoever types in a row without a key goes on there when a load changes its values', async () => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  // Without a key nothing in a record says which of the former rows it is.
  for (const column of shops.schema!.columns.values()) column.pk = false
  let end = (): void => undefined
  shops.afterLoad = () => new Promise<void>((resolve) => (end = resolve))
  const load = async (): Promise<(typeof page.list.row)[]> => {
    const loaded = shops.reload()
    // Looks at the rows and sends them while `afterLoad` still runs, as on a screen whose app
    // takes its time.
    await until(() => shops.loaded)
    await store.sent()
    end()
    await loaded
    await settled(view)
    return (page.list.elements as (typeof page.list.row)[]).slice(0, -1)
  }
  const before = await load()
  before[1]!.note.chgProp({ name: 'value', value: 'a', clid: 'me' })
  await store.sql(`update "Negozio" set "Voto" = 5 where "Nome" = 'shop 001'`)
  const after = await load()
  // The value of the second record has changed, so it is no longer equal to the former one. Its
  // element has to be used for it nevertheless, together with the note.
  expect(after).toEqual(before)
  expect(after.map(({ vote, note }) => [vote.value, note.value])).toEqual([
    [3, '-'],
    [5, 'a'],
    [3, '-'],
  ])
  await view.close()
})

test.each(['delete', 'remove'] as const)(
  'what is entered in a row without a key goes with it: %s',
  async (leave) => {
    const view = await open()
    const { shops, page } = view
    for (const column of shops.schema!.columns.values()) column.pk = false
    // Three equal rows without a key. Nothing but the row objects themselves tells them apart.
    for (let i = 0; i < 3; i++) shops.add({ Nome: 'x' })
    await settled(view)
    const notes = () =>
      (page.list.elements as (typeof page.list.row)[]).flatMap(({ note }) => (note ? [note] : []))
    for (const [i, note] of notes().entries())
      note.chgProp({ name: 'value', value: `${i}`, clid: 'me', dataTurn: 0 })
    shops[leave](shops.rows[0])
    await settled(view)
    shops.add({ Nome: 'x' })
    await settled(view)
    // The `0` has gone with its row. The new row looks just like that one, but must start with an
    // empty note instead of taking over the old one.
    expect(notes().map(({ value }) => value)).toEqual(['1', '2', '-'])
    await view.close()
  },
)

test('what is typed into the last row stays in it when another one has gone meanwhile', async () => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  await shops.load()
  await settled(view)
  // The third element. After the load two rows are left, and `shop 002` is shown by the second
  // element.
  const fields = page.list.elements![2] as typeof page.list.row
  await store.sql(`delete from "Negozio" where "Nome" = 'shop 000'`)
  await shops.reload()
  await settled(view)
  for (const { id } of [fields.vote, fields.note])
    receive({ obj: id, id: 'chgProp', content: { name: 'value', value: '7' } })
  const { note } = page.list.elements![1] as typeof page.list.row
  // The page still named the fields of the third element. Both entries, with and without a column,
  // have to arrive at `shop 002`.
  expect([shops.uiRows.map((row) => row?.getColumn('Voto')), note.value]).toEqual([[3, 7], '7'])
  await view.close()
})

test('a list ends with its first page once the row behind that has gone', async () => {
  await insertShops(3)
  const view = await open({ pageSize: 2 })
  const { shops, page } = view
  await shops.load()
  await settled(view)
  shops.remove(shops.uiRows[2])
  // Checked at once, without waiting for the list to be updated: with two rows left, its first
  // page is complete.
  expect(page.list.get('moreRows')).toBe(null)
  await view.close()
})

test('a screen that closes takes the fields along that had gone with their rows', async () => {
  await insertShops(2)
  const view = await open()
  await view.shops.load()
  await settled(view)
  view.shops.uiRows[0]!.hidden = true
  const { leftFields } = store.session
  // The fields of a hidden row are kept by the session, as something typed in them may still
  // arrive. They would pile up if closing the screen didn't remove them.
  expect(leftFields.size).toBeGreaterThan(0)
  await view.close()
  expect(leftFields.size).toBe(0)
})

test('what is entered in a row stays in it when that moves behind those that are shown', async () => {
  await insertShops(4)
  const view = await open({ pageSize: 2 })
  const { shops, page } = view
  await shops.load()
  await settled(view)
  const { vote, note } = page.list.elements![0] as typeof page.list.row
  shops.orderBy = 'Nome desc'
  await settled(view)
  for (const { id } of [vote, note])
    receive({ obj: id, id: 'chgProp', content: { name: 'value', value: '7' } })
  // `shop 000` is fourth now and the list shows two rows, so it has no element. The entry still
  // finds its row.
  expect(shops.uiRows.map((row) => row?.getColumn('Voto'))).toEqual([3, 3, 3, 7])
  await scrollToEnd(view)
  // The element comes when the list has grown to its end, and has to show the note that was
  // entered without it. Behind it there is just `last`.
  expect((page.list.elements!.at(-2) as typeof page.list.row).note.value).toBe('7')
  await view.close()
})

test.each([true, false])('a row keeps what is typed while its list is being loaded; key: %s', async (pk) => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  shops.schema!.columns.get('Codice')!.pk = pk
  await shops.load()
  await settled(view)
  const { vote } = page.list.elements![0] as typeof page.list.row
  // The order is reversed by the same load, so the typed value has to move from the first row to
  // the last.
  const loaded = shops.reload({ orderBy: 'Nome desc' })
  vote.chgProp({ name: 'value', value: '7' })
  await store.sent()
  await loaded
  // Whoever types on would lose it if the field showed the stored value again meanwhile.
  const told = (await settled(view)).filter(({ obj }) => obj === vote.id)
  expect(told.map(({ cnt }) => asRecord(cnt).value)).not.toContain(3)
  expect([shops.uiRows.map((row) => row?.getColumn('Voto')), vote.value]).toEqual([[3, 3, 7], 7])
  const reloaded = shops.reload()
  // Sent with the present turn of the form, so it is meant for the record that is shown there now.
  page.current.chgProp({ name: 'value', value: '5', dataTurn: page.current.dataTurn!.count })
  await reloaded
  await settled(view)
  // What was typed during this load stays. The 7 was there before, wasn't saved, and goes with the
  // reload.
  expect(shops.uiRows.map((row) => row?.getColumn('Voto'))).toEqual([5, 3, 3])
  await view.close()
})

test.each(['is being loaded', 'has just been loaded'])(
  'a tap on a row that %s again finds there what has just been typed',
  async (when) => {
    await insertShops(1)
    const view = await open()
    const { shops, page } = view
    const seen: unknown[] = []
    // The handler holds on to the row that it was made for. It has to find the new value there,
    // even if the load has brought the record anew.
    shops.onRowComposition = (row: DataRow, element: typeof page.list.row) => {
      element.title.onClick = () => seen.push(row.getColumn('Voto'))
    }
    await shops.load()
    await settled(view)
    const { title, vote } = page.list.elements![0] as typeof page.list.row
    const loaded = shops.reload()
    if (when === 'has just been loaded') await loaded
    // Two messages, in the order in which the user acts. The change has to be applied before the
    // tap is handled, without any wait between them.
    receive({ obj: vote.id, id: 'chgProp', content: { name: 'value', value: '7' } })
    receive({ obj: title.id, id: 'onClick' })
    expect(seen).toEqual([7])
    await loaded
    await view.close()
  },
)

test.each([
  ['sorted', async (shops: DataMap) => Object.assign(shops, { orderBy: 'Nome desc' })],
  [
    'sorted twice',
    async (shops: DataMap) => {
      for (const orderBy of ['Nome desc', 'Nome', 'Nome desc']) Object.assign(shops, { orderBy })
    },
  ],
  ['loaded again', (shops: DataMap) => shops.reload({ orderBy: 'Nome desc' })],
])(
  'what is entered in a field without a column goes with its record when the list is %s',
  async (_, change) => {
    await insertShops(3)
    const view = await open()
    const { shops, page } = view
    await shops.load()
    await settled(view)
    const notes = (): unknown[] =>
      (page.list.elements as (typeof page.list.row)[]).slice(0, 3).map(({ note }) => note.value)
    const { note } = page.list.elements![0] as typeof page.list.row
    note.chgProp({ name: 'value', value: 'a', clid: 'me' })
    await change(shops)
    await settled(view)
    expect(notes()).toEqual(['-', '-', 'a'])
    // Its user hadn't left the field yet.
    note.chgProp({ name: 'value', value: 'ab', clid: 'me' })
    expect(notes()).toEqual(['-', '-', 'ab'])
    shops.orderBy = 'Nome'
    await settled(view)
    expect(notes()).toEqual(['ab', '-', '-'])
    await view.close()
  },
)

test('the error of a value goes when the user chooses another one', async () => {
  const view = await open()
  const { shops, page } = view
  shops.insert({ Nome: 'a' })
  shops.setError('Nobody knows it', 'Nome')
  await settled(view)
  expect(page.choice.errorText).toBe('Nobody knows it')
  // The widget merely repeats what the app has set. The user has done nothing about the error, so
  // it has to stay.
  page.choice.chgProp({ name: 'value', value: 'a', clid: 'me', isEcho: true })
  expect(shops.hasErrors()).toBe(true)
  page.choice.chgProp({ name: 'value', value: 'b', clid: 'me' })
  await settled(view)
  expect([shops.hasErrors(), page.choice.errorText]).toEqual([false, ''])
  await view.close()
})

test.each([{ Nome: '' }, {}])(
  'who pages to %o, where nothing is chosen yet, changes nothing',
  async (values) => {
    const view = await open()
    const { shops, page } = view
    shops.insert({ Nome: 'a' })
    const row = shops.insert(values)
    await settled(view)
    row.setError('Choose one', 'Nome')
    const state = (): unknown[] => [row.getColumn('Nome'), row.updated, row.getError('Nome')]
    shops.position = 1
    await settled(view)
    page.radios.chgProp({ name: 'errorText', value: '', clid: 'me', isEcho: true })
    for (const element of [page.radios, page.choice])
      element.chgProp({ name: 'value', value: element.value, clid: 'me', isEcho: true })
    // `choice` and `radios` both report what they show for an empty value. That must neither turn
    // undefined into another value, nor mark the row as changed, nor clear its error.
    expect([state(), view.values]).toEqual([[values.Nome, false, 'Choose one'], []])
    // "None" is a choice, too.
    page.choice.chgProp({ name: 'value', value: '', clid: 'me' })
    // The same empty value without `isEcho` is an entry by the user: the column becomes null, and
    // the error goes.
    expect(state()).toEqual([null, true, ''])
    await view.close()
  },
)

test('rows come, go and change places without new elements for the others', async () => {
  const names = await insertShops(5)
  // Counted before the screen opens, to find out at the end whether all its elements have left the
  // session.
  const known = store.session.eleMap.size
  const view = await open()
  await view.shops.load()
  await settled(view)
  const { shops, page } = view
  const element = shops.rows[2]?.element
  shops.rows[1]!.hidden = true
  shops.delete(shops.rows[3])
  await settled(view)
  expect(titles(view)).toEqual([names[0], names[2], names[4]])
  shops.rows[1]!.hidden = false
  // Brings the deleted row back. The hidden one was shown again just before, so all five are there
  // when the new one is inserted.
  shops.undoChanges()
  shops.insert({ Nome: 'first' }, { position: 0 })
  await settled(view)
  expect(titles(view)).toEqual(['first', ...names])
  expect(shops.rows[2]?.element).toBe(element)
  shops.orderBy = 'Nome desc'
  const sorted = await settled(view)
  expect(titles(view)).toEqual([...names.toReversed(), 'first'])
  const moves = sorted.filter(({ id }) => id === 'insertBefore')
  // The order of six rows is reversed. One of them can stay where it is, so five moves are the
  // fewest that do it.
  expect(moves).toHaveLength(5)
  // A command that has nothing but the id moves an element. With more in it, the page would have
  // to build it anew.
  for (const { cnt } of moves) expect(Object.keys((cnt as { child: object }).child)).toEqual(['id'])
  await store.sql(`delete from "Negozio" where "Nome" > 'shop 001'`)
  await shops.reload()
  await settled(view)
  expect(titles(view)).toEqual(['shop 001', 'shop 000'])
  // Two rows and `last`. The elements of the other rows must not stay behind.
  expect(page.list.elements?.length).toBe(3)
  await view.close()
  expect(store.session.eleMap.size).toBe(known)
})

test('a number field takes the decimals of its column', () => {
  const number = input({ type: 'number' })
  class Prices extends screenOf('Prices', {
    box: box({
      children: { price: number, weight: number, pieces: number, tip: input({ type: 'number', step: 5 }) },
    }),
  }) {
    override onBuild(): void {
      const column = (name: string, datatype: 'd' | 'f' | 'i', scale?: number) => ({ name, datatype, scale })
      const p = [column('price', 'd', 2), column('weight', 'f'), column('pieces', 'i'), column('tip', 'd', 2)]
      const map = this.addPart(new DataMap(this, { schema: { p } }))
      map.onBind = () => {
        for (const { name } of p) map.linkElementToColumn(name, this.box[name as 'price'])
      }
    }
  }
  const { price, weight, pieces, tip } = createView(Prices, store.session).box
  // Two decimals make steps of 0.01, a column without a fixed scale takes any number, and whole
  // numbers need no step. The 5 that the design sets is stronger than the column.
  expect([price, weight, pieces, tip].map(({ step }) => step)).toEqual([0.01, 'any', undefined, 5])
})

/**
 * Name, day and place of each task. The places follow the alphabet, which is the order by which
 * the list is sorted within a day.
 */
const TASKS = [
  ['bake', 'Fri', 'b'],
  ['clean', 'Fri', 'c'],
  ['sell', 'Sat', 'd'],
  ['count', 'Sat', 'e'],
]

/**
 * A list in groups: each day has a header above its tasks. The headers are elements of the list
 * like the rows, but they have no title and no handle.
 */
class Tasks extends screenOf('Tasks', {
  list: box({
    children: {
      day: box(),
      row: box({ children: { title: box(), handle: listSorter(), done: input({ type: 'checkbox' }) } }),
    },
  }),
  gestures: interactable(),
}) {
  tasks!: DataMap

  override onBuild(): void {
    const columns = ['Nome', 'Giorno', 'Posto'].map((name) => ({ name, datatype: 'vc' as const }))
    const definition = { name: 'tasks', schema: { p: columns }, groupBy: 'Giorno', orderBy: 'Posto' }
    this.tasks = this.addPart(new DataMap(this, definition))
    this.tasks.onBind = () => {
      const { day, row } = this.list
      Object.assign(this.tasks, { headerTemplate: day, template: row })
      this.tasks.linkElementToColumn('Giorno', day)
      this.tasks.linkElementToColumn('Nome', row.title)
    }
  }
}

test('a list that its user has put in order stays as he sees it when the app numbers and sorts its rows', async () => {
  const view = createView(Tasks, store.session)
  const { list, tasks } = view
  list.row.handle.onReorder = () => {
    // Writes the present order into the column that sorts the list. So a sort afterwards finds the
    // rows where the user has put them.
    for (const [i, row] of tasks.uiRows.entries()) row!.setValue('Posto', i)
  }
  view.show()
  for (const [Nome, Giorno, Posto] of TASKS) tasks.insert({ Nome, Giorno, Posto })
  const elements = (): (typeof list.row)[] => list.elements as (typeof list.row)[]
  const shown = async (): Promise<unknown[]> => {
    await until(() => tasks.rowUpdates.isEmpty)
    return elements().map(({ title, innerText }) => title?.innerText ?? innerText)
  }
  // What an app does after a drag: the row goes before the other one, gets the day of the group in
  // which it now stands, and the list is sorted.
  const drag = (name: string, before: string, Giorno: string): void => {
    const [row, next] = [name, before].map((text) =>
      elements().find(({ title }) => title?.innerText === text)!,
    )
    row!.handle.handleEvent({ id: 'onReorder', content: { nextElementID: next!.id } })
    tasks.find({ Nome: name }, { Giorno })
    tasks.sort()
  }
  expect(await shown()).toEqual(['Fri', 'bake', 'clean', 'Sat', 'sell', 'count'])
  drag('clean', 'bake', 'Fri')
  expect(await shown()).toEqual(['Fri', 'clean', 'bake', 'Sat', 'sell', 'count'])
  // Moves `count` from Saturday to Friday, so its group has to change along with its place.
  drag('count', 'bake', 'Fri')
  expect(await shown()).toEqual(['Fri', 'clean', 'count', 'bake', 'Sat', 'sell'])
  expect(tasks.row?.getColumn('Nome')).toBe('bake')
  await view.close()
})

/** Gives the session events of a page. */
function receive(...content: ClientEvent[]): void {
  handleEvents(store.session, { sid: '', content })
}

test.each([
  ['sorted', (shops: DataMap) => Object.assign(shops, { orderBy: 'Nome desc' })],
  ['loaded again', (shops: DataMap) => shops.reload({ orderBy: 'Nome desc' })],
  [
    'sorted again and again',
    async (shops: DataMap) => {
      // The commands aren't collected between the sorts, so the page knows none of these orders.
      // After nine of them the list ends in the descending one.
      for (let time = 0; time < 9; time++) {
        shops.orderBy = time % 2 === 0 ? 'Nome desc' : 'Nome'
        await until(() => shops.rowUpdates.isEmpty)
      }
    },
  ],
])('a tap is for the record that was seen when the list is %s meanwhile', async (_change, change) => {
  await insertShops(3)
  const view = await open()
  const { shops, page } = view
  const tapped: unknown[] = []
  shops.onRowComposition = (row, element: typeof page.list.row) => {
    // The second entry tells whether the target of the event is the element that shows the record
    // now, and not the one that was tapped.
    element.title.onClick = ({ target }) => tapped.push([row.getColumn('Nome'), target === element.title.id])
  }
  await shops.load()
  await settled(view)
  const { title } = page.list.elements![0] as typeof page.list.row
  const tap = (): void => receive({ obj: title.id, id: 'onClick', content: { target: title.id } })
  await change(shops)
  // Its new rows aren't on the page yet, and then on their way to it.
  tap()
  await settled(view)
  tap()
  expect(tapped).toEqual([
    ['shop 000', true],
    ['shop 000', true],
  ])
  // Now there is no such record any more. The tap must reach nobody, least of all the row that has
  // taken the place.
  shops.remove(shops.rows.find((row) => row?.getColumn('Nome') === 'shop 000'))
  await settled(view)
  tap()
  expect(tapped).toHaveLength(2)
  await view.close()
})

test('groups, switches and handles too are for the record that was seen', async () => {
  const view = createView(Tasks, store.session)
  const { list, tasks } = view
  const opened: unknown[] = []
  list.day.onClick = (_event, { dataGroup }) => opened.push((dataGroup as DataGroup).value)
  view.show()
  for (const [Nome, Giorno, Posto] of TASKS) tasks.insert({ Nome, Giorno, Posto })
  const shown = async (): Promise<ClientCommand[]> => {
    await until(() => tasks.rowUpdates.isEmpty)
    return store.sent()
  }
  await shown()
  // The elements as the page knows them: the header of Friday, `bake` and `clean`.
  const [day, row, next] = list.elements as (typeof list.row)[]
  tasks.orderBy = 'Posto desc'
  tasks.groupBy = 'Giorno desc'
  // Waits until the new order is complete. Saturday now comes first, and within the days the later
  // places do.
  await shown()
  const change = { name: 'checked', value: true, clid: 'c1', edit: 1 }
  receive({ obj: day!.id, id: 'onClick' }, { obj: row!.done.id, id: 'chgProp', content: change })
  expect(opened).toEqual(['Fri'])
  const names = (): unknown[] => tasks.uiRows.map((task) => task?.getColumn('Nome'))
  const baked = (list.elements as (typeof list.row)[]).find(({ title }) => title?.innerText === 'bake')!
  // The switch has no column, so its state has to be looked up in the element that shows `bake`
  // now.
  expect([baked.done.checked, names()]).toEqual([true, ['count', 'sell', 'clean', 'bake']])
  receive({ obj: row!.handle.id, id: 'onReorder', content: { nextElementID: next!.id } })
  // Both the handle and the `nextElementID` are old ids. `bake` has to land before `clean`, and
  // not between the rows that have taken their elements.
  expect(names()).toEqual(['count', 'sell', 'bake', 'clean'])
  await view.close()
})

test('a drop is for the record that was taken, though the list has changed meanwhile', async () => {
  const view = createView(Tasks, store.session)
  const { list, tasks, gestures } = view
  view.show()
  for (const [Nome, Giorno, Posto] of TASKS) tasks.insert({ Nome, Giorno, Posto })
  const rows = (): (typeof list.row)[] => (list.elements as (typeof list.row)[]).filter(({ title }) => title)
  await until(() => tasks.rowUpdates.isEmpty)
  const [baked, clean] = rows()
  tasks.orderBy = 'Posto desc'
  await until(() => tasks.rowUpdates.isEmpty)
  await store.sent()
  const dropped: unknown[] = []
  // The event names two elements in its content. Both are looked up among the present rows, so an
  // id that hadn't been translated would give another name or none.
  gestures.onDrop = ({ draggedElementId, dropzoneId }) => {
    const nameOf = (id: string) => rows().find((row) => row.id === id)?.title.innerText
    dropped.push(nameOf(draggedElementId), nameOf(dropzoneId))
  }
  const content = { draggedElementId: baked!.id, dropzoneId: clean!.id }
  receive({ obj: gestures.id, id: 'onDrop', content })
  expect(dropped).toEqual(['bake', 'clean'])
  await view.close()
})

test('a composition that still runs writes into no other row', async () => {
  await insertShops(2)
  const view = await open()
  // Holds the compositions open until the test ends them together.
  const ends: (() => void)[] = []
  view.shops.onRowComposition = async (row: DataRow, element: typeof view.page.list.row) => {
    element.title.className = 'composing'
    const name = row.getColumn('Nome')
    await new Promise<void>((resolve) => ends.push(resolve))
    element.title.className = String(name)
  }
  let updated = 0
  view.shops.afterUpdatingView = () => updated++
  await view.shops.load()
  await settled(view)
  await store.insert({ Nome: 'a new one' })
  await view.shops.reload()
  await settled(view)
  // Two compositions from the first load and three from the second. `afterUpdatingView` has to
  // wait for those that still count.
  expect([ends.length, updated]).toEqual([5, 0])
  for (const end of ends) end()
  await settled(view)
  const classes = view.page.list.elements?.map((node) => (node as typeof view.page.list.row).title?.className)
  // Each row has the name of its own record, though compositions for the former rows ended as
  // well. `last` has no title, hence the undefined.
  expect(classes).toEqual(['a new one', 'shop 000', 'shop 001', undefined])
  // Once for the whole update, and not for each composition or load.
  expect(updated).toBe(1)
  await view.close()
})

test('a map that refers to the screen loads when it is seen and whenever the value changes', async () => {
  await insertShops(4)
  const view = await open({ pageSize: 2 })
  const { shops, page } = view
  const details = defineShops(view.addPart(new DataMap(view, { name: 'details' }, view)))
  details.autoLoad = true
  // The details are those whose `Nome` is that of the current shop. The reference is read from the
  // screen, so the map has to be loaded again when it changes.
  details.query = {
    ...details.query,
    where: [
      {
        expr: '=',
        op: true,
        p: [
          { expr: 'Nome', from: '' },
          { expr: 'view.shops.row.Nome', clientRef: true },
        ],
      },
    ],
  }
  view.show()
  // A map whose list can't be seen doesn't load by itself. `shops` stays empty, and the details
  // are loaded for a shop that isn't there and find none.
  page.list.visible = false
  shops.autoLoad = true
  shops.startAutoload()
  await until(() => details.loaded)
  expect([shops.loaded, details.count]).toEqual([false, 0])
  await view.close()
  view.show()
  page.list.visible = true
  const show = (name: string) => until(() => details.row?.getColumn('Nome') === name)
  await show('shop 000')
  shops.position = 3
  await show('shop 003')
  // The value isn't saved. What counts for the details is what the row contains now.
  shops.row!.setValue('Nome', 'shop 001')
  await show('shop 001')
  expect(details.count).toBe(1)
  await view.close()
  // Opened again after a close. The screen has to follow its values as it did before.
  view.show()
  shops.position = 2
  await show('shop 002')
  await view.close()
})

test('each load of a list asks the screen for its present values', async () => {
  await insertShops(3)
  const view = await open()
  const { shops } = view
  shops.query = { ...shops.query, where: [op('=', field('Nome'), clientRef('view.order.shop'))] }
  for (const shop of ['shop 001', 'shop 002']) {
    // The screen gets a new object each time, so a load that kept the former one would find the
    // wrong shop.
    Object.assign(view, { order: { shop } })
    await shops.reload()
    expect(shops.row?.getColumn('Nome')).toBe(shop)
  }
  const { order } = view as unknown as { order: object }
  const { observer } = store.application
  expect(observer.isObserved(order)).toBe(true)
  const { query } = shops
  // Another map, which isn't part of the screen, loads the same query. The values that it has
  // observed must be let go as well.
  await Object.assign(defineShops(new DataMap(view)), { query }).load()
  await view.close()
  // Whoever loads it now must not keep the closed screen in memory.
  await shops.reload()
  expect(observer.isObserved(order)).toBe(false)
})

test('a list that refers to the present moment is loaded once, and again when a chosen day is another one', async () => {
  await insertShops(1)
  const view = await open()
  const { shops } = view
  const clock = {
    chosen: '2024-02-29',
    // Another value at each reading. If each difference caused a load, the list would be loaded
    // without end.
    get now() {
      return new Date()
    },
    get day() {
      // A new object at each reading, but of the same day. It has to be compared by its time, and
      // not as an object.
      return new Date(this.chosen)
    },
  }
  Reflect.set(view, 'clock', clock)
  const isNot = (name: string) => op('<>', field('Aperto'), clientRef(`view.clock.${name}`))
  shops.query = { ...shops.query, where: [isNot('now'), isNot('day')] }
  const load = vi.spyOn(shops, 'load')
  await shops.reload()
  // Gives a load that shouldn't come half a second to show up.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(load).toHaveBeenCalledOnce()
  clock.chosen = '2024-03-01'
  store.session.application.observer.markObservers()
  await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2))
  await view.close()
})

/**
 * A list within the rows of a list. Each group shows a value of `Voto`, and in it the shops that
 * have it.
 */
class Groups extends screenOf('Groups', {
  outer: box({
    children: {
      group: box({
        children: { vote: box(), inner: box({ children: { shop: box({ children: { title: input() } }) } }) },
      }),
    },
  }),
}) {
  groups!: DataMap

  override onBuild(): void {
    const { group } = this.outer
    // Reads a single column, and `distinct` makes one row of all records with the same value.
    this.groups = defineShops(this.addPart(new DataMap(this, { name: 'groups', orderBy: 'Voto' })), ['Voto'])
    this.groups.query = { ...this.groups.query, distinct: true }
    const shops = defineShops(
      this.groups.addPart(new DataMap(this, { name: 'shops', orderBy: 'Nome' }, this.groups)),
    )
    shops.autoLoad = true
    shops.query = {
      ...shops.query,
      where: [op('=', field('Voto'), clientRef('this.parent.Voto'))],
    }
    this.groups.onBind = () => {
      this.groups.template = group
      this.groups.linkElementToColumn('Voto', group.vote)
    }
    shops.onBind = () => {
      shops.template = group.inner.shop
      shops.linkElementToColumn('Nome', group.inner.shop.title)
    }
  }
}

/** Each group with the titles of its shops. */
function shownGroups({ outer }: Groups): unknown[] {
  return (outer.elements ?? []).map((node) => {
    const group = node as typeof outer.group
    const shops = (group.inner.elements ?? []) as (typeof group.inner.shop)[]
    return [group.vote.innerText, ...shops.map((shop) => shop.title.value)]
  })
}

test('each row of a list can hold a list of its own', async () => {
  await store.insert(
    { Nome: 'a', Voto: 1 },
    { Nome: 'b', Voto: 2 },
    { Nome: 'c', Voto: 1 },
    { Nome: 'd', Voto: 3 },
  )
  const known = store.session.eleMap.size
  const view = createView(Groups, store.session)
  view.show()
  await view.groups.load()
  // Compares until the screen shows this, since the inner lists are loaded after the outer one.
  const show = async (...expected: unknown[][]): Promise<void> => {
    await until(() => JSON.stringify(shownGroups(view)) === JSON.stringify(expected))
  }
  await show([1, 'a', 'c'], [2, 'b'], [3, 'd'])
  const inner = (view.outer.elements![0] as typeof view.outer.group).inner
  const { title } = inner.elements![1] as typeof inner.shop
  title.chgProp({ name: 'value', value: 'z' })
  // The row of the outer list has its own copy of the inner map, and the entry has to arrive
  // there.
  expect(view.groups.rows[0]?.subDataMaps?.[0]?.rows[1]?.getColumn('Nome')).toBe('z')
  const [first] = view.groups.rows
  first!.subDataMaps![0]!.rows[0]!.setValue('Nome', 'b')
  first!.hidden = true
  await show([2, 'b'], [3, 'd'])
  // Changed while its group is hidden. The list must show one shop less when the group comes back.
  first!.subDataMaps![0]!.remove(first!.subDataMaps![0]!.rows[1])
  first!.hidden = false
  await show([1, 'b'], [2, 'b'], [3, 'd'])
  await store.sql('delete from "Negozio" where "Voto" = 2')
  await view.groups.reload()
  // Each group shows its own shops until they are loaded again.
  expect(shownGroups(view)).toEqual([
    [1, 'b'],
    [3, 'd'],
  ])
  // The changes weren't saved, so the fresh load brings `a` and `c` back. The group with the 2 has
  // gone with its record.
  await show([1, 'a', 'c'], [3, 'd'])
  await view.close()
  view.show()
  await show([1, 'a', 'c'], [3, 'd'])
  // The outer list gets the same values as before. Its reload has to load the inner lists too, or
  // the new name wouldn't appear.
  await store.sql(`update "Negozio" set "Nome" = 'b' where "Nome" = 'a'`)
  await view.groups.reload()
  await show([1, 'b', 'c'], [3, 'd'])
  await view.close()
  // Inner lists and their elements have to leave the session as well, which may take a moment
  // after the close.
  await until(() => store.session.eleMap.size === known)
})

test('a list inside a row keeps what is typed while the outer one is being loaded', async () => {
  await store.insert({ Nome: 'a', Voto: 1 })
  const view = createView(Groups, store.session)
  view.show()
  await view.groups.load()
  const typed = () => view.groups.rows[0]?.subDataMaps?.[0]?.rows[0]?.getColumn('Nome')
  await until(() => typed() === 'a')
  const { inner } = view.outer.elements![0] as typeof view.outer.group
  const { title } = inner.elements![0] as typeof inner.shop
  const loaded = view.groups.reload()
  title.chgProp({ name: 'value', value: 'z' })
  await loaded
  // The outer load makes its rows anew. The inner row that was edited has to be carried over to
  // them.
  await until(() => typed() === 'z')
  await view.close()
})

test('a list that is the same in each row stands there once', async () => {
  await store.insert({ Nome: 'a', Voto: 1 }, { Nome: 'b', Voto: 1 })
  const view = createView(Groups, store.session)
  const [shops] = view.groups.elements as [DataMap]
  // Without the condition the inner query no longer depends on the group, so one load would serve
  // all of them.
  shops.query = { ...shops.query, where: [] }
  view.show()
  await until(() => shops.loaded && shops.rowUpdates.isEmpty)
  await view.groups.load()
  const isShown = (): boolean => {
    // The copy in the row has to be complete by itself: loaded, not due for another load, and with
    // an element for each of its rows.
    const [copy] = view.groups.rows[0]?.subDataMaps ?? []
    return copy?.needReload === false && copy.loaded && copy.rows.every((row) => row?.hasElement())
  }
  await until(isShown)
  // Both shops have the same `Voto`, so there is one group. Its shops must not appear twice,
  // although the inner list was loaded before the outer one.
  expect(shownGroups(view)).toEqual([[1, 'a', 'b']])
  await view.close()
})
