import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { Collection } from '../collection'
import { Document } from '../document'
import { openTown, Shop, Tag } from '../../../test/support/town'
import type { Town } from '../../../test/support/town'

let town: Town
beforeAll(async () => {
  town = await openTown('SQLite')
})
afterAll(() => town.close())

function storedShop(): Shop {
  const shop = new Shop(town.session, {
    Code: 'a',
    Name: 'Da Gino',
    Opened: new Date('2024-02-29T18:30:00.123Z'),
  })
  shop.Logo = Uint8Array.of(1, 2)
  shop.tags.add({ Number: 1, Text: 'pizza' })
  shop.setOriginal()
  return shop
}

const travel = (json: unknown): unknown => JSON.parse(JSON.stringify(json))

describe('a document', () => {
  test('writes what it holds, and with its state what it held', () => {
    const shop = storedShop()
    const plain = {
      '@s.type': 'Town.Shop',
      Code: 'a',
      Name: 'Da Gino',
      Opened: '2024-02-29T18:30:00.123Z',
      Logo: 'data:application/octet-stream;base64,AQI=',
      tags: [{ Number: 1, Text: 'pizza' }],
    }
    expect(travel(shop)).toEqual(plain)
    shop.Rating = 4
    shop.Name = null
    shop.setError('Campo obbligatorio', 'Name')
    const form = { skipStatus: false, skipOriginals: false, skipNulls: false, childLevel: 0 }
    expect(Object.entries(shop.intoJSON(form)).slice(5, 10)).toEqual([
      ['@s.type', 'Town.Shop'],
      ['Code', 'a'],
      ['Name', null],
      ['@e.Name', 'Campo obbligatorio'],
      ['@o.Name', 'Da Gino'],
    ])
  })

  test('is the same at the other end', () => {
    const shop = storedShop()
    shop.Rating = 4
    shop.tags.rows[0]!.Text = 'panini'
    const sent = travel(shop.intoJSON({ skipStatus: false, skipOriginals: false, skipNulls: false }))
    const read = Document.fromJSON(town.session, sent) as Shop
    expect(read).toBeInstanceOf(Shop)
    expect([read.Opened, read.Logo, read.Rating]).toEqual([shop.Opened, shop.Logo, 4])
    expect([...read.originalValues!.keys(), read.loaded, read.tags.loaded]).toEqual(['Rating', true, true])
    expect([read.tags.rows[0]?.parent, read.tags.rows[0]?.getOriginalValue('Text')]).toEqual([read, 'pizza'])
  })

  test('can only be of a class that is registered, and that is asked for', () => {
    const read = (json: object) => () => Tag.fromJSON(town.session, json)
    expect(read({ '@s.type': 'Town.Shop' })).toThrow('Class Town.Shop not extend Town.Tag')
    expect(read({ '@s.type': 'Collection' })).toThrow('Class Collection not found')
    expect(() => Document.fromJSON(town.session, {})).toThrow('Class not defined')
  })

  test('keeps what it needs to work, whatever it is sent', () => {
    const sent = `{ "save": "x", "remote": true, "__proto__": { "app": 1 }, "intProps": {}, "constructor": 1, "note": "x" }`
    const shop = Shop.fromJSON(town.session, sent)
    expect([typeof shop.save, shop.remote, shop.app, shop.class]).toEqual([
      'function',
      false,
      town.session,
      Shop,
    ])
    expect(Reflect.get(shop, 'note')).toBe('x')
  })

  test('lets a caller rename, add and drop attributes', () => {
    const json = storedShop().intoJSON({
      childLevel: 0,
      replacer(_object, attribute) {
        if (attribute.other === 0) Object.assign(attribute, { name: 'kind', value: 'shop' })
        else if (attribute.name === 'Name') attribute.name = 'title'
        else if (attribute.name.startsWith('@') || attribute.name === 'Logo') attribute.name = ''
      },
    })
    expect(json).toEqual({ Code: 'a', title: 'Da Gino', Opened: '2024-02-29T18:30:00.123Z', kind: 'shop' })
  })
})

test('a collection keeps the documents that it has, and takes the order of those that come', () => {
  const tags = new Collection(town.session, Tag)
  for (const Number of [1, 2, 3]) tags.add({ Number, Text: 'old' })
  const [first, , third] = tags.rows
  tags.loadFromJSON([
    { Number: 3, Text: 'three' },
    { Number: 4, Text: 'four' },
    { Number: 1, Text: 'one' },
  ])
  expect([...tags].map(({ Text }) => Text)).toEqual(['three', 'four', 'one'])
  expect([tags.rows[0], tags.rows[2], tags.count]).toEqual([third, first, 3])
})

test.each(['added elsewhere', 'removed first'])(
  'a child that came as JSON goes back to its parent when its move is undone: %s',
  (move) => {
    const shops = new Collection<Shop>(town.session, Shop)
    const sent = { Number: 1, Shop: 'a', Text: 'pizza', '@s.loaded': true }
    shops.loadFromJSON([{ Code: 'a', tags: [sent] }, { Code: 'b' }])
    const [from, to] = shops.rows.map((shop) => shop!.tags)
    const tag = from!.rows[0]!
    if (move === 'removed first') from!.remove(tag)
    to!.add(tag)
    expect([from!.length, to!.length, tag.getColumn('Shop')]).toEqual([0, 1, 'b'])
    shops.undoChanges()
    expect([from!.rows[0], to!.length, tag.getColumn('Shop'), shops.isModified()]).toEqual([
      tag,
      0,
      'a',
      false,
    ])
  },
)

test('a collection is written page by page, wherever its documents have come from', () => {
  const tags = new Collection(town.session, Tag)
  tags.dataPageSize = 2
  for (const Number of [1, 2, 3]) tags.add({ Number })
  expect([0, 1, 2].map((page) => tags.intoJSON({ page }))).toEqual([
    [{ Number: 1 }, { Number: 2 }],
    [{ Number: 3 }],
    [],
  ])
})
