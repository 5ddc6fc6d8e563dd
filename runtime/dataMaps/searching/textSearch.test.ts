// Searches as fields with choices start them, on a real database.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ListElementData } from '../shown/listElements'
import { defineShops, openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'
import { clientRef, field, op, sql } from '../../database/query'
import { createView } from '../../view/createView'
import { screenOf } from '../../view/design'
import { autoComplete } from '../../view/widgets/ionic/designs'
import { DataMap } from '../dataMap'

let store: ShopStore
beforeAll(async () => {
  store = await openShops()
  // The names overlap: three contain "pane" in some spelling, one holds an asterisk itself, and
  // "ab" and "axb" both fit "a*b".
  await store.insert(...['pane', 'Pane e pizza', 'il pane', 'pi*zza', 'ab', 'axb'].map((Nome) => ({ Nome })))
})
afterAll(() => store.close())

const names = (map: DataMap): string[] => [...map].map((row) => String(row.getColumn('Nome')))

// An exact match is enough: "pane" brings one row although two more contain the word. "pan" equals
// no name, so those that begin with it come, without "il pane". No name begins with "pizza", so
// the one that contains it comes.
test.each([
  ['pane', ['pane']],
  ['pan', ['Pane e pizza', 'pane']],
  ['pizza', ['Pane e pizza']],
  ['a*b', ['ab', 'axb']],
  ['il;ab', ['ab', 'il pane']],
  ['pasta', []],
  ["'; delete", []],
  ['', ['Pane e pizza', 'ab', 'axb', 'il pane', 'pane', 'pi*zza']],
])('"%s" finds %j', async (text, found) => {
  const map = store.shops({ orderBy: 'Codice' })
  map.addFilter('Codice', '>0')
  // Kept to check by identity that the search leaves the map with the same query object.
  const { query } = map
  await map.search(text)
  expect(names(map).toSorted()).toEqual(found)
  // With `isSearch` the load repeats the last search. The plain reload further down ends it and
  // brings all six rows.
  await map.reload({ isSearch: true })
  expect(names(map).toSorted()).toEqual(found)
  // The next load knows nothing of the search.
  expect(map.query).toBe(query)
  await map.reload()
  expect(map.length).toBe(6)
})

test('a row that comes while somebody searches doesn’t end the search', async () => {
  const map = store.shops({ orderBy: 'Codice' })
  // Not awaited yet, because the hook has to be set while the search is already under way.
  const search = map.search('pizza')
  map.beforeLoad = () => {
    // The hook takes itself off first, so that further loads of the same search don't insert
    // another row.
    map.beforeLoad = undefined
    map.insert({ Nome: 'new' })
  }
  await search
  expect(names(map)).toContain('Pane e pizza')
})

test('a search goes on when a hook takes out what it has found', async () => {
  const map = store.shops({ orderBy: 'Codice' })
  map.afterLoad = () => {
    // Goes through a copy, as `remove` changes the map during the loop.
    for (const row of Array.from(map)) if (row.getColumn('Nome') === 'pane') map.remove(row)
  }
  // The exact match is taken out by the hook, so the search goes on to names that begin with the
  // text.
  await map.search('pane')
  expect(names(map)).toEqual(['Pane e pizza'])
})

class Search extends screenOf('Search', { field: autoComplete({}) }) {
  shops!: DataMap
  others!: DataMap

  override onBuild(): void {
    this.shops = defineShops(this.addPart(new DataMap(this, { name: 'shops', orderBy: 'Nome' })))
    this.others = defineShops(
      this.shops.addPart(new DataMap(this, { name: 'others', orderBy: 'Nome' }, this.shops)),
    )
    // Ties `others` to the current row of `shops`. The second condition, which keeps out "ab",
    // doesn't depend on a row.
    const ofRow = op('=', field('Codice'), clientRef('view.shops.row.Codice'))
    this.others.query = { ...this.others.query, where: [ofRow, op('<>', field('Nome'), sql("'ab'"))] }
    this.shops.onBind = () => this.shops.attachElement(this.field, 'data', ['Codice', 'Nome'])
  }
}

test('a field bound to a map offers what fits the last text, and only that', async () => {
  const view = createView(Search, store.session)
  view.show()
  await view.shops.load()
  await store.sent()
  const type = (filter: string): unknown => {
    view.field.chgProp({ name: 'filter', value: filter })
    return view.field.handleEvent({ obj: view.field.id, id: 'onFilter' })
  }
  // The executor of a promise runs at once, so `goOn` is set before anything calls it.
  let goOn!: () => void
  const othersCome = new Promise<void>((resolve) => (goOn = resolve))
  const isLoading = new Promise<void>((begin) => {
    view.shops.beforeLoad = () => {
      begin()
      return othersCome
    }
  })
  // "p" is held in `beforeLoad` until `goOn` is called. "pa" and "piz" arrive meanwhile, and only
  // the result for "piz" may reach the field.
  const searches = [type('p')]
  await isLoading
  searches.push(type('pa'), type('piz'))
  goOn()
  await Promise.all(searches)
  view.shops.beforeLoad = undefined
  const tables = (await store.sent()).flatMap(({ id, cnt }) =>
    id === 'updateElement' && (cnt as { data?: ListElementData }).data
      ? [cnt as { data: ListElementData }]
      : [],
  )
  // Index 1 is "Nome", the second of the columns given to `attachElement`.
  expect(tables.map(({ data }) => data.data?.map((row) => (row as unknown[])[1]))).toEqual([['Pane e pizza']])
  await type(' ')
  expect(view.shops.length).toBe(6)

  // A list that belongs to a row of another one is searched as a whole.
  await view.others.search('ab')
  // The fixed condition of the query still holds in a search, so "ab" isn't found.
  expect(names(view.others)).toEqual([])
  await view.others.search('axb')
  expect(names(view.others)).toEqual(['axb'])

  // The app finds the rows itself.
  view.shops.onSearch = (text, options) => {
    // Keeps the map from searching itself, so the row added here is the only one left.
    options.skip = true
    view.shops.clear()
    view.shops.add({ Codice: 7, Nome: text })
  }
  await type('mine')
  expect(names(view.shops)).toEqual(['mine'])
  await view.close()
})
