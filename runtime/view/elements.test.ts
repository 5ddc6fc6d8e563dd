/*
 * Opens screens in a session and compares the commands that reach the renderer with literal
 * expectations. A test builds a view, shows it, changes properties or children and then awaits
 * `sent()`, which hands over the commands gathered up to then. `openShop` does this start for most
 * tests and takes the opening command away, so that what a test reads next comes from its own
 * changes. Sessions aren't shared between tests, so a theme, language or time zone set in one
 * doesn't reach another. `update` builds the expected command for changed properties.
 */
import { expect, test, vi } from 'vitest'
import type { ClientCommand } from '../../common/protocol'
import { turnEnded } from '../../common/turns'
import { openSession } from '../../test/support/session'
import { PATIENCE } from '../../test/support/patience'
import { createView } from './createView'
import { box, input, button, screenOf } from './design'
import type { TreeNode } from './treeNode'
import { Container } from './widgets'
import { dateTime, tab, tabs } from './widgets/ionic/designs'
import { processAppMessage } from '../entry/messageIntake'

/**
 * The values matter to the tests: `$primary` is looked up in the session's theme, and the password
 * has four characters with a `maxLength` of 3, so its mask `§§§` gives away neither the text nor
 * its length.
 */
class Shop extends screenOf('Shop', {
  page: box({
    style: { 'background-color': '$primary', width: '10px' },
    children: {
      title: box({ text: 'Negozio', visible: false }),
      secret: input({ type: 'password', maxLength: 3, value: 'abcd' }),
      row: box({ children: { buy: button({ className: 'big' }) } }),
    },
  }),
}) {}

/**
 * With `offline` the updates are expected in long names such as `updateElement` and `className`,
 * without it in short ones such as `ue` and `cn`.
 */
async function openShop(offline = true) {
  const { session, sent } = openSession({ offline })
  session.theme['primary'] = '#ffc700'
  const shop = createView(Shop, session)
  shop.show()
  // Takes the opening description out of the way. Without this, each exact comparison of a later
  // `sent()` would find it in front.
  await sent()
  return { shop, page: shop.page, session, sent }
}

test('an element describes itself in short names, without what only this side knows', async () => {
  const { session, sent } = openSession()
  session.theme['primary'] = '#ffc700'
  const shop = createView(Shop, session)
  // Set before `show`, so that the opening description can already list `onClick` among the events
  // of the button.
  shop.page.row.buy.onClick = () => undefined
  shop.show()
  const [open] = await sent()
  // The page is written out in full, so one more property sent for it would fail here. The
  // children are matched only in part, because their ids aren't of interest.
  expect(open?.cnt).toHaveProperty('elements', [
    {
      id: shop.page.id,
      pid: 'Shop.page',
      n: 'page',
      c: 'Container',
      d: true,
      s: { bc: '#ffc700', width: '10px' },
      children: [
        expect.objectContaining({ n: 'title', t: 'Negozio', d: false, pid: 'Shop.page.title' }),
        expect.objectContaining({ n: 'secret', v: '§§§' }),
        expect.objectContaining({
          n: 'row',
          children: [expect.objectContaining({ n: 'buy', cn: 'big', events: ['onClick'] })],
        }),
      ],
    },
  ])
})

test.each(['text', 'content', 'title'])(
  'a tooltip with a "%s" says it in the language of its reader',
  async (name) => {
    class Help extends screenOf('Help', {
      mark: button({ tooltip: { [name]: 'Aiuto', placement: 'top' } }),
    }) {}
    const { application, session, sent } = openSession()
    // The dictionary belongs to the application, the language to the session. 'top' must come
    // through unchanged beside the translated text.
    application.i18m.languages.set('en', new Map([['Aiuto', 'Help']]))
    session.langCode = 'en'
    createView(Help, session).show()
    const [open] = await sent()
    const { elements } = open!.cnt as { elements: { tooltip: object }[] }
    expect(elements[0]!.tooltip).toStrictEqual({ [name]: 'Help', placement: 'top' })
  },
)

test('what is off the screen while the language changes speaks the new one when it is used again', async () => {
  const { page, session } = await openShop()
  session.application.i18m.languages.set('en', new Map([['Negozio', 'Shop']]))
  page.removeChild(page.title)
  // The title has no parent at this moment, so it has to catch up when it is appended: 'Negozio'
  // becomes 'Shop'.
  session.langCode = 'en'
  page.appendChild(page.title)
  expect(page.title.innerText).toBe('Shop')
  page.removeChild(page.title)
  // No dictionary leads from 'Shop' back to 'Negozio', so the copy can only be right if the text
  // of the design was kept beside the translated one.
  session.langCode = 'it'
  // As a list does with the template of its rows.
  expect(page.title.clone().innerText).toBe('Negozio')
})

test('an element that is shown can get other animations', async () => {
  const { page, sent } = await openShop()
  // `animations` counts as internal and isn't sent like other properties, so this call needs a
  // command of its own. It carries the list, not just the added entry.
  page.row.addAnimation({ trigger: 'click', type: 'fade' })
  const animations = [{ trigger: 'click', type: 'fade' }]
  expect(await sent()).toEqual([{ obj: page.row.id, id: 'updateElement', cnt: { animations } }])
})

test('the changes of one handler become one command for each element, with the last values', async () => {
  const { page, session, sent } = await openShop()
  const warn = vi.spyOn(session.dttobj, 'addWarning')
  // The title is changed first, then the button, then the title again. The title keeps its first
  // place, and of 'a' and 'b' only 'b' is sent.
  page.title.innerText = 'a'
  page.row.buy.disabled = true
  page.title.innerText = 'b'
  page.title.visible = true
  page.title.style['color'] = 'red'
  page.title.onClick = () => undefined
  // Neither of the next two lines may show up in the commands: `dataRow` is internal, and the row
  // is visible already.
  page.title.dataRow = null
  page.row.visible = true
  expect(await sent()).toEqual([
    update(page.title, { innerText: 'b', visible: true, style: { color: 'red' } }),
    update(page.row.buy, { disabled: true }),
  ])
  expect(warn.mock.calls).toEqual([[page.title.id, expect.stringContaining('never calls its onClick')]])
})

test('a list goes back to its top whenever the app says so: its user may have scrolled it', async () => {
  const { page, sent } = await openShop()
  // The value is 0 both times, and yet it must be sent both times. Other properties stay silent
  // when they get the value they have, as `visible` of the row does above. Awaiting `sent()` in
  // each round keeps the two from becoming one command.
  for (const _search of ['first', 'second']) {
    page.scrollTop = 0
    expect(await sent()).toMatchObject([{ obj: page.id, cnt: { scrollTop: 0 } }])
  }
})

test('changes travel in short names to a renderer on another machine', async () => {
  const { page, sent } = await openShop(false)
  page.title.className = 'x'
  page.title.style['background-color'] = 'red'
  expect(await sent()).toMatchObject([{ id: 'ue', cnt: { cn: 'x', s: { bc: 'red' } } }])
})

test("a field shows a date as it is in the session's time zone, wherever the device is", async () => {
  class Booking extends screenOf('Booking', { day: dateTime() }) {}
  const { session, sent } = openSession()
  session.locale.timeZone = 'Europe/Rome'
  const booking = createView(Booking, session)
  booking.show()
  await sent()
  // Rome changes to summer time on this very day, so at 22:00 UTC it is two hours ahead: midnight
  // of the 29th. With the winter offset of one hour the field would show 23:00 on the 28th.
  booking.day.value = new Date('2027-03-28T22:00:00Z')
  expect(await sent()).toEqual([update(booking.day, { value: '2027-03-29T00:00' })])
})

test('what a new style no longer has leaves the page', async () => {
  const { page, sent } = await openShop()
  // The renderer still has the two old entries, so they must be sent as empty strings; naming only
  // `color` would leave them on the page.
  page.style = { color: 'red' }
  // An update names only what has changed, so a deleted property travels as null.
  delete page.title.innerText
  expect(await sent()).toEqual([
    update(page, { style: { backgroundColor: '', width: '', color: 'red' } }),
    update(page.title, { innerText: null }),
  ])
  // The empty strings are for the renderer only. The style held here has no trace of the old
  // names.
  expect({ ...page.style }).toEqual({ color: 'red' })
})

test('a column with styles may hold CSS text, a record, or nothing', async () => {
  const { page, sent } = await openShop()
  // The cases build on each other. The record has to clear the CSS text of the case before it
  // through `cssText`, and null then clears the `color` that the record has set.
  for (const [value, style] of [
    ['top: 1px', 'top: 1px'],
    ['{"color":"red"}', { cssText: '', color: 'red' }],
    [null, { color: '' }],
  ]) {
    page.set('style', value)
    expect(await sent()).toEqual([update(page, { style })])
  }
})

test('many changed elements keep their order', async () => {
  const { page, sent } = await openShop()
  const copies = Array.from({ length: 250 }, () => page.row.clone())
  for (const copy of copies) page.appendChild(copy)
  // Takes the 250 insertions away, so that below there is exactly one update for each copy, in the
  // order of the changes.
  await sent()
  for (const copy of copies) copy.className = 'x'
  expect((await sent()).map(({ obj }) => obj)).toEqual(copies.map(({ id }) => id))
})

test("a user's edit goes to the other renderers marked with where it came from, unless the app changed it", async () => {
  const { page, sent } = await openShop()
  page.secret.chgProp({ name: 'checked', value: true, clid: '17' })
  page.secret.chgProp({ name: 'errorText', value: 'x', clid: '17' })
  // The app's value replaces the user's, so `errorText` loses its mark, while `checked` keeps
  // '17'. Otherwise the renderer of the edit couldn't tell that 'y' is new to it.
  page.secret.errorText = 'y'
  expect(await sent()).toEqual([
    update(page.secret, { checked: true, errorText: 'y', clid: { checked: '17' } }),
  ])
})

test("a value with which the app answers an edit names that edit, so that what was typed since isn't lost", async () => {
  const { page, sent } = await openShop()
  // The index serves as the number of the edit: 'a' is edit 0 and 'ab' is edit 1. Both answers
  // fall into one command, which must name the later edit.
  for (const [edit, value] of ['a', 'ab'].entries()) {
    page.secret.chgProp({ name: 'errorText', value, clid: '17', edit })
    page.secret.errorText = value.toUpperCase()
  }
  const replaced = { errorText: { clid: '17', edit: 1 } }
  expect(await sent()).toEqual([update(page.secret, { errorText: 'AB', replaced })])
  // An answer that takes longer, for example because it comes from a row.
  page.secret.errorText = null
  // No newer edit has come in between, so the late answer still names edit 1.
  expect(await sent()).toEqual([update(page.secret, { errorText: null, replaced })])
})

test('a renderer changes only what its widget reports; each other try leaves one warning', async () => {
  const { shop, page, session, sent } = await openShop()
  const warnings: string[] = []
  session.dttobj.addWarning = (_id, message) => warnings.push(message)
  // A mixture of handlers, members of the runtime, a child's name, names from the prototype chain
  // and properties that a box doesn't report. `value` is refused here because the page is a box
  // and no input.
  const names = [
    'onClick',
    'app',
    'view',
    'parent',
    'id',
    'close',
    'title',
    '__proto__',
    'constructor',
    'dataMap',
    'outerHTML',
    'innerHTML',
    'tag',
    'type',
    'exposed',
    'value',
  ]
  const before = Object.entries(page)
  for (const name of names) page.chgProp({ name, value: { polluted: true } })
  // As a key, this array would turn into the string 'value', so a name has to be checked for its
  // type as well. It accounts for the one warning beyond the list.
  page.chgProp({ name: ['value'], value: 1 } as never)
  expect(Object.entries(page)).toEqual(before)
  // A new plain object shows whether the value for `__proto__` or `constructor` has ended up on
  // the prototype that all objects share.
  expect(Reflect.get({}, 'polluted')).toBeUndefined()
  expect(page.view).toBe(shop)
  expect(warnings).toHaveLength(names.length + 1)
  expect(await sent()).toEqual([])
})

test('a child goes to the renderer with its description, and goes away with its subtree', async () => {
  const { page, session, sent } = await openShop()
  const copies = new Map<string, TreeNode>()
  const row = page.row.clone(copies)
  expect(copies.get(page.row.buy.id)).toBe(row.buy)
  expect(row.buy).not.toBe(page.row.buy)
  expect(row.buy.parent).toBe(row)
  // The copy isn't on the page yet. Its text belongs to the description that goes out with the
  // insertion, so no update follows.
  row.buy.innerText = 'not sent by itself'
  page.insertBefore(row, page.title.id)
  // By now the row has been inserted, so the new child gets a command of its own, addressed to the
  // row.
  row.appendChild(new Container(page.view, row).build({ name: 'last', class: 'Container' }))
  const [first, second, ...more] = await sent()
  expect(first).toMatchObject({
    obj: page.id,
    id: 'insertBefore',
    cnt: { sib: page.title.id, child: { id: row.id } },
  })
  expect(second).toMatchObject({ obj: row.id, id: 'insertBefore', cnt: { child: { n: 'last' } } })
  expect(more).toEqual([])
  expect(page.elements?.[0]).toBe(row)

  page.removeChild(row, true)
  // The button is a child of the row and not of the page, so this changes nothing and sends
  // nothing.
  page.removeChild(row.buy)
  expect(await sent()).toEqual([
    { obj: page.id, id: 'removeChild', cnt: { id: row.id, triggerAnimation: true } },
  ])
  // One command for the row is enough for the renderer, but on this side the elements below it
  // must be forgotten, too.
  expect(session.eleMap.has(row.buy.id)).toBe(false)
})

test('the page that is shown has another number when others come or go before it', async () => {
  class Book extends screenOf('Book', {
    pages: tabs({ selectedPage: 1, children: { note: box(), first: tab(), second: tab(), third: tab() } }),
  }) {}
  const { session, sent } = openSession()
  const book = createView(Book, session)
  book.show()
  await sent()
  const { pages } = book
  const changes = async () => (await sent()).map(({ id, cnt }) => [id, (cnt as typeof pages).selectedPage])
  // The selected page is the second tab, number 1. The box isn't a tab and doesn't count, so the
  // number stays.
  pages.removeChild(pages.note)
  expect(await changes()).toEqual([['removeChild', undefined]])
  // Now a tab before the selected one goes, so the same page becomes number 0, and the renderer
  // must be told.
  pages.removeChild(pages.first)
  expect(await changes()).toEqual([
    ['removeChild', undefined],
    ['updateElement', 0],
  ])
  // The copy pushes the selected page from 0 back to 1. That number is replaced by 2 before
  // anything is sent, so only 2 arrives.
  pages.insertBefore(pages.third.clone(), pages.second.id)
  expect(pages.selectedPage).toBe(1)
  pages.selectedPage = 2
  expect(await changes()).toEqual([
    ['insertBefore', undefined],
    ['updateElement', 2],
  ])
  // After the last tab there is none that could take its place.
  createView(Book, session).pages.appendChild(pages.third)
  // The tab with number 2 has moved to another view, and two are left. The selection falls back to
  // the last one, number 1.
  expect(await changes()).toEqual([
    ['removeChild', undefined],
    ['updateElement', 1],
  ])
})

test('a child that is placed again moves', async () => {
  const { page, sent } = await openShop()
  // The renderer moves the child by itself: one insertion and no removal before it.
  page.insertBefore(page.row, page.title.id)
  expect(page.elements).toEqual([page.row, page.title, page.secret])
  expect(await sent()).toMatchObject([{ id: 'insertBefore', cnt: { sib: page.title.id } }])
  // Placed before itself, a child must stay where it is, neither lost nor doubled.
  page.insertBefore(page.title, page.title.id)
  expect(page.elements).toEqual([page.row, page.title, page.secret])
})

test('a child can leave its parent for another one, or for a while', async () => {
  const { page, session, sent } = await openShop()
  const { title, row } = page
  // The old parent lets go first. In the other order the removal would come after the insertion of
  // the same id.
  row.appendChild(title)
  expect(page.elements).not.toContain(title)
  expect(await sent()).toMatchObject([
    { obj: page.id, id: 'removeChild', cnt: { id: title.id } },
    { obj: row.id, id: 'insertBefore', cnt: { child: { id: title.id } } },
  ])
  // The title lies in the row by now, so all three elements leave and must be registered again on
  // their return.
  page.removeChild(row)
  page.appendChild(row)
  // Only elements that it knows hear of their users.
  for (const element of [row, row.buy, title]) expect(session.eleMap.get(element.id)).toBe(element)
})

test('an access rule holds a property until it is cleared; a copy has its own record of it', async () => {
  const { page } = await openShop()
  // A rule without `default` holds its value against later changes. With `default` it only gives a
  // first value, which 'Prendi' may replace.
  page.row.buy.acsRules = { visible: { value: false }, innerText: { value: 'Compra', default: true } }
  page.row.applyRules()
  // Copied while the rule holds, so the copy must know by itself what to go back to: clearing the
  // rules of the original leaves it hidden.
  const copy = page.row.clone()
  page.row.buy.visible = true
  page.row.buy.innerText = 'Prendi'
  expect(page.row.buy.visible).toBe(false)
  expect(page.row.buy.innerText).toBe('Prendi')
  page.row.clearRules()
  expect(page.row.buy.visible).toBe(true)
  expect(copy.buy.visible).toBe(false)
  copy.clearRules()
  expect(copy.buy.visible).toBe(true)
})

test('a hidden element hides what it holds, unless it stands beside the content', async () => {
  const { page } = await openShop()
  expect(page.row.buy.isVisible()).toBe(true)
  page.row.visible = false
  expect(page.row.buy.isVisible()).toBe(false)
  // The row's own `visible` is still false. What its parent says with `exposed` outweighs that.
  page.exposed = true
  expect(page.row.isVisible()).toBe(true)
})

test('a generated design changes the elements it names by their ids, where it says so', async () => {
  const { page } = await openShop()
  const { pid: id } = page.title
  const days = [new Date(0)]
  // Only the entry with `_xc` changes an existing element, which it finds by `oid`; its new `id`
  // doesn't replace the `pid`. The page's own entry lacks the mark, so its `className` is passed
  // over. The entry without `oid` becomes a new child at the end.
  page.applyDefaults({
    id: page.pid,
    className: 'unmarked, so not for the page',
    children: [
      { oid: id, id: 'new', _xc: true, '&innerText': { t: 'Bottega', id: 'x' }, style: '{"color":"red"}' },
      { id: 'other', name: 'other', class: 'Button', days },
    ],
  })
  expect(page.className).toBeUndefined()
  expect(page.title).toMatchObject({ innerText: 'Bottega', pid: id, style: { color: 'red' } })
  expect(page.get('other')).toBe(page.elements?.at(-1))
  expect(page.get('other')).toMatchObject({ days })
})

test('a property follows another object while its element is there', async () => {
  const { page, session } = await openShop()
  const basket = { total: 1 }
  page.title.addFormula('innerText', basket, 'total', () => `€ ${basket.total}`)
  // The handler goes on after a wait that the runtime doesn't know of.
  page.row.buy.onClick = async () => {
    await new Promise(setImmediate)
    basket.total++
  }
  const buy = async (): Promise<void> => {
    const { total } = basket
    processAppMessage(session.application, {
      sid: session.id,
      content: [{ obj: page.row.buy.id, id: 'onClick' }],
    })
    // The total goes up only after the handler's own wait, and the comparison with the known
    // values runs in a later turn still, hence the two turns that follow.
    await vi.waitUntil(() => basket.total > total, PATIENCE)
    await turnEnded()
    await turnEnded()
  }
  await buy()
  expect(page.title.innerText).toBe('€ 2')
  // While the title is away, the basket goes on to 3 and the text stays at 2.
  page.removeChild(page.title)
  await buy()
  expect(page.title.innerText).toBe('€ 2')
  // The missed change is made good at once: nothing is awaited before the next check. The last
  // click shows that the title is following again.
  page.appendChild(page.title)
  expect(page.title.innerText).toBe('€ 3')
  await buy()
  expect(page.title.innerText).toBe('€ 4')
})

test('a property follows another element, whoever has changed that one', async () => {
  const { page, sent } = await openShop()
  page.title.addFormula('innerText', page.row.buy, 'innerText', () => `${page.row.buy.innerText}!`)
  // This is a timer of the app, and no event.
  setTimeout(() => (page.row.buy.innerText = 'Compra'))
  // The button has no text in the design, so any text means that the timer has run.
  await vi.waitUntil(() => page.row.buy.innerText, PATIENCE)
  await sent()
  expect(page.title.innerText).toBe('Compra!')
})

test('class words come and go one by one', async () => {
  const { page } = await openShop()
  const { buy } = page.row
  // Words that are there already, blank ones and, further down, unknown ones change nothing.
  buy.addClass('big')
  buy.addClass(' ')
  buy.toggleClass('red')
  expect(buy.className).toBe('big red')
  buy.removeClass('big')
  buy.removeClass('huge')
  buy.toggleClass('red')
  expect(buy.className).toBe('')
})

test('a widget answers once; who waits for a closed element hears of it', async () => {
  const { page, sent } = await openShop()
  const selection = page.secret.getSelection()
  page.secret.visible = false
  const commands = await sent()
  // The element was hidden after the question was asked, yet its update goes first.
  expect(commands.map(({ id }) => id)).toEqual(['updateElement', 'getSelection'])
  const [cbId] = (commands[1]!.cnt as { params: string[] }).params
  page.secret.cb({ cbId, res: { start: 1, end: 2, text: 'b' } })
  // The first answer has settled the promise, so the null of the second must not matter.
  page.secret.cb({ cbId, res: null })
  expect(await selection).toEqual({ start: 1, end: 2, text: 'b' })

  const unanswered = page.secret.copySelection()
  // Nobody can answer for an element that is gone. Without the rejection, the caller would wait
  // for good.
  page.removeChild(page.secret)
  await expect(unanswered).rejects.toThrow('closed')
})

function update(element: TreeNode, cnt: Record<string, unknown>): ClientCommand {
  return { obj: element.id, id: 'updateElement', cnt }
}
