// What the app asks in popups, and how each way out answers.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { Fixture } from '../../base/widgets.fixture'
import type * as MobileFixture from '../mobile.fixture'
import { launchBrowser } from '../../../../test/support/browser'
import { openMobileWidgets } from '../../../../test/support/widgetsPage'

/**
 * These two exist only in the browser's page, so they can be used only inside functions given to
 * evaluate.
 */
declare const fixture: Fixture
declare const kit: typeof MobileFixture

let browser: Browser
/**
 * All tests share this page. Whatever one of them adds or leaves open is still there for the next.
 */
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  page = await openMobileWidgets(
    browser,
    [{ class: 'IonButton', id: 'opener', label: 'Apri', events: ['onClick'] }],
    {
      reducedMotion: 'reduce',
      stays: true,
    },
  )
  // The browser counts no steps back to where nobody has pressed anything.
  await page.locator('#opener').click()
})
afterAll(() => browser.close())
// The focus has to start on the opener, because answers() expects it back there. The array is
// emptied in place, so whatever holds it goes on filling the same one.
beforeEach(async () => {
  await page.locator('#opener').focus()
  await page.evaluate(() => (fixture.sent.length = 0))
})

/**
 * The command is handed over as an argument, since a function that runs in the page can't see the
 * variables of the test.
 */
function run(id: string, cnt: unknown): Promise<void> {
  return page.evaluate((command) => fixture.run([command]), { id, cnt })
}

/** The answers so far. After one, the question is gone and the focus is where it was. */
async function answers(): Promise<unknown[]> {
  // A missing result becomes null, so the tests write null wherever a popup was left without a
  // choice.
  const given = await page.evaluate(() =>
    fixture.sent.map(({ content }) => (content as { res?: unknown }).res ?? null),
  )
  if (given.length > 0) {
    // The backdrop goes only after the box has faded, hence the poll. A test that leaves another
    // popup open after an answer can't use this function.
    await expect.poll(() => page.locator('ion-backdrop').count()).toBe(0)
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('opener')
  }
  return given
}

test('in a page without the sheet of the widgets, a question lies over the app', async () => {
  await run('alert', 'Salvato')
  await expect
    .poll(() => page.locator('ion-alert').evaluate((node) => getComputedStyle(node).position))
    .toBe('fixed')
  await page.getByText('Ok').click()
  await answers()
})

/**
 * The names matter: the tests below look up "button" and "back" among the expected answers, and
 * the other three share one. The last way finds its popup by the id "q", so the popup must have
 * been opened with it.
 */
const WAYS = {
  button: () => page.getByText('Sì', { exact: true }).click(),
  // Without its style sheet it has no size.
  backdrop: () => page.locator('ion-backdrop').last().dispatchEvent('click'),
  escape: () => page.keyboard.press('Escape'),
  back: () => page.evaluate(() => history.back()),
  taken: () => run('closePopup', 'q'),
}

/**
 * A button given as a bare string answers its position, one with an id answers that id. Here "No"
 * would give 0 and "Sì" gives 7.
 */
const buttons = ['No', { text: 'Sì', id: 7 }]
const inputs = [
  { id: 'name', value: 'Anna' },
  { id: 'cheese', type: 'checkbox', label: 'Formaggio', checked: true },
  { id: 'thin', type: 'radio', label: 'Sottile', checked: true },
]
/**
 * A text or a checkbox answers under its own id. Radios share the key "value", which holds the id
 * of the chosen one, here "thin".
 */
const values = { name: 'Anna', cheese: true, value: 'thin' }

const unanswered = { ...values, button: null }

/** What each answers to its button, to a step back, and to the other ways. */
describe.each([
  ['alert', { title: 'Sicuro?', buttons }, 7, null, null],
  ['alert', { inputs, buttons }, { ...values, button: 7 }, unanswered, unanswered],
  ['actionsheet', { buttons: ['No', 'Sì'] }, 1, null, null],
  ['actionsheet', { buttons: ['Sì', { text: 'Lascia', cancel: true }] }, 0, null, 1],
  ['menu', { items: [{ id: 'yes', title: 'Sì' }] }, 'yes', null, null],
])('%s %j', (type, options, button, back, other) => {
  // Each row of options is tried with each way out. For the sheet with a cancel button, "Sì"
  // answers 0, a step back null, and Escape, the backdrop and closePopup answer 1, the position of
  // that button.
  test.each(Object.entries(WAYS))('left by %s', async (way, leave) => {
    await run('popup', { options: { type, ...options }, cbId: 'q' })
    // Guards against a popup that answers by merely opening.
    expect(await answers()).toEqual([])
    await leave()
    // Looked up with "in" and not with a fallback for null, because null is itself one of the
    // expected answers.
    const expected: Record<string, unknown> = { button, back }
    await expect.poll(answers).toEqual([way in expected ? expected[way] : other])
  })
})

// The name comes from the title, or else from the message without its tags. Neighbouring blocks
// must not run together: "Pizza" and "Da Gino" give "Pizza Da Gino". A menu is called after the
// element it belongs to, here the opener's "Apri".
test.each([
  ['alertdialog', 'Sicuro?', { type: 'alert', title: 'Sicuro?', message: 'Non torna più.' }],
  ['alertdialog', 'Ordine inviato', { type: 'alert', message: 'Ordine <b>inviato</b>' }],
  ['alertdialog', 'Pizza Da Gino', { type: 'alert', message: '<h6>Pizza</h6><p>Da Gino</p>' }],
  ['dialog', 'Scelte', { type: 'actionsheet', buttons }],
  ['menu', 'Apri', { type: 'menu', refObj: 'opener', items: [{ id: 1, title: 'Sì' }] }],
  ['menu', 'Menu', { type: 'menu', items: [{ id: 1, title: 'Sì' }] }],
] as const)('%s %s says what it is', async (role, name, options) => {
  await run('popup', { options, cbId: 'q' })
  await page.getByRole(role, { name, exact: true }).waitFor()
  // Takes the popup away again, so that the next row doesn't find two of the same role.
  await WAYS.taken()
  await expect.poll(answers).toHaveLength(1)
})

// Ok stands at position 1, which confirm turns into true and prompt into the text of its field,
// here the default "x". Escape brings no such position, so the answers are false and an empty
// string.
test.each([
  ['confirm', 'Ok', true, false],
  ['prompt', 'Ok', 'x', ''],
])('%s answers its button, and leaving it refuses', async (command, button, accepted, refused) => {
  await run(command, { txt: '?', def: 'x', cbId: 'q' })
  await page.getByText(button).click()
  await run(command, { txt: '?', def: 'x', cbId: 'q' })
  await page.keyboard.press('Escape')
  await expect.poll(answers).toEqual([accepted, refused])
})

// The buttons count from 1 in the order of the labels, although the box shows them the other way
// round. Enter presses the first label, and Escape counts as the last.
test.each([
  [1, () => page.getByText('Elimina').click()],
  [1, () => page.keyboard.press('Enter')],
  [2, () => page.getByText('Lascia').click()],
  [2, WAYS.escape],
])('a question of the device tells which of its own buttons was pressed: %i', async (button, leave) => {
  // Not awaited here: the promise settles only when the question is left, which happens further
  // down.
  const answer = page.evaluate(
    () =>
      new Promise((resolve) => {
        const question = { message: 'Via <b>tutto</b>?', title: '', labels: ['Elimina', 'Lascia'], text: 'x' }
        kit.deviceQuestions.get(fixture.client)!(question, (...given) => resolve(given))
      }),
  )
  // Found only if the tags appear as plain characters. As markup the text would read "Via tutto?".
  await page.getByText('Via <b>tutto</b>?').waitFor()
  await leave()
  expect(await answer).toEqual([button, 'x'])
})

test('a step back closes one popup, the one that opened first; taps and the focus stay in the last', async () => {
  await run('popup', { options: { type: 'alert', title: 'Prima' }, cbId: 'a' })
  await run('popup', { options: { type: 'alert', title: 'Seconda', buttons }, cbId: 'b' })
  // The second question has two buttons, so four steps are enough to go past both. If the focus
  // got into the first question, the text found would be "Prima".
  for (let i = 0; i < 4; i++) {
    await page.keyboard.press('Tab')
    expect(
      await page.evaluate(() => document.activeElement?.closest('ion-alert, body')?.textContent),
    ).toContain('Seconda')
  }
  // Reads the ids and not answers(), which would wait for all backdrops to go while the second
  // question is still open.
  const told = (): Promise<unknown[]> =>
    page.evaluate(() => fixture.sent.map(({ content }) => (content as { cbId: string }).cbId))
  await WAYS.back()
  await expect.poll(told).toEqual(['a'])
  await WAYS.back()
  await expect.poll(told).toEqual(['a', 'b'])
})

test('covers come and go by their ids, and no popup command uncovers the app', async () => {
  // Without an id of its own each call means the same cover, so the third call below changes the
  // text of the first and adds none. The cbId plays no part in telling covers apart.
  const loading = (options: object) => run('popup', { options: { type: 'loading', ...options }, cbId: 'l' })
  const shown = (): Promise<string[]> => page.locator('ion-loading').allTextContents()
  await loading({ message: 'Uno' })
  await loading({ id: 'other', message: 'Due' })
  await loading({ message: 'Uno, ancora' })
  await expect.poll(shown).toEqual(['Uno, ancora', 'Due'])
  // Neither closing all popups nor Escape may lift a cover. Only the app does so, by dismiss or by
  // a duration.
  await run('closePopup', undefined)
  await page.keyboard.press('Escape')
  expect(await shown()).toEqual(['Uno, ancora', 'Due'])
  await loading({ dismiss: true })
  await expect.poll(shown).toEqual(['Due'])
  // A duration also ends a cover that is already up.
  await loading({ id: 'other', duration: 20 })
  await expect.poll(shown).toEqual([])
  // There is no cover left to dismiss, yet this sixth call has to be answered like the five before
  // it.
  await loading({ dismiss: true })
  // One answer to each call: the covers that stay answer at once.
  await expect.poll(() => page.evaluate(() => fixture.sent.length)).toBe(6)
})

test('a short wait is never seen, and yet no tap goes through', async () => {
  // Everything happens in one go inside the page, so no timer can run between the call and the
  // dismissal. The cover is therefore not drawn yet, but the tap in between must already be
  // swallowed.
  const seen = await page.evaluate(() => {
    const loading = (options: object): void =>
      fixture.run([{ id: 'popup', cnt: { options: { type: 'loading', ...options }, cbId: 'l' } }])
    const tap = (): number => {
      document.querySelector<HTMLElement>('#opener')!.click()
      // Filtered by id, because the answers to the loading calls land in the same array.
      return fixture.sent.filter(({ id }) => id === 'onClick').length
    }
    loading({})
    const [covers, during] = [document.querySelectorAll('ion-loading').length, tap()]
    loading({ dismiss: true })
    return { covers, during, after: tap() }
  })
  expect(seen).toEqual({ covers: 0, during: 0, after: 1 })
})

test('a question that comes while a wait is still short stands over its cover', async () => {
  await run('popup', { options: { type: 'loading' }, cbId: 'l' })
  await run('popup', { options: { type: 'alert', title: 'Prima', buttons }, cbId: 'a' })
  // The cover is drawn only after the question has opened, and must still be put before it in the
  // page and be the inert one of the two.
  await page.locator('ion-loading[inert] + ion-alert:not([inert])').waitFor()
  // Without the style sheet the page would have to be scrolled for a real click.
  await page.getByText('Sì', { exact: true }).dispatchEvent('click')
  // When the question is gone, the cover takes over again. It is awaited as attached, since
  // without its style sheet it may have no size to be visible by.
  await page.locator('ion-loading:not([inert])').waitFor({ state: 'attached' })
  await run('popup', { options: { type: 'loading', dismiss: true }, cbId: 'l' })
  await expect.poll(() => page.locator('ion-backdrop').count()).toBe(0)
})

test.each([
  ['back-button', true],
  ['close-button', true],
  ['back-button', false],
])('the way back can be pressed under a cover that allows it: %s, %s', async (word, canGoBack) => {
  const steps = await page.evaluate(
    async ([className, isAllowed]) => {
      let pressed = 0
      const shown = document.createElement('ion-page')
      // Fixed in the top left corner, so that the tap at 5, 5 lies over it even without a style
      // sheet.
      shown.innerHTML = '<button style="position: fixed; inset: 0 auto auto 0">Indietro</button>'
      shown.firstElementChild!.className = className
      shown.firstElementChild!.addEventListener('click', () => pressed++)
      document.querySelector('#app-ui')!.prepend(shown)
      const cover = (options: object): void =>
        fixture.run([{ id: 'popup', cnt: { options: { type: 'loading', ...options }, cbId: 'l' } }])
      cover({ canGoBack: isAllowed })
      // The cover is drawn with a delay, so its backdrop has to be waited for before it can be
      // tapped.
      while (!document.querySelector('ion-loading')) await new Promise((resolve) => setTimeout(resolve, 10))
      const tap = new MouseEvent('click', { clientX: 5, clientY: 5 })
      document.querySelector('ion-loading ion-backdrop')!.dispatchEvent(tap)
      cover({ dismiss: true })
      shown.remove()
      // Can be read without waiting, because dispatchEvent runs its listeners before it returns.
      return pressed
    },
    [word, canGoBack] as const,
  )
  expect(steps).toBe(canGoBack ? 1 : 0)
  await expect.poll(() => page.locator('ion-loading').count()).toBe(0)
})

test('under a cover the keys of the screen rest', async () => {
  // Enter now presses the opener from anywhere on the screen. Nothing here takes the key away
  // again.
  await page.evaluate(() => fixture.run([{ obj: 'opener', id: 'updateElement', cnt: { cmdKey: 'ENTER' } }]))
  const clicks = (): Promise<number> =>
    page.evaluate(() => fixture.sent.filter(({ id }) => id === 'onClick').length)
  const pressEnter = async (): Promise<void> => {
    // The focus goes to the root first. On the opener itself Enter would click it as on any
    // button, with or without the key of the screen.
    await page.evaluate(() => fixture.client.root.focus())
    await page.keyboard.press('Enter')
  }
  await pressEnter()
  expect(await clicks()).toBe(1)
  await run('popup', { options: { type: 'loading' }, cbId: 'l' })
  await pressEnter()
  expect(await clicks()).toBe(1)
  await run('popup', { options: { type: 'loading', dismiss: true }, cbId: 'l' })
  await expect.poll(() => page.locator('ion-loading').count()).toBe(0)
})

test('a long list is chosen from with the keys alone', async () => {
  // Records may have no name, or a number.
  const labels = ['Roma', 'Bari', 'Santa Maria', null, 5]
  const cities = labels.map((label) => ({ id: label, type: 'radio', label }))
  await run('popup', { options: { type: 'alert', canFilter: true, inputs: cities, buttons }, cbId: 'q' })
  const found = page.locator('.alert-radio:visible')
  // "santa m" is the beginning of one label. For "ari" no label and no word begins so, which
  // leaves the labels that contain it: "Bari" and "Santa Maria".
  await page.keyboard.type('santa m')
  expect(await found.allTextContents()).toEqual(['Santa Maria'])
  // Marks what has been typed, so that the next text replaces it.
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type('ari')
  expect(await found.allTextContents()).toEqual(['Bari', 'Santa Maria'])
  // Goes from "Bari" to the second match. Enter then chooses it and presses "Sì" as well, hence
  // the 7 in the answer.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(answers).toEqual([{ value: 'Santa Maria', button: 7 }])
})

test('Enter chooses what Tab has marked', async () => {
  const inputs = ['Carta', 'Contanti', 'POS'].map((label) => ({ id: label, type: 'radio', label }))
  await run('popup', { options: { type: 'alert', inputs, clickToAccept: true, buttons }, cbId: 'q' })
  // One Tab leads from the first choice to the second. With clickToAccept, Enter both marks it and
  // answers.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(answers).toEqual([{ value: 'Contanti', button: 7 }])
})

test('who asks at once finds all of hundreds of choices', async () => {
  const choices = (type: string): object[] =>
    Array.from({ length: 300 }, (_, at) => ({
      id: `n${at}`,
      type,
      label: `Via ${at}`,
      checked: at % 200 === 7,
    }))
  const open = (type: string) =>
    ({
      id: 'popup',
      cnt: { options: { type: 'alert', canFilter: true, inputs: choices(type), buttons }, cbId: 'q' },
    }) as const
  // The first question is opened and closed within a single run, before the page can draw the rest
  // of its choices. Its answer must hold all 300 nevertheless.
  const atOnce = await page.evaluate(
    ([several, one]) => {
      fixture.run([several, { id: 'closePopup', cnt: 'q' }, one])
      // The first box may still be fading, and inert tells it from the second.
      const box = document.querySelector('ion-alert:not([inert])')!
      const radios = [...box.querySelectorAll('[role=radio]')]
      const { ariaPosInSet, ariaSetSize } = radios[7]!
      return { drawn: radios.length, count: [ariaPosInSet, ariaSetSize], text: box.textContent }
    },
    [open('checkbox'), open('radio')] as const,
  )
  // Takes the answers out of the array, so that the check at the end sees only those of the
  // radios. Of the 300 choices three are picked out by name, and the other 297 plus the button
  // make 298.
  const [{ n7, n8, n207, ...others }] = (await page.evaluate(() =>
    fixture.sent.splice(0).map(({ content }) => (content as { res: Record<string, unknown> }).res),
  )) as [Record<string, unknown>]
  expect([n7, n8, n207, Object.keys(others).length]).toEqual([true, false, true, 298])
  // While only some choices are drawn, each says its place in the whole list. The count starts at
  // 1, so the radio at index 7 is number 8 of 300.
  expect(atOnce).toMatchObject({ count: ['8', '300'] })
  expect(atOnce.drawn).toBeLessThan(100)

  const box = page.locator('ion-alert:not([inert])')
  // Once all choices are drawn, the page itself shows how many there are and the attributes go.
  // The text must not have changed, so the labels still undrawn were part of it from the start.
  await expect.poll(() => box.locator('[role=radio]:not([aria-setsize])').count()).toBe(300)
  expect(await box.evaluate((node) => node.textContent)).toBe(atOnce.text)
  expect(await box.locator('[aria-checked=true]').allTextContents()).toEqual(['Via 7'])
  // Closing answers the radio that was checked, n7. The same question is then opened anew and
  // typed into at once, so "299" has to find a choice near the end of the list.
  await page.evaluate((command) => fixture.run([{ id: 'closePopup', cnt: 'q' }, command]), open('radio'))
  await page.keyboard.type('299')
  await page.keyboard.press('Enter')
  await expect.poll(answers).toEqual([
    { value: 'n7', button: null },
    { value: 'n299', button: 7 },
  ])
})

test('texts of strangers run no script', async () => {
  // The picture can't be loaded, so its onerror would set window.isHit wherever the text became
  // live markup. It is put into texts, classes, icons and styles alike.
  const evil = '<img src=x onerror="window.isHit=true"><b>x</b>'
  const items = [{ id: 1, title: evil, html: true, subtitle: evil, icon: evil, style: evil }]
  const given = [{ id: 'a', label: evil, value: evil, class: evil }]
  for (const options of [
    {
      type: 'alert',
      title: evil,
      subtitle: evil,
      message: evil,
      inputs: given,
      buttons: [evil],
      style: evil,
    },
    { type: 'actionsheet', title: evil, buttons: [{ text: evil, icon: evil, cssClass: evil }] },
    { type: 'menu', items, style: evil },
    { type: 'toast', message: evil, html: true, style: evil, duration: 10 },
    { type: 'loading', message: evil, style: evil, duration: 10 },
  ])
    await run('popup', { options, cbId: 'q' })
  await run('alert', evil)
  // Closes the questions and menus that are still open. The toast and the cover go by their short
  // duration.
  await run('closePopup', undefined)
  // The last picture to fail: by then, all scripts of the others have run.
  await page.evaluate(
    () => new Promise((resolve) => Object.assign(new Image(), { onerror: resolve, src: 'x' })),
  )
  expect(await page.evaluate(() => 'isHit' in window)).toBe(false)
})

test.each([
  ['a second tap on what has opened a question', {}, 'ion-backdrop', null],
  ['a tap on what an offer has just covered', { unasked: true, buttons: ['Visualizza'] }, 'button', 0],
])('%s does not close it, but a later one does', async (_name, options, target, answer) => {
  const cnt = { options: { type: 'alert', title: 'Sicuro?', ...options }, cbId: 'q' }
  const openedAt = await page.evaluate((question) => {
    // Made before the question opens, so its time is that of a tap that was already under way.
    const { timeStamp } = new Event('click')
    fixture.run([{ id: 'popup', cnt: question }])
    return timeStamp
  }, cnt)
  // The taps carry their own times: the machine's speed plays no part.
  const tapAt = (time: number): Promise<void> =>
    page.locator(`ion-alert:not([inert]) ${target}`).evaluate((node, timeStamp) => {
      const { x, y } = node.getBoundingClientRect()
      const tap = new MouseEvent('click', { clientX: x + 5, clientY: y + 5, bubbles: true })
      // The time of an event can't be set when it is made. A property of its own hides the one it
      // inherits.
      node.dispatchEvent(Object.defineProperty(tap, 'timeStamp', { value: timeStamp }))
    }, time)
  // A tap as old as the opening is ignored, and one ten seconds later counts. The backdrop then
  // answers null, the button its position 0.
  await tapAt(openedAt)
  expect(await page.locator('ion-alert:not([inert])').count()).toBe(1)
  await tapAt(openedAt + 10_000)
  await expect.poll(answers).toEqual([answer])
})

test('an offer does not interrupt somebody who types', async () => {
  await page.evaluate(() => {
    const field = document.createElement('input')
    document.body.append(field)
    field.focus()
  })
  await run('popup', { options: { type: 'alert', title: 'Pizza', unasked: true }, cbId: 'q' })
  expect(await page.locator('ion-alert:not([inert])').count()).toBe(0)
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT')
  // The field must go, as the page is shared with the tests that follow.
  await page.evaluate(() => document.activeElement?.remove())
})

test("a toast leaves the page's footer in sight", async () => {
  await page.evaluate(() => {
    const footer = document.createElement('ion-footer')
    footer.style.cssText = 'position: fixed; inset: auto 0 0; height: 80px'
    document.querySelector('#app-ui')!.append(footer)
  })
  await run('popup', { options: { type: 'toast', message: 'Registrazione eseguita' }, cbId: 'q' })
  // The f of the matrix is the vertical shift in pixels. The footer is 80 high, so the toast comes
  // to rest at -80, and polling waits out its way there.
  const height = () =>
    page.locator('.toast-wrapper').evaluate((toast) => new DOMMatrix(getComputedStyle(toast).transform).f)
  await expect.poll(height).toBe(-80)
})
