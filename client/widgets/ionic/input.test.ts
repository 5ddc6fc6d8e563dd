// The field to type into, with what stands around it.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, remove, told, update } from '../../../test/support/widgetsPage'

/**
 * Tries the mobile fields in a real browser, mostly inside a row, because the row carries the
 * classes for focus, text and label position. The tests act as a user or send updates as the
 * application would. Then they compare classes, accessible names, focus and the messages that went
 * out. The browser is shared, but each test opens pages of its own.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * The row's id is the field's id with "Item" after it, which marks relies on.
 */
const field = (id: string, properties: object = {}): object => ({
  class: 'IonItem',
  id: `${id}Item`,
  children: [{ class: 'IonInput', id, ...properties }],
})
const marks = (page: Page, id: string): Promise<string> =>
  page.locator(`#${id}Item`).evaluate((item) => item.className)

test('the item shows the focus and whether there is a text, and the clear button empties the field', async () => {
  // The value 0 must count as a text, as the field shows "0". The label looks like markup and has
  // to appear letter for letter.
  const page = await openMobileWidgets(browser, [
    field('x', { events: ['onChange'], clear: true, value: 0, label: '<img src=x onerror=alert(1)>' }),
  ])
  expect(await marks(page, 'x')).toMatch(/item-input input-has-value$/)
  await page.getByLabel('<img src=x onerror=alert(1)>').fill('abc')
  expect(await marks(page, 'x')).toContain('input-has-focus')
  await page.getByRole('button', { name: 'Cancella' }).click()
  expect(await told(page)).toEqual([['x.errorText', ''], ['x.value', ''], 'x onChange'])
  // The click on the clear button took the focus away, so the field has to fetch it back.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('x')
  expect(await marks(page, 'x')).not.toContain('input-has-value')
})

test('a field that leaves its item takes its look along', async () => {
  const input = (id: string): object => ({ class: 'IonInput', id, labelPosition: 'stacked' })
  const others = ['IonSelect', 'IonDateTime', 'IonRange', 'IonRadio', 'IonInput']
  // The first row never has more than its one stacked field, so its classes are the model for all
  // the others. Those start with a second, floating field that is then removed.
  const page = await openMobileWidgets(browser, [
    { ...field('once', { labelPosition: 'stacked' }), animations: [{ trigger: 'exit', type: 'fade' }] },
    ...others.map((name) => ({
      class: 'IonItem',
      id: `${name}Item`,
      children: [
        input(`${name}Input`),
        { class: name, id: name, labelPosition: 'floating', value: 1, checked: true },
      ],
    })),
  ])
  for (const name of others) await remove(page, `${name}Item`, name)
  const looks = await Promise.all(others.map((name) => marks(page, name)))
  const once = await marks(page, 'once')
  // The order in which classes were added doesn't matter, so both sides are sorted.
  expect(looks.map((words) => words.split(' ').toSorted())).toEqual(
    others.map(() => once.split(' ').toSorted()),
  )
  // One that fades out with its row is still seen there.
  const leaving = await page.evaluate(() => {
    // The class is read in the same step as the removal, while the row is still fading out.
    fixture.run([{ obj: 'view', id: 'removeChild', cnt: 'onceItem' }])
    return document.querySelector('.item')?.className
  })
  expect(leaving).toBe(once)
})

test('the text of a row names its field, also if it comes later', async () => {
  const fields = {
    IonInput: 'textbox',
    IonSelect: 'button',
    IonToggle: 'switch',
    IonRange: 'slider',
  } as const
  const page = await openMobileWidgets(
    browser,
    Object.keys(fields).map((name) => ({ class: 'IonItem', id: name, children: [{ class: name }] })),
  )
  for (const [name, role] of Object.entries(fields)) {
    // The label comes after the field here, so the row has to name a field that it already holds.
    await insert(page, name, { class: 'IonLabel', id: `${name}Text`, innerText: `Il ${name}` })
    expect(await page.getByRole(role, { name: `Il ${name}` }).count()).toBe(1)
  }
  // A button can lead to each of them.
  await insert(page, 'view', { class: 'IonButton', id: 'next', label: 'Avanti' })
  for (const [name, role] of Object.entries(fields)) {
    // One button is led to each field in turn. The focus must land on the element with the role,
    // not on a wrapper around it.
    await update(page, 'next', { for: name })
    await page.getByText('Avanti').click()
    expect(
      await page.getByRole(role, { name: `Il ${name}` }).evaluate((node) => node === document.activeElement),
    ).toBe(true)
  }
})

test('an error of the application side is read out with the field until its value changes', async () => {
  const page = await openMobileWidgets(browser, [field('x', { value: 'anna' })])
  await update(page, 'x', { errorText: 'Già preso' })
  const input = page.locator('#x')
  // Gives undefined if the field refers to no description, as no element is found for an empty id.
  const description = (): Promise<string | null | undefined> =>
    input.evaluate(
      (node) => document.getElementById(node.getAttribute('aria-describedby') ?? '')?.textContent,
    )
  expect(await description()).toBe('Già preso')
  // Typing is enough to take the error away; the application sends nothing for it.
  await input.fill('anna2')
  expect(await description()).toBeUndefined()
})

test('an error that comes with a value is about that value, and leaves nothing behind', async () => {
  const fields = ['IonInput', 'IonAutoComplete', 'IonDateTime', 'IonSelect']
  // The one value has to suit a text, a date and a choice from a list, so the list's entry has a
  // date as its value.
  const list = [{ n: 'Ieri', v: '2027-03-04' }]
  const page = await openMobileWidgets(
    browser,
    fields.map((name) => ({ class: name, id: name, list })),
  )
  // A new value from the user ends an error, as in the test above. A value that arrives together
  // with an error must not.
  for (const name of fields)
    await update(page, name, { errorText: `${name} è già passato`, value: '2027-03-04' })
  expect(await page.getByRole('alert').allInnerTexts()).toEqual(fields.map((name) => `${name} è già passato`))
  for (const name of fields) await update(page, name, { errorText: null })
  expect(await page.locator('[aria-invalid=true]').count()).toBe(0)
})

test("Enter goes through the fields, and presses the page's own button if there is one", async () => {
  // The disabled field in the middle must be skipped: Enter in a leads to b.
  const elements = [field('a'), field('off', { disabled: true }), field('b', { type: 'number', v: 12 })]
  const page = await openMobileWidgets(browser, elements)
  await page.locator('#a').fill('anna')
  // Gives the id of the focused element, followed by the messages sent since the last look.
  const goOn = async (): Promise<unknown[]> => {
    await page.keyboard.press('Enter')
    return [await page.evaluate(() => document.activeElement?.id), ...(await told(page))]
  }
  expect(await goOn()).toEqual(['b', ['a.errorText', ''], ['a.value', 'anna']])
  await page.keyboard.press('7')
  // The 7 replaced the 12, so the old number was selected on arrival. It is sent as a number, not
  // as a text, and Enter in the last field leads back to the first.
  expect(await goOn()).toEqual(['a', ['b.errorText', ''], ['b.value', 7]])

  const button = { class: 'IonButton', id: 'login', cmdKey: 'ENTER', events: ['onClick'] }
  const form = await openMobileWidgets(browser, [...elements, button])
  await form.locator('#a').fill('anna')
  await form.keyboard.press('Enter')
  // The value has to go out before the click, so that whoever handles the click already knows the
  // text.
  expect(await told(form)).toEqual([['a.errorText', ''], ['a.value', 'anna'], 'login onClick'])
})

test('a field that changes between hidden and readable text stays the same field', async () => {
  const page = await openMobileWidgets(browser, [field('x', { type: 'password', label: 'Password' })])
  await page.getByLabel('Password').fill('segreta')
  await update(page, 'x', { type: 'text' })
  expect(await page.getByRole('textbox', { name: 'Password' }).inputValue()).toBe('segreta')
  // A text area needs another element, while password and text share one. The label must lead to
  // the new element too.
  await update(page, 'x', { type: 'textarea' })
  await page.getByLabel('Password').pressSequentially('X')
  expect(await marks(page, 'x')).toContain('input-has-value')
})
