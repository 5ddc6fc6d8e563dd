// Elements in Chromium: their properties, their events, their place in the tree, focus and keys.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ClientEvent } from '../../common/protocol'
import { launchBrowser } from '../../test/support/browser'
import { openScreen } from '../../test/support/rendererPage'
import type * as ClientFixture from '../client.fixture'

declare const kit: typeof ClientFixture
/** Put into the page by `openScreen`. */
declare const fixture: ClientFixture.Fixture

let browser: Browser

// One browser serves the whole file. The tests stay apart because each opens a page of its own.
beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

const open = (elements: object[]): Promise<Page> => openScreen(browser, elements)

/**
 * The command goes in as an argument because the inner function runs in the page, where the test's
 * variables don't exist. So `cnt` must be something that can be serialized.
 */
function run(page: Page, obj: string, id: string, cnt?: unknown): Promise<void> {
  return page.evaluate(([command]) => fixture.run([command]), [{ obj, id, cnt }] as const)
}

const html = (page: Page): Promise<string> => page.evaluate(() => fixture.client.root.innerHTML)
/**
 * Reading also empties the list, so a call gives only the events since the call before. Some tests
 * use it just to throw away what came earlier.
 */
const sent = (page: Page): Promise<ClientEvent[]> => page.evaluate(() => fixture.sent.splice(0))
const names = async (page: Page): Promise<string[]> => (await sent(page)).map(({ obj, id }) => `${obj} ${id}`)

test('properties reach the node, except the own echo, what a node only lets read, and scripts', async () => {
  const page = await open([{ id: '1', c: 'Box' }])
  await run(page, '1', 'updateElement', {
    className: 'a',
    title: 'mine',
    clientWidth: 5,
    outerHTML: '<img src=x onerror="x()">',
    clid: { title: await page.evaluate(() => fixture.client.id), className: '000000' },
    style: { color: 'red !important', 'font-size': '2em', backgroundColor: 'blue' },
  })
  // The title is missing because its `clid` is this client's own id, so `purgeMyProp` drops it.
  // className names another sender and stays.
  expect(await html(page)).toBe(
    '<div id="1" class="a" style="color: red !important; font-size: 2em; background-color: blue;"></div>',
  )
  // A style given as text replaces the whole former style, colours included. Null must end up as
  // an empty attribute, not as the word "null".
  await run(page, '1', 'updateElement', { style: 'top: 1px', title: null, lang: null })
  expect(await html(page)).toBe('<div id="1" class="a" style="top: 1px;" title="" lang=""></div>')
  await run(page, '1', 'updateElement', {
    style: '',
    innerHTML:
      '<b style="color: red" onclick="x()">Sale</b><script>x()</script><img src="a.png" onerror="x()">' +
      '<a href="javascript:x()">a</a><a href="https://shop" target="_blank">b</a><a href="tel:1">c</a>',
  })
  // The script element goes altogether, while the image and the first link stay and lose only the
  // attribute that would run code. Ordinary https and tel addresses are kept.
  expect(await page.evaluate(() => fixture.client.root.firstElementChild!.innerHTML)).toBe(
    '<b style="color: red">Sale</b><img src="a.png">' +
      '<a>a</a><a href="https://shop" target="_blank">b</a><a href="tel:1">c</a>',
  )
  expect(await sent(page)).toEqual([])
})

test('short names mean the same as the full ones', async () => {
  // The names inside `s` are short as well: bc and fs become background-color and font-style. `d:
  // false` hides the element.
  const short = { c: 'Box', n: 'shop', cn: 'a', t: 'Gino', v: '7', d: false, s: { bc: 'red', fs: 'italic' } }
  const page = await open([{ id: '1', tag: 'button', ...short }])
  expect(await html(page)).toBe(
    '<button id="1" class="a" value="7" style="background-color: red; font-style: italic; display: none !important;">' +
      'Gino</button>',
  )
  // The name never shows in the markup, so it has to be read from the element itself.
  expect(await page.evaluate(() => (fixture.client.eleMap.get('1') as ClientFixture.Box).name)).toBe('shop')
})

test('links and frames take no script address', async () => {
  // Browsers drop line breaks inside an address, so this one would still count as a javascript:
  // address. A plain comparison of the beginning would miss it.
  const page = await open([{ id: '1', c: 'Box', tag: 'a', href: 'java\nscript:x()', t: 'link' }])
  expect(await html(page)).toBe('<a id="1">link</a>')
  await run(page, '1', 'setAttribute', { params: ['href', 'javascript:x()'] })
  // `setNodeAttribute` refuses names that begin with "on" whatever the value is, so nothing of
  // this command may show in the markup below.
  await run(page, '1', 'setAttribute', { params: ['onclick', 'x()'] })
  await run(page, '1', 'updateElement', { href: '/shop' })
  expect(await html(page)).toBe('<a id="1" href="/shop">link</a>')
})

test('an element stays hidden whatever its style says, and is shown with it; only guests see masked texts', async () => {
  const page = await open([{ id: '1', c: 'Box', s: { display: 'flex' }, d: true }])
  // Both display values arrive while the element is hidden, and neither may bring it into view.
  const styles = ['grid', 'none'].map((display) => ({ style: { display } }))
  for (const change of [{ visible: false }, ...styles]) {
    await run(page, '1', 'updateElement', change)
    expect(await html(page)).toBe('<div id="1" style="display: none !important;"></div>')
  }
  await run(page, '1', 'updateElement', { visible: true, ds: true, innerText: 'Anna' })
  // The element comes back as grid, the last display value that shows anything. The later "none"
  // must not be what it returns to.
  expect(await html(page)).toBe('<div id="1" style="display: grid;">Anna</div>')
  await page.evaluate(() => {
    for (const client of ['guest', 'owner']) fixture.run([{ id: 'setClientProperties', cnt: { client } }])
  })
  // The client has been told "guest" and then "owner", and texts that come now are still expected
  // to be masked, whether they are set as text or as markup.
  await run(page, '1', 'updateElement', { innerText: 'Anna', innerHTML: '<b>Anna</b>' })
  expect(await page.evaluate(() => fixture.client.root.innerText)).toBe('********')
})

test('attributes of the node, of the page and of descendants', async () => {
  const page = await open([{ id: '1', c: 'Box', h: '<i class="icon"></i>', cn: 'a' }])
  await run(page, '1', 'setAttribute', { params: ['class+', 'b c'] })
  // No descendant has the tag "icon", so `targets` falls back to the class of that name and finds
  // the i element.
  await run(page, '1', 'setAttribute', { params: ['icon title', 'Cart'] })
  // BODY lies outside the renderer's root. That is why its class is checked separately at the end.
  await run(page, '1', 'setAttribute', { params: ['BODY class+', 'dark'] })
  await run(page, '1', 'setAttribute', { params: ['id', null] })
  expect(await html(page)).toBe('<div class="a b c"><i class="icon" title="Cart"></i></div>')
  expect(await page.evaluate(() => document.body.className)).toBe('dark')
})

test('children are inserted, moved and removed in the list and in the page', async () => {
  const page = await open([{ id: '1', c: 'Box', children: [{ id: 'a', c: 'Box' }] }])
  // Gives the list of children and the nodes in the page side by side. They differ where a view
  // stands: it has no node of its own here, so "sub" in the list matches s1 and s2 in the page.
  const order = (): Promise<unknown> =>
    page.evaluate(() => {
      const parent = fixture.client.eleMap.get('1') as ClientFixture.Box
      return [parent.elements!.map(({ id }) => id), [...parent.domObj.children].map(({ id }) => id)]
    })
  const subview = {
    id: 'design',
    type: 'view',
    elements: [
      { id: 's1', c: 'Box' },
      { id: 's2', c: 'Box' },
    ],
  }
  await run(page, '1', 'insertBefore', { child: { id: 'b', c: 'Box' }, sib: 'a' })
  // The id of the entry wins over the view's own: the view is registered as "sub", not as
  // "design", and the next command finds it by that name.
  await run(page, '1', 'insertBefore', { child: subview, id: 'sub', sib: 'a' })
  await run(page, '1', 'insertBefore', { child: { id: 'c', c: 'Box' }, sib: 'sub' })
  // An unknown sibling counts as none, so the child goes to the end.
  await run(page, '1', 'insertBefore', { child: { id: 'd', c: 'Box' }, sib: 'nobody' })
  expect(await order()).toEqual([
    ['b', 'c', 'sub', 'a', 'd'],
    ['b', 'c', 's1', 's2', 'a', 'd'],
  ])
  // An id that is already there moves the existing element, so no class is needed. From b, c, sub,
  // a, d this gives d, b, c, sub, a, and the next command puts b last.
  await run(page, '1', 'insertBefore', { child: { id: 'd' }, sib: 'b' })
  await run(page, '1', 'insertBefore', { child: { id: 'b' } })
  await run(page, '1', 'removeChild', { id: 'sub' })
  await run(page, '1', 'removeChild', { id: 'nobody' })
  expect(await order()).toEqual([
    ['d', 'c', 'a', 'b'],
    ['d', 'c', 'a', 'b'],
  ])
  await run(page, 'view', 'removeChild', '1')
  // Closing the topmost element must also unregister its descendants. Only the entries that don't
  // belong to it may be left.
  expect(await page.evaluate(() => [...fixture.client.eleMap.keys()])).toEqual([
    'device-ui',
    'header-list-ui',
    'view',
  ])
  expect(await sent(page)).toEqual([])
})

test('the topmost elements of a screen move, too', async () => {
  const page = await open(['a', 'b', 'c'].map((id) => ({ id, c: 'Box' })))
  const order = (): Promise<string[]> =>
    page.evaluate(() => [...fixture.client.root.querySelectorAll('[id]')].map(({ id }) => id))
  // The full description comes along, yet "a" must move and not be built a second time. The order
  // goes from a, b, c to b, c, a, and then to c, b, a.
  await run(page, 'view', 'insertBefore', { child: { id: 'a', c: 'Box' } })
  expect(await order()).toEqual(['b', 'c', 'a'])
  await run(page, 'view', 'insertBefore', { child: { id: 'c', c: 'Box' }, sib: 'b' })
  expect(await order()).toEqual(['c', 'b', 'a'])
})

test('whoever types in a row that moves goes on where he was', async () => {
  const row = (id: string): object => ({
    id,
    c: 'Box',
    children: [{ id: `${id}-name`, c: 'Box', tag: 'input', value: 'Ada', events: ['onFocus'] }],
  })
  const page = await open([{ id: 'list', c: 'Box', children: ['a', 'b', 'c'].map(row) }])
  await page.locator('#b-name').focus()
  // The caret goes before "Ada". If a move lost the focus, an x would be missing; if it moved the
  // caret, the x would stand in another place than at the front.
  await page.keyboard.press('Home')
  for (const sib of ['a', undefined]) {
    await page.keyboard.type('x')
    await run(page, 'list', 'insertBefore', { child: { id: 'b' }, sib })
  }
  await page.keyboard.type('x')
  expect(await page.locator('#b-name').inputValue()).toBe('xxxAda')
  await sent(page)
  // An app may bring to the front what gets the focus. That mustn't give it the focus again, and so on for ever.
  await run(page, 'list', 'insertBefore', { child: { id: 'b' } })
  // The loop has left the order a, c, b. So b is already last and c already stands before it: both
  // moves change nothing, and must not cause an onFocus event either.
  await run(page, 'list', 'insertBefore', { child: { id: 'c' }, sib: 'b' })
  expect(await names(page)).toEqual([])
})

test('a row that moves stays scrolled, and loads nothing again', async () => {
  const row = (id: string): object => ({
    id,
    c: 'Box',
    s: { overflow: 'auto', width: '50px' },
    children: [{ id: `${id}-frame`, c: 'Box', tag: 'iframe' }],
  })
  const page = await open([{ id: 'list', c: 'Box', children: ['a', 'b', 'c'].map(row) }])
  const a = page.locator('#a')
  await a.evaluate((node) => node.scrollTo(30, 0))
  // A frame that is taken out of the page and put back gets a new window, and the name would be
  // lost with the old one. So the name shows whether the frame has stayed.
  await page.evaluate(() => (document.querySelector('iframe')!.contentWindow!.name = 'first'))
  // From a, b, c the row goes to b, a, c, then to b, c, a, and back to a, b, c. It passes its
  // siblings in both directions.
  for (const sib of ['c', undefined, 'b']) {
    await run(page, 'list', 'insertBefore', { child: { id: 'a' }, sib })
    expect(
      await a.evaluate((node) => [node.scrollLeft, node.querySelector('iframe')!.contentWindow!.name]),
    ).toEqual([30, 'first'])
  }
})

test('a text that is set takes the place of the old one, never that of the children', async () => {
  const field = { id: 'a', c: 'Box', tag: 'input' }
  const page = await open([{ id: '1', c: 'Box', t: 'Loading', children: [field] }])
  // The focus shows whether the input's node stays in the page: it would be lost if setting the
  // text rebuilt the children.
  await page.locator('input').focus()
  await run(page, '1', 'insertBefore', { child: { id: 'b', c: 'Box' } })
  await run(page, '1', 'updateElement', { innerText: 'two\nlines' })
  expect(await html(page)).toBe('<div id="1">two<br>lines<input id="a"><div id="b"></div></div>')
  // An empty text must take away both old lines and the br between them, and nothing else.
  await run(page, '1', 'updateElement', { innerText: '' })
  expect(await html(page)).toBe('<div id="1"><input id="a"><div id="b"></div></div>')
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('a')
})

test('only the innermost element that listens sends a click, and none that is disabled or too fast', async () => {
  const inner = { id: '2', c: 'Box', tag: 'button', t: 'Buy', events: ['onClick'], debouncingTimeout: 60_000 }
  const page = await open([
    { id: '1', c: 'Box', events: ['onClick'], children: [inner, { id: '3', c: 'Box', t: 'x' }] },
  ])
  // With a clock under the test's control, the waiting times of a minute pass at once.
  await page.clock.install()
  const buy = page.getByText('Buy')
  await buy.click()
  const [event, ...others] = await sent(page)
  expect(event).toMatchObject({ obj: '2', id: 'onClick', content: { target: '2', button: 0, detail: 1 } })
  expect(others).toEqual([])
  await buy.click()
  // The second click comes within the 60 seconds. It must vanish altogether and not count as a
  // click on box 1 around the button.
  expect(await sent(page)).toEqual([])
  await page.clock.runFor(61_000)
  await buy.click()
  // An impatient second tap doesn't count for something else.
  await page.clock.runFor(1000)
  await page.getByText('x').click()
  // Box 3 doesn't listen, so the click on its text is sent by box 1, the nearest element that
  // does.
  expect(await names(page)).toEqual(['2 onClick', '1 onClick'])
  // This blocks clicks for the whole frame, not just for one element, so box 1 is silent until the
  // minute is over.
  await page.evaluate(() => fixture.client.mainFrame.preventClick(60_000))
  await page.getByText('x').click()
  expect(await sent(page)).toEqual([])
  await page.clock.runFor(61_000)
  await page.getByText('x').click()
  expect(await names(page)).toEqual(['1 onClick'])
})

test('a scroll tells the sizes first', async () => {
  const page = await open([
    {
      id: '1',
      c: 'Box',
      events: ['onScroll'],
      s: { height: '50px', overflow: 'auto' },
      h: '<p style="height: 500px">',
    },
  ])
  await page.evaluate(() => (fixture.client.root.firstElementChild!.scrollTop = 40))
  await page.waitForFunction(() => fixture.sent.length > 0)
  const events = (await sent(page)).map(({ id, content }) => [id, (content as { name?: string }).name])
  // The order matters: the sizes and the new position arrive before onScroll, so they are known
  // when it is handled. onScroll itself carries no name, hence undefined.
  expect(events).toEqual([
    ['chgProp', 'clientWidth'],
    ['chgProp', 'clientHeight'],
    ['chgProp', 'scrollTop'],
    ['onScroll', undefined],
  ])
})

test('asked-for keys are reported from where they were asked for, until the element closes', async () => {
  const page = await open([
    { id: '1', c: 'Box' },
    { id: '2', c: 'Box', tag: 'input' },
  ])
  const save = { type: 'down', keys: '^s,@Comma', inputs: true, cancel: true }
  await run(page, '1', 'enableKeyEvent', { params: [{ target: 'body', ...save }] })
  await page.locator('input').focus()
  for (const key of ['Control+s', ',', 's']) await page.keyboard.press(key)
  // From inside the field only Control+s is reported, although the comma was asked for, too. The
  // event belongs to box 1, which asked, while its content names the field as the target.
  expect(await sent(page)).toMatchObject([
    {
      obj: '1',
      id: 'onKey',
      content: { key: 's', ctrlKey: true, type: 'keydown', input: true, target: '2' },
    },
  ])
  await page.locator('input').blur()
  await page.keyboard.press(',')
  expect(await names(page)).toEqual(['1 onKey'])
  // The listener sits on the body, which outlives box 1. Closing the box has to remove it, or the
  // key would still be reported.
  await run(page, 'view', 'removeChild', '1')
  await page.keyboard.press('Control+s')
  expect(await sent(page)).toEqual([])
})

test('an activation key finds its element from a field, unless the field needs the key', async () => {
  const page = await open([
    { id: '1', c: 'Box', children: [{ id: 'field', c: 'Box', tag: 'input', value: 'ab' }] },
    { id: 'hidden', c: 'Box', tag: 'button', events: ['onClick'], d: false },
    { id: 'off', c: 'Box', tag: 'button', events: ['onClick'], disabled: true },
    { id: 'ok', c: 'Box', tag: 'button', events: ['onClick'] },
  ])
  await page.evaluate(() => {
    for (const id of ['hidden', 'ok']) (fixture.client.eleMap.get(id) as ClientFixture.Box).cmdKey = 'CTRL-S'
    // This overwrites the CTRL-S that "ok" has just got, so only the hidden button is left with
    // that key and Control+s finds nobody. ENTER belongs to two buttons, of which the disabled one
    // must be passed over.
    for (const id of ['off', 'ok']) (fixture.client.eleMap.get(id) as ClientFixture.Box).cmdKey = 'ENTER'
  })
  await page.locator('input').focus()
  await page.keyboard.press('Control+s')
  expect(await names(page)).toEqual([])
  await page.keyboard.press('Enter')
  expect(await names(page)).toEqual(['ok onClick'])
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('ok')
  // The next step has a button of its own.
  await run(page, 'view', 'removeChild', 'ok')
  const next = { id: 'next', c: 'Box', tag: 'button', events: ['onClick'] }
  await run(page, 'view', 'insertBefore', { child: { id: 'step', c: 'Box', children: [next] } })
  await page.evaluate(() => {
    ;(fixture.client.eleMap.get('next') as ClientFixture.Box).cmdKey = 'ENTER'
    ;(document.activeElement as HTMLElement).blur()
  })
  await page.keyboard.press('Enter')
  expect(await names(page)).toEqual(['next onClick'])
  // Hiding the step is enough, since `findElementToActivate` doesn't go into the children of a
  // hidden element.
  await run(page, 'step', 'updateElement', { visible: false })
  const enter = { keyCode: 13, cancelable: true }
  // `dispatchEvent` gives false when a listener has called `preventDefault`. True means that the
  // key was left to the page. The event must be cancelable, or the answer would be true in either
  // case.
  const isLeft = await page.evaluate(
    (key) => document.body.dispatchEvent(new KeyboardEvent('keydown', key)),
    enter,
  )
  expect(isLeft).toBe(true)
})

test('an activation key presses a button far below, and its user writes on where he is', async () => {
  const page = await open([
    { id: 'field', c: 'Box', tag: 'input' },
    { id: 'long', c: 'Box', style: { height: '3000px' } },
    { id: 'save', c: 'Box', tag: 'button', events: ['onClick'] },
    { id: 'search', c: 'Box', tag: 'input' },
  ])
  await page.evaluate(() => {
    for (const [id, key] of Object.entries({ save: 'F2', search: 'CTRL-K' }))
      (fixture.client.eleMap.get(id) as ClientFixture.Box).cmdKey = key
  })
  await page.locator('#field').focus()
  await page.keyboard.press('F2')
  expect(await names(page)).toEqual(['save onClick'])
  // The button lies below the 3000 pixels of the long box. The field's top would be negative if
  // pressing the button had scrolled the page down to it.
  await expect(
    page.locator('#field').evaluate((field) => field.getBoundingClientRect().top >= 0),
  ).resolves.toBe(true)
  await page.keyboard.type('so on')
  // An input can't be pressed like a button, so its key moves the focus there. The text typed next
  // must land in the search field and not in the first one.
  await page.keyboard.press('Control+k')
  await page.keyboard.type('bridge')
  const texts = page
    .locator('input')
    .evaluateAll((fields: HTMLInputElement[]) => fields.map(({ value }) => value))
  await expect(texts).resolves.toEqual(['so on', 'bridge'])
})

test('the focus waits until the element can take it, and gives up in the end', async () => {
  const page = await open([
    { id: '1', c: 'Box', d: false, children: [{ id: 'group', c: 'Box', h: '<label><input id="inner">' }] },
  ])
  await page.clock.install({ time: 0 })
  // From here on time stands still except in `runFor`, so the test decides exactly when the next
  // attempt comes.
  await page.clock.pauseAt(1000)
  const focused = (): Promise<string> => page.evaluate(() => document.activeElement!.id)
  await run(page, 'group', 'focus')
  await page.clock.runFor(500)
  await run(page, '1', 'updateElement', { visible: true })
  // Showing the parent doesn't give the focus by itself. It comes with a later attempt, within the
  // next 200 ms, and goes to the input inside the group.
  expect(await focused()).toBe('')
  await page.clock.runFor(200)
  expect(await focused()).toBe('inner')
  // Without this the input might still have the focus from the first half, and the last check
  // would say nothing.
  await run(page, 'group', 'blur')
  await run(page, '1', 'updateElement', { visible: false })
  await run(page, 'group', 'focus')
  // The group stays hidden for 3 seconds, which must be enough to end the attempts. When it
  // appears afterwards, nothing may take the focus any more.
  await page.clock.runFor(3000)
  await run(page, '1', 'updateElement', { visible: true })
  await page.clock.runFor(3000)
  expect(await focused()).not.toBe('inner')
})

test('two renderers in one page keep their elements apart', async () => {
  const page = await open([{ id: '1', c: 'Box', t: 'first' }])
  const texts = await page.evaluate(() => {
    const other = kit.startClient()
    other.run([{ id: 'openView', cnt: { id: 'view', elements: [{ id: '1', c: 'Box', t: 'second' }] } }])
    // Both renderers have an element "1" in the same document. The command must reach the one of
    // the client that runs it, so the first text stays as it was.
    other.run([{ obj: '1', id: 'updateElement', cnt: { innerText: 'changed' } }])
    return [fixture.client.root.innerText, other.client.root.innerText]
  })
  expect(texts).toEqual(['first', 'changed'])
})
