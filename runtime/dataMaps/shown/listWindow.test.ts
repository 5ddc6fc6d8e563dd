// A list of a million rows, of which only those near the screen have elements.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import type { TestSession } from '../../../test/support/session'
import { PEOPLE, PhoneBook, phoneBook } from '../../../test/support/phoneBook'
import { createView } from '../../view/createView'
import { box, screenOf } from '../../view/design'
import { widen } from './listWindow'

// What is missing is halved, rounded up, and put on both sides. In the second case 20 of 31 rows
// are asked for, so 11 are missing, 6 go to each side, and 4 to 36 holds 32 rows. At the start of
// the list the half that finds no room is added behind (0 to 50). At its end it is cut off, and 80
// to 100 holds 20 rows.
test.each([
  [
    { start: 10, end: 30 },
    { least: 30, count: 1000 },
    { start: 5, end: 35 },
  ],
  [
    { start: 10, end: 30 },
    { least: 31, count: 1000 },
    { start: 4, end: 36 },
  ],
  [
    { start: 0, end: 30 },
    { least: 50, count: 100 },
    { start: 0, end: 50 },
  ],
  [
    { start: 90, end: 100 },
    { least: 30, count: 100 },
    { start: 80, end: 100 },
  ],
])('a window %j with %j becomes %j', (asked, limits, window) => {
  expect(widen(asked, limits)).toEqual(window)
})

class People extends screenOf('People', { list: box({ children: { row: box() } }) }) {
  people!: PhoneBook

  override onBuild(): void {
    this.people = this.addPart(new PhoneBook(this, { name: 'people', ...phoneBook }))
    this.people.onBind = () => {
      this.people.template = this.list.row
      this.people.linkElementToColumn('Numero', this.list.row)
    }
  }

  /** The numbers of the people that have elements, in the order of the list. */
  get numbers(): unknown[] {
    const rows = (this.list.elements ?? []) as (typeof this.list.row)[]
    // Elements that wait for another row stay in the list and are hidden, so they must not count.
    const visible = rows.filter((row) => row.visible)
    // An element that passes to another row may keep its place among the elements, so the order
    // has to come from the rownum.
    return visible.sort((one, other) => one.rownum! - other.rownum!).map((row) => row.innerText)
  }

  async scroll(start: unknown, end: unknown): Promise<void> {
    this.list.handleEvent({ obj: this.list.id, id: 'onMissingRecord', content: { start, end } })
    await this.settled()
  }

  /**
   * Two polls in a row must find the same rows and pages, with no update or load under way. One
   * quiet moment isn't enough, because the window loads one page after another and is idle between
   * them.
   */
  async settled(): Promise<void> {
    let last = ''
    await expect
      .poll(
        () => {
          const now = JSON.stringify([this.numbers, this.people.pages.loadedPages])
          const isSame = now === last && this.people.rowUpdates.isEmpty && !this.people.loadingData
          last = now
          return isSame
        },
        { interval: 1 },
      )
      .toBe(true)
  }
}

let opened: TestSession
let view: People
let people: PhoneBook
beforeEach(async () => {
  opened = openSession()
  view = createView(People, opened.session)
  people = view.people
  view.show()
  await people.load()
  await view.settled()
})
afterEach(() => view.close())

/**
 * Positions count from 0 and the people from 1, so `numbers(0, 20)` gives 1 to 20, the people at
 * positions 0 to 19.
 */
const numbers = (from: number, to: number): number[] =>
  Array.from({ length: to - from }, (_, i) => from + i + 1)

test('elements pass from row to row, and only the pages around the screen are loaded', async () => {
  expect([view.list.get('rowCount'), view.numbers]).toEqual([PEOPLE, numbers(0, 20)])
  await view.scroll(0, 40)
  // Noted once the window has grown to 40 rows. From here on it keeps that size, so later scrolls
  // need no further element.
  const elements = new Set(view.list.elements)
  for (const start of [30, 500_000, 999_960]) {
    await view.scroll(start, start + 40)
    expect(view.numbers).toEqual(numbers(start, start + 40))
  }
  expect(new Set(view.list.elements)).toEqual(elements)
  for (let start = 0; start < 25_000; start += 1000) await view.scroll(start, start + 40)
  expect(people.pages.loadedPages.length).toBeLessThan(30)
  expect([...people].length).toBeLessThan(3000)
  // What the user has changed stays, however far away it is.
  people.uiRows[24_005]!.setValue('Nome', 'Zoe')
  for (let start = 25_000; start < 50_000; start += 1000) await view.scroll(start, start + 40)
  expect(people.uiRows[24_005]?.getColumn('Nome')).toBe('Zoe')
})

test('a row that its user drags stays there, and no other is lost, however far he scrolls meanwhile', async () => {
  await view.scroll(1980, 2020)
  people.position = 2000
  const row = people.uiRows[1998]!
  row.followElement(row.element!, 2001)
  await view.settled()
  // The row at position 1998 has the number 1999. Dropped at 2001 it lets 2000, 2001 and 2002 move
  // up by one. The current row was 2001, and stays it at its new position.
  const dragged = [...numbers(1980, 1998), 2000, 2001, 2002, 1999, ...numbers(2002, 2020)]
  expect([view.numbers, people.row?.getColumn('Numero')]).toEqual([dragged, 2001])
  people.position = 0
  for (let start = 3000; start < 30_000; start += 1000) await view.scroll(start, start + 40)
  await view.scroll(1980, 2020)
  expect(view.numbers).toEqual(dragged)
})

test('a screen may show more rows than many pages have, and loads each of them once', async () => {
  people.dataPageSize = 7
  await people.reload()
  let loads = 0
  people.beforeLoad = () => {
    if (++loads > 50) throw new Error('The list loads without end')
  }
  // With 7 rows to a page, 200 rows span 29 pages, and a few more are loaded ahead. The limit of
  // 50 leaves room for these, but not for loading them twice.
  await view.scroll(5000, 5200)
  expect(view.numbers).toEqual(numbers(5000, 5200))
  expect(loads).toBeLessThan(50)
})

test('rows of a new load stand in their order for screen readers, too', async () => {
  await people.load({ reload: true })
  await view.settled()
  // Not sorted by rownum as in `numbers`, because here the order of the elements themselves
  // matters.
  const rows = (view.list.elements as (typeof view.list.row)[]).filter((row) => row.visible)
  expect(rows.map((row) => row.rownum)).toEqual(rows.map((_, at) => at))
})

test('a load that fails leaves the rows where their user has scrolled', async () => {
  await view.scroll(5000, 5040)
  vi.spyOn(people, 'execQuery').mockRejectedValueOnce(new Error('no network'))
  await expect(people.reload()).rejects.toThrow('no network')
  await view.settled()
  expect([people.count, view.numbers]).toEqual([PEOPLE, numbers(5000, 5040)])
})

test('rows that come and go above the screen move those on it', async () => {
  await view.scroll(1000, 1040)
  people.delete(people.rows[1005])
  people.insert({ Numero: -1 }, { index: 1003, position: 1003 })
  await view.settled()
  const [first, second, third, ...others] = numbers(1000, 1040)
  // Number 1006 has gone from position 1005 and -1 has come at 1003, so 1004 and 1005 move down by
  // one and those from 1007 on keep their places.
  expect(view.numbers).toEqual([first, second, third, -1, 1004, 1005, ...others.filter((one) => one > 1006)])
  people.delete(people.rows[0])
  await view.settled()
  expect([view.list.get('rowCount'), view.numbers[0]]).toEqual([PEOPLE - 1, second])
  await people.reload()
  await view.settled()
  expect([view.list.get('rowCount'), view.numbers]).toEqual([PEOPLE, numbers(1000, 1040)])
})

test('each renderer of a session keeps the rows that it shows, until its page has closed', async () => {
  const { session } = opened
  const as = <T>(client: string, act: () => T): T => {
    session.cid = client
    const done = act()
    // The client is set just while `act` runs up to its first await. That is enough, since
    // `scroll` hands over its event before it waits.
    session.cid = undefined
    return done
  }
  for (const client of ['owner', 'guest']) as(client, () => session.guests.pageOpened())
  await as('owner', () => view.scroll(5000, 5040))
  for (const start of [5020, 90_000, 7000]) await as('guest', () => view.scroll(start, start + 40))
  expect(view.numbers).toEqual([...numbers(5000, 5040), ...numbers(7000, 7040)])
  as('guest', () => session.guests.pageClosed())
  // The range of a closed page goes when another renderer asks for rows, which is why the owner
  // scrolls again before the check.
  await as('owner', () => view.scroll(5010, 5050))
  expect(view.numbers).toEqual(numbers(5010, 5050))
})

// The first case is cut to 2000 rows. What is no number counts as 0, and Infinity as the end of
// the list.
test.each([
  [0, PEOPLE],
  [-5, 'x'],
  [Infinity, NaN],
  [undefined, null],
])('nobody gets a million elements by asking for %j to %j', async (start, end) => {
  await view.scroll(start, end)
  expect(view.numbers.length).toBeLessThan(2500)
})
