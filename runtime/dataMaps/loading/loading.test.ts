// Loads that overlap, come late or fail.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { dataMapLists } from '../../values/runtime'
import { valueList } from '../../values/valueList'
import { clientRef, field, op, table, value } from '../../database/query'
import { openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'
import type { Session } from '../../session/session'
import { DataMap } from '../dataMap'

const { keyset, offset } = dataMapLists.dataPagingModes

let store: ShopStore
beforeAll(async () => {
  store = await openShops()
  await store.insert(...Array.from({ length: 25 }, (_, i) => ({ Nome: `s${i}`, Voto: i })))
})
afterAll(() => store.close())

const codes = (map: DataMap): unknown[] => Array.from(map, (row) => row.getColumn('Codice'))
const upTo = (last: number): number[] => Array.from({ length: last }, (_, i) => i + 1)

test('loads of one map follow one another, each with its own options', async () => {
  const map = store.shops({ orderBy: 'Codice' })
  const loads: string[] = []
  map.beforeLoad = async () => {
    loads.push('begin')
    await turnEnded()
  }
  map.afterLoad = () => loads.push(`${map.length}`)
  await Promise.all([map.load({ maxRows: 3 }), map.load({ maxRows: 9 }), map.reload({ maxRows: 5 })])
  expect(loads).toEqual(['begin', '3', 'begin', '5'])
  expect(codes(map)).toEqual(upTo(5))
})

test('a page that comes after a new load of the map is dropped', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: keyset, dataPageSize: 10 })
  await map.load()
  let open = (): void => undefined
  const gate = new Promise<void>((resolve) => (open = resolve))
  map.beforeLoad = () => gate
  const late = map.loadNextPage()
  map.beforeLoad = undefined
  await map.reload()
  open()
  await late
  expect(codes(map)).toEqual(upTo(10))
  while ((await map.loadNextPage()) > 0);
  expect(codes(map)).toEqual(upTo(25))
})

test('so is a page whose rows are being added when the new load begins', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: keyset, dataPageSize: 10 })
  await map.load()
  let reload: Promise<unknown> | undefined
  map.getResultRow = (...row) => {
    reload ??= map.reload()
    return DataMap.prototype.getResultRow.apply(map, row)
  }
  await map.loadNextPage()
  await reload
  while ((await map.loadNextPage()) > 0);
  expect(codes(map)).toEqual(upTo(25))
})

test('nobody hears that such a page has failed', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: keyset, dataPageSize: 10 })
  await map.load()
  const onError = vi.fn()
  map.onError = onError
  vi.spyOn(map, 'execQuery').mockImplementationOnce(async () => {
    await map.reload()
    throw new Error('no network')
  })
  await map.loadNextPage()
  expect(onError).not.toHaveBeenCalled()
})

test('a list that isn’t loaded to its end says so when it goes into CSV', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: keyset, dataPageSize: 10 })
  await map.load()
  const warn = vi.spyOn(map.app.dttobj, 'addWarning')
  await map.intoCSV()
  expect(warn).toHaveBeenCalledOnce()
  while ((await map.loadNextPage()) > 0);
  await map.intoCSV()
  expect(warn).toHaveBeenCalledOnce()
})

test('such a page takes no place from the new rows, which may all be there when its turn comes', async () => {
  const paging = { dataPagingMode: keyset, dataPageSize: 10, dataPagingPreCount: true }
  const map = store.shops({ orderBy: 'Codice', ...paging })
  await map.load()
  await map.loadPage(1)
  const { longWork } = map.app.application
  vi.spyOn(map.app, 'sync', 'get').mockReturnValue({ isServer: true } as Session['sync'])
  vi.spyOn(longWork, 'begin').mockReturnValueOnce({
    isOver: () => true,
    next: () => map.reload().then(() => undefined),
  })
  await map.loadPage(2)
  vi.restoreAllMocks()
  expect(map.count).toBe(25)
})

test('a counted list keeps its length when a page comes into which the app has inserted a row', async () => {
  const paging = { dataPagingMode: keyset, dataPageSize: 10, dataPagingPreCount: true }
  const map = store.shops({ orderBy: 'Codice', ...paging })
  await map.load()
  map.insert({ Nome: 'new' }, { position: 15 })
  await map.loadPage(1)
  expect(map.count).toBe(26)
})

test('a record that is deleted while a page is read hides none of those that follow', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: offset, dataPageSize: 10 })
  await store.insert({ Codice: 0, Nome: 'first' })
  await map.load()
  vi.spyOn(map, 'execQuery').mockImplementationOnce(async (...asked) => {
    map.delete(map.rows[0])
    await map.save()
    return map.execQuery(...asked)
  })
  while ((await map.loadNextPage()) > 0);
  expect(codes(map)).toEqual(upTo(25))
})

test('a page also comes while one record after the other is stored', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: offset, dataPageSize: 10 })
  await map.load()
  const read = map.execQuery.bind(map)
  let votes = 0
  vi.spyOn(map, 'execQuery').mockImplementation(async (...asked) => {
    map.rows[0]!.setValue('Voto', ++votes)
    await map.save()
    return read(...asked)
  })
  while ((await map.loadNextPage()) > 0);
  expect(codes(map)).toEqual(upTo(25))
})

test('each page brings further rows while many records are being stored', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: offset, dataPageSize: 10 })
  await map.load()
  const ends = upTo(12).map(() => map.ownChanges.begin())
  let loads = 0
  map.beforeLoad = () => {
    if (++loads > 9) throw new Error('The list loads without end')
  }
  while ((await map.loadNextPage()) > 0);
  expect(codes(map)).toEqual(upTo(25))
  for (const end of ends) end()
})

test('no page asks for more records than the cloud gives at once, however many were stored', async () => {
  const map = store.shops({ orderBy: 'Codice', dataPagingMode: offset, dataPageSize: 10 })
  await map.load()
  map.pages.noteRange(4, { from: 5000, to: 5010 })
  for (const end of upTo(1200).map(() => map.ownChanges.begin())) end()
  const { from, to } = map.pages.range(5)
  expect([from, to]).toEqual([3810, 4810])
})

test('a failed load leaves an empty map, tells why and can be tried again', async () => {
  const map = store.shops({ orderBy: 'Codice' })
  const errors: string[] = []
  map.onError = (error, { source }) => errors.push(`${source}: ${error.message}`)
  await map.load()
  map.filterBy('nonsense = 1')
  await expect(map.reload()).rejects.toThrow('nonsense')
  expect([map.loaded, map.length, errors]).toEqual([false, 0, [expect.stringMatching(/^load: .*nonsense/)]])
  map.replaceQuery({ ...map.query, where: [] })
  map.afterLoad = () => {
    throw new Error('afterwards')
  }
  await expect(map.load()).rejects.toThrow('afterwards')
  expect(map.loaded).toBe(false)
  map.afterLoad = undefined
  map.beforeLoad = (query) => {
    query.where = [op('<', field('Codice'), { expr: 3 })]
  }
  expect(codes(await map.load())).toEqual([1, 2])
  map.beforeLoad = () => true
  expect([codes(await map.reload()), map.loaded]).toEqual([[], false])
  const plain = new DataMap(store.session)
  await expect(plain.load()).rejects.toThrow('Unable to load data without query')
  await expect(plain.loadPage(1)).rejects.toThrow('Attempt to load a page without dataPagingMode')
})

test('a hook that fails when the rows have come fails that load alone', async () => {
  const map = store.shops({ orderBy: 'Codice', maxRows: 2 })
  const errors: string[] = []
  map.onError = ({ message }) => errors.push(message)
  map.onPositionChange = () => {
    map.onPositionChange = undefined
    throw new Error('No such place')
  }
  const loads = await Promise.allSettled([map.reload(), map.reload()])
  expect([loads.map(({ status }) => status), errors]).toEqual([['rejected', 'fulfilled'], ['No such place']])
  expect(codes(map)).toEqual([1, 2])
})

test('queries by code answer maps with the columns of their result', async () => {
  const { database } = store
  const byText = await database.query('select "Codice" as id, "Nome" as nome from "Negozio" order by 1')
  const rows = Array.from(byText, (row) => row.toJSON())
  expect([rows.length, rows[1]]).toEqual([25, [2, 's1']])
  const where = [op('=', field('Nome'), clientRef('this.wanted'))]
  const request = {
    qry: { type: 's' as const, select: [field('Codice')], from: [table('Negozio')], where },
    this: { wanted: "s7'" },
  }
  expect(await database.query(request)).toHaveLength(0)
  request.this.wanted = 's7'
  const found = await database.query(request)
  expect(Array.from(found, (row) => row.getColumn('Codice'))).toEqual([8])
  const nowhere = {
    ...request,
    qry: { ...request.qry, where: [op('=', field('Nome'), clientRef('1=1 or x'))] },
  }
  expect(await database.query(nowhere)).toHaveLength(0)
})

test('a query can have a number of any size', async () => {
  const map = store.shops()
  map.query!.where = [op('=', field('Codice'), value(7n))]
  await map.load()
  expect(codes(map)).toEqual([7])
})

test('a query can name a value of a list', async () => {
  const { database } = store
  class Lista extends DataMap {
    static readonly vlVoto = valueList({ Sette: 7 })
  }
  database.app!.application.classes.register('Lista', Lista)
  const where = [op('=', field('Voto'), clientRef('App.Lista.vlVoto.Sette'))]
  const found = await database.query({
    qry: { type: 's', select: [field('Nome')], from: [table('Negozio')], where },
  })
  expect(Array.from(found, (row) => row.getColumn('Nome'))).toEqual(['s7'])
})
