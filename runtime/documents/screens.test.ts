// Documents in the lists of screens, as the renderer gets them.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { asRecord } from '../../common/values'
import { openTown, Shop, Tag } from '../../test/support/town'
import type { Town } from '../../test/support/town'
import { createView } from '../view/createView'
import { box, input, screenOf } from '../view/design'
import { handleEvents } from '../session/eventHandling'
import { Collection } from './collection'

class Shops extends screenOf('Shops', {
  list: box({
    children: {
      shop: box({
        children: {
          title: input(),
          tags: box({ children: { tag: box({ children: { text: box(), note: input() } }) } }),
        },
      }),
    },
  }),
}) {
  shops!: Collection<Shop>

  override onBuild(): void {
    const { list } = this
    this.shops = this.addPart(new Collection<Shop>(this, { name: 'shops' }))
    this.shops.setRowClass(Shop)
    const tags = this.shops.addPart(new Collection<Tag>(this, { name: 'shownTags' }, this.shops))
    tags.setRowClass(Tag)
    tags.dataSource = 'tags'
    this.shops.onBind = () => {
      this.shops.template = list.shop
      this.shops.linkElementToColumn('Name', list.shop.title)
    }
    tags.onBind = () => {
      tags.template = list.shop.tags.tag
      tags.linkElementToColumn('Text', list.shop.tags.tag.text)
    }
  }

  /** Each shop with its tags, as the elements say. */
  texts(): unknown[] {
    return (this.list.elements ?? []).map((element) => {
      const { title, tags } = element as typeof this.list.shop
      return [title.value, (tags.elements ?? []).map((tag) => (tag as typeof tags.tag).text.innerText)]
    })
  }
}

let town: Town
beforeAll(async () => {
  town = await openTown('SQLite')
})
afterAll(() => town.close())

test('a property of an element follows the value of a document, wherever that is changed', () => {
  const shops = new Collection(town.session, Shop)
  const shop = shops.add({ Code: 'Da Gino', Name: 'Da Gino' })
  const view = createView(Shops, town.session)
  view.shops.collection = shops
  view.list.addFormula('title', shop, 'Name', () => shop.Name)
  shop.Name = 'Da Nino'
  expect(view.list.title).toBe('Da Nino')
  view.shops.rows[0]!.Name = 'Da Pia'
  expect(view.list.title).toBe('Da Pia')
})

test('a change on one screen shows on all that have the document', async () => {
  const shops = new Collection(town.session, Shop)
  for (const Name of ['Da Gino', 'Da Pia'])
    shops.add({ Code: Name, Name }).tags.add({ Text: `${Name}: pane` })
  shops.setOriginal()
  const [first, second] = [0, 1].map(() => {
    const view = createView(Shops, town.session)
    view.show()
    view.shops.collection = shops
    return view
  })
  /** Both screens, in the end. */
  const show = (...rows: unknown[]) =>
    expect.poll(() => [first!.texts(), second!.texts()]).toEqual([rows, rows])
  await show(['Da Gino', ['Da Gino: pane']], ['Da Pia', ['Da Pia: pane']])

  const { title } = first!.list.elements![0] as Shops['list']['shop']
  title.chgProp({ name: 'value', value: 'Da Nino' })
  shops.rows[1]!.tags.add({ Text: 'pizza' })
  await show(['Da Nino', ['Da Gino: pane']], ['Da Pia', ['Da Pia: pane', 'pizza']])
  expect(shops.rows[0]?.updated).toBe(true)

  // The answer of the cloud after a save: the documents as JSON.
  const answer = shops.intoJSON({ skipStatus: false, skipOriginals: false, skipNulls: false })
  shops.loadFromJSON(JSON.parse(JSON.stringify(answer)))
  await show(['Da Nino', ['Da Gino: pane']], ['Da Pia', ['Da Pia: pane', 'pizza']])

  second!.shops.delete(second!.shops.rows[0])
  await show(['Da Pia', ['Da Pia: pane', 'pizza']])
})

test('a list stays on the screen when the collection that it shows is sorted in another order', async () => {
  const shops = new Collection(town.session, Shop)
  for (const Name of ['Da Pia', 'Da Gino', 'Da Nino']) shops.add({ Code: Name, Name })
  const view = createView(Shops, town.session)
  view.show()
  view.shops.orderBy = 'Name'
  view.shops.collection = shops
  const sorted = [
    ['Da Gino', []],
    ['Da Nino', []],
    ['Da Pia', []],
  ]
  await expect.poll(() => view.texts()).toEqual(sorted)
  shops.orderBy = 'Name desc'
  expect(view.texts()).toEqual(sorted)
})

test('a document shows what it takes over from a copy or from JSON, and so do its children', async () => {
  const shops = new Collection(town.session, Shop)
  const shop = shops.add({ Code: 'gino', Name: 'Da Gino' })
  shop.tags.add({ Number: 1, Text: 'pane' })
  const view = createView(Shops, town.session)
  view.show()
  view.shops.collection = shops
  await expect.poll(() => view.texts()).toEqual([['Da Gino', ['pane']]])
  const ways: ((changed: Collection<Shop>) => void)[] = [
    (changed) => shop.copyFrom(changed.rows[0]!),
    (changed) => shops.copyFromCollection(changed),
    (changed) => shops.loadFromJSON(changed.intoJSON()),
    (changed) => shop.loadFromJSON(changed.rows[0]!.intoJSON()),
  ]
  view.list.addFormula('title', shop, 'Name', () => shop.Name)
  for (const [i, takeOver] of ways.entries()) {
    const changed = shops.clone()
    changed.copyFromCollection(shops)
    const copy = changed.rows[0]!
    copy.Name = `Da Pia ${i}`
    copy.tags.rows[0]!.Text = `pizza ${i}`
    takeOver(changed)
    await expect.poll(() => view.texts()).toEqual([[`Da Pia ${i}`, [`pizza ${i}`]]])
    expect.soft(view.list.title).toBe(`Da Pia ${i}`)
  }
})

test('an element that shows a whole list keeps it until another one that it comes from is loaded again', async () => {
  const shop = new Shop(town.session, { Name: 'Da Gino' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  const shops = await Shop.loadCollection(town.session, {})
  const view = createView(Shops, town.session)
  view.show()
  view.shops.collection = shops
  view.shops.attachElement(view.list, 'data', ['Name'])
  await town.sent()
  await shops.reload()
  const tables = (await town.sent()).flatMap(({ cnt }) => asRecord(asRecord(cnt).data).data ?? [])
  expect(tables).toEqual([['Da Gino']])
})

test('lists that show the same documents have each of them once when they are loaded at the same time', async () => {
  const shops = await Shop.loadCollection(town.session, {})
  const view = createView(Shops, town.session)
  view.show()
  view.shops.collection = shops
  const { length } = shops
  await Promise.all([view.shops.reload(), shops.reload(), view.shops.reload()])
  expect([length > 0, shops.length, view.shops.length]).toEqual([true, length, length])
})

test('lists keep what they show when it can’t be loaded again, whichever of them has asked', async () => {
  const shop = new Shop(town.session, { Name: 'Da Nino' })
  shop.inserted = true
  shop.tags.insert({ Text: 'pane' })
  expect(await shop.save()).toBe(true)
  const shops = await new Collection(town.session, Shop).load({ childLevel: 1 })
  const views = ['Name', 'Name desc'].map((orderBy) => {
    const view = createView(Shops, town.session)
    view.show()
    Object.assign(view.shops, { orderBy, collection: shops })
    return view
  })
  const rows = [
    ['Da Gino', []],
    ['Da Nino', ['pane']],
  ]
  const areShown = () =>
    expect.poll(() => views.map((view) => view.texts())).toEqual([rows, rows.toReversed()])
  await areShown()
  for (const asking of [shops, views[1]!.shops]) {
    vi.spyOn(asking, 'execQuery').mockRejectedValueOnce(new Error('no network'))
    await expect(asking.load({ reload: true, childLevel: 1 })).rejects.toThrow('no network')
    await town.sent()
    await areShown()
  }
})

async function store(Name: string, Text: string): Promise<void> {
  const shop = new Shop(town.session, { Name })
  shop.inserted = true
  shop.tags.insert({ Text })
  expect(await shop.save()).toBe(true)
}

test('a list inside a row keeps what somebody types when the list around it is loaded again', async () => {
  await store('Da Ugo', 'riso')
  const view = createView(Shops, town.session)
  view.show()
  view.shops.orderBy = 'Name desc'
  const load = (): Promise<unknown> => view.shops.load({ reload: true, childLevel: 1 })
  const notes = (): unknown[] =>
    view.list.elements!.slice(0, 2).map((element) => {
      const { tags } = element as typeof view.list.shop
      return (tags.elements as (typeof tags.tag)[]).map(({ text, note }) => [
        text.innerText,
        note.value ?? null,
      ])
    })
  await load()
  await expect.poll(() => notes()[0]).toEqual([['riso', null]])
  const { tags } = view.list.elements![0] as typeof view.list.shop
  const { note } = tags.elements![0] as typeof tags.tag
  note.chgProp({ name: 'value', value: 'a', clid: 'me', dataTurn: 0 })
  await load()
  await expect.poll(() => notes()[0]).toEqual([['riso', 'a']])
  await store('Da Zita', 'pizza')
  await load()
  await expect.poll(notes).toEqual([[['pizza', null]], [['riso', 'a']]])
  // Its user hadn't left the field yet.
  note.chgProp({ name: 'value', value: 'ab', clid: 'me', dataTurn: 0 })
  await expect.poll(notes).toEqual([[['pizza', null]], [['riso', 'ab']]])
  // A row that waits to be shown takes another one's element, too.
  view.shops.uiRows[1]!.Name = 'Da Vito'
  view.shops.orderBy = 'Name'
  const titles = (): unknown[] => view.texts().map((texts) => (texts as unknown[])[0])
  await expect.poll(titles).toEqual(view.shops.uiRows.map((row) => row?.Name))
})

test('what somebody types and saves while the list is loaded again is no unsaved change afterwards', async () => {
  await store('Da Ida', 'sale')
  const view = createView(Shops, town.session)
  view.show()
  view.shops.orderBy = 'Name'
  await view.shops.load()
  await expect.poll(() => view.texts().length).toBe(view.shops.length)
  const { title } = view.list.elements![0] as typeof view.list.shop
  const shop = view.shops.uiRows[0]!
  const loaded = view.shops.reload()
  title.chgProp({ name: 'value', value: 'Da Eva' })
  // So does a button that also says who has done it.
  shop.Owner = 'Eva'
  expect(await shop.save()).toBe(true)
  await loaded
  const present = view.shops.uiRows.find((row) => row?.Code === shop.Code)!
  await expect.poll(() => [present.Name, present.Owner, present.updated]).toEqual(['Da Eva', 'Eva', false])
  expect(present).not.toBe(shop)
})

test('what somebody types into a list stays when the one whose documents it shows is loaded again', async () => {
  await store('Da Leo', 'olio')
  const shops = await Shop.loadCollection(town.session, {})
  const view = createView(Shops, town.session)
  view.show()
  view.shops.collection = shops
  await expect.poll(() => view.texts().length).toBe(shops.length)
  const { title } = view.list.elements![0] as typeof view.list.shop
  const loaded = shops.reload()
  title.chgProp({ name: 'value', value: 'Da Lia' })
  await loaded
  expect(shops.rows[0]!.Name).toBe('Da Lia')
})

test('what is entered in one list stays there when another one loads the same documents again', async () => {
  const shops = await Shop.loadCollection(town.session, {})
  const [first, second] = [0, 1].map(() => {
    const view = createView(Shops, town.session)
    view.show()
    view.shops.collection = shops
    return view
  })
  await expect.poll(() => second!.texts().length).toBe(shops.length)
  const ids = (): string[] => second!.list.elements!.map(({ id }) => id)
  const before = ids()
  await first!.shops.reload()
  await expect.poll(() => second!.texts().length).toBe(shops.length)
  expect(ids()).toEqual(before)
})

test('a tap in a list inside a row leaves that there, though the row isn’t shown again yet', async () => {
  await store('Da Ada', 'pane')
  const view = createView(Shops, town.session)
  view.show()
  view.shops.orderBy = 'Name'
  const load = (): Promise<unknown> => view.shops.load({ reload: true, childLevel: 1 })
  const areShown = () =>
    expect
      .poll(() => view.texts())
      .toEqual(view.shops.uiRows.map((shop) => [shop?.Name, shop?.tags.rows.map((tag) => tag?.Text)]))
  await load()
  await areShown()
  const { tags } = view.list.elements![0] as typeof view.list.shop
  const { id: obj } = tags.elements![0] as typeof tags.tag
  await store('Da Zoe', 'riso')
  await load()
  view.shops.orderBy = 'Name desc'
  handleEvents(town.session, { sid: '', content: [{ obj, id: 'onClick' }] })
  await town.sent()
  await areShown()
})
