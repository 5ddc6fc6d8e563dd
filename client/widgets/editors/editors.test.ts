// What the user writes reaches the application side, and its texts never move his cursor.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * A global of the page in the browser, declared here for its type alone. It can be used only
 * inside functions given to page.evaluate, which run over there and not in this process.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Opens a page with the editor under test, always called "text", and an Input called "next", which
 * gives the focus somewhere to go. It returns once nothing inside the editor is marked aria-busy,
 * so a test doesn't type into an editor that is still loading.
 */
async function open(description: object): Promise<Page> {
  const widgets = [
    { id: 'text', ...description },
    { class: 'Input', id: 'next' },
  ]
  const page = await openWidgets(browser, widgets, { fixture: 'client/widgets/others.fixture.ts' })
  await page.locator('#text:not(:has([aria-busy]))').waitFor()
  return page
}

test('a formatted text is told when the user leaves it, without scripts', async () => {
  const page = await open({
    class: 'HtmlEditor',
    value: 'Ciao<img src=x onerror=alert(1)>',
    events: ['onChange'],
  })
  const text = page.getByRole('textbox', { name: 'Testo' })
  await text.press('Control+a')
  // The button must leave both focus and selection in the text: bold then covers the whole text,
  // and the click doesn't count as leaving the editor.
  await page.getByRole('button', { name: 'Grassetto' }).click()
  await text.press('End')
  await text.pressSequentially(' a tutti')
  // Only onChange is asked for, so formatting and typing are just remembered until the focus goes
  // to "next".
  expect(await told(page)).toEqual([])
  await page.locator('#next').focus()
  const [value, event] = await told(page)
  expect(event).toBe('text onChange')
  expect((value as string[])[1]).toMatch(/<b>Ciao<.*a tutti<\/b>/)
  expect((value as string[])[1]).not.toContain('onerror')
})

test('codes become emojis, and the cursor stays behind them', async () => {
  // The time holds ":30:", which is shaped like a code but names no emoji, and has to stay as it
  // is.
  const page = await open({ class: 'HtmlEditor', value: 'Alle 12:30:00 :pizza:', events: ['onInput'] })
  const text = page.getByRole('textbox', { name: 'Testo' })
  await expect.poll(() => text.innerText()).toBe('Alle 12:30:00 🍕')
  // A changed setting touches the DOM of the text. The frame below gives a false report the time
  // to show up before the list is checked.
  await update(page, 'text', { autogrow: true })
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await told(page)).toEqual([])
  await text.press('End')
  // As one text node, the code runs from 19 to 25, as the pizza takes two units. The beer takes
  // two as well, so the cursor has to go from 25 to 21. Left elsewhere, the "!" below would land
  // in the wrong place or be lost.
  await page.keyboard.type(' e :beer:')
  await expect.poll(() => text.innerText()).toBe('Alle 12:30:00 🍕 e 🍺')
  await page.keyboard.type('!')
  expect(await text.innerText()).toBe('Alle 12:30:00 🍕 e 🍺!')
})

test('a text that comes back as it stands leaves the cursor where it is', async () => {
  const page = await open({ class: 'HtmlEditor', value: 'Ciao', events: ['onInput'] })
  const text = page.getByRole('textbox', { name: 'Testo' })
  await page.evaluate(() => fixture.run([{ obj: 'text', id: 'focus' }]))
  await expect.poll(() => text.evaluate((node) => node === document.activeElement)).toBe(true)
  await page.keyboard.press('End')
  await page.keyboard.type('!')
  // The first thing told is a pair of name and value, and value[1] is the HTML as the editor
  // itself writes it. Sending back exactly that makes the update a text that stands there already.
  const [value] = (await told(page)) as [[string, string]]
  await update(page, 'text', { value: value[1] })
  // If the text were drawn again, it would have happened by the next frame, and the "?" would show
  // where the cursor went.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await page.keyboard.type('?')
  expect(await text.innerText()).toBe('Ciao!?')
})

test('whoever opens and closes the editor for the user hears of no new text', async () => {
  const page = await open({ class: 'HtmlEditor', value: 'Ciao', events: ['onInput'] })
  await update(page, 'text', { disabled: true })
  await update(page, 'text', { disabled: false })
  await page.getByRole('textbox', { name: 'Testo' }).press('End')
  await page.keyboard.type('!')
  await page.locator('#next').focus()
  // One report only: the typed "!" was told with onInput, and since onChange isn't asked for,
  // leaving the text adds nothing. Closing and opening it added nothing either.
  expect(await told(page)).toEqual([['text.value', '<div>Ciao!</div>'], 'text onInput'])
})

test('a text that its user has emptied is empty for the app', async () => {
  const page = await open({ class: 'HtmlEditor', value: '<b>Ciao</b>', events: ['onChange'] })
  await page.getByRole('textbox', { name: 'Testo' }).press('Control+a')
  await page.keyboard.press('Delete')
  await page.locator('#next').focus()
  // The emptied editor still holds markup for its line, yet the value told must be the empty
  // string.
  expect(await told(page)).toEqual([['text.value', ''], 'text onChange'])
})

test('the source can be edited, and a link is asked for', async () => {
  const page = await open({ class: 'HtmlEditor', btns: 'viewHTML;link', value: 'Menu' })
  await page.getByRole('textbox', { name: 'Testo' }).press('Control+a')
  await page.getByRole('button', { name: 'Collegamento' }).click()
  await page.getByRole('textbox', { name: 'Indirizzo' }).fill('https://example.com/menu')
  await page.getByRole('button', { name: 'OK' }).click()
  // The first click on this button copies the text into the source field, the second one below
  // puts the edited source back into the text.
  await page.getByRole('button', { name: 'HTML' }).click()
  const source = page.getByRole('textbox', { name: 'HTML' })
  expect(await source.inputValue()).toContain('<a href="https://example.com/menu">Menu</a>')
  await source.fill('<i>Pranzo</i>')
  await page.getByRole('button', { name: 'HTML' }).click()
  await page.locator('#text i', { hasText: 'Pranzo' }).waitFor()
})

test('the buttons have their names beside them when the screen wants it', async () => {
  const page = await open({ class: 'HtmlEditor', btns: 'strong', hideButtonTexts: false })
  const button = page.getByRole('button', { name: 'Grassetto' })
  // The sign, a space and the label. The button is found by its label in both states, because its
  // accessible name doesn't depend on the visible text.
  expect(await button.innerText()).toBe('B Grassetto')
  await update(page, 'text', { hideButtonTexts: true })
  await expect.poll(() => button.innerText()).toBe('B')
})

test('code is told at each input, and gets completions of the app', async () => {
  const page = await open({
    class: 'AceEditor',
    mode: 'javascript',
    theme: 'monokai',
    value: 'sum',
    basicAutocompletion: true,
    events: ['onInput', 'onCompleter'],
  })
  // Waits for the theme and for the highlighted word, so that both the editor and its language are
  // there before any key is pressed.
  await page.locator('#text .ace-monokai .ace_identifier', { hasText: 'sum' }).waitFor()
  await call(page, 'text', 'gotoLine', 1)
  await page.getByRole('textbox').first().press('End')
  await page.keyboard.type('.')
  expect(await told(page)).toEqual([['text.value', 'sum.'], 'text onInput'])
  await update(page, 'text', { value: 'shop.na' })
  await page.locator('#text .ace_line', { hasText: 'shop.na' }).waitFor()
  // The app's own text must not come back to it as a value. Values are the arrays in the list,
  // events are plain strings and are left aside here.
  expect((await told(page)).filter(Array.isArray)).toEqual([])
  // The undo must not bring back the text from before the app's update. The cursor stays at 4,
  // where it was behind "sum.", which in the new text is behind "shop": the "s" makes "shops.na",
  // and Backspace takes it away again.
  await page.keyboard.press('Control+z')
  await page.keyboard.type('s')
  await page.locator('#text .ace_line', { hasText: 'shops.na' }).waitFor()
  await page.keyboard.press('Backspace')
  await page.keyboard.press('End')
  await page.keyboard.press('Control+Space')
  await expect
    .poll(() => page.evaluate(() => fixture.sent.find(({ id }) => id === 'onCompleter')?.content))
    .toMatchObject({ prefix: 'na', token: 'shop.na' })
  await call(page, 'text', 'setCompletionList', [{ value: 'nameOfShop', meta: 'app' }])
  // Accepting the completion replaces the prefix "na" and not the whole token, hence
  // "shop.nameOfShop" below.
  await page.keyboard.press('Enter')
  await call(page, 'text', 'getValue', 'question')
  await expect
    .poll(() => page.evaluate(() => fixture.sent.findLast(({ id }) => id === 'cb')?.content))
    .toMatchObject({ res: 'shop.nameOfShop' })
})

test.each(['AceEditor', 'HtmlEditor'])(
  'whoever types in an %s loses no letter when the app rewrites the text',
  async (name) => {
    const page = await open({ class: name, events: ['onInput'] })
    const clid = await page.evaluate(() => fixture.client.id)
    // Sends a text of the app together with the number of this client's edit that it answers, so
    // that edits after that one can be kept.
    const rewrite = (value: string, edit: number): Promise<void> =>
      update(page, 'text', { value, replaced: { value: { clid, edit } } })
    await page.getByRole('textbox').first().focus()
    await page.keyboard.type('ab')
    // This answers edit 1, the "a", while the "b" is already typed. The next rewrite answers edit
    // 3, the "c", and so covers all that was typed; the "d" must then land behind "ABC".
    await rewrite('A', 1)
    await page.keyboard.type('c')
    await rewrite('ABC', 3)
    const text = page.locator('#text').getByText(/ABC/).last()
    await text.waitFor()
    await page.keyboard.type('d')
    await expect.poll(() => text.innerText()).toBe('ABCd')
  },
)

test('an app that asks for the text at once gets what it has just set', async () => {
  const page = await open({ class: 'AceEditor', value: 'old' })
  // Both commands go in one call, so the answer must already be "new" although nothing gave the
  // editor time between them.
  await page.evaluate(() =>
    fixture.run([
      { obj: 'text', id: 'updateElement', cnt: { value: 'new' } },
      { obj: 'text', id: 'getValue', cnt: { params: ['question'] } },
    ]),
  )
  await expect
    .poll(() => page.evaluate(() => fixture.sent.at(-1)?.content))
    .toEqual({ res: 'new', cbId: 'question' })
})

test('completions that come while the user types on are shown', async () => {
  const page = await open({ class: 'AceEditor', liveAutocompletion: true, events: ['onCompleter'] })
  await page.getByRole('textbox').first().focus()
  for (const [at, key] of ['a', 'p'].entries()) {
    await page.keyboard.type(key)
    // Waits for the question of each key before the next one: one is sent after "a", two after
    // "p". The list is given only then, when the user has typed past the first question.
    await expect.poll(() => page.evaluate(() => fixture.sent.length)).toBe(at + 1)
  }
  await call(page, 'text', 'setCompletionList', [{ value: 'apex' }])
  await page.locator('.ace_autocomplete .ace_line', { hasText: 'apex' }).waitFor()
})

test('names of the code are offered beside those of the app, unless it leaves them out', async () => {
  const page = await open({ class: 'AceEditor', basicAutocompletion: true, events: ['onCompleter'] })
  const offered = async (localFilter: string): Promise<string[]> => {
    // The cursor ends up behind "ap" in the second line, so "apple" in the first line is a name of
    // the code that fits the prefix.
    await update(page, 'text', { value: 'apple\nap', localFilter })
    await page.getByRole('textbox').first().press('Control+End')
    await page.keyboard.press('Control+Space')
    await call(page, 'text', 'setCompletionList', [{ value: 'apex' }, { value: 'apse' }])
    const lines = page.locator('.ace_autocomplete .ace_line')
    await lines.first().waitFor()
    // Until then it shows those of the last time.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    const names = await lines.allTextContents()
    // Closes the list, so that the next round has to open it again with its own filter.
    await page.keyboard.press('Escape')
    // A row may show more than the name. Five characters hold the longest one, "apple", and the
    // trim takes the blank left behind "apex" or "apse".
    return names.map((name) => name.slice(0, 5).trim())
  }
  expect((await offered('apple, pear')).sort()).toEqual(['apex', 'apple', 'apse'])
  expect((await offered('pear')).sort()).toEqual(['apex', 'apse'])
})

test('code is searched with the usual keys, and short words become whole texts of its language', async () => {
  const page = await open({ class: 'AceEditor', mode: 'javascript', snippets: true })
  const code = page.getByRole('textbox').first()
  const tab = async (): Promise<string> => {
    // The text is set anew at each try, because the poll may press Tab before the snippets are
    // there, and that would leave something other than "fun".
    await update(page, 'text', { value: 'fun' })
    await code.press('End')
    await code.press('Tab')
    return page.locator('#text .ace_content').innerText()
  }
  await expect.poll(tab).toContain('function')
  await code.press('Control+f')
  await page.locator('.ace_search').waitFor()
})
