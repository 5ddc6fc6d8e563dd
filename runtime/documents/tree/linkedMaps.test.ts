/*
 * Checks lists that show the documents of another list, mostly by changing one list and comparing
 * what the others show afterwards. Before each test the cart gets new tags 'b', 'a', 'c' and the
 * screen is linked to it, while one town is opened for the whole run. Texts are compared as shown,
 * but the rows to change are picked from `rows`, which keeps an order of its own and also has the
 * hidden ones. The last test does without linked lists and moves a child between two parents.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { Collection } from '../collection'
import { openTown, Shop, Tag } from '../../../test/support/town'
import type { Town } from '../../../test/support/town'

let town: Town
let cart: Collection<Tag>
let screen: Collection<Tag>

beforeAll(async () => {
  town = await openTown('SQLite')
})
afterAll(() => town.close())
beforeEach(() => {
  cart = listOf('b', 'a', 'c')
  screen = new Collection(town.session, Tag)
  screen.collection = cart
})

function listOf(...texts: string[]): Collection<Tag> {
  const tags = new Collection(town.session, Tag)
  for (const [i, Text] of texts.entries()) tags.add({ Number: i, Text })
  // Adding marks the tags as changed. This makes them the original state, so that isModified tells
  // only what a test does itself.
  tags.setOriginal()
  return tags
}

const shown = (tags: Collection<Tag>) => tags.uiRows.map((tag) => tag?.Text)

describe('a list that shows the documents of another', () => {
  test('has them in its own order, and follows every change', () => {
    const sorted = new Collection(town.session, Tag)
    sorted.orderBy = 'Text'
    sorted.collection = cart
    expect([shown(screen), shown(sorted)]).toEqual([
      ['b', 'a', 'c'],
      ['a', 'b', 'c'],
    ])
    // `rows` isn't in the sorted order: its second entry is the cart's 'a', although 'b' is shown
    // second.
    sorted.rows[1]!.Text = 'z'
    expect([cart.rows[1]?.Text, screen.rows[1]?.Text, cart.rows[1]?.updated]).toEqual(['z', 'z', true])
    // Position 0 is a wish for the screen alone. The cart gets 'aa' at its end, and the sorted
    // list places it by its text.
    screen.add({ Text: 'aa' }, { position: 0 })
    expect([shown(cart), shown(screen), shown(sorted)[0]]).toEqual([
      ['b', 'z', 'c', 'aa'],
      ['aa', 'b', 'z', 'c'],
      'aa',
    ])
    expect(cart.rows[3]?.collection).toBe(cart)
  })

  test('has each of them once, also when they are loaded again in another order', () => {
    const list = new Collection(town.session, Tag)
    // The tags belong to the cart and this list has no parent, so add only makes linked rows here.
    for (const tag of cart) list.add(tag)
    screen.collection = list
    // All are in the same group.
    const grouped = new Collection(town.session, Tag)
    grouped.groupBy = 'Shop'
    grouped.collection = list
    const loaded = new Collection(town.session, Tag)
    for (const { Number, Text } of [...cart].toReversed()) loaded.add({ Number, Text })
    list.copyFromCollection(loaded, { fickle: true })
    for (const each of [list, screen, grouped]) expect(shown(each)).toEqual(['c', 'a', 'b'])
  })

  test('has those of a group in the order in which they are loaded again', () => {
    const tags = (...numbers: number[]): Collection<Tag> => {
      const list = new Collection(town.session, Tag)
      for (const Number of numbers) list.add({ Number, Text: Number < 5 ? 'today' : 'tomorrow' })
      return list
    }
    const list = tags(2, 4, 6)
    screen.groupBy = 'Text'
    screen.collection = list
    const numbers = (): unknown[] => screen.uiRows.map((row) => row?.Number)
    // The new 1 and 3 must come between the rows that the list already has, not behind them.
    list.copyFromCollection(tags(1, 2, 3, 4, 5, 6), { fickle: true })
    expect(numbers()).toEqual([1, 2, 3, 4, 5, 6])
    // 3 is gone now. 4, 1, 2 make up the group 'today' and 6, 5 'tomorrow', so the groups one
    // after the other give the order of the load.
    list.copyFromCollection(tags(4, 1, 2, 6, 5), { fickle: true })
    expect(numbers()).toEqual([4, 1, 2, 6, 5])
  })

  test('has one that comes into another group among the others there, in the order of the load', () => {
    const list = new Collection(town.session, Tag)
    const grouped = new Collection(town.session, Tag)
    grouped.groupBy = 'Shop'
    grouped.collection = list
    // The first load puts 'b' alone into group 'y'. The second moves it to 'x', where it has to
    // stand between 'a' and 'c' and not at the end.
    for (const groupOfB of ['y', 'x']) {
      const loaded = new Collection(town.session, Tag)
      loaded.add({ Number: 1, Text: 'a', Shop: 'x' })
      loaded.add({ Number: 2, Text: 'b', Shop: groupOfB })
      loaded.add({ Number: 3, Text: 'c', Shop: 'x' })
      list.copyFromCollection(loaded, { fickle: true })
    }
    expect(shown(grouped)).toEqual(['a', 'b', 'c'])
  })

  test('can group them', () => {
    const grouped = new Collection(town.session, Tag)
    grouped.groupBy = 'Text'
    grouped.collection = cart
    const groups = () => grouped.groups.map(({ value, rows }) => [value, rows.length])
    expect(groups()).toEqual([
      ['a', 1],
      ['b', 1],
      ['c', 1],
    ])
    cart.add({ Text: 'b' })
    // This is 'a', the only row of its group, so the group disappears from the other list too.
    screen.delete(screen.rows[1])
    expect(groups()).toEqual([
      ['b', 2],
      ['c', 1],
    ])
  })

  test('still follows when another list is closed first and emptied later', () => {
    const closed = new Collection(town.session, Tag)
    closed.collection = cart
    const other = new Collection(town.session, Tag)
    other.collection = cart
    closed.close()
    closed.collection = undefined
    // The cart's row is the document itself, so hiding it counts for the lists that are still
    // linked.
    cart.rows[0]!.hidden = true
    expect([shown(screen), shown(other)]).toEqual([
      ['a', 'c'],
      ['a', 'c'],
    ])
  })

  test('adds, removes and clears there', () => {
    screen.remove(screen.rows[0])
    expect([shown(cart), shown(screen)]).toEqual([
      ['a', 'c'],
      ['a', 'c'],
    ])
    cart.delete(cart.rows[1])
    expect([shown(screen), screen.isModified()]).toEqual([['a'], true])
    // Undoing brings back 'c', which was deleted, but not 'b', which remove has taken out of the
    // cart.
    screen.undoChanges()
    expect(shown(screen)).toEqual(['a', 'c'])
    // This empties the cart as well. For that reason setCollection lets go of the inner collection
    // before it clears a list.
    screen.clear()
    expect([cart.length, screen.length]).toEqual([0, 0])
  })

  test('brings the children of a document again, each list in its own order', async () => {
    const shop = new Shop(town.session, { Name: 'Da Gino' })
    shop.inserted = true
    for (const Text of ['b', 'a']) shop.tags.insert({ Text })
    expect(await shop.save()).toBe(true)
    const sorted = new Collection(town.session, Tag)
    sorted.orderBy = 'Text desc'
    for (const list of [screen, sorted]) list.collection = shop.tags
    // The screen has no parent, so shownChildren leads the load to the shop's tags, and from there
    // the documents reach both lists.
    await screen.reload()
    expect([screen, shop.tags, sorted].map(shown)).toEqual([
      ['a', 'b'],
      ['a', 'b'],
      ['b', 'a'],
    ])
    screen.addFilter('Text', 'a')
    await screen.reload()
    expect([screen, shop.tags].map(shown)).toEqual([['a'], ['a']])
    // The screen's filter was only lent for the previous load. The shop's tags no longer have it
    // and bring both again.
    await shop.tags.reload()
    expect(shown(screen)).toEqual(['a', 'b'])
    screen.clearFilters()
    const all = new Collection(town.session, Tag)
    for (const list of [screen, sorted]) list.collection = all
    all.copyFromCollection(listOf('d', 'f', 'e'))
    expect([all, sorted].map(shown)).toEqual([
      ['d', 'f', 'e'],
      ['f', 'e', 'd'],
    ])
    // Neither the screen nor the list that it shows has a parent now, so the tags are loaded
    // without a shop, and the two saved ones replace 'd', 'f' and 'e'.
    await screen.reload()
    expect(shown(sorted)).toEqual(['b', 'a'])
  })

  test('gives it what is inserted, and knows places although it hides rows', () => {
    const other = new Collection(town.session, Tag)
    other.collection = cart
    other.rows[0]!.hidden = true
    const added = screen.insert({ Text: 'new' }, { position: 3 })
    expect([added.collection, cart.rows.at(-1), cart.isModified()]).toEqual([cart, added, true])
    // Adding a document that is already here moves it to the end. Its linked rows are made anew,
    // so the other list shows 'b' again although it had hidden it.
    cart.add(cart.rows[0]!)
    expect([shown(cart), shown(other)]).toEqual([
      ['a', 'c', 'new', 'b'],
      ['a', 'c', 'new', 'b'],
    ])
    cart.rows[0]!.hidden = true
    // An index counts hidden rows: with 'a' there are four, so 4 is the end although only three
    // are shown.
    cart.add({ Text: 'd' }, { index: 4 })
    expect([shown(cart), shown(screen)]).toEqual([
      ['c', 'new', 'b', 'd'],
      ['c', 'new', 'b', 'd'],
    ])
  })

  test('shows what the other one gets in the middle where it belongs in its own order', () => {
    const [sorted, short] = [new Collection(town.session, Tag), new Collection(town.session, Tag)]
    sorted.orderBy = 'Text'
    for (const list of [sorted, short]) list.collection = cart
    for (const row of short.rows.slice(0, 2)) row!.hidden = true
    // The short list shows one row, so placeIn lowers 3 to 1 and 'bb' follows 'c'. The sorted list
    // ignores the position and goes by the text.
    cart.add({ Text: 'bb' }, { position: 3 })
    expect([shown(sorted), shown(short)]).toEqual([
      ['a', 'b', 'bb', 'c'],
      ['c', 'bb'],
    ])
    const other = listOf('a', 'd')
    sorted.collection = other
    other.add({ Text: 'b' }, { position: 1 })
    other.add({ Text: 'c' }, { index: 0 })
    // A row that comes back after its deletion must take its place by value again.
    for (const deleted of [true, false]) other.rows.at(-1)!.deleted = deleted
    expect(shown(sorted)).toEqual(['a', 'b', 'c', 'd'])
  })

  test('has no gap when the list between them has another order', () => {
    screen.orderBy = 'Text'
    const far = new Collection(town.session, Tag)
    far.orderBy = 'Text desc'
    far.collection = screen
    for (const row of far.rows.slice(0, 2)) row!.hidden = true
    // The screen puts 'd' at position 3 by its text. The far list, with one visible row, must not
    // take that position over, and goes by the index alone.
    far.insert({ Text: 'd' }, { index: 3 })
    expect(shown(far)).toEqual(['c', 'd'])
  })

  test('hides a row for itself alone, and all when the document hides', () => {
    screen.rows[0]!.hidden = true
    expect([shown(cart), shown(screen)]).toEqual([
      ['b', 'a', 'c'],
      ['a', 'c'],
    ])
    cart.rows[1]!.hidden = true
    expect([shown(cart), shown(screen)]).toEqual([['b', 'c'], ['c']])
  })

  test('lets go of them', () => {
    const [document] = cart.rows
    screen.position = 1
    screen.close()
    cart.add({ Text: 'd' })
    // A closed list keeps its three rows but no longer follows the cart, and the document has let
    // go of its linked row.
    expect([screen.length, document?.uiProps.refDocuments]).toEqual([3, []])
    screen.setIsOpen(true)
    expect([shown(screen), screen.row?.Text]).toEqual([['b', 'a', 'c', 'd'], 'a'])
    screen.close()
    screen = new Collection(town.session, Tag)
    screen.document = document!
    expect([shown(screen), document?.collection]).toEqual([['b'], cart])
    screen.document = null
    expect(screen.length).toBe(0)
  })

  test('can have columns of its own', () => {
    const marked = new Collection<Tag & { Mark?: string | null }>(town.session)
    marked.setRowClass(Tag, [{ name: 'Mark', datatype: 'vc' }])
    marked.collection = cart
    marked.rows[0]!.Mark = 'x'
    expect([marked.rows[0]?.Mark, marked.rows[0]?.Text, cart.isModified()]).toEqual(['x', 'b', false])
    expect(JSON.stringify(marked.rows[0])).not.toContain('Mark')
    // insert returns the cart's document, not the linked row. Both share one object for the added
    // columns, so '!' shows up in the marked list.
    marked.insert({ Text: 'd', Mark: 'y' }).Mark += '!'
    marked.add({ Text: 'e', Mark: 'z' })
    expect(marked.rows.map((row) => row?.Mark)).toEqual(['x', undefined, undefined, 'y!', 'z'])
  })
})

test('a child moves from parent to parent, and back when that is undone', () => {
  const events: string[] = []
  class Watched extends Shop {
    override onChildAdded(_collection: Collection, child: Tag): void {
      events.push(`${this.Name} + ${child.Text}`)
    }
    override onChildRemoved(_collection: Collection, child: Tag): void {
      events.push(`${this.Name} - ${child.Text}`)
    }
  }
  const [gino, pia] = ['Gino', 'Pia'].map((Name) => new Watched(town.session, { Code: Name, Name }))
  const tag = gino!.tags.add({ Text: 'pizza' })
  // remove notes the old parent only for a child that isn't inserted. Without this step the tag
  // would still be new, and the move couldn't be undone.
  gino!.setOriginal()
  pia!.tags.add(tag)
  expect([tag.parent, tag.collection, gino!.tags.length]).toEqual([pia, pia!.tags, 0])
  tag.restoreOriginal()
  expect([tag.parent, tag.collection]).toEqual([gino, gino!.tags])
  // On each move the old parent hears of the removal before the new one hears of the addition.
  expect(events).toEqual(['Gino + pizza', 'Gino - pizza', 'Pia + pizza', 'Pia - pizza', 'Gino + pizza'])
})
