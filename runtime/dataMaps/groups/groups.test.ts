// Lists whose rows stand in groups, with headers and footers.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { defineShops, openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'
import { createView } from '../../view/createView'
import { box, screenOf } from '../../view/design'
import { RemElem } from '../../view/remElem'
import type { TreeNode } from '../../view/treeNode'
import { DataMap } from '../dataMap'
import type { DataMapDefinition } from '../dataMap'

/**
 * All tests share one store, so rows that a test inserts into "Negozio" stay for the next one. A
 * test that loads rows needs an empty table: it deletes the old rows itself or relies on the test
 * before it to have done so.
 */
let store: ShopStore
beforeAll(async () => {
  store = await openShops()
})
afterAll(() => store.close())

/**
 * The boxes `first` and `last` belong to no template. They stay in the list whatever the map does,
 * so a copy that lands on the wrong side of them breaks the expected order.
 */
class Grouped extends screenOf('Grouped', {
  page: box({
    children: {
      list: box({ children: { first: box(), header: box(), row: box(), footer: box(), last: box() } }),
    },
  }),
}) {
  /**
   * `onBuild` reads these while the view is created, so `open` must set them before it calls
   * `createView`. Subclasses share them through `Grouped.options`.
   */
  static options: DataMapDefinition = {}
  shops!: DataMap

  override onBuild(): void {
    const { header, row, footer } = this.page.list
    this.shops = defineShops(this.addPart(new DataMap(this, { name: 'shops', ...Grouped.options })))
    this.shops.onBind = () => {
      this.shops.headerTemplate = header
      this.shops.footerTemplate = footer
      this.shops.template = row
      this.shops.linkElementToColumn('Nome', row)
      // The header shows the vote and the row the name. With several group columns the header of
      // an inner group shows the vote too, so "1 1" in an expected text is an outer header
      // followed by an inner one.
      this.shops.linkElementToColumn('Voto', header)
    }
    // The cardinality counts all rows of the group, also those that are closed or lie behind the
    // shown part of a long list.
    this.shops.onFooterComposition = (group, element) => {
      element.innerText = `= ${group.cardinality}`
    }
  }
}

async function open(groupBy: string, options: DataMapDefinition = {}, Screen = Grouped): Promise<Grouped> {
  Grouped.options = { groupBy, orderBy: 'Nome', ...options }
  const view = createView(Screen, store.session)
  view.show()
  // Takes the commands that built the screen. What `shown` replays later must start exactly from
  // the ids noted in `onPage` below.
  await store.sent()
  onPage.set(
    view.page.list,
    view.page.list.elements!.map((element) => element.id),
  )
  return view
}

/** "b1+" is an open shop with the name "b" and the vote 1. */
function fill({ shops }: Pick<Grouped, 'shops'>, rows: string): void {
  // Destructures each word by its characters, so "b1+" gives "b", "1" and "+". Names and votes can
  // have only one character here; a minus or a missing sign both mean a closed shop. Rows already
  // in the map stay, and the new ones are added to them.
  for (const [Nome = '', vote, sign] of rows.split(' '))
    shops.add({ Nome, Voto: Number(vote), Attivo: sign === '+' })
  shops.sort(true)
}

interface Shown {
  shops: DataMap
  page: { list: Pick<RemElem, 'id' | 'elements'> }
}

/** The ids of the list's elements in the renderer, after all commands. */
const onPage = new WeakMap<Shown['page']['list'], string[]>()

/** The texts of everything that is shown. Also checks that the renderer has the same order. */
async function shown({ shops, page }: Shown): Promise<string> {
  // Headers, rows and footers are updated some time after the change. Without this wait the texts
  // and commands would be those of a half-finished list.
  while (!shops.rowUpdates.isEmpty) await new Promise((resolve) => setTimeout(resolve, 1))
  const before = onPage.get(page.list) ?? []
  onPage.set(page.list, before)
  for (const { obj, id, cnt } of await store.sent()) {
    const { child, sib, ...removed } = cnt as { child?: { id: string }; sib?: string; id?: string }
    // Only the direct children of the list are replayed. The order inside a header that contains
    // its rows is checked by the texts alone.
    if (obj !== page.list.id) continue
    // A child that is there already moves.
    const known = before.indexOf(removed.id ?? child?.id ?? '')
    if (known >= 0) before.splice(known, 1)
    // The moved child must be out of the list before the place of its sibling is looked up. To
    // move h before b in [h, a, b], removing h first leaves b at 1 and gives [a, h, b]; the old
    // index 2 would give [a, b, h]. Without a sibling the child goes to the end.
    if (id === 'insertBefore') before.splice(sib ? before.indexOf(sib) : before.length, 0, child!.id)
  }
  // `before` is the very array kept in `onPage`, so the next call goes on from the state reached
  // here.
  expect(before).toEqual((page.list.elements ?? []).map((element) => element.id))
  return texts(page.list.elements ?? []).join(' ')
}

function texts(nodes: readonly TreeNode[]): string[] {
  return nodes.flatMap((node) => {
    // A hidden element also hides what is inside it, so a closed group whose header contains its
    // rows yields none of their texts.
    if (!(node instanceof RemElem) || node.style.display === 'none') return []
    const own = node.innerText ?? ''
    return [...(own === '' ? [] : [own]), ...texts(node.elements ?? [])]
  })
}

test('each group stands between its header and its footer, whatever comes and goes', async () => {
  const view = await open('Voto')
  const { shops } = view
  fill(view, 'a1 b1 d3')
  expect(await shown(view)).toBe('1 a b = 2 3 d = 1')
  shops.add({ Nome: 'c', Voto: 2 }, { index: 2 })
  shops.add({ Nome: 'a2', Voto: 1 }, { index: 1 })
  expect(await shown(view)).toBe('1 a a2 b = 3 2 c = 1 3 d = 1')
  // The rows are now a, a2, b, c, d. Index 4 is d, the only row of group 3, so its header and
  // footer go too. Index 0 is a; its group keeps its header because a2 is now the first row.
  shops.remove(shops.rows[4])
  shops.delete(shops.rows[0])
  expect(await shown(view)).toBe('1 a2 b = 2 2 c = 1')
  shops.clear()
  // The two elements left are `first` and `last`.
  expect([await shown(view), view.page.list.elements?.length]).toEqual(['', 2])
  await view.close()
})

test('a row that comes first in the list also comes first in its group, and stays where it belongs', async () => {
  const view = await open('Voto')
  const { shops } = view
  fill(view, 'a1 c2')
  // Group 2 exists already, so it keeps its place behind group 1 although b is now the first row
  // of the list. Only b itself is sorted in, before c.
  shops.insert({ Nome: 'b', Voto: 2 }, { index: 0 })
  expect(await shown(view)).toBe('1 a = 1 2 b c = 2')
  shops.sort()
  expect(await shown(view)).toBe('1 a = 1 2 b c = 2')
  // A new group comes where its row is, though a row of an earlier group follows.
  shops.add({ Nome: 'e', Voto: 1 })
  // d stands between c and e. Its group is placed by the position of d, which is behind the first
  // rows of groups 1 and 2, so it comes third.
  shops.insert({ Nome: 'd', Voto: 3 }, { index: 3 })
  expect(await shown(view)).toBe('1 a e = 2 2 b c = 2 3 d = 1')
  await view.close()
})

test('a change in a group composes only the row that has changed', async () => {
  const view = await open('Voto, Attivo')
  const { shops } = view
  fill(view, 'a1 b1 c1+ d1+')
  await shown(view)
  const composed: unknown[] = []
  // Set after the first `shown`, so that the composition of the four initial rows isn't recorded.
  shops.onRowComposition = (row) => composed.push(row.getColumn('Nome'))
  shops.uiRows.at(-1)!.setValue('Nome', 'e')
  await shown(view)
  expect(composed).toEqual(['e'])
  await view.close()
})

test('groups inside groups open and close', async () => {
  // Level 0 is the outermost. A new group is open if its level is at most this number, so the
  // groups by vote are open and those by `Attivo` closed.
  const view = await open('Voto, Attivo', { expandedGroupLevels: 0 })
  const { shops } = view
  fill(view, 'a1- b1+ c1+ d2+')
  expect(await shown(view)).toBe('1 1 = 1 1 = 2 = 3 2 2 = 1 = 1')
  // The second inner group of vote 1 holds the open shops b and c. It remains open while its outer
  // group is closed, and so b and c come back with it below.
  shops.groups[0]!.groups[1]!.expanded = true
  expect(await shown(view)).toBe('1 1 = 1 1 b c = 2 = 3 2 2 = 1 = 1')
  shops.groups[0]!.expanded = false
  expect(await shown(view)).toBe('1 = 3 2 2 = 1 = 1')
  shops.groups[0]!.expanded = true
  expect(await shown(view)).toBe('1 1 = 1 1 b c = 2 = 3 2 2 = 1 = 1')
  await view.close()
})

test('rows and footer can stand inside the header', async () => {
  class Nested extends screenOf('Nested', {
    page: box({
      children: {
        list: box({
          children: {
            header: box({
              children: { title: box(), rows: box({ children: { row: box() } }), footer: box() },
            }),
            last: box(),
          },
        }),
      },
    }),
  }) {
    shops!: DataMap

    override onBuild(): void {
      const { header } = this.page.list
      this.shops = defineShops(this.addPart(new DataMap(this, { groupBy: 'Voto, Attivo', orderBy: 'Nome' })))
      this.shops.onBind = () => {
        this.shops.headerTemplate = header
        // Both the footer and the row are inside the header template, so each copy of a header
        // brings its own holder for the rows, the inner headers and the footer.
        this.shops.footerTemplate = header.footer
        this.shops.template = header.rows.row
        this.shops.linkElementToColumn('Nome', header.rows.row)
        this.shops.linkElementToColumn('Voto', header.title)
      }
      this.shops.onFooterComposition = ({ cardinality }, element) =>
        void (element.innerText = `= ${cardinality}`)
    }
  }
  const view = createView(Nested, store.session)
  view.show()
  await store.sent()
  // The header template has left the list by now, so only `last` is there at the start.
  onPage.set(view.page.list, [view.page.list.last.id])
  fill(view, 'a1- b1+ c2+ d2+')
  expect(await shown(view)).toBe('1 1 a = 1 1 b = 1 = 2 2 2 c d = 2 = 2')
  // An outermost group has no owner, so its own header and footer aren't hidden when it closes: "1
  // = 2" stays and only the inner groups vanish.
  view.shops.groups[0]!.expanded = false
  view.shops.add({ Nome: 'c2', Voto: 2, Attivo: true }, { index: 3 })
  expect(await shown(view)).toBe('1 = 2 2 2 c c2 d = 3 = 3')
  // The row goes into the closed group. It isn't seen, but the total rises from 2 to 3.
  view.shops.add({ Nome: 'e', Voto: 1, Attivo: true })
  expect(await shown(view)).toBe('1 = 3 2 2 c c2 d = 3 = 3')
  expect(view.page.list.elements?.at(-1)).toBe(view.page.list.last)
  await view.close()
})

test('a grouped list in each row of another one keeps its headers when the row comes back or gets others', async () => {
  class Streets extends screenOf('Streets', {
    page: box({
      children: { street: box({ children: { list: box({ children: { header: box(), row: box() } }) } }) },
    }),
  }) {
    streets!: DataMap

    override onBuild(): void {
      const { street } = this.page
      this.streets = defineShops(this.addPart(new DataMap(this, { orderBy: 'Codice', maxRows: 2 })))
      this.streets.onBind = () => (this.streets.template = street)
      const shops = this.streets.addPart(new DataMap(this, { name: 'shops', groupBy: 'Voto' }, this.streets))
      defineShops(shops).onBind = () => {
        shops.headerTemplate = street.list.header
        shops.template = street.list.row
        shops.linkElementToColumn('Voto', street.list.header)
        shops.linkElementToColumn('Nome', street.list.row)
      }
      // The inner map is filled once, during the build, and both streets show these same rows in
      // their own copies of the list.
      fill({ shops }, 'a1 b2')
    }
  }
  const view = createView(Streets, store.session)
  view.show()
  // Reads the elements on the server only and doesn't skip hidden ones. As nothing waits for the
  // updates here, the expectations poll.
  const texts = (): string[] =>
    (view.page.elements as (typeof view.page.street)[]).map(({ list }) =>
      (list.elements as RemElem[]).map(({ innerText }) => innerText).join(' '),
    )
  await store.insert({ Nome: 'x' }, { Nome: 'y' })
  await view.streets.load()
  await expect.poll(texts).toEqual(['1 a 2 b', '1 a 2 b'])
  const [first] = view.streets.rows
  first!.hidden = true
  await expect.poll(texts).toEqual(['1 a 2 b'])
  first!.hidden = false
  await expect.poll(texts).toEqual(['1 a 2 b', '1 a 2 b'])
  await view.streets.reload()
  await expect.poll(texts).toEqual(['1 a 2 b', '1 a 2 b'])
  // The next test inserts its rows without emptying the table first.
  await store.sql('delete from "Negozio"')
  await view.close()
})

test('a load keeps what is closed and the elements that stay where they are', async () => {
  const view = await open('Voto')
  const { shops, page } = view
  await store.insert(
    { Nome: 'a', Voto: 1 },
    { Nome: 'b', Voto: 1 },
    { Nome: 'c', Voto: 2 },
    { Nome: 'd', Voto: 3 },
  )
  await shops.load()
  expect(await shown(view)).toBe('1 a b = 2 2 c = 1 3 d = 1')
  // The reload makes new groups. Each takes over the state and the elements of the old group with
  // the same value, so group 2 must still be closed and show "2 = 2" with its new row.
  shops.groups[1]!.expanded = false
  const headers = shops.groups.map(({ header }) => header)
  await store.sql(`delete from "Negozio" where "Nome" = 'b'`)
  await store.insert({ Nome: 'c2', Voto: 2 }, { Nome: 'd2', Voto: 3 })
  await shops.reload()
  expect(await shown(view)).toBe('1 a = 1 2 = 2 3 d d2 = 2')
  expect(shops.groups.map(({ header }) => header)).toEqual(headers)
  shops.groupBy = 'Voto desc'
  expect(await shown(view)).toBe('3 d d2 = 2 2 = 2 1 a = 1')
  for (const order of ['Nome', null]) {
    shops.orderBy = order
    shops.groupBy = 'Voto'
    await shown(view)
    shops.groupBy = null
    // Seven elements are the five rows with `first` and `last`, so no header or footer is left. c
    // and c2 are visible again although their group was closed.
    expect([await shown(view), page.list.elements?.length]).toEqual(['a c c2 d d2', 7])
  }
  await view.close()
})

test('a list can show the headings and totals of its groups without the rows', async () => {
  class Totals extends Grouped {
    override onBuild(): void {
      super.onBuild()
      const { header, footer } = this.page.list
      // Replaces the handler that `super.onBuild` has set, so the map gets no template for its
      // rows.
      this.shops.onBind = () => {
        this.shops.headerTemplate = header
        this.shops.footerTemplate = footer
        this.shops.linkElementToColumn('Voto', header)
      }
    }
  }
  const view = await open('Voto', { pageSize: 4 }, Totals)
  const { shops, page } = view
  fill(view, 'a1 b1 c2 d2 e3 f3')
  expect(await shown(view)).toBe('1 = 2 2 = 2')
  await page.list.fire('onNextPage', { pos: 100 })
  // The new row has no element of its own; it shows only in the total of group 1, which goes from
  // 2 to 3.
  shops.add({ Nome: 'g', Voto: 1 })
  expect(await shown(view)).toBe('1 = 3 2 = 2 3 = 2')
  expect(page.list.elements?.at(-1)).toBe(page.list.last)
  await view.close()
})

test('rows stay above the total of their group when they are loaded again, also where groups have no header', async () => {
  class Totals extends Grouped {
    override onBuild(): void {
      super.onBuild()
      const { row, footer } = this.page.list
      this.shops.onBind = () => {
        this.shops.footerTemplate = footer
        this.shops.template = row
        this.shops.linkElementToColumn('Nome', row)
      }
    }
  }
  await store.sql('delete from "Negozio"')
  const view = await open('Voto', {}, Totals)
  await store.insert({ Nome: 'a', Voto: 1 }, { Nome: 'c', Voto: 2 }, { Nome: 'd', Voto: 2 })
  await view.shops.load()
  expect(await shown(view)).toBe('a = 1 c d = 2')
  // b belongs behind a but before the footer of group 1, which is already on the screen when the
  // reload brings b.
  await store.insert({ Nome: 'b', Voto: 1 })
  await view.shops.reload()
  expect(await shown(view)).toBe('a b = 2 c d = 2')
  await view.close()
})

test('a long list counts headers and footers with its rows', async () => {
  const view = await open('Voto', { pageSize: 4 })
  const { shops, page } = view
  fill(view, 'a1 b1 c2 d2 e3 f3 g4 h4')
  expect(await shown(view)).toBe('1 a b = 2 2 c d = 2')
  await page.list.fire('onNextPage', { pos: 100 })
  // The page of 4 brings two rows with their header and footer, not four rows.
  expect(await shown(view)).toBe('1 a b = 2 2 c d = 2 3 e f = 2')
  for (const group of shops.groups) group.expanded = false
  // Closed groups take two elements each, so all four fit.
  expect(await shown(view)).toBe('1 = 2 2 = 2 3 = 2 4 = 2')
  await view.close()
})

test('a row that comes back among those of a long list brings the footer of its group', async () => {
  const view = await open('Voto', { pageSize: 3 })
  const { shops } = view
  fill(view, 'a1 b1 c1 d2 e2 f3 g3 h4 i4')
  shops.pageSize = 8
  await shown(view)
  shops.rows[8]!.hidden = true
  shops.insert({ Nome: 'x', Voto: 3 }, { position: 7 })
  await shown(view)
  // Index 6 is g. Eight rows are shown, and without g the eighth is h again. As i is hidden, h is
  // also the last row of group 4, so the footer must come with it.
  shops.rows[6]!.hidden = true
  expect(await shown(view)).toBe('1 a b c = 3 2 d e = 2 3 f x = 2 4 h = 1')
  await view.close()
})

test('a list of closed groups grows as the user scrolls', async () => {
  // With -1 even the outermost groups, at level 0, start closed.
  const view = await open('Voto', { pageSize: 3, expandedGroupLevels: -1 })
  const { shops, page } = view
  fill(view, 'a1 b1 c2 d2 e3 f3')
  expect(await shown(view)).toBe('1 = 2 2 = 2')
  // `moreRows` names the header of the last group shown while others are still to come, and is
  // null once all are there.
  expect(page.list.get('moreRows')).toBe(shops.groups[1]?.header?.id)
  await page.list.fire('onNextPage', { pos: 100 })
  expect([await shown(view), page.list.get('moreRows')]).toEqual(['1 = 2 2 = 2 3 = 2', null])
  await view.close()
})

test('values can be grouped by ranges, and a group computes over its rows', async () => {
  const view = await open('Voto')
  const { shops } = view
  fill(view, 'a5 b1 c3 d8')
  shops.setGroupClusters({
    Voto: [
      { range: [0, 6], label: 'low' },
      { range: [6, null], label: 'high' },
    ],
  })
  const [low, high] = shops.groups
  expect([low, high].map((group) => [group?.label, group?.value, group?.cardinality])).toEqual([
    ['low', [0, 6], 3],
    ['high', [6, null], 1],
  ])
  // The rows of a range are in the order of their votes 1, 3, 5, not of their names.
  expect(low!.rows.map((row) => row.getColumn('Nome'))).toEqual(['b', 'c', 'a'])
  const values = (['sum', 'min', 'max', 'range', 'average', 'median'] as const).map((name) =>
    low![name]('Voto'),
  )
  // From the votes 1, 3 and 5: sum 9, range 5 - 1 = 4, average 9 / 3 = 3, median 3.
  expect(values).toEqual([9, 1, 5, 4, 3, 3])
  low!.rows[1]!.setValue('Voto', null)
  // c has lost its vote 3 but stays in this group. It adds nothing to the sum, 1 + 5 = 6, and
  // counts as 0 for the minimum.
  expect([low!.sum('Voto'), low!.min('Voto')]).toEqual([6, 0])
  await view.close()
})

test('a long list that begins anew shows no group without its rows', async () => {
  const view = await open('Voto', { pageSize: 4 })
  fill(view, 'a1 b1 c2 d2 e3 f3 g4 h4')
  for (const expected of ['1 a b = 2 2 c d = 2', '1 a b = 2 2 c d = 2 3 e f = 2']) {
    expect(await shown(view)).toBe(expected)
    await view.page.list.fire('onNextPage', { pos: 100 })
  }
  // These rows join the eight from before, so group 1 has five rows named a, and b. Only four are
  // shown, and b, the last one, isn't among them: the footer has to go.
  fill(view, 'a1 a1 a1 a1')
  expect(await shown(view)).toBe('1 a a a a')
  await view.close()
})

test('a group of a long list counts all its rows, and goes when none of them is shown', async () => {
  const view = await open('Voto', { pageSize: 3 })
  const { shops } = view
  fill(view, 'a1 b1 c1 d2')
  expect(await shown(view)).toBe('1 a b c = 3')
  // e comes behind d and isn't shown. The footer is on the screen already, so it stays and counts
  // 4.
  const last = shops.add({ Nome: 'e', Voto: 1 })
  expect(await shown(view)).toBe('1 a b c = 4')
  shops.remove(last)
  // f makes group 2 begin in the shown part, so its header comes. Its last row d is still outside,
  // so it has no footer.
  const first = shops.add({ Nome: 'f', Voto: 2 }, { index: 0 })
  expect(await shown(view)).toBe('1 a b c = 3 2 f')
  // Now d is the first row of group 2 and isn't shown, so the header mustn't stay behind alone.
  first.hidden = true
  expect(await shown(view)).toBe('1 a b c = 3')
  await view.close()
})

test('groups and their rows keep their order when a later page is loaded first', async () => {
  const view = await open('Voto', { dataPagingMode: 1, dataPageSize: 3, dataPagingPreCount: true })
  const { shops } = view
  await store.sql('delete from "Negozio"')
  const rows = ['a1', 'b1', 'c1', 'd2', 'e3', 'f4', 'g4', 'h4', 'i5']
  await store.insert(...rows.map(([Nome, vote]) => ({ Nome, Voto: Number(vote) })))
  await shops.load()
  // g and h create group 4 before f is there. When page 1 arrives, f must come before them by its
  // position, and groups 2 and 3 must go between 1 and 4.
  await shops.loadPage(2)
  await shops.loadPage(1)
  expect(await shown(view)).toBe('1 a b c = 3 2 d = 1 3 e = 1 4 f g h = 3 5 i = 1')
  await view.close()
})
